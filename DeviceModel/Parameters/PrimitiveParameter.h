#pragma once

#include "DeviceModel/Parameters/ParameterBase.h"
#include "DeviceModel/Parameters/Types/DataTypes.h"
#include "DeviceModel/Parameters/Types/ValueWrapper.h"

#include <array>
#include <cstddef>
#include <memory>
#include <vector>

class CPrimitiveParameter;
class CUpdaterBase;
class IMenuBuilder;
class IOperations;

// The device methods that run around the use of a parameter.
enum class EParameterAction : std::size_t { PreEdit, PostEdit, PreRead, PreWrite, PostRead, PostWrite };

enum EParameterHandling : std::uint8_t { HandlingRead = 0, HandlingWrite = 1, HandlingReadWrite = 2 };

// Judges a value beyond its range.
class IValueChecker {
public:
    virtual ~IValueChecker() = default;

    // False with a message for a value that must not be.
    virtual bool Check(const CPrimitiveParameter& parameter, _bstr_t& message) = 0;
};

// A parameter with a single value.
class CPrimitiveParameter : public CParameterBase {
public:
    ~CPrimitiveParameter() override;

    EValueType GetDataType() const { return m_dataType; }
    EParameterHandling GetHandling() const { return m_handling; }
    bool IsReadable() const { return m_handling != HandlingWrite; }
    bool IsVisible() const { return m_isVisible; }
    bool IsRefreshing() const { return m_isRefreshing; }
    std::int32_t GetCyclicKind() const { return m_cyclicKind; }
    const _bstr_t& GetUnitKey() const { return GetUnitText(); }
    CPrimitiveParameter* GetUnitParameter() const { return GetReactions().unitParameter; }
    // Whether the bytes travel to the device as they are stored; numbers travel reversed.
    bool KeepsByteOrder() const { return m_dataType >= EPackedAscii; }

    void SetHandling(EParameterHandling handling) { SetAttribute(m_handling, handling); }
    void SetVisible(bool isVisible) { SetAttribute(m_isVisible, isVisible); }
    // The value changes by itself and is refreshed in cycles.
    void SetRefreshing(bool isRefreshing) { SetAttribute(m_isRefreshing, isRefreshing); }
    void SetUnit(const _bstr_t& key) { SetUnitText(key); }
    // Its present value names the unit, unless there is a unit key. Of the same store, not owned.
    void SetUnitParameter(CPrimitiveParameter* parameter) { SetAttribute(ChangeReactions().unitParameter, parameter); }
    // 0 none, 1 input, 2 output.
    void SetCyclicKind(std::int32_t kind) { m_cyclicKind = static_cast<std::uint8_t>(kind); }

    // Parameters whose display depends on this one. Of the same store, not owned.
    const std::vector<CPrimitiveParameter*>& GetDependentParameters() const { return GetReactions().dependents; }
    void AddDependentParameter(CPrimitiveParameter* parameter);

    bool HasUpdaters() const { return !GetReactions().updaters.empty(); }
    void AddUpdater(std::unique_ptr<CUpdaterBase> updater);
    void RunUpdaters();
    void RunUpdatersWith(IMenuBuilder* menuBuilder);
    void SetValueChecker(std::unique_ptr<IValueChecker> checker);
    bool CheckValue(_bstr_t& message) const;

    // The store calls these after the value was set or read; true when there are updaters, which have run then.
    bool OnValueChanged();
    bool OnValueRead();

    // Identifiers of device methods; 0 is none.
    std::int32_t GetAction(EParameterAction action) const { return GetReactions().actions[std::size_t(action)]; }
    std::int32_t GetPreEditAction() const { return GetAction(EParameterAction::PreEdit); }
    std::int32_t GetPostEditAction() const { return GetAction(EParameterAction::PostEdit); }
    std::int32_t GetPreReadAction() const { return GetAction(EParameterAction::PreRead); }
    std::int32_t GetPreWriteAction() const { return GetAction(EParameterAction::PreWrite); }
    std::int32_t GetPostReadAction() const { return GetAction(EParameterAction::PostRead); }
    std::int32_t GetPostWriteAction() const { return GetAction(EParameterAction::PostWrite); }
    // One executor serves both edit actions; not owned.
    void SetPreEditAction(std::int32_t methodId, IOperations* executor);
    void SetPostEditAction(std::int32_t methodId, IOperations* executor);
    void SetPreReadAction(std::int32_t methodId) { SetAction(EParameterAction::PreRead, methodId); }
    void SetPreWriteAction(std::int32_t methodId) { SetAction(EParameterAction::PreWrite, methodId); }
    void SetPostReadAction(std::int32_t methodId) { SetAction(EParameterAction::PostRead, methodId); }
    void SetPostWriteAction(std::int32_t methodId) { SetAction(EParameterAction::PostWrite, methodId); }
    // Run an edit action, if there is one. A failure is logged and answered with false.
    bool ExecutePreEditAction();
    bool ExecutePostEditAction();

    bool SetData(std::span<const std::uint8_t> bytes) override;
    std::uint32_t GetSize() const override { return m_value.GetSize(); }
    std::span<const std::uint8_t> GetRawData() const override { return m_value.GetRawData(); }
    CValueWrapper& GetValueWrapper() final { return m_value; }
    const CValueWrapper& GetValueWrapper() const { return m_value; }
    _bstr_t GetDisplayValue() const override { return m_value.ToText(); }
    _bstr_t GetUnit() const override;
    virtual void ApplyDefault() = 0;

protected:
    CPrimitiveParameter(
        IVirtualMemory& store, std::uint32_t identifier, const _bstr_t& name, EValueType type, std::uint32_t size = 0);

private:
    // What few parameters have.
    struct Reactions {
        std::vector<std::unique_ptr<CUpdaterBase>> updaters;
        std::unique_ptr<IValueChecker> checker;
        std::vector<CPrimitiveParameter*> dependents;
        std::array<std::int32_t, 6> actions {}; // by EParameterAction
        IOperations* executor = nullptr;
        CPrimitiveParameter* unitParameter = nullptr;
    };

    const Reactions& GetReactions() const;
    Reactions& ChangeReactions();
    void SetAction(EParameterAction action, std::int32_t methodId);
    void SetEditAction(EParameterAction action, std::int32_t methodId, IOperations* executor);
    bool ExecuteEditAction(EParameterAction action, const OLECHAR* caller);
    void LogFailedCheck() const;

    CValueWrapper m_value;
    std::unique_ptr<Reactions> m_reactions;
    EValueType m_dataType;
    EParameterHandling m_handling = HandlingReadWrite;
    std::uint8_t m_cyclicKind = 0;
    bool m_isVisible = true;
    bool m_isRefreshing = false;
};
