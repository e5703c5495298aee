// A small frame application: takes the DTM of a valve positioner through a new life and a stored one, and tells each
// step with the DTM's answer and whatever the DTM says meanwhile.

#include "Frame/HostedDtm.h"
#include "Frame/Project.h"
#include "Platform/Com/ClassObjects.h"
#include "Platform/Com/ComError.h"
#include "Platform/Files/Files.h"
#include "Platform/Threads/Apartment.h"
#include "Platform/Xml/Dom.h"

#include <cstdlib>
#include <exception>
#include <iostream>
#include <stdexcept>
#include <string_view>

namespace {

constexpr const OLECHAR* ProgId = u"Y6Profibus.DTMCore";
constexpr const OLECHAR* Device = u"FV-101"; // its name in the project

const struct {
    std::string_view call;
    const char* words;
} Words[] = {
    { "SaveRequest", "please save my data set" },
    { "LockDataSet", "nobody else may change my data set now" },
    { "UnlockDataSet", "others may change my data set again" },
    { "OnParameterChanged", "my parameters have changed" },
    { "OnFunctionChanged", "the functions that I offer have changed" },
    { "OnPreparedToRelease", "I am ready to go" },
};

std::string Describe(const std::string& call)
{
    const std::string_view name = std::string_view(call).substr(0, call.find(' '));
    for (const auto& [known, words] : Words) {
        if (name == known)
            return words;
    }
    return call;
}

_bstr_t GetAttribute(const IXMLDOMDocument2Ptr& document, const OLECHAR* query)
{
    const IXMLDOMNodePtr attribute = document->selectSingleNode(query);
    return attribute ? attribute->nodeValue().ToText() : _bstr_t();
}

class CApplication {
public:
    explicit CApplication(const _bstr_t& folder)
        : m_project(folder + u"\\Project.xml")
    {
        m_container->onCall = [this](const std::string& call) {
            const bool isRefused = call.starts_with("SaveRequest") && !Save();
            m_container->answer = isRefused ? VARIANT_FALSE : VARIANT_TRUE;
        };
    }
    ~CApplication() { m_container->onCall = {}; } // a DTM that was not closed keeps the container
    CApplication(const CApplication&) = delete;
    CApplication& operator=(const CApplication&) = delete;

    void ShowNewLife()
    {
        std::cout << "\nA new device\n";
        Tell("Create its DTM by the name " + _bstr_t(ProgId).ToUtf8(), m_dtm.Create(ProgId));
        Tell("Start with a new data set", m_dtm.InitNew());
        Tell("Introduce the frame", m_dtm.SetEnvironment());
        Tell("Choose the device type", m_dtm.SetDeviceType());
        Tell("Name the user, a planning engineer", m_dtm.SetUser());
        ShowParameters();

        const _bstr_t parameters
            = u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><DtmDevice "
              u"fdt:tag='Steam to reactor 2'><BusInformation><MasterSlaveBus busAddress='42' "
              u"busMasterConfigurationPart=''/></BusInformation></DtmDevice></FDT>";
        Tell("Change tag and bus address", IsAccepted([&](VARIANT_BOOL* answer) {
            return m_dtm.As<IDtmParameter>()->SetParameters(nullptr, parameters.GetBSTR(), answer);
        }));
        ShowParameters();
        Tell("Close it", m_dtm.Release());
    }

    void ShowStoredLife()
    {
        std::cout << "\nThe same device, from the project\n";
        Tell("Create its DTM", m_dtm.Create(m_project.GetProgId(Device)));
        Tell("Load the data set", m_dtm.Load(m_project.GetDataSet(Device)));
        Tell("Introduce the frame", m_dtm.SetEnvironment());
        Tell("Name the user", m_dtm.SetUser());
        ShowParameters();
        Tell("Close it", m_dtm.Release());
    }

private:
    // What the DTM has answered to a step, and what it has said meanwhile.
    void Tell(const std::string& step, bool isAccepted)
    {
        std::cout << "  " << step << ": " << (isAccepted ? "accepted" : "REFUSED") << "\n";
        for (const std::string& call : m_container->TakeCalls())
            std::cout << "      the DTM: " << Describe(call) << "\n";
        if (!isAccepted)
            throw std::runtime_error("The log of the DTM may tell why: "
                + Platform::ToFileSystemPath(Platform::GetApplicationDataFolder() + u"\\Vantrosoft\\DTMlogging")
                      .string());
    }

    bool Save()
    {
        const ComPtr<IStream> dataSet = m_dtm.Save();
        if (dataSet)
            m_project.Store(Device, ProgId, dataSet);
        return static_cast<bool>(dataSet);
    }

    void ShowParameters()
    {
        const IXMLDOMDocument2Ptr document = CreateDomDocument();
        document->loadXML(
            ReadText([&](BSTR* text) { return m_dtm.As<IDtmParameter>()->GetParameters(nullptr, text); }));
        std::cout << "      tag \"" << GetAttribute(document, u"//DtmDevice/@fdt:tag") << "\", bus address "
                  << GetAttribute(document, u"//@busAddress") << "\n";
    }

    CProject m_project;
    const ComPtr<CFrameContainer> m_container = MakeObject<CFrameContainer>();
    CHostedDtm m_dtm { m_container, Device };
};

}

int main()
{
    CoInitialize();
    int result = EXIT_SUCCESS;
    try {
        static const char AddressInProgram = 0;
        const _bstr_t program = Platform::GetModuleFileName(&AddressInProgram);
        const _bstr_t programFolder = program.View().substr(0, program.View().rfind(u'\\'));
        const _bstr_t folder = programFolder + u"\\FrameData";
        Platform::CreateFolders(folder);
        setenv("Y6_REGISTRY", Platform::ToFileSystemPath(folder + u"\\registry").c_str(), 1);
        CheckResult(Platform::RegisterServer(programFolder + u"\\Y6Profibus.so"));
        std::cout << "A frame application with a PROFIBUS PA valve positioner in its project.\n"
                     "Below each step stands what the DTM has said meanwhile.\n";

        CApplication application(folder);
        application.ShowNewLife();
        application.ShowStoredLife();
        std::cout << "\nThe project is in " << Platform::ToFileSystemPath(folder).string() << "\n";
    } catch (const _com_error& error) {
        std::cerr << error.ErrorMessage() << "\n";
        result = EXIT_FAILURE;
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
        result = EXIT_FAILURE;
    }
    CoUninitialize();
    return result;
}
