#pragma once

#include "OnlineParameterization/Alarms/AlarmEnables.h"

class CGrid;

// Where the user chooses which alarms the device raises. What the user has changed stays until it is applied or taken
// back; alarms that are not listed here stay as they are in the device.
class CAlarmConfigurationView final : public CDeviceView {
public:
    CAlarmConfigurationView(std::int32_t viewId, const SPageContext& context);

    void Activate() override;
    void OnUpdateUI(std::int32_t kind, const _bstr_t& text) override;
    void OnRead() override;
    void OnDefault() override;
    void OnApply() override;
    void ApplyTexts() override;
    void RefreshControls() override;

protected:
    void OnAgeChanged() override;
    void OnParameter(std::uint32_t parameter) override;
    void OnWriteFailed(std::uint32_t parameter) override;

private:
    struct SRow {
        CGrid& grid;
        int row;
        std::size_t alarm; // its number
    };
    enum class EStage {
        Unread, // or the device has not answered, and is asked again now and then
        Reading, // or will, once a transfer has ended
        Loaded
    };
    enum class EOutcome {
        None,
        Waiting,
        Reading,
        NotRead,
        Unchanged,
        Writing,
        Written,
        // From here on it has failed, and the next reading tells what the device holds.
        NotWritten,
        NotConfirmed,
        Doubtful
    };

    void FillGrids();
    void ConnectGrid(int number, int other);
    void Read();
    void Take(const CAlarmEnables::Bits& enables);
    void Choose(int option);
    void UncheckOptions(int exceptFor = 0);
    void ShowChoice();
    void ShowOutcome(EOutcome outcome);
    void UpdateEditability();
    bool IsWriteOpen() const;
    bool IsEditable() const;

    std::vector<SRow> m_rows;
    CAlarmEnables m_enables;
    CPageTimer m_refresh;
    CAlarmEnables::Bits m_device; // as it was read
    CAlarmEnables::Bits m_wanted;
    EOutcome m_outcome = EOutcome::None;
    EStage m_stage = EStage::Unread;
};
