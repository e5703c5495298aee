#pragma once

#include "Platform/Fdt/Controls.h"
#include "Platform/Text/Variant.h"
#include "UIFramework/Control/EditModel.h"

// What the edit models of all user interfaces have in common. A model overrides the events that it handles.
class CEditModelBase : public IUIEditModel, public IUIEventCallback {
public:
    void UpdateUI(std::int32_t, const _bstr_t&) override { }
    void Initialize(IUIController& controller, const ComPtr<IUnknown>& dtm, const _bstr_t& invokeId,
        const _bstr_t& progId) override;
    void Start() override { }
    void Stop() override { m_dtm.Reset(); }
    bool HandleEvent(CUIEventBase& event) override { return event.Accept(*this); }
    void ShowHelp(std::int32_t source) override; // for the shown page
    void SetUserLevel(const QString& userLevel) override { m_userLevel = userLevel; }
    // Nobody edits what another one has locked, and who is not known may only look.
    bool IsEditAllowed() const override;
    bool CanClose() override { return true; }
    void OnViewStateChanged(std::int32_t) override { }

    bool OnBitEnumSetEvent(CBitEnumSetEvent& event) override;
    bool OnComboBoxSetEvent(CComboBoxSetEvent& event) override;
    bool OnOptionSetEvent(COptionSetEvent& event) override;
    bool OnTextDataSetEvent(CTextDataSetEvent& event) override;
    bool OnGenericSetEvent(CGenericSetEvent& event) override;

protected:
    // The user has entered a valid value in a data-bound field, or chosen one.
    virtual bool SetValue(CUIEventBase&, const QString&, const QString&) { return false; }

    // Has the DTM print the data that the function shows, once the running event has ended.
    void RequestPrint(std::int32_t functionId) const;
    // In the frame's own dialog; both are keys of texts. A DTM without one shows nothing.
    void TellUser(const char* titleKey, const char* messageKey) const;
    // True for yes. No is suggested. The detail stands for %1; the last one is the answer where nobody can be asked.
    bool AskUser(
        const char* titleKey, const char* messageKey, const QString& detail = {}, bool isYesOtherwise = false) const;
    // Of an initialised model.
    IUIController& GetController() const { return *m_controller; }
    const ITextResource& GetTextResource() const { return m_controller->GetTextResource(); }
    QString GetDTMText(const QString& key) const { return GetTextResource().GetText(key); }
    // Null when the DTM does not have it, and after the stop.
    const ComPtr<IDTMBaseServices>& GetDtm() const { return m_dtm; }
    const _bstr_t& GetInvokeId() const { return m_invokeId; }
    // The context of the requests to the DTM.
    const _bstr_t& GetProgId() const { return m_progId; }
    const QString& GetUserLevel() const { return m_userLevel; }

private:
    void SetItem(const _bstr_t& name, const _variant_t& value) const;

    IUIController* m_controller = nullptr;
    ComPtr<IDTMBaseServices> m_dtm;
    _bstr_t m_invokeId;
    _bstr_t m_progId;
    QString m_userLevel;
};
