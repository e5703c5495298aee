#pragma once

#include <QString>

#include <cstdint>

// The types of values as the documents of the DTM name them.
enum class EValueType : std::int32_t {
    Unknown = 0,
    UInt8 = 10,
    UInt16 = 11,
    UInt24 = 12,
    UInt32 = 13,
    Int8 = 18,
    Int16 = 19,
    Int24 = 20,
    Int32 = 21,
    Index8 = 40,
    Index16 = 41,
    Index24 = 42,
    Index32 = 43,
    Float = 50,
    Double = 51,
    Enum8 = 60,
    Enum16 = 61,
    Enum24 = 62,
    Enum32 = 63,
    BitEnum8 = 70,
    BitEnum16 = 71,
    BitEnum24 = 72,
    BitEnum32 = 73,
    PackedAscii = 80,
    Ascii = 81,
    BitString = 82,
    Date = 90,
    Time = 91,
    FFVisible = 100,
    FFTimeValue = 101,
    FFDateAndTime = 102,
    FFDuration = 103,
    FFValueArray = 104,
    Boolean = 110
};

// One parameter as the DTM describes it to a page: the state of the last reading.
class IParameterDescription {
public:
    virtual ~IParameterDescription() = default;

    virtual const QString& GetLabel() const = 0;
    virtual const QString& GetTooltip() const = 0;
    virtual const QString& GetValue() const = 0; // as the DTM formats it; empty when it is not known
    virtual const QString& GetUnit() const = 0;
    virtual const QString& GetName() const = 0;
    virtual EValueType GetValueType() const = 0;
    virtual void Reload(std::int32_t dataSource) = 0;
};

// Gives pages the parameters by number.
class IDirectParameterAccess {
public:
    virtual ~IDirectParameterAccess() = default;

    // Read anew each time; null when the DTM does not describe it. The description stays the owner's, one for each
    // parameter whatever the data source. A DTM that fails throws _com_error.
    virtual IParameterDescription* GetParameter(std::int32_t dataSource, std::int32_t parameterId) = 0;
};
