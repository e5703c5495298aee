#pragma once

#include "DevicePages/PageMessage.h"
#include "DevicePages/ParameterFields.h"
#include "OnlineParameterization/Pages/DeviceView.h"

#include <QPointer>

#include <chrono>
#include <set>

struct SParameterPage {
    SPageText table;
    SParameterTable parameters;
    std::chrono::milliseconds readDelay { 100 }; // after it is shown or has written
    bool canObserversRead = false; // again, with Read; a page without inputs always can
};

// A page that shows parameters of the device and writes those that the user has changed. It can be edited once all
// values have come. What the user has entered stays through everything but Read, which takes it back. Most pages are
// this class with tables of their own; the others override what is different.
class CParameterView : public CDeviceView {
public:
    CParameterView(std::int32_t viewId, const SPageContext& context, const SParameterPage& page);

    void Activate() override;
    void OnUpdateUI(std::int32_t kind, const _bstr_t& text) override;
    void OnRead() override;
    void OnDefault() override;
    void OnApply() override { Apply(0); }
    void ApplyTexts() override;
    void RefreshControls() override;

protected:
    void OnAgeChanged() override;
    void OnParameter(std::uint32_t parameter) override;
    void OnWriteFailed(std::uint32_t parameter) override;
    // Asks for these; for pages that have to tell the device something first.
    virtual void RequestReads(const std::vector<std::uint32_t>& parameters);
    // Has these written, whose new values are all entered.
    virtual void RequestWrites(const std::vector<std::uint32_t>& parameters);
    // Enters what the user has changed in fields without a parameter, and adds those whose writes it takes. The fields
    // hold it once ShowValue says so.
    virtual CParameterFields::SOutcome EnterOwn(int /*applyButton*/, std::vector<std::uint32_t>& /*entered*/)
    {
        return {};
    }
    // The device holds something else.
    void OnOwnWriteFailed(int field);
    // The device has told it: what only seemed to have failed counts as written.
    void ShowOwn(int field, const QString& value);
    // Something was applied, and the user has changed nothing since.
    bool HasOutcome() const { return m_written.accepted + m_written.refused > 0; }
    // The other fields can be used without it when the device does not tell it.
    virtual bool CanDoWithout(std::uint32_t /*parameter*/) const { return false; }
    // Enables what may be used now.
    virtual void UpdateEditability();

    // The group of a button of the page, or what belongs to the Apply of the window (0). Then the group is read again.
    void Apply(int applyButton);
    // What became of the entries: the page is about to tell of something else.
    void ForgetOutcome();
    // Soon; without a button, all of them.
    void ReadLater(std::optional<int> applyButton = {});

    // The fields show other parameters from now on, which have to be read yet. The table outlives them; the former
    // one is no longer needed.
    void ShowTable(const SParameterTable& table);
    // A long way to what is requested: the wait for it begins anew.
    void OnReadProgress();

    CParameterFields& GetParameters() { return *m_parameters; }
    CPageMessage& GetMessage() { return m_message; }
    bool IsLoaded() const;
    bool IsReading() const { return m_stage == EStage::Reading; }
    bool CanRead() const; // with the button
    bool IsEditable() const { return IsLoaded() && GetController().IsEditAllowed(); }

private:
    enum class EStage {
        Unread, // or not everything could be read
        Reading, // also while it has to wait with that
        Loaded
    };

    void UseTable(const SParameterTable& table);
    void ConnectApplyButtons();
    void ReadAnew();
    void BeginReading();
    void Read();
    void EndReading(bool isComplete);
    void WaitForAnswer(CClock::Duration time);
    void OnSilence();
    void AskForMissing();
    void ReturnFocus();
    void ForgetKnownOutcome();
    void ShowOutcome(bool isConfirmed);
    QString Enter(std::uint32_t parameter, const QString& value) const;
    bool IsDoubtful() const;
    void Refuse(std::uint32_t parameter, const char* reason);
    void CountRefusal();
    void TakeBackRefusal();

    const SParameterPage& m_page;
    std::optional<CParameterFields> m_parameters;
    CPageMessage m_message;
    std::set<int> m_applyButtons; // of the page
    std::optional<int> m_readGroup; // by its button; none: all
    std::set<std::uint32_t> m_missing; // requested, and not come yet
    QPointer<QWidget> m_lastField; // in which the user was before the fields were disabled
    QPointer<QWidget> m_lockedField; // had the focus until then, and the page has it since
    std::pair<int, int> m_lockedSelection; // start and length in its text
    CParameterFields::SOutcome m_written; // since the user pressed Apply
    std::set<std::uint32_t> m_failedWrites; // of these, until the device has told what it holds
    CPageTimer m_readDelay;
    CPageTimer m_silence;
    CClock::Duration m_nextQuestion {}; // not before, once the user has heard that something is missing
    EStage m_stage = EStage::Unread;
    bool m_hasAskedAgain = false;
    bool m_hasHeard = false; // something of what is awaited, since it was asked for last
    bool m_isReadByUser = false; // who wants to know when it is done
};
