/*
 * Reads the log settings and the interval of cyclic reading from an XML file and passes the log
 * settings on to the logger. Load has to run before ConfigureLogging, which otherwise works with
 * empty strings. Neither lets a failure reach its caller.
 */
#include "DTMCore/CoreSettings.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "Platform/Files/Files.h"

#include <string_view>

void SCoreSettings::Load()
{
    // Nothing can be logged yet.
    IgnoreFailureOf([&] {
        // A throw ends the whole block, but what is already assigned stays: with an unreadable
        // TimeInterval the three log values are kept and the interval remains 10000. A missing
        // element is merely skipped.
        const IXMLDOMDocument2Ptr settings = GetXMLLoader().LoadFromFile(
            MakeAbsolutePath(u".\\XML\\DTMSettings.xml"), false, GetNullNamespaceManager());
        if (const IXMLDOMNodePtr logger = settings->selectSingleNode(u"//add[@key='Logger']")) {
            logLevel = CXMLUtilities::GetAttributeValue(logger, {}, u"LogLevel", true);
            logFileName = CXMLUtilities::GetAttributeValue(logger, {}, u"LogFilename", true);
            logTruncate = CXMLUtilities::GetAttributeValue(logger, {}, u"Truncate", true);
        }
        if (const IXMLDOMNodePtr reading = settings->selectSingleNode(u"//add[@key='CyclicParameterReading']"))
            cyclicReadingInterval
                = CConversions::ToUInt(CXMLUtilities::GetAttributeValue(reading, {}, u"TimeInterval", true));
    });
}

void SCoreSettings::ConfigureLogging() const
{
    IgnoreFailureOf([&] {
        std::u16string_view fileName = logFileName;
        // Cuts off everything up to the first backslash, so that the rest can be put below the log
        // folder: C:\logs\x.log becomes logs\x.log, and a name without a backslash stays whole.
        if (const auto backslash = fileName.find(u'\\'); backslash != fileName.npos)
            fileName.remove_prefix(backslash + 1);
        const _bstr_t folder = CombinePath(Platform::GetApplicationDataFolder(), u"Vantrosoft\\DTMlogging");
        Platform::CreateFolders(folder);

        CXMLDocumentBuilder configuration;
        configuration.AddElement(u"Configuration");
        configuration.SetAttribute(u"outFile", CombinePath(folder, fileName));
        configuration.SetAttribute(u"truncate", logTruncate);
        configuration.SetAttribute(u"logLevel", logLevel);
        GetLogger().Configure(configuration.GetXML());
    });
}
