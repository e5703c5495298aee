#pragma once

#include "Frame/FrameContainer.h"
#include "Platform/Com/Stream.h"
#include "Platform/Fdt/Dtm.h"

#include <cstdint>
#include <functional>

// Serves the calling thread until the condition holds; false when the time is over before.
bool ServeUntil(const std::function<bool()>& condition, std::uint32_t milliseconds = 10000);

// What a call puts into its out text; empty after a failure.
template <class Call> _bstr_t ReadText(const Call& call)
{
    _bstr_t text;
    return SUCCEEDED(call(text.GetAddress())) ? text : _bstr_t();
}
// Whether a call succeeds and answers yes.
template <class Call> bool IsAccepted(const Call& call)
{
    VARIANT_BOOL answer = VARIANT_FALSE;
    return SUCCEEDED(call(&answer)) && answer == VARIANT_TRUE;
}

// The document by which a frame names one of the DTM's functions.
_bstr_t MakeFunctionCall(const _bstr_t& functionId);

// A DTM as the frame has it, under its system tag. The calls stand in the order of its life; each tells whether the DTM
// has accepted it. All of them on the frame's thread.
class CHostedDtm {
public:
    CHostedDtm(ComPtr<CFrameContainer> frame, const _bstr_t& systemTag);

    bool Create(const _bstr_t& progId);
    // One of them: a new data set, or the one in the stream.
    bool InitNew();
    bool Load(const ComPtr<IStream>& dataSet);
    bool SetEnvironment();
    // As a frame of the version that the document names; an empty one means FDT 1.2.1.
    bool SetEnvironment2(const _bstr_t& frameVersion);
    // For a new data set only: the first device type that the DTM offers.
    bool SetDeviceType();
    bool SetUser(const _bstr_t& userLevel = u"planningEngineer");
    bool SetCommunication(const ComPtr<IFdtCommunication>& communication);
    // Returns once the DTM has let go of the channel.
    bool ReleaseCommunication();
    // Returns once the DTM is ready to go, and lets go of it. Whoever else holds it must have done so.
    bool Release();

    // All of these up to the user.
    bool Open(const _bstr_t& progId, const ComPtr<IStream>& dataSet = nullptr,
        const _bstr_t& userLevel = u"planningEngineer");
    // Null when it cannot be saved. The DTM still has its changes to save.
    ComPtr<IStream> Save() const { return Save(false); }
    // Hands the data set to whoever stores it, and tells the DTM only when that has returned. False when it cannot be
    // saved.
    bool Store(const std::function<void(const ComPtr<IStream>& dataSet)>& store) const;

    explicit operator bool() const { return static_cast<bool>(m_dtm); }
    const ComPtr<IDtm>& operator->() const { return m_dtm; }
    template <class Interface> ComPtr<Interface> As() const { return m_dtm; }

private:
    ComPtr<IStream> Save(bool isStored) const;
    // Whether the frame hears the event of this DTM while it serves.
    bool Hears(const std::function<bool()>& request, const std::string& event);

    const ComPtr<CFrameContainer> m_frame;
    const _bstr_t m_systemTag;
    ComPtr<IDtm> m_dtm;
};
