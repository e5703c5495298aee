#pragma once

#include "DeviceModel/Parameters/Types/SharedUntilChanged.h"
#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <span>

class CValueWrapper;
class IVirtualMemory;

enum class EParameterKind : std::uint8_t {
    Primitive = 1, // a single value: CPrimitiveParameter
    StandardCollection = 4,
    IndexArray = 5,
    Image = 6
};

// Language keys, but for the name. All stores share those of a parameter.
struct SParameterTexts {
    _bstr_t name;
    _bstr_t label;
    _bstr_t help;
    _bstr_t unit;
};

// A parameter of the device, owned by its store. Texts are language keys. The operations on a value throw unless the
// parameter is a single value.
class CParameterBase {
public:
    CParameterBase(EParameterKind kind, IVirtualMemory& store, std::uint32_t identifier, const _bstr_t& name);
    virtual ~CParameterBase() = default;
    CParameterBase(const CParameterBase&) = delete;
    CParameterBase& operator=(const CParameterBase&) = delete;

    EParameterKind GetParameterKind() const { return m_kind; }
    std::uint32_t GetIdentifier() const { return m_identifier; }
    IVirtualMemory& GetStore() const { return m_store; }
    const _bstr_t& GetName() const { return m_texts->name; }
    const _bstr_t& GetLabel() const { return m_texts->label; }
    const _bstr_t& GetHelp() const { return m_texts->help; }
    virtual _bstr_t GetAdditionalDescription() const { return u"<AdditionalDescription/>"; }

    // Seconds since 1970, of the creation or of the latest value from the device.
    std::int64_t GetTimeStamp() const { return m_timeStamp; }
    void RenewTimeStamp(std::int64_t timeStamp = GetCurrentTimeStamp()) { m_timeStamp = timeStamp; }
    static std::int64_t GetCurrentTimeStamp();

    // Attribute changes reach the controls once this is on.
    void EnableChangeNotification(bool isEnabled) { m_notifiesChanges = isEnabled; }
    void SetTexts(const CSharedUntilChanged<SParameterTexts>& texts) { SetAttribute(m_texts, texts); }
    void SetLabel(const _bstr_t& key) { SetAttribute(m_texts.Change().label, key); }
    void SetHelp(const _bstr_t& key) { SetAttribute(m_texts.Change().help, key); }

    // Takes over bytes from the device; true when updaters ran. Too few bytes are thrown, further ones ignored.
    virtual bool SetData(std::span<const std::uint8_t> bytes);
    virtual std::uint32_t GetSize() const { return 0; }
    // The committed value, least significant byte first.
    virtual std::span<const std::uint8_t> GetRawData() const;
    virtual CValueWrapper& GetValueWrapper();
    // The value as users see and enter it. Bad input is answered with false and a text.
    virtual _bstr_t GetDisplayValue() const;
    virtual bool SetFromEngineeringValue(const _bstr_t& text, _bstr_t& errorText);
    virtual _bstr_t GetUnit() const; // a text, not a key

protected:
    const _bstr_t& GetUnitText() const { return m_texts->unit; }
    void SetUnitText(const _bstr_t& key) { SetAttribute(m_texts.Change().unit, key); }
    void NotifyAttributeChanged();
    template <class Attribute, class Value> void SetAttribute(Attribute& attribute, const Value& value)
    {
        attribute = value;
        NotifyAttributeChanged();
    }

private:
    IVirtualMemory& m_store;
    CSharedUntilChanged<SParameterTexts> m_texts;
    std::int64_t m_timeStamp;
    std::uint32_t m_identifier;
    EParameterKind m_kind;
    bool m_notifiesChanges = false;
};
