#pragma once

#include <QStringList>

class QWidget;

// What a reader of the page would stumble over: fields that lie over each other, stand outside or cut their text. One
// line for each. Frames may lie behind fields.
QStringList FindPageFlaws(const QWidget& page);
