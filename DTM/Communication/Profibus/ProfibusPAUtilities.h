#pragma once

#include "DTM/Foundation/Failures/BaseException.h"
#include "Platform/Text/Bstr.h"

#include <cstdint>

class CDPV1AccessSynchron;

// The kinds of block, as the device's directory counts them.
enum class EPABlockType : std::int32_t { PhysicalBlock = 0, TransducerBlock = 1, FunctionBlock = 2 };

// The way to a PROFIBUS PA device: one-step connect, reading and writing by slot and index, and the search for its
// blocks. Bytes are hexadecimal text. Neither reading nor writing connects or takes the ownership: that is up to the
// caller. Without an access to the device everything but IsConnected throws 528.
class CProfibusPAUtilities {
public:
    void SetDPV1Access(CDPV1AccessSynchron* access) { m_access = access; } // not owned
    void SetBusAddress(std::uint8_t busAddress);

    bool IsConnected() const;
    // Connects anew, and limits this and every later wait to 5000 ms. Throws 528 without a bus address.
    void QuickConnect();

    _bstr_t ReadFromDevice(std::uint8_t slot, std::uint8_t index);
    // Returns when the device has confirmed the data.
    void WriteToDevice(std::uint8_t slot, std::uint8_t index, const _bstr_t& data);
    // Reads the device's whole directory each time: keep the answer. The first block of a type has the number 1.
    void GetBlockAddressFromBlockTypeAndNumber(
        EPABlockType type, std::uint8_t number, std::uint8_t& slot, std::uint8_t& startIndex);

    // Exclusive use of the device by the calling thread, which may take it again; false when the time is over.
    bool ObtainOwnership(std::int32_t milliseconds);
    void ReleaseOwnership();

    // Both throw 513 beyond the text's end. A character that is no digit reads as 0.
    static std::uint8_t GetByteFromBinHexString(const _bstr_t& text, std::uint32_t number);
    static std::uint16_t GetWordFromBinHexString(const _bstr_t& text, std::uint32_t number, bool isBigEndian);

private:
    CDPV1AccessSynchron& GetAccess(const SourceLocation& here) const;
    _bstr_t ReadDirectory(std::uint16_t objectCount);

    CDPV1AccessSynchron* m_access = nullptr;
    bool m_isBusAddressSet = false;
};

// Owns the device until the end of the scope, if it got the ownership in time: ask before using the device.
class CAutoProfibusAccessRelease {
public:
    explicit CAutoProfibusAccessRelease(CProfibusPAUtilities& device, std::int32_t milliseconds = 5000)
        : m_device(device)
        , m_isOwner(device.ObtainOwnership(milliseconds))
    {
    }
    ~CAutoProfibusAccessRelease()
    {
        if (m_isOwner)
            m_device.ReleaseOwnership();
    }
    CAutoProfibusAccessRelease(const CAutoProfibusAccessRelease&) = delete;
    CAutoProfibusAccessRelease& operator=(const CAutoProfibusAccessRelease&) = delete;

    bool IsOwner() const { return m_isOwner; }

private:
    CProfibusPAUtilities& m_device;
    const bool m_isOwner;
};
