#include "OfflineParameterization/Pages/StoredView.h"

#include "UIFramework/Control/AreaInterfaces.h"
#include "UIFramework/Widgets/Button.h"

#include <algorithm>
#include <stdexcept>

namespace Offline {

namespace {

struct SStoredHeader {
    std::int32_t viewId;
    const char* title;
    std::int32_t backView = 0; // 0: no button
    const char* backTip = "";
};

constexpr SStoredHeader Headers[] = {
    { 1508, "PB INFORMATION", 3004, "TT_COM_BN_INFORMATION" },
    { 3000, "CONFIGURATION" },
    { 3001, "CUSTOM", 3000, "TT_COM_BN_CONFIGURATION" },
    { 3002, "POSITIONER", 3001, "TT_COM_BN_CUSTOM" },
    { 3003, "UNITS", 3001, "TT_COM_BN_CUSTOM" },
    { 3004, "INFORMATION", 3000, "TT_COM_BN_CONFIGURATION" },
    { 3006, "ACTUATOR", 3004, "TT_COM_BN_INFORMATION" },
    { 3007, "VALVE", 3004, "TT_COM_BN_INFORMATION" },
};

constexpr int BackButton = 1;

const SStoredHeader& FindHeader(std::int32_t viewId)
{
    const auto* header = std::ranges::find(Headers, viewId, &SStoredHeader::viewId);
    if (header == std::end(Headers))
        throw std::invalid_argument("There is no header for page " + std::to_string(viewId));
    return *header;
}

SPageTable MakeHeader(const SStoredHeader& header, const QSize& size)
{
    SPageTable table = ReadPageTable(R"(
page 447 48
label   - 10 27 250 13  title
button  1 389 26  50 15  "Back" icon:233
)");
    table.size = size;
    table.fields.front().caption = QString::fromLatin1(header.title);
    table.fields.back().tip = QString::fromLatin1(header.backTip);
    table.fields.back().isHidden = header.backView == 0;
    return table;
}

}

CStoredView::CStoredView(std::int32_t viewId, const SPageContext& context, const SPageText& table)
    : CApplicationViewBase(viewId, context.controller)
    , m_context(context)
    , m_fields(GetPage(), ReadPageTable(table), GetTexts())
    , m_header(GetPage(), MakeHeader(FindHeader(viewId), ReadPageTable(table).size), GetTexts())
{
    m_header.Get<CButton>(BackButton).onClick
        = [this, viewId] { GetController().GetNavigationArea()->SelectView(FindHeader(viewId).backView); };
}

void CStoredView::ApplyTexts()
{
    m_fields.ApplyTexts(GetTexts());
    m_header.ApplyTexts(GetTexts());
}

}
