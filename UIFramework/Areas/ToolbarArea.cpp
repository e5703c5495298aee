/*
 * Fills a bar with small icon buttons, each known by its command number. Buttons made from a
 * picture file go through AddButtonIcon like the others, so the same rules hold for both. Click
 * turns a press into an event for the controller, and the map keeps each button's tip for the time
 * when it is enabled again.
 */
#include "UIFramework/Areas/ToolbarArea.h"

#include "UIFramework/Display/Picture.h"
#include "UIFramework/Widgets/Notice.h"
#include "UIFramework/Widgets/Tips.h"

#include <QBitmap>
#include <QHBoxLayout>
#include <QToolButton>

namespace {

constexpr int ToolbarHeight = 25;
constexpr int LongestTip = 255;
constexpr std::uint32_t DisabledTip = 27;

QString CutTip(const QString& text)
{
    // A text of 300 characters becomes 258: the first 255 and three dots. One of exactly 255 stays
    // whole.
    return text.size() > LongestTip ? text.left(LongestTip) + QStringLiteral("...") : text;
}

}

CToolbarArea::CToolbarArea(QWidget* parent, IUIController& controller)
    : QWidget(parent)
    , m_controller(controller)
    , m_row(new QHBoxLayout(this))
{
    setProperty("kind", "band");
    setAttribute(Qt::WA_StyledBackground);
    setFixedHeight(ToolbarHeight);
    m_row->setContentsMargins(5, 1, 5, 1);
    m_row->setSpacing(4);
    m_row->setAlignment(Qt::AlignLeft);
}

void CToolbarArea::AddButtonIcon(std::int32_t command, const QIcon& icon, EButton type, const QString& text)
{
    // Without an icon there is no button, and for a command already present the first one stays as
    // it is.
    if (icon.isNull() || m_buttons.contains(command))
        return;
    auto* button = new QToolButton(this);
    button->setFocusPolicy(Qt::NoFocus); // a click leaves the focus on the page
    button->setFixedSize(22, 22);
    button->setIconSize(QSize(16, 16));
    button->setIcon(icon);
    button->setCheckable(type != EButton::Push);
    button->setChecked(type == EButton::Checked);
    SetTip(*button, CutTip(text));
    connect(button, &QToolButton::clicked, this, [this, command, button] { Click(command, *button); });
    m_row->addWidget(button);
    // The tip is kept here because EnableButton replaces the one on the widget while the button is
    // disabled.
    m_buttons[command] = { button, CutTip(text) };
}

void CToolbarArea::AddButtonBitmapFile(std::int32_t command, const _bstr_t& path, EButton type, const QString& text)
{
    QPixmap picture = CPicture::Load(path);
    // In a picture without transparency, black is taken as the background and made transparent.
    if (!picture.isNull() && !picture.hasAlphaChannel())
        picture.setMask(picture.createMaskFromColor(Qt::black));
    AddButtonIcon(command, picture.isNull() ? QIcon() : QIcon(picture), type, text);
}

void CToolbarArea::Click(std::int32_t command, const QToolButton& button)
{
    RunHandler(this, [&] {
        CActionEvent event(command,
            !button.isCheckable()    ? CActionEvent::Push
                : button.isChecked() ? CActionEvent::Checked
                                     : CActionEvent::Unchecked);
        m_controller.FireEvent(event);
    });
}

bool CToolbarArea::DeleteButton(std::int32_t command)
{
    const auto found = m_buttons.find(command);
    if (found == m_buttons.end())
        return false;
    // The widget lives on until the event loop deletes it, so it is hidden now; its command is
    // free again at once.
    found->second.widget->hide();
    found->second.widget->deleteLater(); // its click may be what deletes it
    m_buttons.erase(found);
    return true;
}

bool CToolbarArea::EnableButton(std::int32_t command, bool enable)
{
    const auto found = m_buttons.find(command);
    if (found == m_buttons.end())
        return false;
    const auto& [widget, text] = found->second;
    widget->setEnabled(enable);
    SetTip(*widget, enable ? text : m_controller.GetTextResource().GetTextById(DisabledTip));
    return true;
}

void CToolbarArea::AddSeparator()
{
    // Separators are not in the map, so DeleteButton cannot reach them.
    auto* line = new QWidget(this);
    line->setProperty("kind", "lines");
    line->setAttribute(Qt::WA_StyledBackground);
    line->setFixedSize(1, 17);
    m_row->addWidget(line);
}
