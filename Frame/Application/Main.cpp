// A small frame application with a valve positioner in its project: a window, or, without a display or with --text, the
// story of a new life and a stored one of the DTM and the device behind it.

#include "Frame/Application/DeviceLife.h"
#include "Frame/Application/Story.h"
#include "Frame/HostedDtm.h"
#include "Frame/Positioner/SimulatedPositioner.h"
#include "Frame/Project.h"
#include "Frame/Window/WindowProgram.h"
#include "Platform/Com/ClassObjects.h"
#include "Platform/Com/ComError.h"
#include "Platform/Files/Files.h"
#include "Platform/Threads/Apartment.h"
#include "Platform/Xml/Dom.h"

#include <unistd.h>

#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <exception>
#include <filesystem>
#include <iostream>
#include <string_view>
#include <system_error>

namespace {

constexpr const OLECHAR* ProgId = u"Y6Profibus.DTMCore";
constexpr const OLECHAR* Device = u"FV-101"; // its name in the project
// The positioner is given this address before the DTM connects. It has to agree with busAddress in
// the document that ShowNewLife sends.
constexpr std::uint8_t BusAddress = 42; // as the parameter document below says

_bstr_t GetAttribute(const IXMLDOMDocument2Ptr& document, const OLECHAR* query)
{
    const IXMLDOMNodePtr attribute = document->selectSingleNode(query);
    // A missing attribute gives an empty text, so the story shows an empty place and does not
    // fail.
    return attribute ? attribute->nodeValue().ToText() : _bstr_t();
}

// Leads one CHostedDtm through two lives. ShowNewLife has to run first: it sets up a new DTM, and
// when that DTM asks to be saved, the callback puts its data set into the project. ShowStoredLife
// then creates the DTM again from the project alone. Every step goes through CStory::Tell, so a
// refusal leaves the whole story by an exception.
class CApplication {
public:
    CApplication(const CStory& story, const _bstr_t& folder)
        : m_story(story)
        , m_project(folder + u"\\Project.xml")
    {
        story.frame->onCall = [this](const std::string& call) {
            // Save runs just for a SaveRequest, as && skips it for other calls. The answer is set
            // anew at each call; otherwise one failed save would refuse all that follows.
            const bool isRefused = call.starts_with("SaveRequest") && !Save();
            m_story.frame->answer = isRefused ? VARIANT_FALSE : VARIANT_TRUE;
        };
    }
    // The callback holds this object's address. The members are destroyed after this line, so a
    // call that the DTM makes while it goes no longer reaches Save.
    ~CApplication() { m_story.frame->onCall = {}; } // a DTM that was not closed keeps the container
    CApplication(const CApplication&) = delete;
    CApplication& operator=(const CApplication&) = delete;

    void ShowNewLife()
    {
        m_story.Begin("A new device");
        m_story.Tell("Create its DTM by the name " + _bstr_t(ProgId).ToUtf8(), m_dtm.Create(ProgId));
        m_story.Tell("Start with a new data set", m_dtm.InitNew());
        m_story.Tell("Introduce the frame", m_dtm.SetEnvironment());
        m_story.Tell("Choose the device type", m_dtm.SetDeviceType());
        m_story.Tell("Name the user, a planning engineer", m_dtm.SetUser());
        ShowParameters();

        const _bstr_t parameters
            = u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><DtmDevice "
              u"fdt:tag='Steam to reactor 2'><BusInformation><MasterSlaveBus busAddress='42' "
              u"busMasterConfigurationPart=''/></BusInformation></DtmDevice></FDT>";
        // SetParameters takes the document as a whole. The parameters are shown before and after
        // it, so that the change of tag and address can be seen.
        m_story.Tell("Change tag and bus address", IsAccepted([&](VARIANT_BOOL* answer) {
            return m_dtm.As<IDtmParameter>()->SetParameters(nullptr, parameters.GetBSTR(), answer);
        }));
        ShowParameters();

        m_story.Begin("On the bus, with a simulated positioner");
        // The DTM talks to this local object, so it is disconnected before the function ends.
        CSimulatedPositioner positioner;
        positioner.Run([](CPositionerChannel& channel) { channel.busAddress = BusAddress; });
        m_story.Tell("Connect the DTM with the bus", m_dtm.SetCommunication(positioner.GetCommunication()));
        ShowDevice(m_story, m_dtm, positioner);
        m_story.Tell("Disconnect", m_dtm.ReleaseCommunication());

        m_story.Begin("Without the device");
        // Comes after the disconnection, as planning works on the data set alone. Its last step
        // brings the SaveRequest whose data the stored life loads.
        ShowPlanning(m_story, m_dtm);
        m_story.Tell("Close it", m_dtm.Release());
    }

