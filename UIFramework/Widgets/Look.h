#pragma once

#include <QColor>
#include <QFont>

class QPainter;
class QRectF;
class QVariant;
class QWidget;

// The palette. Green means good, orange a warning, red an alarm; a sign or a word always says the same.
namespace Colours {

inline const QColor Ink(0x1F, 0x29, 0x33);
inline const QColor Soft(0x52, 0x61, 0x6F); // labels, scales
inline const QColor Off(0x7C, 0x8A, 0x97);
inline const QColor Page(0xF1, 0xF4, 0xF6);
inline const QColor Card(0xFF, 0xFF, 0xFF);
inline const QColor Well(0xED, 0xF0, 0xF3); // troughs and what can only be read
inline const QColor Line(0xD3, 0xDA, 0xE0);
inline const QColor Edge(0x78, 0x88, 0x96); // around what can be used
inline const QColor GridLine(0xE3, 0xE8, 0xEC);
inline const QColor Accent(0x1B, 0x5E, 0x9E);
inline const QColor Selected(0xC3, 0xDA, 0xF0);
inline const QColor Good(0x2E, 0x7D, 0x4F);
inline const QColor GoodPale(0xC9, 0xE3, 0xD3);
inline const QColor Warning(0xEB, 0xA0, 0x1E);
inline const QColor WarningText(0x9C, 0x45, 0x08);
inline const QColor WarningPale(0xFD, 0xEF, 0xD0);
inline const QColor Alarm(0xC0, 0x27, 0x1D);
inline const QColor AlarmPale(0xFB, 0xE1, 0xDE);

}

// Gives a control's root widget the style, the sheet and the fonts, and all of its children with it. Nothing outside of
// the root changes.
void ApplyLook(QWidget& root);

QFont GetLookFont(int pixels, bool isBold = false);
QFont GetListFont(); // for columns padded with blanks

// Sets a property that the sheet knows: "kind" of a label (soft, strong, title, name, chip) or a widget (page, band,
// lines), "bad" of an entry, "main" of a button.
void SetLookProperty(QWidget& widget, const char* name, const QVariant& value);

// The arrow of lists and tree branches: down when open, else to the right.
void DrawChevron(QPainter& painter, const QRectF& place, bool isDown, bool isEnabled);
