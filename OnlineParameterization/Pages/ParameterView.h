#pragma once

#include "DevicePages/ParameterFields.h"
#include "OnlineParameterization/Pages/DeviceView.h"

#include <QPointer>

#include <chrono>
#include <set>

struct SParameterPage {
    const char* table;
    SParameterTable parameters;
    std::chrono::milliseconds readDelay { 100 }; // after it is shown or has written
};

// A page that shows parameters of the device and writes them when the user applies. It can be edited once all values
// have come.
class CParameterView : public CDeviceView {
public:
    CParameterView(std::int32_t viewId, const SPageContext& context, const SParameterPage& page);

    void Activate() override;
    void Deactivate() override;
    void OnRead() override;
    void OnDefault() override;
    void OnApply() override;
    void ApplyTexts() override;
    void RefreshControls() override;

protected:
    void OnTimer(std::int32_t id) override;
    void OnParameter(std::uint32_t parameter) override;
    void OnWriteFailed(std::uint32_t parameter) override;
    // Enables what may be used now.
    virtual void UpdateEditability();

    bool IsLoaded() const { return m_isLoaded; }
    bool IsEditable() const { return m_isLoaded && GetController().IsEditAllowed(); }

private:
    enum ETimer { ReadTimer = 1000, SilenceTimer = 1001 };

    void BeginReading();
    void ReadLater();
    void Read();
    void OnSilence();
    void GiveUp();
    void ReturnFocus();
    void ShowActivity(const QString& text) const;
    QString Write(std::uint32_t parameter, const QString& value) const;

    const SParameterPage& m_page;
    CParameterFields m_parameters;
    std::set<std::uint32_t> m_missing; // requested, and not come yet
    QPointer<QWidget> m_lastField; // in which the user was before the fields were disabled
    bool m_isLoaded = false;
    bool m_isReading = false;
    bool m_hasAskedAgain = false;
};
