#include "DTM/Communication/Profibus/ProfibusPAUtilities.h"

#include "DTM/Communication/Profibus/DPV1AccessSynchron.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"

namespace {

constexpr auto TimeBetweenTries = std::chrono::seconds(1);

}

CDPV1AccessSynchron& CProfibusPAUtilities::GetAccess(const SourceLocation& here) const
{
    if (m_access == nullptr)
        throw CBaseException(here, ErrorCode::NotInitialized, {});
    return *m_access;
}

CDPV1AccessSynchron& CProfibusPAUtilities::UseDevice(const SourceLocation& here) const
{
    CDPV1AccessSynchron& access = GetAccess(here);
    if (m_isLeft)
        throw CBaseException(here, ErrorCode::NoConnection, {});
    return access;
}

void CProfibusPAUtilities::SetBusAddress(std::uint8_t busAddress)
{
    GetAccess(HERE).SetConnectionParameters(busAddress, 0, {});
    m_isBusAddressSet = true;
    m_isLeft = false;
    m_nextTry = {};
    m_trouble = {};
    m_isHurried.Reset();
}

bool CProfibusPAUtilities::IsConnected() const { return m_access != nullptr && m_access->IsConnected(); }

std::uint32_t CProfibusPAUtilities::GetConnectionNumber() const { return GetAccess(HERE).GetConnectionNumber(); }

bool CProfibusPAUtilities::MayConnect() const { return IsConnected() || std::chrono::steady_clock::now() >= m_nextTry; }

void CProfibusPAUtilities::WaitToConnect()
{
    using namespace std::chrono;
    const auto left = ceil<milliseconds>(m_nextTry - steady_clock::now()).count();
    if (left > 0)
        Platform::WaitForOne(m_isHurried, static_cast<std::uint32_t>(left));
}

void CProfibusPAUtilities::QuickConnect()
{
    UseDevice(HERE);
    if (!m_isBusAddressSet)
        throw CBaseException(HERE, ErrorCode::NotInitialized, {});
    WaitToConnect();
    CDPV1AccessSynchron& access = UseDevice(HERE); // may have been left meanwhile
    m_nextTry = std::chrono::steady_clock::now() + TimeBetweenTries;
    access.SetTimeouts(LongestTelegram, LongestTelegram, LongestTelegram);
    // A connection that does not end in order may be dead: it must not stand in the way of the new one.
    if (access.IsConnected() && CaptureFailure({}, [&] { access.Disconnect(); }).HasError())
        access.Abort();
    access.Connect();
}

_bstr_t CProfibusPAUtilities::ReadFromDevice(std::uint8_t slot, std::uint8_t index)
{
    return RethrowFrom(HERE, [&] { return UseDevice(HERE).Read(slot, index); });
}

void CProfibusPAUtilities::WriteToDevice(std::uint8_t slot, std::uint8_t index, const _bstr_t& data)
{
    RethrowFrom(HERE, [&] { UseDevice(HERE).Write(slot, index, data); });
}

SProfibusAddress CProfibusPAUtilities::GetBlockAddressFromBlockTypeAndNumber(EPABlockType type, std::uint8_t number)
{
    return RethrowFrom(HERE, [&] {
        CDPV1AccessSynchron& access = UseDevice(HERE);
        const std::uint32_t connection = access.GetConnectionNumber();
        if (!m_directory || m_directoryConnection != connection) {
            m_directory.reset();
            m_directory.emplace(access);
            m_directoryConnection = connection;
        }
        return m_directory->FindBlock(type, number);
    });
}

bool CProfibusPAUtilities::ObtainOwnership(std::int32_t milliseconds)
{
    return GetAccess(HERE).ObtainOwnership(milliseconds);
}

void CProfibusPAUtilities::ReleaseOwnership() { GetAccess(HERE).ReleaseOwnership(); }
