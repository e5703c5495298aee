/*
 * Shows a band with a caption on the left and groups of buttons at both ends, and passes what the
 * user does to the controller: clicks as action events, F1 as a request for help. Buttons are kept
 * by id in m_buttons, and calls for an id that is not there answer false. The caption is either a
 * picture or a text, so setting one takes the other away.
 */
#include "UIFramework/Areas/ActionArea.h"

#include "UIFramework/Display/Picture.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Label.h"

#include <QBitmap>
#include <QFontInfo>
#include <QHBoxLayout>
#include <QKeyEvent>

namespace {

constexpr int ActionHeight = 45;
// Both the height of the caption picture and the upper limit for the caption's font.
constexpr int CaptionHeight = 26;
constexpr int Distance = 10;
constexpr QSize ButtonSize(100, 28);

QHBoxLayout* AddGroup(QHBoxLayout& row)
{
    // Made without a parent; addLayout hands it to the row, which then owns it.
    auto* group = new QHBoxLayout;
    group->setSpacing(Distance);
    row.addLayout(group);
    return group;
}

}

CActionArea::CActionArea(QWidget* parent, IUIController& controller)
    : QWidget(parent)
    , m_controller(controller)
    , m_captionPicture(new CPicture(this, CaptionHeight))
    , m_captionText(new CLabel(this))
{
    setProperty("kind", "band");
    // A subclass of QWidget paints the background from a style sheet only with this attribute.
    setAttribute(Qt::WA_StyledBackground);
    setFixedHeight(ActionHeight);
    m_captionText->hide();
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(Distance, 0, Distance, 0);
    row->setSpacing(Distance);
    row->addWidget(m_captionPicture);
    row->addWidget(m_captionText);
    m_left = AddGroup(*row);
    // Takes up the spare width and so pushes the right group to the far edge.
    row->addStretch();
    m_right = AddGroup(*row);
}

bool CActionArea::AddButton(std::int32_t id, const QString& text, EAlignment alignment)
{
    // An id in use keeps its button as it is, with its text and side unchanged.
    if (m_buttons.contains(id))
        return false;
    auto* button = new CButton(this, text);
    // Only a minimum, so a long text can widen the button, while the height stays fixed.
    button->setMinimumWidth(ButtonSize.width());
    button->setFixedHeight(ButtonSize.height());
    button->onClick = [this, id] {
        CActionEvent event(id);
        m_controller.FireEvent(event);
    };
    (alignment == EAlignment::Left ? m_left : m_right)->addWidget(button);
    m_buttons[id] = button;
    return true;
}

CButton* CActionArea::Find(std::int32_t id) const
{
    const auto found = m_buttons.find(id);
    return found != m_buttons.end() ? found->second : nullptr;
}

bool CActionArea::RemoveButton(std::int32_t id)
{
    CButton* button = Find(id);
    if (button == nullptr)
        return false;
    // Leaves the map first, so the id is free for a new button while the old one still waits for
    // its deletion.
    m_buttons.erase(id);
    // Must come before hide, as Qt passes the focus of a widget being hidden on to the next one.
    button->clearFocus();
    button->hide();
    button->deleteLater(); // its click may be what removes it
    return true;
}

bool CActionArea::EnableButton(std::int32_t id, bool enable)
{
    CButton* button = Find(id);
    if (button == nullptr)
        return false;
    // Else it goes on to the next button, and the Enter key would close the user interface.
    if (!enable && button->hasFocus())
        button->clearFocus();
    button->setEnabled(enable);
    return true;
}

bool CActionArea::SetButtonText(std::int32_t id, const QString& text)
{
    CButton* button = Find(id);
    if (button != nullptr)
        button->setText(text);
    return button != nullptr;
}

bool CActionArea::SetMainButton(std::int32_t id)
{
    // Goes through all buttons so that at most one is the main one. An unknown id takes the mark
    // from every button and returns false.
    for (const auto& [other, button] : m_buttons)
        button->SetMain(other == id);
    return m_buttons.contains(id);
}

void CActionArea::EnableAllButtons(bool enable)
{
    // Uses EnableButton rather than setEnabled, so that a focused button gives up the focus here
    // too.
    for (const auto& [id, button] : m_buttons)
        EnableButton(id, enable);
}

void CActionArea::RemoveAllButtons()
{
    // RemoveButton erases from the map, so the first entry is taken anew each time instead of
    // iterating over it.
    while (!m_buttons.empty())
        RemoveButton(m_buttons.begin()->first);
}

bool CActionArea::SetCaptionBitmap(const _bstr_t& path)
{
    QPixmap picture = CPicture::Load(path);
    // A picture that cannot be loaded leaves the present caption untouched.
    if (picture.isNull())
        return false;
    // What has the colour of its corner is its background.
    if (!picture.hasAlphaChannel())
        picture.setMask(picture.createMaskFromColor(picture.toImage().pixelColor(0, 0)));
    m_captionText->hide();
    m_captionPicture->SetPicture(picture);
    return true;
}

// The font goes into the label's own style sheet, with QFontInfo giving its size in pixels even if
// it was set in points. The size is capped at CaptionHeight, so a font of 40 pixels is shown with
// 26.
void CActionArea::SetCaptionText(const QString& text, const QFont& font, const QColor& colour)
{
    m_captionPicture->SetPicture({});
    m_captionText->setText(text);
    // The window's sheet would hide a font that is set directly.
    m_captionText->setStyleSheet(QStringLiteral("font: %1 %2px \"%3\"; color: %4;")
                                     .arg(font.weight())
                                     .arg(qMin(QFontInfo(font).pixelSize(), CaptionHeight))
                                     .arg(font.family(), colour.name()));
    // A hidden label takes no room in the row, so an empty text leaves no gap.
    m_captionText->setVisible(!text.isEmpty());
}

void CActionArea::keyPressEvent(QKeyEvent* event)
{
    if (event->key() == Qt::Key_F1)
        m_controller.ShowHelp(std::int32_t(EHelpSource::ActionArea));
    else
        QWidget::keyPressEvent(event);
}
