#pragma once

#include "DTM/Communication/Profibus/BlockDirectory.h"
#include "DTM/Communication/Profibus/BusTrouble.h"
#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/TimeLimits.h"
#include "Platform/Text/Bstr.h"
#include "Platform/Threads/Waitable.h"

#include <atomic>
#include <chrono>
#include <cstdint>
#include <optional>

class CDPV1AccessSynchron;

// The way to a PROFIBUS PA device: one-step connect, reading and writing by slot and index, and the search for its
// blocks. Bytes are hexadecimal text. Neither reading nor writing connects or takes the ownership: that is up to the
// caller. Without an access to the device everything but IsConnected throws 528.
class CProfibusPAUtilities {
public:
    static constexpr std::int32_t LongestTelegram = TimeLimit::Telegram.count(); // milliseconds

    void SetDPV1Access(CDPV1AccessSynchron* access) { m_access = access; } // not owned
    void SetBusAddress(std::uint8_t busAddress);
    // Connecting, reading and writing throw 578 from now on, until a bus address is set. Any thread.
    void Leave() { m_isLeft = true; }
    bool IsLeft() const { return m_isLeft; }

    bool IsConnected() const;
    std::uint32_t GetConnectionNumber() const; // another one for each connection
    // Connects anew, and limits this and every later wait to LongestTelegram. Throws 528 without a bus address. Waits
    // first when it has tried less than a second ago: a bus that ends or refuses each connection has others to serve.
    void QuickConnect();
    // It is connected, or can try at once.
    bool MayConnect() const;
    // Until the next try is due. Whoever has something better to do waits here before he calls QuickConnect.
    void WaitToConnect();
    // Ends that wait, and every later one until a bus address is set. Any thread.
    void EndWaits() { m_isHurried.Set(); }

    _bstr_t ReadFromDevice(std::uint8_t slot, std::uint8_t index);
    // Returns when the device has confirmed the data.
    void WriteToDevice(std::uint8_t slot, std::uint8_t index, const _bstr_t& data);
    // The first block of a type has the number 1. The device's directory is read once for each connection: another
    // device may be there the next time.
    SProfibusAddress GetBlockAddressFromBlockTypeAndNumber(EPABlockType type, std::uint8_t number);

    // What its users have met with since the bus address was set. On the thread that uses the device.
    CBusTrouble& GetTrouble() { return m_trouble; }

    // Exclusive use of the device by the calling thread, which may take it again; false when the time is over.
    bool ObtainOwnership(std::int32_t milliseconds);
    void ReleaseOwnership();

private:
    CDPV1AccessSynchron& GetAccess(const SourceLocation& here) const;
    CDPV1AccessSynchron& UseDevice(const SourceLocation& here) const; // unless it was left

    CDPV1AccessSynchron* m_access = nullptr;
    bool m_isBusAddressSet = false;
    std::atomic<bool> m_isLeft = false;
    std::chrono::steady_clock::time_point m_nextTry; // to connect, at the earliest
    Platform::Event m_isHurried { Platform::EReset::Manual };
    CBusTrouble m_trouble;
    std::optional<CBlockDirectory> m_directory; // of that connection
    std::uint32_t m_directoryConnection = 0;
};

// Owns the device until the end of the scope, if it got the ownership in time: ask before using the device.
class CAutoProfibusAccessRelease {
public:
    explicit CAutoProfibusAccessRelease(
        CProfibusPAUtilities& device, std::int32_t milliseconds = CProfibusPAUtilities::LongestTelegram)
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
