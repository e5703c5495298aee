#pragma once

#include <QString>

class QWidget;

// The text as a tool tip shows it: as it stands, never taken for markup, in lines of at most 300 pixels.
QString FormatTip(const QString& text);
// An empty text removes the tip.
void SetTip(QWidget& widget, const QString& text);
