/*
 * Shows a line of small panes, each an icon with a label or a tip, followed by a free text. The
 * setters turn a state into an icon and a text id and pass both to Show, which remembers the id so
 * that ShowText can fetch the words again after a change of language. UpdateUI feeds the same
 * setters from a status document and leaves alone what the document does not mention. The
 * communication pane also depends on a timer, which delays the return to its idle icon.
 */
#include "UIFramework/Areas/StatusArea.h"

#include "DTM/Foundation/Text/Conversions.h"
#include "Platform/Fdt/Controls.h"
#include "UIFramework/Control/GlobalUtilities.h"
#include "UIFramework/Display/SharedIcon.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/Tips.h"

#include <QHBoxLayout>

#include <algorithm>
#include <utility>

namespace {

constexpr int StatusHeight = 22;
constexpr std::chrono::milliseconds ShortestCommunication(100);

IStatusArea::EConnection ReadConnection(const _bstr_t& state)
{
    using enum IStatusArea::EConnection;
    // An unknown word counts as Disconnected. Silent has no word here and can only be set through
    // SetConnectionState.
    return state == u"Online"      ? Connected
        : state == u"GoingOnline"  ? GoingOnline
        : state == u"GoingOffline" ? GoingOffline
        : state == u"Aborted"      ? Aborted
                                   : Disconnected;
}

IStatusArea::EDataSet ReadDataSet(const _bstr_t& state)
{
    using enum IStatusArea::EDataSet;
    return state == u"validModified"  ? ValidModified
        : state == u"invalidModified" ? InvalidModified
        : state == u"allDataLoaded"   ? AllDataLoaded
                                      : Default;
}

}

CStatusArea::CStatusArea(QWidget* parent, IUIController& controller)
    : QWidget(parent)
    , m_controller(controller)
{
    setProperty("kind", "page");
    setAttribute(Qt::WA_StyledBackground);
    setFixedHeight(StatusHeight);
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(5, 0, 5, 0);
    row->setSpacing(2);
    // AddPane appends to the layout, so the layout must exist by now and the order of these calls
    // is the order on screen.
    m_panes[Connection] = AddPane(120, true);
    m_panes[Communication] = AddPane(24, false);
    m_panes[Lock] = AddPane(140, true);
    for (const EPane pane : { DataSet, Modified, DirectMode, Device })
        m_panes[pane] = AddPane(24, false);
    m_text = new CLabel(this);
    // The length of the text does not count towards the width, so a long one cannot widen the
    // window; the stretch gives it the space that is left.
    m_text->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    row->addWidget(m_text, 1);
}

// The timer's callback uses this object, so it must not outlive it.
CStatusArea::~CStatusArea() { StopFading(); }

CStatusArea::SPane CStatusArea::AddPane(int width, bool hasText)
{
    auto* pane = new QWidget(this);
    pane->setMinimumWidth(width);
    pane->setSizePolicy(QSizePolicy::Fixed, QSizePolicy::Preferred); // as wide as its text needs
    auto* row = new QHBoxLayout(pane);
    row->setContentsMargins(0, 0, 4, 0);
    row->setSpacing(4);
    const SPane result { new CSharedIcon(pane), hasText ? new CLabel(pane) : nullptr };
    result.icon->setFixedSize(16, 16);
    row->addWidget(result.icon);
    if (hasText)
        row->addWidget(result.text, 1);
    else
        row->addStretch();
    layout()->addWidget(pane);
    return result;
}

void CStatusArea::Show(EPane pane, int icon, std::optional<std::uint32_t> textId)
{
    m_panes[pane].icon->SetIcon(icon);
    // Leaving out the id clears the former text. It is optional rather than 0 for none, because 0
    // is a real id, the one for Connected.
    m_panes[pane].textId = textId;
    ShowText(m_panes[pane]);
}

void CStatusArea::ShowText(const SPane& pane) const
{
    const QString text = pane.textId ? m_controller.GetTextResource().GetTextById(*pane.textId) : QString();
    if (pane.text != nullptr)
        pane.text->setText(text);
    else
        SetTip(*pane.icon, text);
}

void CStatusArea::SetText(const QString& text) { m_text->setText(text); }

void CStatusArea::SetConnectionState(EConnection state)
{
    switch (state) {
    case EConnection::Connected:
        return Show(Connection, CSharedIcons::Connected, 0);
    case EConnection::GoingOnline:
        return Show(Connection, CSharedIcons::GoingOnline);
    case EConnection::GoingOffline:
        return Show(Connection, CSharedIcons::GoingOffline);
    case EConnection::Aborted:
        return Show(Connection, CSharedIcons::Aborted);
    case EConnection::Silent:
        // Shares its icon with Aborted; the text tells them apart.
        return Show(Connection, CSharedIcons::Aborted, 33);
    case EConnection::Disconnected:
        return Show(Connection, CSharedIcons::Disconnected, 1);
    }
}

