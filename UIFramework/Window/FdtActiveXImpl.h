#pragma once

#include "Platform/Com/ComObject.h"
#include "Platform/Fdt/Controls.h"
#include "UIFramework/Window/HostedWidget.h"
#include "UIFramework/Window/UIController.h"

// The frame of a user interface, which an FDT frame application hosts: binds it to a DTM, registers it there and hands
// it the DTM's notifications. A control derives from it with its name and its edit model:
//
//     CUICtrl::CUICtrl() : CFdtActiveXImpl(u"Y6OnlineParameterization.UICtrl", std::make_unique<CEditModel>()) { }
//
// On the thread of the window toolkit, which must be an apartment.
class CFdtActiveXImpl : public ComObject<IDtmActiveXControl, IUpdateUI, IHostedWidget> {
public:
    CFdtActiveXImpl(const _bstr_t& progId, std::unique_ptr<IUIEditModel> model);

    // Once. The result is false when the DTM does not know this control afterwards. Without the data set's lock it
    // runs, but lets nobody edit.
    HRESULT Init(BSTR invokeId, IDispatch* dtm, BSTR functionCall, VARIANT_BOOL* result) override;
    // False while something runs that must not be cut off, or a question to the user is open.
    HRESULT PrepareToRelease(VARIANT_BOOL* result) override;
    // E_FAIL when a part of the user interface failed; the others have the notification all the same.
    HRESULT UpdateUI(LONG kind, VARIANT data) override;
    HRESULT GetWidget(QWidget** widget) override;

    CUIController& GetController() { return m_controller; }

protected:
    ~CFdtActiveXImpl() override;

private:
    void ConnectModel(const ComPtr<IUnknown>& dtm);
    void ReadDTMInfo();
    void Disconnect();
    bool HasOpenDialog() const;

    const _bstr_t m_progId;
    CUIController m_controller;
    const std::unique_ptr<IUIEditModel> m_model;
    QPointer<CControlWindow> m_window;
    CDtmServices m_dtm;
    _bstr_t m_invokeId;
    bool m_isConnected = false;
    bool m_wasConnected = false;
};
