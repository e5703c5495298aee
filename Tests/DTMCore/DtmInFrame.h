#pragma once

#include "Frame/HostedControl.h"
#include "Frame/HostedDtm.h"
#include "Tests/Apartment.h"
#include "Tests/DTMCore/RegisteredDtm.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

// The DTM's library in a frame, which reaches it through its interfaces alone.
class DtmInFrame : public testing::Test {
protected:
    static constexpr const OLECHAR* Tag = u"FV 7"; // in the frame's project

    DtmInFrame() { static const CRegisteredDtm Library; } // for all of these tests
    ~DtmInFrame() override { frame->onCall = {}; }

    static bool SetTag(const ComPtr<IDtmParameter>& dtm, const _bstr_t& tag, const OLECHAR* busInformation = u"")
    {
        const _bstr_t document
            = u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
              u"<DtmDevice fdt:tag='"
            + tag + u"'>" + busInformation + u"</DtmDevice></FDT>";
        return IsAccepted(
            [&](VARIANT_BOOL* answer) { return dtm->SetParameters(nullptr, document.GetBSTR(), answer); });
    }
    static std::string GetParameters(const ComPtr<IDtmParameter>& dtm)
    {
        return ReadText([&](BSTR* text) { return dtm->GetParameters(nullptr, text); }).ToUtf8();
    }
    // No object of the library is left.
    static bool IsUnused()
    {
        void* const module
            = dlopen(Platform::ToFileSystemPath(CRegisteredDtm::LibraryPath()).c_str(), RTLD_NOW | RTLD_NOLOAD);
        const auto canUnload = reinterpret_cast<HRESULT (*)()>(dlsym(module, "DllCanUnloadNow"));
        const bool isUnused = canUnload() == S_OK;
        dlclose(module);
        return isUnused;
    }

    // A control that the frame has opened; null when the DTM does not take it.
    static ComPtr<CHostedControl> Show(const CHostedDtm& owner, const _bstr_t& invokeId)
    {
        const ComPtr<CHostedControl> control = MakeObject<CHostedControl>();
        const bool isAccepted = IsAccepted([&](VARIANT_BOOL* answer) {
            return control->Init(invokeId.GetBSTR(), owner.As<IDispatch>().Get(), nullptr, answer);
        });
        return isAccepted ? control : nullptr;
    }

    const CApartment apartment;
    const ComPtr<CFrameContainer> frame = MakeObject<CFrameContainer>();
    CHostedDtm dtm { frame, Tag };
};
