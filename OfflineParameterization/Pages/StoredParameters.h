#pragma once

#include "DevicePages/PageMessage.h"
#include "DevicePages/ParameterFields.h"
#include "OfflineParameterization/Pages/StoredView.h"

namespace Offline {

struct SStoredPage {
    SPageText table;
    SParameterTable parameters;
    int hint = 0; // a text for those who may edit; 0: none
};

// A page that shows parameters of the data set. What the user has entered stays here until the edit model has it
// written.
class CStoredParameters : public CStoredView {
public:
    CStoredParameters(std::int32_t viewId, const SPageContext& context, const SStoredPage& page);

    void Activate() override;
    // Only what the user has changed. What is refused stays, and tells why.
    void OnApply() override;
    void RefreshControls() override;
    void ApplyTexts() override;
    // What the data set has taken could not be stored with the rest.
    void TakeBackMessage() { m_message.Clear(); }

protected:
    CParameterFields& GetParameters() { return m_parameters; }

private:
    QString Write(std::uint32_t parameter, const QString& value) const;

    QWidget* const m_hint; // null: none
    CParameterFields m_parameters;
    CPageMessage m_message;
};

}
