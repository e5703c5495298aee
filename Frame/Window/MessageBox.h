#pragma once

#include <QMessageBox>

// A dialog with a plain text and a sign that tells its kind.
class CMessageBox final : public QMessageBox {
public:
    CMessageBox(QWidget* parent, const QString& title, const QString& text, Icon kind);
};
