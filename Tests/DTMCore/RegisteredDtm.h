#pragma once

#include "Frame/HostedDtm.h"
#include "Platform/Com/ClassObjects.h"
#include "Platform/Files/Files.h"
#include "Tests/TemporaryFolder.h"

#include <cstdlib>
#include <stdexcept>

// The library of the DTM, registered in a file of its own for as long as this lives. Everything else of the DTM is
// reached through its interfaces.
class CRegisteredDtm {
public:
    static constexpr const OLECHAR* ProgId = u"Y6Profibus.DTMCore";

    CRegisteredDtm()
    {
        setenv("Y6_REGISTRY", RegistryPath().c_str(), 1);
        if (FAILED(Platform::RegisterServer(LibraryPath())))
            throw std::runtime_error("The DTM cannot be registered");
    }
    ~CRegisteredDtm()
    {
        if (m_previousRegistry.empty())
            unsetenv("Y6_REGISTRY");
        else
            setenv("Y6_REGISTRY", m_previousRegistry.c_str(), 1);
    }
    CRegisteredDtm(const CRegisteredDtm&) = delete;
    CRegisteredDtm& operator=(const CRegisteredDtm&) = delete;

    std::filesystem::path RegistryPath() const { return m_folder.Path() / "registry"; }
    static _bstr_t LibraryPath()
    {
        static const char AddressInProgram = 0;
        const _bstr_t program = Platform::GetModuleFileName(&AddressInProgram);
        return program.View().substr(0, program.View().rfind(u'\\') + 1) + _bstr_t(u"Y6Profibus.so");
    }

private:
    static std::string GetRegistry()
    {
        const char* path = std::getenv("Y6_REGISTRY");
        return path != nullptr ? path : "";
    }

    const std::string m_previousRegistry = GetRegistry();
    const TemporaryFolder m_folder;
};
