#include "UIFramework/Fields/Controls/FdtControlBase.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "UIFramework/Pages/ApplicationViewBase.h"

namespace {

std::int32_t ReadNumber(const IXMLDOMNodePtr& description, const OLECHAR* query, std::int32_t otherwise)
{
    const _bstr_t text = CGlobalUtilities::GetNodeText(description, query);
    return text.empty() ? otherwise : CConversions::ToInt32(text);
}

std::int32_t ReadControlId(const IXMLDOMNodePtr& description, IUIController& controller)
{
    const auto id
        = std::int32_t(CGlobalUtilities::ToULong(CGlobalUtilities::GetNodeText(description, u"./@controlId")));
    return id != 0 ? id : controller.TakeControlId();
}

std::int32_t ReadColumn(const IXMLDOMNodePtr& description)
{
    std::int32_t column = 1;
    IgnoreFailureOf([&] { column = ReadNumber(description, u"./Location/@column", 0); });
    return column;
}

}

CFdtControlBase::CFdtControlBase(const SFieldContext& context)
    : m_view(context.view)
    , m_controller(context.controller)
    , m_tag(CGlobalUtilities::GetNodeQString(context.description, u"./@tag"))
    , m_isReadOnly(CGlobalUtilities::GetNodeText(context.description, u"./@enabled", u"1") != u"1")
    , m_controlId(ReadControlId(context.description, context.controller))
    , m_root(std::make_unique<QWidget>(&context.view.GetPage()))
{
    const IXMLDOMNodePtr& description = context.description;
    SetNewRow(CGlobalUtilities::GetNodeText(description, u"./Location/@newRow") != u"0");
    SetColumn(ReadColumn(description));
    SetLayoutHint(ReadNumber(description, u"./@groupType", 0));
    const auto read = [&](const OLECHAR* query) {
        return std::int32_t(CGlobalUtilities::ToULong(CGlobalUtilities::GetNodeText(description, query)));
    };
    m_root->move(read(u"./Location/@x"), read(u"./Location/@y"));
    m_root->show();
}

CFdtControlBase::~CFdtControlBase() = default;

QSize CFdtControlBase::GetSize() const { return m_root->isHidden() ? QSize(0, 0) : m_root->size(); }
QPoint CFdtControlBase::GetPosition() const { return m_root->pos(); }
void CFdtControlBase::MoveTo(const QPoint& corner) { m_root->move(corner); }

bool CFdtControlBase::IsEditable() const { return IsEnabledByData() && m_controller.IsEditAllowed(); }

QSize CFdtControlBase::ReadSize(const IXMLDOMNodePtr& description, const QSize& usual)
{
    const std::int32_t width = ReadNumber(description, u"./OverwriteSize/@controlWidth", 0);
    const std::int32_t height = ReadNumber(description, u"./OverwriteSize/@controlHeight", 0);
    return { width > 0 ? width : usual.width(), height > 0 ? height : usual.height() };
}

std::optional<QString> CFdtControlBase::ReadText(const IXMLDOMNodePtr& node, const OLECHAR* attribute)
{
    const IXMLDOMNodePtr found = node->selectSingleNode(attribute);
    return found ? std::optional(ToQString(found->text())) : std::nullopt;
}

bool CFdtControlBase::ReadFlag(const IXMLDOMNodePtr& node, const OLECHAR* attribute, bool otherwise)
{
    const IXMLDOMNodePtr found = node->selectSingleNode(attribute);
    return found ? CConversions::ToBool(found->text()) : otherwise;
}

void CFdtControlBase::ReadVisible(const IXMLDOMNodePtr& controlData)
{
    m_root->setVisible(ReadFlag(controlData, u"./@visible", true));
}
