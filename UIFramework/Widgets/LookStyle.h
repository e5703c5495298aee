#pragma once

#include <QProxyStyle>

// What the style sheet cannot draw without picture files: check marks, radio dots and tree branches, sharp at any
// scale.
class CLookStyle final : public QProxyStyle {
public:
    CLookStyle();

    void drawPrimitive(
        PrimitiveElement element, const QStyleOption* option, QPainter* painter, const QWidget* widget) const override;
    int pixelMetric(PixelMetric metric, const QStyleOption* option, const QWidget* widget) const override;
};
