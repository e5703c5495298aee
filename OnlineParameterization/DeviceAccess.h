#pragma once

#include "DevicePages/DataAccess.h"
#include "OnlineParameterization/DeviceAnswers.h"

#include <optional>
#include <vector>

// The device as the pages of one control reach it: through the DTM's online data set. What is requested happens later,
// and the DTM then tells each parameter that has come from the device (ControlUpdate::ParameterReceived) or could not
// be written (ParameterWriteFailed).
class CDeviceAccess : public CDataAccess {
public:
    CDeviceAccess(ComPtr<IParameterAccess> access, const IUIController& controller, CDeviceAnswers& answers)
        : CDataAccess(std::move(access), DataSource::Online, controller)
        , m_answers(answers)
    {
    }

    // While the device is not ready, no reads are requested: each would have the DTM check it anew.
    void SetReady(bool isReady) { m_isReady = isReady; }
    bool IsReady() const { return m_isReady; }
    // While the frame lends no connection, the DTM refuses each write, of which the frame hears.
    void SetReachable(bool isReachable) { m_isReachable = isReachable; }
    bool IsReachable() const { return m_isReachable; }

    // False when the DTM takes no more requests for now.
    bool RequestRead(std::uint32_t parameterId) const;
    // Before those that wait already. Stays when the page is left.
    void RequestUrgentRead(std::uint32_t parameterId) const;
    // All that wait but the urgent ones.
    void CancelReads() const;
    // The first half of Write, for several values that go out together: then request their writes.
    QString EnterForWrite(std::uint32_t parameterId, const QString& value) const;
    // Enters the value, unless it is the shown one, and has it written. Answers why not, or nothing. Refuses while
    // nobody may edit.
    QString Write(std::uint32_t parameterId, const QString& value) const;
    // The values of one record of the device, such as the settings of an alarm. The write of any one then takes all of
    // them along. Answers why one is refused, or nothing. Refuses while nobody may edit.
    struct SEntry {
        std::uint32_t parameterId;
        QString value;
    };
    QString EnterRecord(const std::vector<SEntry>& entries) const;
    // Without asking who the user is.
    void RequestWrite(std::uint32_t parameterId) const { RequestWrites({ parameterId }); }
    // In this order, each only when the device has taken those before it: the rest counts as failed.
    void RequestWrites(const std::vector<std::uint32_t>& parameterIds) const;
    // Writes of one context can be taken back together, but not those of other user interfaces. An urgent one goes
    // before everything that waits.
    void RequestWrite(std::uint32_t parameterId, const _bstr_t& context, bool isUrgent) const;
    void CancelWrites(const _bstr_t& context) const;
    // The one write of this context that has not ended yet. False when it is on its way already: its end is told.
    bool Withdraw(std::uint32_t parameterId, const _bstr_t& context) const;
    // Whether the newest write of the parameter has succeeded, not so one that was withdrawn; nothing until it has
    // ended. The news of an end may be that of an earlier one.
    std::optional<bool> IsWritten(std::uint32_t parameterId) const;
    // It was sent, but nobody has confirmed it: the device may have the value all the same.
    bool IsWriteDoubtful(std::uint32_t parameterId) const;

private:
    _bstr_t GetOwn(const _bstr_t& context) const;
    QString GetWriteEnd(std::uint32_t parameterId) const; // 1, 0, ? or -, when withdrawn; empty: there is none yet

    CDeviceAnswers& m_answers; // hears what is asked
    bool m_isReady = true;
    bool m_isReachable = true;
};
