#include "Frame/Positioner/DeviceRecords.h"

#include <bit>
#include <charconv>
#include <stdexcept>
#include <string>

namespace {

using enum EDeviceBlock;
using enum ERecordAccess;

// clang-format off
constexpr SDeviceRecord Records[] = {
    { Physical, 8, Read, "s16 1.0" }, // software rev
    { Physical, 9, Read, "s16 1.0" }, // hardware rev
    { Physical, 10, Read, "w155" }, // device man id
    { Physical, 11, Read, "s16" }, // device id, which the memory puts in
    { Physical, 12, Read, "s16 0000000001" }, // device ser num
    { Physical, 13, Read, "d0" }, // diagnosis
    { Physical, 15, Read, "d0" }, // diagnosis mask
    { Physical, 18, ReadWrite, "w2457" }, // write locking
    { Physical, 19, ReadWrite, "w0" }, // factory reset
    { Physical, 20, ReadWrite, "s32" }, // descriptor
    { Physical, 21, ReadWrite, "s32" }, // message
    { Physical, 22, ReadWrite, "s16 2026-01-01" }, // install date
    { Physical, 24, ReadWrite, "b0" }, // ident number
    { Positioner, 9, Read, "f1.5" }, // act stroke time dec
    { Positioner, 10, Read, "f1.5" }, // act stroke time inc
    { Positioner, 22, ReadWrite, "f0.5" }, // deadband
    { Positioner, 23, ReadWrite, "s16 2026-01-01" }, // device calib date
    { Positioner, 24, ReadWrite, "s16 2026-01-01" }, // device config date
    { Positioner, 32, ReadWrite, "f50" }, // rated travel
    { Positioner, 33, ReadWrite, "b0" }, // self calibration cmd
    { Positioner, 34, Read, "b0" }, // self calibration status
    { Positioner, 35, ReadWrite, "f5" }, // servo gain 1
    { Positioner, 36, ReadWrite, "f0.05" }, // servo rate 1
    { Positioner, 37, ReadWrite, "f1" }, // servo reset 1
    { Positioner, 38, ReadWrite, "f0.1" }, // setp cutoff dec
    { Positioner, 39, ReadWrite, "f99.9" }, // setp cutoff inc
    { Positioner, 45, ReadWrite, "f1250" }, // total valve travel
    { Positioner, 46, ReadWrite, "f1e15" }, // total valve travel limit
    { Positioner, 47, ReadWrite, "f0" }, // travel limit low
    { Positioner, 48, ReadWrite, "f100" }, // travel limit upper
    { Positioner, 49, ReadWrite, "f0" }, // travel rate dec
    { Positioner, 50, ReadWrite, "f0" }, // travel rate inc
    { Positioner, 51, ReadWrite, "s16 2026-01-01" }, // valve maintenance date
    { Positioner, 57, Read, "f50 b128" }, // positioning value
    { Positioner, 58, Read, "f50 b128" }, // feedback value
    { Positioner, 59, ReadWrite, "s16 Sample Valves" }, // valve man
    { Positioner, 60, ReadWrite, "s16 Sample Actuators" }, // actuator man
    { Positioner, 61, ReadWrite, "b0" }, // valve type
    { Positioner, 62, ReadWrite, "b0" }, // actuator type
    { Positioner, 63, ReadWrite, "b2" }, // actuator action
    { Positioner, 64, ReadWrite, "s16 V-100234" }, // valve ser num
    { Positioner, 65, ReadWrite, "s16 M400-50" }, // actuator ser num
    { Positioner, 66, ReadWrite, "s16" }, // additional gear ser number
    { Positioner, 67, ReadWrite, "s16" }, // additional gear man
    { Positioner, 68, ReadWrite, "s16" }, // additional gear id
    { Positioner, 69, ReadWrite, "s16 2026-01-01" }, // additional gear install date
    { Positioner, 80, ReadWrite, "b0" }, // setpoint mode
    { Positioner, 81, Read, "f125000" }, // acc travel
    { Positioner, 82, Read, "w210" }, // n cycles
    { Positioner, 83, Read, "f35" }, // acc dev
    { Positioner, 87, ReadWrite, "w50" }, // lever length
    { Positioner, 88, ReadWrite, "f1" }, // gain
    { Positioner, 89, ReadWrite, "b0" }, // lin type
    { Positioner, 90, ReadWrite, "b1" }, // tab entry
    { Positioner, 91, ReadWrite, "f5 f5" }, // tab value
    { Positioner, 92, Read, "b21" }, // tab min number
    { Positioner, 93, ReadWrite, "b1" }, // travel control high
    { Positioner, 94, ReadWrite, "b1" }, // travel control low
    { Positioner, 100, Read, "b21" }, // tab max number
    { Positioner, 101, ReadWrite, "b33" }, // tab actual number
    { Positioner, 102, ReadWrite, "b1" }, // actuator function
    { Positioner, 104, ReadWrite, "b0" }, // language
    { Positioner, 105, ReadWrite, "b0" }, // display code
    { Positioner, 106, Write, "w0" }, // prot password
    { Positioner, 107, Write, "w0" }, // reset pw
    { Positioner, 108, Write, "w0" }, // advanced password
    { Positioner, 109, Write, "w0" }, // expert password
    { Positioner, 110, ReadWrite, "b0" }, // dev alarm stat code
    { Positioner, 111, ReadWrite, "f10" }, // dev alarm distance
    { Positioner, 112, ReadWrite, "f10" }, // dev alarm time
    { Positioner, 113, ReadWrite, "b1" }, // dev alarm en out
    { Positioner, 114, ReadWrite, "b0" }, // dev valve action
    { Positioner, 115, ReadWrite, "b0" }, // lim1 alarm stat code
    { Positioner, 116, ReadWrite, "f0" }, // limit1 position min
    { Positioner, 117, ReadWrite, "f100" }, // limit1 position max
    { Positioner, 118, ReadWrite, "f2" }, // limit1 hysteresis
    { Positioner, 119, ReadWrite, "b0" }, // limit1 en out
    { Positioner, 120, ReadWrite, "b0" }, // limit1 valve action
    { Positioner, 121, ReadWrite, "b0" }, // limit2 alarm stat code
    { Positioner, 122, ReadWrite, "f0" }, // limit2 position min
    { Positioner, 123, ReadWrite, "f100" }, // limit2 position max
    { Positioner, 124, ReadWrite, "f2" }, // limit2 hysteresis
    { Positioner, 125, ReadWrite, "b0" }, // limit2 en out
    { Positioner, 126, ReadWrite, "b0" }, // limit2 valve action
    { Positioner, 127, ReadWrite, "b0" }, // aux alarm stat code
    { Positioner, 128, ReadWrite, "f0" }, // aux position min
    { Positioner, 129, ReadWrite, "f100" }, // aux position max
    { Positioner, 130, ReadWrite, "f2" }, // aux hysteresis
    { Positioner, 131, ReadWrite, "b0" }, // aux en out
    { Positioner, 132, ReadWrite, "b0" }, // aux valve action
    { Positioner, 133, ReadWrite, "b0" }, // temp alarm stat code
    { Positioner, 134, ReadWrite, "f-30" }, // temp min
    { Positioner, 135, ReadWrite, "f80" }, // temp max
    { Positioner, 136, ReadWrite, "f2" }, // temp hysteresis
    { Positioner, 137, ReadWrite, "b0" }, // temp en out
    { Positioner, 138, ReadWrite, "b0" }, // temp valve action
    { Positioner, 139, ReadWrite, "b0" }, // diff alarm stat code
    { Positioner, 140, ReadWrite, "f10" }, // diff distance
    { Positioner, 141, ReadWrite, "b0" }, // diff en out
    { Positioner, 142, ReadWrite, "b0" }, // diff valve action
    { Positioner, 148, ReadWrite, "f1" }, // toggle time
    { Positioner, 149, ReadWrite, "f1" }, // toggle amplitude
    { Positioner, 150, ReadWrite, "f1" }, // toggle period
    { Positioner, 151, Write, "b0" }, // enable toggle
    { Positioner, 152, ReadWrite, "b1" }, // actuator size
    { Positioner, 154, ReadWrite, "b0" }, // failsafe alarm en out
    { Positioner, 156, Read, "z11" }, // alarm report 1
    { Positioner, 157, Read, "z12" }, // alarm report 2
    { Positioner, 158, ReadWrite, "b0" }, // alarm request
    { Positioner, 159, ReadWrite, "z5" }, // alarm basic settings
    { Positioner, 160, Read, "b0 b0" }, // latest alarm and alarms in device
    { Positioner, 161, ReadWrite, "w500 w50 w5000 w5000 b4 b1 w500 w50 w5000 w5000 b4" }, // steptest params
    { Positioner, 162, ReadWrite, "b1 w500 w20000 w700 w300 w500 w5000 w2000" }, // ramptest params
    { Positioner, 163, ReadWrite, "b0 b0 w100 w24 w10000 w2000" }, // pst params
    { Positioner, 164, ReadWrite, "z9" }, // calibration command
    { Positioner, 165, ReadWrite, "b0 b1 z6 w6300 w6300 w4600 w4600" }, // positioner
    { Positioner, 166, ReadWrite, "w50" }, // stroke length value
    { Positioner, 167, ReadWrite, "b1" }, // stroke length unit index
    { Positioner, 168, ReadWrite, "b4 b3 b1 b17 b0" }, // actuator
    { Positioner, 169, ReadWrite, "f1.8" }, // act dead volume value
    { Positioner, 170, ReadWrite, "b0" }, // act dead volume units index
    { Positioner, 171, ReadWrite, "f400" }, // act active area value
    { Positioner, 172, ReadWrite, "b0" }, // act active area units index
    { Positioner, 173, ReadWrite, "f1" }, // act spring range lower
    { Positioner, 174, ReadWrite, "f3" }, // act spring range upper
    { Positioner, 175, ReadWrite, "b2" }, // act spring range units index
    { Positioner, 176, ReadWrite, "b5 b6 b1 b1 b2 b4 b10 b1 b3 b3 b2 b1 b4 b0 b0 b0" }, // valve
    { Positioner, 177, ReadWrite, "f12" }, // valve stem diameter value
    { Positioner, 178, ReadWrite, "b1" }, // valve stem diameter units index
    { Positioner, 179, ReadWrite, "s32 FV-101" }, // valve tag
    { Positioner, 180, ReadWrite, "d100234" }, // serial number
    { Positioner, 181, ReadWrite, "f24.5 b0" }, // temperature rec
    { Positioner, 182, ReadWrite, "f600 f300 f0 b1" }, // positioner pressure
    { Positioner, 183, ReadWrite, "f0 b0" }, // deviation
    { Positioner, 184, ReadWrite, "f12 b0" }, // friction
    { Positioner, 185, ReadWrite, "f0 b0" }, // torque
    { Positioner, 186, Read, "z24" }, // test results 0 11
    { Positioner, 187, Read, "z24" }, // test results 12 23
    { Positioner, 188, Read, "z24" }, // test results 24 35
    { Positioner, 189, Read, "z24" }, // test results 36 47
    { Positioner, 190, Read, "z24" }, // test results 48 59
    { Positioner, 191, Read, "w0 w0 w0" }, // test results 60 62
    { Positioner, 192, Read, "w0 w0 w0 w0 w0 w0 w0 w0" }, // health status
    { Positioner, 193, ReadWrite, "b26 b1 b1 b0 b0 b0" }, // host date time
    { Positioner, 194, ReadWrite, "w3051 w3051 w38528 w152 w10" }, // symptom limits 1 g0
    { Positioner, 195, ReadWrite, "w34464 w1 w34464 w1" }, // symptom limits 1 g1
    { Positioner, 196, ReadWrite, "w16960 w15 w1920 w12030 w1920 w12030" }, // symptom limits 1 g2
    { Positioner, 197, ReadWrite, "w700 w700 w200 w200" }, // symptom limits 1 g3
    { Positioner, 198, ReadWrite, "w2000 w200 w300 w300" }, // symptom limits 1 g4
    { Positioner, 199, ReadWrite, "w100 w2000 w1 w20" }, // symptom limits 1 g5
    { Positioner, 200, ReadWrite, "w50 w16000 w16000" }, // symptom limits 1 g6
    { Positioner, 201, ReadWrite, "w1000 w1000 w1000 w2000 w10" }, // symptom limits 1 g7
    { Positioner, 202, ReadWrite, "w200 w200 w2 w200 w50" }, // symptom limits 1 g8
    { Positioner, 203, ReadWrite, "w200 w200 w500 w2 w200 w30" }, // symptom limits 1 g9
    { Positioner, 204, ReadWrite, "w1000 w2000 w2000 w12030 w100 w200" }, // symptom limits 1 g10
    { Positioner, 205, ReadWrite, "w33 w67 w100 w0" }, // symptom limits 1 g11
    { Positioner, 206, ReadWrite, "w500 w50 w0" }, // symptom limits 1 g12
    { Positioner, 207, ReadWrite, "w100" }, // symptom limits 1 g13
    { Positioner, 208, ReadWrite, "z22 w1920" }, // symptom limits 1 g14
    { Positioner, 209, ReadWrite, "z24" }, // symptom limits 1 g15
    { Positioner, 210, ReadWrite, "w0" }, // symptom limits 1 g16
    { Positioner, 211, Read, "b0" }, // service status
    { Positioner, 212, ReadWrite, "d4294967295" }, // alarm enables 0 31
    { Positioner, 213, ReadWrite, "d4294967295" }, // alarm enables 32 63
    { Positioner, 214, ReadWrite, "d8388607" }, // alarm enables 64 86
    { Temperature, 8, Read, "f24.5 b128" }, // meas value
    { Temperature, 9, Read, "w1001" }, // temperature unit
    { Temperature, 62, Read, "w1000" }, // calib unit
    { Transmitter, 11, Write, "f20" }, // cal point hi
    { Transmitter, 12, Write, "f4" }, // cal point lo
    { Transmitter, 14, Read, "w1211" }, // cal unit
    { Transmitter, 19, Read, "f12 b128" }, // primary value
    { Transmitter, 22, ReadWrite, "w1342" }, // primary value unit
    { Output, 8, ReadWrite, "d0 w0 w0 w0" }, // batch information
    { Output, 9, ReadWrite, "f50 b128" }, // setpoint
    { Output, 11, ReadWrite, "f100 f0 w1342 b0" }, // pv
    { Output, 12, Read, "f50 b128" }, // readback
    { Output, 14, ReadWrite, "f0 b128" }, // rcas in
    { Output, 21, ReadWrite, "w314" }, // in channel
    { Output, 22, ReadWrite, "w313" }, // out channel
    { Output, 23, ReadWrite, "f0" }, // fsafe time
    { Output, 24, ReadWrite, "b2" }, // fsafe type
    { Output, 25, ReadWrite, "f0" }, // fsafe value
    { Output, 27, Read, "f50 b128" }, // rcas out
    { Output, 31, Read, "b3 b128" }, // current position
    { Output, 32, Read, "f0" }, // setpoint deviation
    { Output, 33, Read, "t0" }, // check back
    { Output, 34, Read, "t0" }, // check back mask
    { Output, 35, ReadWrite, "b128 f0 b0" }, // simulate
    { Output, 36, ReadWrite, "b0" }, // increase close
    { Output, 37, ReadWrite, "f50 b128" }, // out
    { Output, 38, ReadWrite, "f100 f0 w1342 b0" }, // out scale
    { FirstInput, 10, ReadWrite, "f24.5 b128" }, // out
    { FirstInput, 11, ReadWrite, "f100 f0" }, // pv
    { FirstInput, 12, ReadWrite, "f100 f0 w1001 b0" }, // out scale
    { FirstInput, 14, ReadWrite, "w0" }, // channel
    { FirstInput, 16, ReadWrite, "f1" }, // pv ftime
    { FirstInput, 19, ReadWrite, "f5" }, // alarm hys
    { FirstInput, 21, ReadWrite, "f100" }, // hi hi lim
    { FirstInput, 23, ReadWrite, "f100" }, // hi lim
    { FirstInput, 25, ReadWrite, "f0" }, // lo lim
    { FirstInput, 27, ReadWrite, "f0" }, // lo lo lim
    { FirstInput, 30, Read, "z14" }, // hi hi alm
    { FirstInput, 31, Read, "z14" }, // hi alm
    { FirstInput, 32, Read, "z14" }, // lo alm
    { FirstInput, 33, Read, "z14" }, // lo lo alm
    { FirstInput, 34, ReadWrite, "b128 f0 b0" }, // simulate
    { SecondInput, 10, ReadWrite, "f50 b128" }, // out
    { SecondInput, 11, ReadWrite, "f100 f0" }, // pv
    { SecondInput, 12, ReadWrite, "f100 f0 w1342 b0" }, // out scale
    { SecondInput, 14, ReadWrite, "w0" }, // channel
    { SecondInput, 16, ReadWrite, "f1" }, // pv ftime
    { SecondInput, 19, ReadWrite, "f2" }, // alarm hys
    { SecondInput, 21, ReadWrite, "f100" }, // hi hi lim
    { SecondInput, 23, ReadWrite, "f100" }, // hi lim
    { SecondInput, 25, ReadWrite, "f0" }, // lo lim
    { SecondInput, 27, ReadWrite, "f0" }, // lo lo lim
    { SecondInput, 30, Read, "z14" }, // hi hi alm
    { SecondInput, 31, Read, "z14" }, // hi alm
    { SecondInput, 32, Read, "z14" }, // lo alm
    { SecondInput, 33, Read, "z14" }, // lo lo alm
    { SecondInput, 34, ReadWrite, "b128 f0 b0" }, // simulate
};
// clang-format on

template <class Number> Number Parse(std::string_view text)
{
    Number number {};
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), number);
    if (error != std::errc() || end != text.data() + text.size())
        throw std::runtime_error("Not a number: " + std::string(text));
    return number;
}

void Append(Bytes& bytes, std::uint32_t value, std::size_t length)
{
    while (length-- > 0)
        bytes.push_back(static_cast<std::uint8_t>(value >> (8 * length)));
}

}

const std::span<const SDeviceRecord> DeviceRecords = Records;

Bytes EncodeRecord(std::string_view fields)
{
    Bytes bytes;
    while (!fields.empty()) {
        const std::size_t end = std::min(fields.find(' '), fields.size());
        const char kind = fields[0];
        const std::string_view value = fields.substr(1, end - 1);
        fields.remove_prefix(std::min(end + 1, fields.size()));
        if (kind == 'f') {
            Append(bytes, std::bit_cast<std::uint32_t>(Parse<float>(value)), 4);
        } else if (kind == 'z') {
            bytes.resize(bytes.size() + Parse<std::size_t>(value));
        } else if (kind == 's') {
            bytes.insert(bytes.end(), fields.begin(), fields.end());
            bytes.resize(Parse<std::size_t>(value), ' ');
            return bytes;
        } else {
            Append(bytes, Parse<std::uint32_t>(value), std::string_view(" bwtd").find(kind));
        }
    }
    return bytes;
}