void CStatusArea::SetDataSetState(EDataSet state)
{
    switch (state) {
    case EDataSet::ValidModified:
        return Show(DataSet, CSharedIcons::Changed, 3);
    case EDataSet::InvalidModified:
        return Show(DataSet, CSharedIcons::Rejected, 4);
    case EDataSet::AllDataLoaded:
        return Show(DataSet, CSharedIcons::InStep, 5);
    case EDataSet::Default:
        // Same icon as AllDataLoaded, so only the tip differs.
        return Show(DataSet, CSharedIcons::InStep, 6);
    }
}

void CStatusArea::SetLockState(ELock state)
{
    switch (state) {
    case ELock::DataSet:
        return Show(Lock, CSharedIcons::DataSet, 8);
    case ELock::DataSetLocked:
        return Show(Lock, CSharedIcons::DataSetLocked, 9);
    case ELock::Device:
        return Show(Lock, CSharedIcons::Device, 10);
    case ELock::DeviceLocked:
        return Show(Lock, CSharedIcons::DeviceLocked, 11);
    case ELock::None:
        // Without an id, the words of the former lock vanish too.
        return Show(Lock, CSharedIcons::InStep);
    }
}

void CStatusArea::SetDeviceStatus(EDevice status)
{
    switch (status) {
    case EDevice::Failure:
        return Show(Device, CSharedIcons::Failure, 13);
    case EDevice::Check:
        return Show(Device, CSharedIcons::FunctionCheck, 14);
    case EDevice::OutOfSpecification:
        return Show(Device, CSharedIcons::OutOfSpecification, 15);
    case EDevice::Maintenance:
        return Show(Device, CSharedIcons::Maintenance, 16);
    case EDevice::Good:
        return Show(Device, CSharedIcons::Good, 17);
    case EDevice::None:
        return Show(Device, CSharedIcons::InStep);
    }
}

void CStatusArea::SetCommunicating(bool isCommunicating)
{
    // Comes first in both cases: a start must not be wiped out by the pending reset, and an end
    // begins the wait anew. If an exchange ends at 0 ms, the next starts at 50 and ends at 80, the
    // sign stays on until about 180.
    StopFading();
    if (isCommunicating)
        return Show(Communication, CSharedIcons::Exchanging, 7);
    // A short exchange is seen too, and several in a row do not flicker.
    m_fading = m_controller.GetClock().Start(ShortestCommunication, [this] {
        // Clears the id as well, so that a later StopFading does not name a timer that is done.
        StopFading();
        Show(Communication, CSharedIcons::InStep);
    });
}

// The id is set to 0 in the same step, so a timer is stopped once; with none pending, Stop
// receives 0.
void CStatusArea::StopFading() { m_controller.GetClock().Stop(std::exchange(m_fading, 0)); }

void CStatusArea::SetModifiedInDevice(bool isModified)
{
    if (isModified)
        Show(Modified, CSharedIcons::ChangedInDevice, 25);
    else
        Show(Modified, CSharedIcons::InStep);
}

void CStatusArea::SetDirectMode(bool isDirect)
{
    if (isDirect)
        Show(DirectMode, CSharedIcons::DirectMode, 26);
    else
        Show(DirectMode, CSharedIcons::InStep);
}

void CStatusArea::ShowStates(const IXMLDOMNodePtr& information)
{
    // The path starts with //, so it searches the whole document that the node belongs to, not
    // just the node and what lies below it. An empty result keeps the pane, but an unknown word
    // does change it.
    if (const _bstr_t state = CGlobalUtilities::GetNodeText(information, u"//@state"); !state.empty())
        SetConnectionState(ReadConnection(state));
    if (const _bstr_t state = CGlobalUtilities::GetNodeText(information, u"//@dataSetState"); !state.empty())
        SetDataSetState(ReadDataSet(state));
}

void CStatusArea::UpdateUI(std::int32_t kind, const _bstr_t& document)
{
    // Other kinds of update are not even parsed.
    const IXMLDOMNodePtr information
        = kind == ControlUpdate::StatusChanged ? CGlobalUtilities::CreateDocumentFromText(document) : nullptr;
    if (!information)
        return;
    // Fetches the words by the remembered ids; the free text has no id and stays as it was given.
    if (CGlobalUtilities::GetNodeText(information, u"//@languageChanged") == u"1")
        std::ranges::for_each(m_panes, [this](const SPane& pane) { ShowText(pane); });
    ShowStates(information);
    // Any value other than 1 ends the communication, while a missing one leaves the pane and its
    // timer alone.
    if (const _bstr_t value = CGlobalUtilities::GetNodeText(information, u"//@isCommunicating"); !value.empty())
        SetCommunicating(value == u"1");
    if (const _bstr_t value = CGlobalUtilities::GetNodeText(information, u"//@modifiedInDevice"); !value.empty())
        SetModifiedInDevice(CConversions::ToBool(value));
}
