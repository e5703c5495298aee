#include "OnlineParameterization/ControlFace.h"

#include "Platform/Text/Variant.h"
#include "UIFramework/Areas/AreaInterfaces.h"
#include "UIFramework/Display/SharedIcons.h"
#include "UIFramework/Pages/PageFields.h"
#include "UIFramework/Widgets/Look.h"

#include <QTreeWidgetItem>

#include <vector>

namespace {

struct SEntry {
    int level;
    const char* label; // in English; also the key of its translation
    std::int32_t viewId;
};

constexpr SEntry Tree[] = {
    { 0, "Y6 PA", 0 },
    { 1, "Dashboard", 1100 },
    { 1, "Alarms", 1200 },
    { 2, "Alarm Enabling Configuration", 1203 },
    { 2, "Digital Output Alarm Configuration", 1201 },
    { 2, "Diagnostic Alarm Configuration", 1202 },
    { 1, "Diagnostics", 1300 },
    { 2, "Histogram", 1301 },
    { 2, "Trends", 1302 },
    { 2, "Multi Step Test", 1303 },
    { 2, "Ramp Test", 1304 },
    { 2, "Partial Stroke Test", 1305 },
    { 2, "Data Logger", 1306 },
    { 2, "Event Log", 1307 },
    { 1, "Calibration", 1400 },
    { 2, "Automatic Calibration", 1401 },
    { 3, "Automatic Calibration Settings", 1402 },
    { 2, "Pressure Sensors Calibration", 1403 },
    { 1, "Configuration", 1500 },
    { 2, "Custom", 1501 },
    { 3, "Positioner", 1502 },
    { 3, "Tuning", 1503 },
    { 3, "Units", 1504 },
    { 2, "Information", 1505 },
    { 3, "Actuator", 1506 },
    { 3, "Valve", 1507 },
    { 3, "PB Information", 1508 },
    { 3, "PB Block Information", 1509 },
    { 2, "Wizards", 1600 },
    { 3, "Failure Mode", 1601 },
};

}

void CControlFace::BuildNavigationLayout()
{
    InitActionArea();
    InitIdentificationArea();
    InitToolbar();
    INavigationArea& navigation = *m_controller.GetNavigationArea();
    const bool isNew = navigation.GetRootItem() == nullptr;
    std::vector<QTreeWidgetItem*> parents = { nullptr }; // of each level
    for (const SEntry& entry : Tree) {
        QString label = TranslateCaption(m_controller.GetTextResource(), QString::fromLatin1(entry.label));
        if (entry.level == 0)
            label += u' ' + GetText("ID_ONLINE_SUFFIX");
        parents.resize(std::size_t(entry.level) + 1);
        // Entries that are there keep what is open and selected.
        auto* item = navigation.FindItemByViewId(entry.viewId);
        if (item != nullptr)
            item->setText(0, label);
        else
            item = navigation.AddEntry(entry.viewId, label, parents.back()).item;
        parents.push_back(item);
    }
    if (isNew)
        navigation.ExpandAll();
}

void CControlFace::ShowView(std::int32_t viewId)
{
    if (!m_controller.GetNavigationArea()->SelectView(viewId))
        m_controller.ActivateView(viewId);
}

void CControlFace::ShowNavigation(bool show)
{
    m_controller.HideToolbar(!show);
    m_controller.HideNavigationArea(!show || m_isTreeUnwanted);
}

void CControlFace::ToggleNavigationArea()
{
    m_isTreeUnwanted = !m_isTreeUnwanted;
    m_controller.HideNavigationArea(m_isTreeUnwanted);
    InitToolbar();
}

void CControlFace::InitToolbar()
{
    IToolbarArea& toolbar = *m_controller.GetToolbarArea();
    const struct {
        EAction action;
        int icon;
        const char* tip;
    } buttons[] = {
        { ToggleTree, m_isTreeUnwanted ? CSharedIcons::ShowTree : CSharedIcons::HideTree,
            m_isTreeUnwanted ? "ONLINE_SHOW_TREE" : "ONLINE_HIDE_TREE" },
        { Print, CSharedIcons::Print, "TOOLBAR_PRINT_UI" },
        { Help, CSharedIcons::Help, "ONLINE_SHOW_HELP" },
    };
    for (const auto& button : buttons)
        toolbar.DeleteButton(button.action);
    for (const auto& button : buttons)
        toolbar.AddButtonIcon(
            button.action, CSharedIcons::GetIcon(button.icon), IToolbarArea::EButton::Push, GetText(button.tip));
}

void CControlFace::InitActionArea()
{
    IActionArea& actions = *m_controller.GetActionArea();
    constexpr std::pair<EAction, const char*> buttons[] = { { Read, "BUTTON_LABEL_READ" },
        { Default, "BUTTON_LABEL_DEFAULT" }, { Apply, "BUTTON_LABEL_APPLY" }, { Close, "BUTTON_LABEL_CLOSE" } };
    for (const auto& [action, key] : buttons) {
        if (!actions.SetButtonText(action, GetText(key))) {
            actions.AddButton(action, GetText(key), IActionArea::EAlignment::Right);
            actions.EnableButton(action, action == Close);
        }
    }
    actions.SetMainButton(Apply);
    if (!actions.SetCaptionBitmap(GetItem(u"BrandLogoPath"))) {
        QFont font(QStringLiteral("Liberation Sans"));
        font.setPixelSize(16);
        font.setBold(true);
        actions.SetCaptionText(QStringLiteral("Y6 PA"), font, Colours::Ink);
    }
    IStatusArea& status = *m_controller.GetStatusArea();
    status.SetLockState(IStatusArea::ELock::Device);
    status.SetDirectMode(true);
}

void CControlFace::InitIdentificationArea()
{
    IIdentificationArea& identification = *m_controller.GetIdentificationArea();
    identification.SetLinkImageFile(GetItem(u"CompanyLogoPath"), {});
    identification.SetImageFile(GetItem(u"DeviceImagePath"));
    identification.SetSecondLine(ToQString(GetItem(u"DeviceCategory")));
    identification.SetThirdLine(ToQString(GetItem(u"Manufacturer")));
}

_bstr_t CControlFace::GetItem(const _bstr_t& name) const
{
    _variant_t value;
    return SUCCEEDED(m_dtm->GetItem(name.GetBSTR(), &value)) ? value.ToText() : _bstr_t();
}

QString CControlFace::GetText(const char* key) const
{
    return m_controller.GetTextResource().GetText(QString::fromLatin1(key));
}

void EnablePageButtons(const IUIController& controller, bool read, bool setDefault, bool apply)
{
    IActionArea* actions = controller.GetActionArea();
    if (actions == nullptr)
        return;
    const bool mayEdit = controller.IsEditAllowed();
    actions->EnableButton(CControlFace::Read, read);
    actions->EnableButton(CControlFace::Default, setDefault && mayEdit);
    actions->EnableButton(CControlFace::Apply, apply && mayEdit);
}
