#pragma once

#include "OnlineParameterization/Pages/ViewHeader.h"

// A page of the connected device: its own fields below the header that all of them have. While it is shown, the header
// follows the device.
class CDeviceView : public CApplicationViewBase {
public:
    CDeviceView(std::int32_t viewId, const SPageContext& context, const SPageText& table);

    void Activate() override;
    void OnUpdateUI(std::int32_t kind, const _bstr_t& text) override;
    void ApplyTexts() override;

protected:
    enum ETimer { BeepTimer = 1, HeaderTimer = 6 };

    void OnTimer(std::int32_t id) override;
    void OnAgeChanged() override;
    void showEvent(QShowEvent* event) override;
    // It has come from the device.
    virtual void OnParameter(std::uint32_t) { }
    // The device has not taken what was entered.
    virtual void OnWriteFailed(std::uint32_t) { }

    const SPageContext& GetContext() const { return m_context; }
    const CPageFields& GetFields() const { return m_fields; }
    const ITextResource& GetTexts() const { return GetController().GetTextResource(); }

private:
    CDeviceView(std::int32_t viewId, const SPageContext& context, const SPageTable& table);

    const SPageContext& m_context;
    CPageFields m_fields; // first, so that the Tab key comes to them first
    CViewHeader m_header;
};
