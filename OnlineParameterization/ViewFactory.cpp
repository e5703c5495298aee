#include "OnlineParameterization/ViewFactory.h"

#include "OnlineParameterization/Configuration/ActuatorConfigurationView.h"
#include "OnlineParameterization/ControlFace.h"
#include "OnlineParameterization/Pages/MenuView.h"
#include "UIFramework/Widgets/Label.h"

#include <QVBoxLayout>

#include <algorithm>

namespace {

// A text in the place of a page.
class CTextView : public CApplicationViewBase {
public:
    CTextView(std::int32_t viewId, const SPageContext& context, const QString& textKey)
        : CApplicationViewBase(viewId, context.controller)
        , m_textKey(textKey)
        , m_text(new CLabel(&GetPage()))
    {
        m_text->setProperty("kind", "soft");
        m_text->setAlignment(Qt::AlignCenter);
        auto* column = new QVBoxLayout(&GetPage());
        column->addWidget(m_text);
        CTextView::ApplyTexts();
    }

    void Activate() override
    {
        CApplicationViewBase::Activate();
        EnablePageButtons(GetController(), false, false, false);
    }
    void ApplyTexts() override { m_text->setText(GetController().GetTextResource().GetText(m_textKey)); }

private:
    const QString m_textKey;
    CLabel* const m_text;
};

struct CRootView final : CTextView {
    CRootView(std::int32_t viewId, const SPageContext& context)
        : CTextView(viewId, context, QStringLiteral("ONLINE_CHOOSE_PAGE"))
    {
    }
};

struct CMissingView final : CTextView {
    CMissingView(std::int32_t viewId, const SPageContext& context)
        : CTextView(viewId, context, QStringLiteral("ONLINE_PAGE_NOT_AVAILABLE"))
    {
    }
};

struct SPage {
    std::int32_t viewId;
    std::unique_ptr<CApplicationViewBase> (*make)(std::int32_t viewId, const SPageContext& context);
};

template <class View> std::unique_ptr<CApplicationViewBase> Make(std::int32_t viewId, const SPageContext& context)
{
    return std::make_unique<View>(viewId, context);
}

constexpr SPage Pages[] = {
    { 0, Make<CRootView> }, { 1100, Make<CMissingView> }, // dashboard
    { 1200, Make<CMissingView> }, // alarms
    { 1201, Make<CMissingView> }, // digital output alarms
    { 1202, Make<CMissingView> }, // diagnostic alarms
    { 1203, Make<CMissingView> }, // alarm enabling
    { 1204, Make<CMissingView> }, // one alarm
    { 1300, Make<CMissingView> }, // diagnostics
    { 1301, Make<CMissingView> }, // histogram
    { 1302, Make<CMissingView> }, // trends
    { 1303, Make<CMissingView> }, // multi-step test
    { 1304, Make<CMissingView> }, // ramp test
    { 1305, Make<CMissingView> }, // partial stroke test
    { 1306, Make<CMissingView> }, // data logger
    { 1307, Make<CMissingView> }, // event log
    { 1400, Make<CMenuView> }, // calibration
    { 1401, Make<CMissingView> }, // automatic calibration
    { 1402, Make<CMissingView> }, // its settings
    { 1403, Make<CMissingView> }, // pressure sensors
    { 1404, Make<CMissingView> }, // setpoint current
    { 1405, Make<CMissingView> }, // position transmitter
    { 1500, Make<CMenuView> }, // configuration
    { 1501, Make<CMenuView> }, // custom
    { 1502, Make<CMissingView> }, // positioner
    { 1503, Make<CMissingView> }, // tuning
    { 1504, Make<CMissingView> }, // units
    { 1505, Make<CMenuView> }, // information
    { 1506, Make<CActuatorConfigurationView> }, // actuator
    { 1507, Make<CMissingView> }, // valve
    { 1508, Make<CMissingView> }, // bus
    { 1509, Make<CMissingView> }, // blocks
    { 1600, Make<CMenuView> }, // wizards
    { 1601, Make<CMissingView> }, // failure mode
};

}

std::unique_ptr<CApplicationViewBase> MakePage(std::int32_t viewId, const SPageContext& context)
{
    const auto* page = std::ranges::find(Pages, viewId, &SPage::viewId);
    return page != std::end(Pages) ? page->make(viewId, context) : nullptr;
}
