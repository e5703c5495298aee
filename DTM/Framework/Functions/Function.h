#pragma once

#include "DTM/Interfaces/DtmInterfaces.h"

#include <cstdint>

class CUIManager;

enum EFunctionAvailability : std::int32_t {
    AvailableWithCommunication = 0, // only while communication is set
    AvailableWithoutCommunication = 1,
    AvailableAlways = 2
};

// One function that the DTM offers its frame. Its answers go into the functions document; phase 0 stands for any.
class IFunction {
public:
    virtual ~IFunction() = default;

    virtual std::int32_t GetFunctionId() const = 0;
    virtual bool IsEnabled(std::int32_t operationPhase) const = 0;
    virtual bool IsVisible(std::int32_t operationPhase) const = 0;
    virtual bool IsChecked(std::int32_t operationPhase) const = 0;
    virtual bool HasLabel() const = 0;
    virtual _bstr_t GetLabel() const = 0;
};

// Of a function that is a user interface, which the frame opens by the ProgID of its control.
class IFunctionActiveXInfo {
public:
    virtual ~IFunctionActiveXInfo() = default;

    virtual _bstr_t GetProgId() const = 0;
};

// Of a function that runs itself and tells the frame when it has ended.
class IFunctionCommand {
public:
    virtual ~IFunctionCommand() = default;

    virtual void Execute(const _bstr_t& invokeId, IDTMNotification* notification) = 0;
};

// A function that the device's own core carries out.
class CFunctionBase : public IFunction {
public:
    explicit CFunctionBase(std::int32_t functionId)
        : m_functionId(functionId)
    {
    }

    // Not owned.
    void SetStatus(const IDTMStatus* status) { m_status = status; }
    void SetAvailability(EFunctionAvailability availability) { m_availability = availability; }
    // A key of the language file, or the label itself.
    void SetLabel(const _bstr_t& label);

    std::int32_t GetFunctionId() const override { return m_functionId; }
    bool IsEnabled(std::int32_t operationPhase) const override;
    bool IsVisible(std::int32_t) const override { return true; }
    bool IsChecked(std::int32_t) const override { return false; }
    bool HasLabel() const override { return m_hasLabel; }
    _bstr_t GetLabel() const override;

private:
    const std::int32_t m_functionId;
    const IDTMStatus* m_status = nullptr;
    EFunctionAvailability m_availability = AvailableAlways;
    _bstr_t m_label;
    bool m_hasLabel = false;
};

// A user interface of the DTM; disabled while it is open.
class CFunctionActiveX final : public CFunctionBase, public IFunctionActiveXInfo, public IFunctionCommand {
public:
    // The manager is not owned.
    CFunctionActiveX(std::int32_t functionId, const _bstr_t& progId, CUIManager* uiManager)
        : CFunctionBase(functionId)
        , m_progId(progId)
        , m_uiManager(uiManager)
    {
    }

    bool IsEnabled(std::int32_t operationPhase) const override;
    _bstr_t GetProgId() const override { return m_progId; }
    void Execute(const _bstr_t& invokeId, IDTMNotification* notification) override;

private:
    const _bstr_t m_progId;
    CUIManager* m_uiManager;
};
