#include "Frame/Window/MessageBox.h"

#include "UIFramework/Widgets/Look.h"

#include <QApplication>
#include <QEventLoop>
#include <QPainter>
#include <QWindow>

namespace {

QPixmap MakeSign(QMessageBox::Icon kind, qreal pixelRatio)
{
    constexpr int Size = 32;
    QPixmap picture(QSize(Size, Size) * pixelRatio);
    picture.setDevicePixelRatio(pixelRatio);
    picture.fill(Qt::transparent);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    const bool isWarning = kind == QMessageBox::Warning;
    painter.setBrush(kind == QMessageBox::Critical ? Colours::Alarm : isWarning ? Colours::Warning : Colours::Accent);
    painter.drawEllipse(1, 1, Size - 2, Size - 2);
    painter.setPen(isWarning ? Colours::Ink : Colours::Card);
    painter.setFont(GetLookFont(20, true));
    const char* sign = kind == QMessageBox::Question ? "?" : kind == QMessageBox::Information ? "i" : "!";
    painter.drawText(QRect(0, 0, Size, Size), Qt::AlignCenter, QString::fromLatin1(sign));
    return picture;
}

}

CMessageBox::CMessageBox(QWidget* parent, const QString& title, const QString& text, Icon kind)
    : QMessageBox(parent)
{
    setWindowTitle(title);
    setTextFormat(Qt::PlainText);
    setText(text);
    setIconPixmap(MakeSign(kind, devicePixelRatioF()));
    setStandardButtons(Ok);
    setModal(false);
}

int CMessageBox::Ask()
{
    QEventLoop loop;
    connect(this, &QDialog::finished, &loop, &QEventLoop::quit);
    qApp->installEventFilter(this);
    show();
    activateWindow();
    loop.exec();
    qApp->removeEventFilter(this);
    return result();
}

bool CMessageBox::eventFilter(QObject* object, QEvent* event)
{
    switch (event->type()) {
    case QEvent::MouseButtonPress:
    case QEvent::MouseButtonRelease:
    case QEvent::MouseButtonDblClick:
    case QEvent::Wheel:
    case QEvent::ContextMenu:
    case QEvent::KeyPress:
    case QEvent::KeyRelease:
    case QEvent::Shortcut: {
        const QWidget* behind = parentWidget()->window();
        const auto* widget = qobject_cast<QWidget*>(object);
        if (object != behind->windowHandle() && (widget == nullptr || widget->window() != behind))
            return false;
        raise();
        activateWindow();
        return true;
    }
    default:
        return QMessageBox::eventFilter(object, event);
    }
}
