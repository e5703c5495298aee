#pragma once

#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Interfaces/DtmInterfaces.h"
#include "Tests/TemporaryFolder.h"

#include <exception>
#include <string>

// What the body throws: the code of our own failures, "COM", a standard exception's text; empty when it returns.
template <class Body> std::string FailureOf(const Body& body)
{
    try {
        body();
        return {};
    } catch (const CBaseException& error) {
        return std::to_string(error.GetErrorCode());
    } catch (const _com_error&) {
        return "COM";
    } catch (const std::exception& error) {
        return error.what();
    }
}

// Schemas of the documents, as a frame brings them, for the life of the object.
class FrameSchemas {
public:
    FrameSchemas();
    ~FrameSchemas();

    // The report on a text that does not validate.
    static std::string Check(const _bstr_t& text);

private:
    TemporaryFolder m_folder;
};

// What the server logs from the creation of the object on.
class LogRecord {
public:
    LogRecord();
    std::size_t Count(const std::string& text) const;

private:
    std::size_t m_start;
};

// The status of a DTM, as far as documents ask for it.
class TestStatus : public IDTMStatus {
public:
    void SetState(EDtmState newState, bool, const _bstr_t&) override { state = newState; }
    void SetDataSetState(std::int32_t) override { }
    void SetIsCommunicating(bool) override { }
    EDtmState GetState() const override { return state; }
    std::int32_t GetDataSetState() const override { return 0; }
    void VerifyCondition(EFrameCall) const override { }
    void VerifyCondition(ECondition) const override { }
    bool IsBusy() const override { return false; }
    void SetBusy(bool) override { }
    _bstr_t GetTag() const override { return u"FIC-100"; }
    _bstr_t GetSystemTag() const override { return {}; }
    _bstr_t GetVersionInfo() const override { return {}; }
    bool IsPrivateDialogEnabled() const override { return true; }
    void CanOpenPrivateDialog(bool) override { }
    EFdtVersion GetFdtVersion() const override { return version; }
    _bstr_t GetSystemGuiLabel() const override { return {}; }
    void SetSystemGuiLabel(const _bstr_t&) override { }
    void SetIsModifiedInDevice(bool) override { }
    bool GetIsModifiedInDevice() const override { return false; }
    _bstr_t GetLanguage() const override { return {}; }

    EDtmState state = EDtmState::Up;
    EFdtVersion version = EFdtVersion::Fdt_1_2_1;
};
