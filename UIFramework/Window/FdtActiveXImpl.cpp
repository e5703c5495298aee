/*
 * Takes a control through its life with a DTM. Init registers it, fills the window from the DTM's
 * information and starts the model; PrepareToRelease asks the model and then undoes this through
 * Disconnect, as the destructor does if nobody asked. UpdateUI hands notifications to the
 * controller, which holds them back during connecting and disconnecting. An object connects once
 * only, even if that failed.
 */
#include "UIFramework/Window/FdtActiveXImpl.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "UIFramework/Areas/IdentificationArea.h"
#include "UIFramework/Areas/NavigationArea.h"
#include "UIFramework/Areas/StatusArea.h"
#include "UIFramework/Control/GlobalUtilities.h"

#include <QDialog>

#include <algorithm>

CFdtActiveXImpl::CFdtActiveXImpl(const _bstr_t& progId, std::unique_ptr<IUIEditModel> model)
    : m_progId(progId)
    , m_controller(progId)
    , m_model(std::move(model))
    , m_window(new CControlWindow(m_controller))
{
    m_controller.SetWindow(m_window);
}

// Disconnect does nothing when PrepareToRelease already ran it. The window may have gone with a
// parent that the host gave it; the QPointer is null then, and deleting null does nothing.
CFdtActiveXImpl::~CFdtActiveXImpl()
{
    IgnoreFailureOf([&] { Disconnect(); });
    // The pages reach the controller and the model to their end.
    delete m_window.data();
}

HRESULT CFdtActiveXImpl::Init(BSTR invokeId, IDispatch* dtm, BSTR functionCall, VARIANT_BOOL* result)
{
    if (result == nullptr)
        return E_POINTER;
    *result = VARIANT_FALSE;
    const _bstr_t call = _bstr_t::FromBstr(functionCall);
    // A refusal is no COM error: the caller gets S_OK with a false result, and nothing has
    // changed.
    if (dtm == nullptr || m_wasConnected || call.View().find(u"x-schema:DTMFunctionCallSchema.xml") == call.View().npos)
        return S_OK;
    // Set before the first step, so that Disconnect also undoes an Init that failed halfway.
    m_isConnected = m_wasConnected = true;
    // What the DTM tells meanwhile needs a user interface that stands.
    const auto hold = m_controller.HoldNotifications();
    const bool succeeded = LogFailureOf(u"A user interface could not be opened.", HERE, [&] {
        m_invokeId = _bstr_t::FromBstr(invokeId);
        m_dtm = CDtmServices(ComPtr<IUnknown>(dtm));
        // Must come before ConnectModel, which looks up the device's name through this provider.
        m_controller.GetTextProvider().SetDtm(m_dtm);
        if (m_dtm.CanRegister())
            m_controller.SetDataSetLocked(m_dtm.Register(m_progId, m_invokeId, static_cast<IDtmActiveXControl*>(this)));
        ConnectModel(ComPtr<IUnknown>(dtm));
    });
    // Without a way to register, the user interface stands and runs all the same, but the result
    // is false.
    if (succeeded)
        *result = m_dtm.CanRegister() ? VARIANT_TRUE : VARIANT_FALSE;
    else
        Disconnect(); // the DTM would keep its data set locked
    return S_OK;
}

void CFdtActiveXImpl::ConnectModel(const ComPtr<IUnknown>& dtm)
{
    // Comes first, so that the model has its user level before Initialize and Start.
    ReadDTMInfo();
    if (m_model) {
        m_model->Initialize(m_controller, dtm, m_invokeId, m_progId);
        m_controller.SetEditModel(m_model.get());
        m_model->Start();
    }
    m_controller.PlaceSplitter();
    CNavigationArea& navigation = *m_window->navigationArea;
    // A negative ID means that no view is active: the root is selected only if the model's start
    // has not opened a view.
    if (auto* root = navigation.GetRootItem(); root != nullptr && m_controller.GetActiveViewId() < 0)
        navigation.SelectItem(root);
    navigation.FocusTree();
}

void CFdtActiveXImpl::ReadDTMInfo()
{
    const IXMLDOMDocument2Ptr information = CGlobalUtilities::CreateDocumentFromText(m_dtm.GetInformation());
    // Without a readable document the first line, the states and the user level stay as they are.
    if (!information)
        return;
    const QString name = CGlobalUtilities::GetNodeQString(information, u"//@name");
    m_window->identificationArea->SetFirstLine(m_controller.GetTextProvider().GetTextOrKey(name));
    m_window->statusArea->ShowStates(information);
    m_controller.ReadInformation(information);
    if (m_model)
        m_model->SetUserLevel(m_controller.GetUserLevel());
}

HRESULT CFdtActiveXImpl::PrepareToRelease(VARIANT_BOOL* result)
{
    if (result == nullptr)
        return E_POINTER;
    *result = VARIANT_FALSE;
    // The code that runs would lose its window.
    if (m_controller.IsBusy() || HasOpenDialog())
        return S_OK;
    // Stays true when CanClose throws, so a model that fails to answer does not keep the frame
    // open.
    bool canClose = true;
    LogFailureOf(u"A user interface cannot tell whether it may close.", HERE,
        [&] { canClose = !m_isConnected || !m_model || m_model->CanClose(); });
    if (!canClose)
        return S_OK;
    Disconnect();
    *result = VARIANT_TRUE;
    return S_OK;
}

bool CFdtActiveXImpl::HasOpenDialog() const
{
    // Both conditions count: a hidden dialog that is kept as a child does not block the release.
    return m_window != nullptr && std::ranges::any_of(m_window->findChildren<QDialog*>(), [](const QDialog* dialog) {
        return dialog->isModal() && dialog->isVisible();
    });
}

void CFdtActiveXImpl::Disconnect()
{
    if (!m_isConnected)
        return;
    // Cleared first, so that a call that comes back here from the steps below returns at once.
    m_isConnected = false;
    const auto hold = m_controller.HoldNotifications();
    // A failure of the model ends here, since the DTM must still be unregistered and its data set
    // unlocked.
    if (m_model)
        LogFailureOf(u"The logic of a user interface failed to stop.", HERE, [&] { m_model->Stop(); });
    m_controller.SetEditModel(nullptr);
    m_controller.RemoveAllViews();
    // Needs the invoke ID, the lock state and m_dtm, so the last two are reset only afterwards. A
    // data set that was never locked for this control is not unlocked.
    m_dtm.Unregister(m_invokeId, m_controller.IsDataSetLocked());
    m_controller.SetDataSetLocked(false);
    m_controller.GetTextProvider().SetDtm({});
    m_dtm = {};
}

HRESULT CFdtActiveXImpl::UpdateUI(LONG kind, VARIANT data)
{
    // Stays false when the data cannot be turned into text, so this too is answered with E_FAIL.
    bool succeeded = false;
    LogFailureOf(u"A notification of the DTM cannot be read.", HERE,
        [&] { succeeded = m_controller.OnUpdateUI(kind, _variant_t(data).ToText()); });
    return succeeded ? S_OK : E_FAIL;
}

HRESULT CFdtActiveXImpl::GetWidget(QWidget** widget)
{
    if (widget == nullptr)
        return E_POINTER;
    *widget = m_window;
    // The pointer is null once the widget was destroyed from outside; the caller then gets null
    // and E_UNEXPECTED.
    return m_window != nullptr ? S_OK : E_UNEXPECTED;
}
