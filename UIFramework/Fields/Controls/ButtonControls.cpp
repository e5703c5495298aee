#include "UIFramework/Fields/Controls/ButtonControls.h"

#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "UIFramework/Control/Events.h"
#include "UIFramework/Display/Picture.h"
#include "UIFramework/Display/SharedIcons.h"
#include "UIFramework/Pages/PageFields.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Tips.h"

#include <algorithm>

namespace {

constexpr int ButtonWidth = 180;
constexpr int ButtonHeight = 24;
constexpr std::int32_t NoAction = -1;
constexpr int LargestPicture = 2000;

std::int32_t ReadActionId(const IXMLDOMNodePtr& description)
{
    const _bstr_t text = CGlobalUtilities::GetNodeText(description, u"./@actionId");
    return text.empty() ? NoAction : std::int32_t(CGlobalUtilities::ToULong(text));
}

void FireAction(const CFdtControlBase& field, IUIController& controller, std::int32_t actionId)
{
    CActionEvent event(actionId, CActionEvent::Push, field.GetTag());
    controller.FireEvent(event);
}

// At least so wide, and more where the text needs it.
QSize GetButtonSize(QPushButton& button, int width)
{
    button.ensurePolished();
    return { std::max(width, button.fontMetrics().horizontalAdvance(button.text()) + 24), ButtonHeight };
}

}

CFdtButtonControl::CFdtButtonControl(const SFieldContext& context)
    : CFdtControlBase(context)
    , m_button(new CButton(&GetRoot()))
{
    SetLabel({});
    m_button->SetMain(GetTag() == u"ok");
    CFdtButtonControl::UpdateFromControlData(context.description);
    m_button->onClick
        = [this, actionId = ReadActionId(context.description)] { FireAction(*this, GetController(), actionId); };
}

void CFdtButtonControl::SetLabel(const QString& label)
{
    SetCaption(*m_button, label);
    m_button->resize(GetButtonSize(*m_button, ButtonWidth));
    GetRoot().resize(m_button->size());
}

void CFdtButtonControl::UpdateFromControlData(const IXMLDOMNodePtr& controlData)
{
    if (const auto tip = ReadText(controlData, u"./@tooltip"))
        SetTip(*m_button, *tip);
    ReadEnabled(controlData);
    if (const auto label = ReadText(controlData, u"./@label"))
        SetLabel(*label);
    ApplyEditability();
}

void CFdtButtonControl::ApplyEditability()
{
    // Whoever waits for a method must be able to give it up, also when the connection broke meanwhile.
    m_button->setEnabled(GetTag() == u"cancel" ? IsEnabledByData() : IsEditable());
}

CFdtLabelButtonControl::CFdtLabelButtonControl(const SFieldContext& context)
    : CDataControlBase(context)
    , m_button(new CButton(&GetRoot()))
{
    const QString text = CGlobalUtilities::GetNodeQString(context.description, u"./@buttonText");
    SetCaption(
        *m_button, text.isEmpty() ? GetController().GetTextResource().GetText(QStringLiteral("METHOD_START")) : text);
    SetEntry(*m_button, QSize(GetButtonSize(*m_button, EntryWidth).width(), RowHeight));
    m_button->onClick
        = [this, actionId = ReadActionId(context.description)] { FireAction(*this, GetController(), actionId); };
}

void CFdtLabelButtonControl::AllowEntry(bool isAllowed) { m_button->setEnabled(isAllowed); }

CFdtImageControl::CFdtImageControl(const SFieldContext& context)
    : CFdtControlBase(context)
    , m_picture(new CPicture(&GetRoot(), LargestPicture))
{
    CFdtImageControl::UpdateFromControlData(context.description);
    const std::int32_t actionId = ReadActionId(context.description);
    if (actionId == NoAction)
        return;
    m_picture->onClick = [this, actionId] {
        CActionEvent event(actionId); // its tag names a picture, no method
        if (IsEditable())
            GetController().FireEvent(event);
    };
}

void CFdtImageControl::UpdateFromControlData(const IXMLDOMNodePtr& controlData)
{
    ReadEnabled(controlData);
    const auto read = [&](const OLECHAR* attribute) {
        return int(std::min<std::uint32_t>(
            CGlobalUtilities::ToULong(CGlobalUtilities::GetNodeText(controlData, attribute)), LargestPicture));
    };
    const QSize size(read(u"./@width"), read(u"./@height"));
    const _bstr_t path = CGlobalUtilities::GetNodeText(controlData, u"./@imagePath");
    QPixmap picture = path.empty() ? CSharedIcons::GetIcon(read(u"./@resourceId")).pixmap(16)
                                   : CPicture::Load(MakeAbsolutePath(path));
    if (picture.isNull())
        return; // the one before stays
    if (!size.isEmpty())
        picture = picture.scaled(size, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    m_hasImage = true;
    m_picture->SetPicture(picture);
    GetRoot().resize(m_picture->size());
}
