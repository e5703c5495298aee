#pragma once

#include "OnlineParameterization/ViewFactory.h"
#include "UIFramework/Pages/PageFields.h"

// The strip on top of the pages: the alarms, service state and mode of the device, the name of the page, and the
// buttons Back, Dashboard and Sound.
class CViewHeader {
public:
    CViewHeader(std::int32_t viewId, QWidget& page, const QSize& size, const SPageContext& context);

    // What is known is shown at once; then the device is asked.
    void Activate();
    void RequestState();
    void OnParameter(std::uint32_t parameter); // has come from the device
    void Refresh();
    void Beep() const; // while there are alarms and the user wants to hear of them
    void ApplyTexts();
    const CPageFields& GetFields() const { return m_fields; }

private:
    void StoreMode(int mode);
    void ToggleSound();

    const SPageContext& m_context;
    const SPageRow m_page;
    CPageFields m_fields;
};

// The page and its entry in the navigation tree; nothing happens when it has none.
void ShowView(const IUIController& controller, std::int32_t viewId);
