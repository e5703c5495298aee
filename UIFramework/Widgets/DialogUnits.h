#pragma once

#include <QRect>

#include <cmath>

// A place in the units in which pages are laid out: quarters of a character's width, eighths of its height. The factor
// is fixed, whatever the font, because pages mix these units with pixels.
struct SDialogPlace {
    int x = 0;
    int y = 0;
    int width = 0;
    int height = 0;

    friend bool operator==(const SDialogPlace&, const SDialogPlace&) = default;
};

inline int ToPixelsX(int units) { return int(std::lround(units * 1.5)); }
inline int ToPixelsY(int units) { return int(std::lround(units * 1.625)); }

// The edges are rounded, not the sizes: what touches in units touches in pixels.
inline QRect ToPixels(const SDialogPlace& place)
{
    const QPoint corner(ToPixelsX(place.x), ToPixelsY(place.y));
    const QPoint end(ToPixelsX(place.x + place.width), ToPixelsY(place.y + place.height));
    return { corner, QSize(end.x() - corner.x(), end.y() - corner.y()) };
}
