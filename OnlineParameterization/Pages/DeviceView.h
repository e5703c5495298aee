#pragma once

#include "OnlineParameterization/Pages/ViewHeader.h"
#include "UIFramework/Control/Timer.h"

#include <vector>

class CDeviceView;

// What a page has beside its fields and lets work by itself, such as a test that it follows. A member of the page: it
// hears what the page hears, and when the page is left it comes to rest.
class CPagePart {
public:
    explicit CPagePart(CDeviceView& page);
    CPagePart(const CPagePart&) = delete;
    CPagePart& operator=(const CPagePart&) = delete;

    virtual void OnActivate() { } // before the page has shown anything
    virtual void OnLeave() { }
    virtual void OnParameter(std::uint32_t) { }
    virtual void OnWritten(std::uint32_t) { }
    virtual void OnWriteFailed(std::uint32_t) { }
    virtual void OnDownload() { } // of the stored data set to the device has begun or ended
    virtual void Refresh() { } // the language, what the user may do, or whether the device answers has changed
    virtual bool IsNeeded() const { return false; } // knows what the user has to see: the page stays

protected:
    ~CPagePart() = default;

    CDeviceView& GetPage() const { return m_page; }
    CPageFields& GetFields() const;
    const SPageContext& GetContext() const;

private:
    CDeviceView& m_page;
};

// Calls of a page, or of one of its parts, that are still to come; none does when the page has been left.
class CPageTimer final : public CPagePart, public CTimer {
public:
    explicit CPageTimer(CDeviceView& page);

    // Not while the frame shows something else.
    void CallEachWhileVisible(CClock::Duration period, std::function<void()> function);
    void OnLeave() override { Stop(); }
};

// A page of the connected device: its own fields below the header that all of them have. While it is shown, the header
// follows the device.
class CDeviceView : public CApplicationViewBase {
public:
    CDeviceView(std::int32_t viewId, const SPageContext& context, const SPageText& table);

    void Activate() override;
    void Deactivate() override;
    void OnUpdateUI(std::int32_t kind, const _bstr_t& text) override;
    void ApplyTexts() override;
    void RefreshControls() override;
    bool IsNeeded() const override;
    void ShowAges() override;
    bool HasOverdueValues() const override;

    const SPageContext& GetContext() const { return m_context; }

protected:
    void OnAgeChanged() override;
    void showEvent(QShowEvent* event) override;
    // It has come from the device.
    virtual void OnParameter(std::uint32_t) { }
    // The device has not taken what was entered.
    virtual void OnWriteFailed(std::uint32_t) { }

    const CPageFields& GetFields() const { return m_fields; }
    CPageFields& GetFields() { return m_fields; }
    const ITextResource& GetTexts() const { return GetController().GetTextResource(); }

private:
    friend CPagePart;

    CDeviceView(std::int32_t viewId, const SPageContext& context, const SPageTable& table);

    const SPageContext& m_context;
    CPageFields m_fields; // first, so that the Tab key comes to them first
    CViewHeader m_header;
    std::vector<CPagePart*> m_parts;
    CPageTimer m_headerRefresh;
    CPageTimer m_beep;
};
