/*
 * Builds a page from two field sets: its own table and a header with the title and the Back
 * button, which selects the parent page. The number of the view must have a row in GetPages(),
 * since the constructor takes the result of the lookup without an alternative.
 */
#include "OfflineParameterization/Pages/StoredView.h"

#include "UIFramework/Control/AreaInterfaces.h"
#include "UIFramework/Widgets/Button.h"

namespace Offline {

namespace {

constexpr int BackButton = 1;

SPageTable MakeHeader(const SPageRow& page, const QSize& size)
{
    SPageTable table = ReadPageTable(R"(
page 447 48
label   - 10 27 250 13  title upper
button  1 389 26  50 15  "Back" icon:233
)");
    table.size = size;
    // front() and back() rely on the label being the first field above and the button the last.
    table.fields.front().caption = QString::fromLatin1(page.GetTitle());
    table.fields.back().tip = QString::fromLatin1(FindPage(GetPages(), page.parent).value().backTip);
    table.fields.back().isHidden = page.parent == 0;
    return table;
}

}

CStoredView::CStoredView(std::int32_t viewId, const SPageContext& context, const SPageText& table)
    : CApplicationViewBase(viewId, context.controller)
    , m_context(context)
    , m_page(FindPage(GetPages(), viewId).value())
    , m_fields(GetPage(), ReadPageTable(table), GetTexts())
    , m_header(GetPage(), MakeHeader(m_page, ReadPageTable(table).size), GetTexts())
{
    m_header.Get<CButton>(BackButton).onClick
        = [this] { GetController().GetNavigationArea()->SelectView(m_page.parent); };
}

void CStoredView::ApplyTexts()
{
    m_fields.ApplyTexts(GetTexts());
    m_header.ApplyTexts(GetTexts());
}

}