    void ShowStoredLife()
    {
        m_story.Begin("The same device, from the project");
        // The ProgId comes from the project and not from the constant above, which shows that the
        // project is enough to find the DTM again.
        m_story.Tell("Create its DTM", m_dtm.Create(m_project.GetProgId(Device)));
        m_story.Tell("Load the data set", m_dtm.Load(m_project.GetDataSet(Device)));
        m_story.Tell("Introduce the frame", m_dtm.SetEnvironment());
        m_story.Tell("Name the user", m_dtm.SetUser());
        ShowParameters();
        // This is another positioner than that of the new life, so commissioning has to bring the
        // data set to it.
        CSimulatedPositioner positioner;
        positioner.Run([](CPositionerChannel& channel) { channel.busAddress = BusAddress; });
        m_story.Tell("Connect the DTM with the bus", m_dtm.SetCommunication(positioner.GetCommunication()));
        ShowCommissioning(m_story, m_dtm, positioner);
        m_story.Tell("Disconnect", m_dtm.ReleaseCommunication());
        m_story.Tell("Close it", m_dtm.Release());
    }

private:
    bool Save()
    {
        // Store hands the finished stream to the function, which files it under the device's name
        // together with the ProgId needed to create the DTM later.
        return m_dtm.Store([this](const ComPtr<IStream>& dataSet) { m_project.Store(Device, ProgId, dataSet); });
    }

    void ShowParameters()
    {
        const IXMLDOMDocument2Ptr document = CreateDomDocument();
        document->loadXML(
            ReadText([&](BSTR* text) { return m_dtm.As<IDtmParameter>()->GetParameters(nullptr, text); }));
        m_story.Add("tag \"" + GetAttribute(document, u"//DtmDevice/@fdt:tag").ToUtf8() + "\", bus address "
            + GetAttribute(document, u"//@busAddress").ToUtf8());
    }

    const CStory& m_story;
    CProject m_project;
    // Declared last and so destroyed first, while the project still exists. Its initializer uses
    // m_story, which therefore has to stand above it.
    CHostedDtm m_dtm { m_story.frame, Device };
};

void TellStory(const _bstr_t& folder)
{
    std::cout << "A frame application with a PROFIBUS PA valve positioner in its project.\n"
                 "Below each step stands what the DTM has said meanwhile.\n";
    const CStory story;
    {
        // The inner block ends the application and its DTM before the closing line is printed, and
        // before the story whose frame they use.
        CApplication application(story, folder);
        application.ShowNewLife();
        application.ShowStoredLife();
    }
    std::cout << "\nThe project is in " << Platform::ToFileSystemPath(folder).string() << "\n";
}

// Throws std::system_error, which tells why, when nothing could be kept there.
void CheckFolder(const std::filesystem::path& folder)
{
    // A folder that exists already is no error here, so a second run passes.
    std::filesystem::create_directories(folder);
    if (access(folder.c_str(), W_OK) != 0)
        throw std::system_error(errno, std::generic_category(), "Can't write " + folder.string());
}

void RegisterComponents(const _bstr_t& programFolder)
{
    // The DTM itself is required, and a failure throws. The user interfaces may be absent, but one
    // that is there has to register as well.
    CheckResult(Platform::RegisterServer(programFolder + u"\\Y6Profibus.so"));
    for (const OLECHAR* userInterface : { u"\\Y6OnlineParameterization.so", u"\\Y6OfflineParameterization.so" }) {
        if (Platform::PathExists(programFolder + userInterface))
            CheckResult(Platform::RegisterServer(programFolder + userInterface));
    }
}

}

int main(int argumentCount, char** arguments)
{
    std::signal(SIGXFSZ, SIG_IGN); // a file that may not grow is a failed write, not the end
    CoInitialize();
    int result = EXIT_SUCCESS;
    try {
        // The address of a static variable lies in the program's own module, which is how its file
        // name is found; a local variable on the stack would not do.
        static const char AddressInProgram = 0;
        const _bstr_t program = Platform::GetModuleFileName(&AddressInProgram);
        // Cuts at the last backslash: "\opt\frame\app" gives "\opt\frame".
        const _bstr_t programFolder = program.View().substr(0, program.View().rfind(u'\\'));
        const _bstr_t folder = programFolder + u"\\FrameData";
        // Set before anything is registered or created; the 1 replaces a value that the
        // environment already has.
        setenv("Y6_REGISTRY", Platform::ToFileSystemPath(folder + u"\\registry").c_str(), 1);
        // Kept as a function because the window program receives it as an argument, while the text
        // mode calls it here.
        const auto prepare = [&] {
            CheckFolder(Platform::ToFileSystemPath(folder));
            RegisterComponents(programFolder);
        };
        const bool isText = argumentCount > 1 && std::string_view(arguments[1]) == "--text";
        if (isText || !HasDisplay()) {
            prepare();
            TellStory(folder);
        } else {
            result = ShowProject(argumentCount, arguments, prepare, folder + u"\\Plant.xml");
        }
    } catch (const _com_error& error) {
        std::cerr << error.ErrorMessage() << "\n";
        result = EXIT_FAILURE;
    } catch (const std::exception& error) {
        std::cerr << error.what() << "\n";
        result = EXIT_FAILURE;
    }
    // Reached after success and after both kinds of exception, when the objects of the try block
    // are gone.
    CoUninitialize();
    return result;
}
