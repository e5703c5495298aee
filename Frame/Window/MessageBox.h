#pragma once

#include <QMessageBox>

// A dialog with a plain text and a sign that tells its kind.
class CMessageBox final : public QMessageBox {
public:
    CMessageBox(QWidget* parent, const QString& title, const QString& text, Icon kind);

    // Returns with the user's answer. The parent's window takes no input meanwhile, but can be closed: behind a modal
    // dialog it could not.
    int Ask();

private:
    bool eventFilter(QObject* object, QEvent* event) override;
};
