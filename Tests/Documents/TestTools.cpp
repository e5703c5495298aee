/*
 * Gives the document tests a set of schemas to validate against and a way to count what was
 * logged. FrameSchemas writes the table of schemas into a temporary folder and has the XML loader
 * read that folder; Check then validates texts with the loader, and the destructor resets the
 * loader's cache. LogRecord notes how long the log file is when it is created and later searches
 * only the part after that point. Loader and logger are shared by the whole process, so the order
 * in which these objects are created and destroyed matters to the tests that use them.
 */
#include "Tests/Documents/TestTools.h"

#include "DTM/Foundation/Failures/Logger.h"
#include "DTM/Foundation/Xml/XMLLoader.h"

#include <fstream>
#include <iterator>

namespace {

// One schema file to be written. A new entry in the table is enough to add a file, as the
// constructor of FrameSchemas goes through the whole table.
struct Schema {
    // Becomes the file name unchanged. It has to match the name in the x-schema references, as
    // with xmlns:fdt='x-schema:FDTDataTypesSchema.xml', or the prefix leads nowhere.
    const char* name;
    // Holds only the declarations; the enclosing Schema element and its namespaces are added when
    // the file is written. Names from the data types schema need the prefix fdt in the other
    // schemas, while that schema declares and uses them without one.
    const char* content;
};

// As much of the schemas as the DTM's own documents need, closed and in order.
constexpr Schema Schemas[] = {
    { "FDTDataTypesSchema.xml", R"(
<AttributeType name="name" dt:type="string"/>
<AttributeType name="vendor" dt:type="string"/>
<AttributeType name="version" dt:type="string"/>
<AttributeType name="date" dt:type="date"/>
<AttributeType name="tag" dt:type="string"/>
<AttributeType name="path" dt:type="string"/>
<AttributeType name="display" dt:type="string"/>
<AttributeType name="statusFlag" dt:type="enumeration" dt:values="ok warning error invalid"/>
<AttributeType name="storageState" dt:type="enumeration" dt:values="persistent transient"/>
<AttributeType name="dataSetState" dt:type="enumeration" dt:values="default validModified invalidModified allDataLoaded"/>
<AttributeType name="modifiedInDevice" dt:type="boolean"/>
<AttributeType name="idref" dt:type="string"/>
<AttributeType name="channelMode" dt:type="enumeration" dt:values="communication moduleSlot processValue"/>
<AttributeType name="busCategory" dt:type="string"/>
<AttributeType name="busCategoryName" dt:type="string"/>
<AttributeType name="communicationType" dt:type="enumeration" dt:values="supported required"/>
<AttributeType name="deviceGraphicState" dt:type="enumeration" dt:values="device diagnosis oem"/>
<AttributeType name="label" dt:type="string"/>
<AttributeType name="documentClassification" dt:type="enumeration"
    dt:values="help technicalDocumentation orderingInformation miscellaneous"/>
<AttributeType name="documentLanguageId" dt:type="ui4"/>
<AttributeType name="file" dt:type="string"/>
<AttributeType name="url" dt:type="string"/>
<AttributeType name="parameters" dt:type="string"/>
<AttributeType name="dataSetID" dt:type="string"/>
<AttributeType name="description" dt:type="string"/>
<AttributeType name="levelOfSupport" dt:type="enumeration" dt:values="full partial"/>
<AttributeType name="deviceTypeInformation" dt:type="string"/>
<AttributeType name="deviceTypeInformationPath" dt:type="string"/>
<AttributeType name="subDeviceType" dt:type="string"/>
<AttributeType name="manufacturerId" dt:type="ui4"/>
<AttributeType name="deviceTypeId" dt:type="ui4"/>
<AttributeType name="dtmDevTypeID" dt:type="string"/>
<AttributeType name="dtmDevTypeIDVersion" dt:type="ui4"/>
<AttributeType name="index" dt:type="ui4"/>
<AttributeType name="number" dt:type="string"/>
<AttributeType name="readAccess" dt:type="string"/>
<AttributeType name="writeAccess" dt:type="string"/>
<ElementType name="VersionInformation" content="empty" model="closed">
    <attribute type="name" required="yes"/><attribute type="vendor"/><attribute type="version"/><attribute type="date"/>
</ElementType>
<ElementType name="CommunicationTypeEntry" content="empty" model="closed">
    <attribute type="communicationType" required="yes"/>
</ElementType>
<ElementType name="BusCategory" content="eltOnly" order="seq" model="closed">
    <attribute type="busCategory" required="yes"/><attribute type="busCategoryName"/>
    <element type="CommunicationTypeEntry" minOccurs="0" maxOccurs="*"/>
</ElementType>
<ElementType name="BusCategories" content="eltOnly" order="seq" model="closed">
    <element type="BusCategory" minOccurs="1" maxOccurs="*"/>
</ElementType>
<ElementType name="DeviceIcon" content="empty" model="closed">
    <attribute type="deviceGraphicState"/><attribute type="path" required="yes"/>
</ElementType>
<ElementType name="DeviceBitmap" content="empty" model="closed">
    <attribute type="deviceGraphicState" required="yes"/><attribute type="path" required="yes"/>
</ElementType>
<ElementType name="DocumentFile" content="empty" model="closed"><attribute type="file" required="yes"/></ElementType>
<ElementType name="DocumentUrl" content="empty" model="closed"><attribute type="url" required="yes"/></ElementType>
<ElementType name="DocumentExe" content="empty" model="closed">
    <attribute type="file" required="yes"/><attribute type="parameters"/>
</ElementType>
<ElementType name="DtmDocument" content="eltOnly" order="one" model="closed">
    <attribute type="label" required="yes"/><attribute type="documentClassification" required="yes"/>
    <attribute type="documentLanguageId"/>
    <element type="DocumentFile"/><element type="DocumentUrl"/><element type="DocumentExe"/>
</ElementType>
<ElementType name="DtmDocuments" content="eltOnly" order="seq" model="closed">
    <element type="DtmDocument" minOccurs="1" maxOccurs="*"/>
</ElementType>
<ElementType name="Current" content="empty" model="closed">
    <attribute type="dataSetID" required="yes"/><attribute type="description"/>
</ElementType>
<ElementType name="Supported" content="empty" model="closed">
    <attribute type="dataSetID" required="yes"/><attribute type="levelOfSupport" required="yes"/>
    <attribute type="description"/>
</ElementType>
<ElementType name="DataSetFormats" content="eltOnly" order="seq" model="closed">
    <element type="Current" minOccurs="1" maxOccurs="1"/><element type="Supported" minOccurs="0" maxOccurs="*"/>
</ElementType>
<ElementType name="DtmDeviceType" content="eltOnly" order="seq" model="closed">
    <attribute type="deviceTypeInformation"/><attribute type="deviceTypeInformationPath"/>
    <attribute type="subDeviceType"/><attribute type="manufacturerId"/><attribute type="deviceTypeId"/>
    <attribute type="dtmDevTypeID"/><attribute type="dtmDevTypeIDVersion"/>
    <element type="VersionInformation" minOccurs="1" maxOccurs="1"/>
    <element type="BusCategories" minOccurs="0" maxOccurs="1"/>
    <element type="DeviceIcon" minOccurs="0" maxOccurs="*"/>
    <element type="DtmDocuments" minOccurs="0" maxOccurs="1"/>
    <element type="DeviceBitmap" minOccurs="0" maxOccurs="*"/>
    <element type="DataSetFormats" minOccurs="0" maxOccurs="1"/>
</ElementType>
<ElementType name="ChannelMode" content="empty" model="closed">
    <attribute type="channelMode" required="yes"/>
</ElementType>
<ElementType name="ChannelModes" content="eltOnly" order="seq" model="closed">
    <element type="ChannelMode" minOccurs="0" maxOccurs="*"/>
</ElementType>
<ElementType name="ChannelInformation" content="eltOnly" order="seq" model="closed">
    <element type="BusCategories" minOccurs="0" maxOccurs="1"/><element type="ChannelModes"/>
</ElementType>
<ElementType name="ChannelReference" content="eltOnly" order="seq" model="closed">
    <attribute type="idref" required="yes"/><element type="ChannelInformation" minOccurs="0" maxOccurs="1"/>
</ElementType>
<ElementType name="ChannelReferences" content="eltOnly" order="seq" model="closed">
    <element type="ChannelReference" minOccurs="1" maxOccurs="*"/>
</ElementType>
<ElementType name="EnumeratorEntry" content="empty" model="closed">
    <attribute type="index" required="yes"/><attribute type="name" required="yes"/>
</ElementType>
<ElementType name="Variable" content="eltOnly" order="seq" model="closed"><element type="EnumeratorEntry"/></ElementType>
<ElementType name="EnumeratorVariable" content="eltOnly" order="seq" model="closed">
    <element type="Variable"/>
</ElementType>
<ElementType name="Unit" content="eltOnly" order="seq" model="closed"><element type="EnumeratorVariable"/></ElementType>
<ElementType name="NumberData" content="empty" model="closed"><attribute type="number" required="yes"/></ElementType>
<ElementType name="LowerRange" content="eltOnly" order="seq" model="closed"><element type="NumberData"/></ElementType>
<ElementType name="UpperRange" content="eltOnly" order="seq" model="closed"><element type="NumberData"/></ElementType>
<ElementType name="Range" content="eltOnly" order="seq" model="closed">
    <element type="LowerRange"/><element type="UpperRange"/>
</ElementType>
<ElementType name="Ranges" content="eltOnly" order="seq" model="closed">
    <element type="Range" minOccurs="1" maxOccurs="*"/>
</ElementType>)" },
    { "DTMParameterSchema.xml", R"(
<AttributeType name="busAddress" dt:type="ui1"/>
<AttributeType name="busMasterConfigurationPart" dt:type="string"/>
<ElementType name="MasterSlaveBus" content="empty" model="closed">
    <attribute type="busAddress" required="yes"/><attribute type="busMasterConfigurationPart" required="yes"/>
    <attribute type="fdt:readAccess"/><attribute type="fdt:writeAccess"/>
</ElementType>
<ElementType name="BusInformation" content="eltOnly" order="seq" model="closed">
    <element type="MasterSlaveBus"/>
</ElementType>
<ElementType name="DtmDevice" content="eltOnly" order="seq" model="closed">
    <attribute type="fdt:tag" required="yes"/>
    <element type="fdt:ChannelReferences" minOccurs="0" maxOccurs="1"/>
    <element type="BusInformation" minOccurs="0" maxOccurs="1"/>
</ElementType>
<ElementType name="FDT" content="eltOnly" order="seq" model="closed">
    <attribute type="fdt:storageState" required="yes"/><attribute type="fdt:dataSetState" required="yes"/>
    <attribute type="fdt:modifiedInDevice"/>
    <element type="fdt:DtmDeviceType"/><element type="DtmDevice"/>
</ElementType>)" },
    { "DTMInformationSchema.xml", R"(
<AttributeType name="major" dt:type="ui4"/>
<AttributeType name="minor" dt:type="ui4"/>
<AttributeType name="release" dt:type="ui4"/>
<AttributeType name="build" dt:type="ui4"/>
<ElementType name="FDTVersion" content="empty" model="closed">
    <attribute type="major" required="yes"/><attribute type="minor" required="yes"/>
    <attribute type="release"/><attribute type="build"/>
</ElementType>
<ElementType name="DtmSchemaPath" content="empty" model="closed">
    <attribute type="fdt:busCategory" required="yes"/><attribute type="fdt:path" required="yes"/>
</ElementType>
<ElementType name="DtmSchemaPaths" content="eltOnly" order="seq" model="closed">
    <element type="DtmSchemaPath" minOccurs="1" maxOccurs="*"/>
</ElementType>
<ElementType name="DtmDeviceTypes" content="eltOnly" order="seq" model="closed">
    <element type="fdt:DtmDeviceType" minOccurs="1" maxOccurs="*"/>
</ElementType>
<ElementType name="DtmInfo" content="eltOnly" order="seq" model="closed">
    <element type="fdt:VersionInformation"/><element type="FDTVersion"/>
    <element type="DtmSchemaPaths" minOccurs="0" maxOccurs="1"/><element type="DtmDeviceTypes"/>
</ElementType>
<ElementType name="FDT" content="eltOnly" order="seq" model="closed"><element type="DtmInfo"/></ElementType>)" },
    { "DTMProtocolsSchema.xml", R"(
<ElementType name="FDT" content="eltOnly" order="seq" model="closed"><element type="fdt:BusCategories"/></ElementType>)" },
    { "DTMDocumentationSchema.xml", R"(
<AttributeType name="title" dt:type="string"/>
<ElementType name="DocumentVariable" content="eltOnly" order="seq" model="closed">
    <attribute type="fdt:name" required="yes"/><attribute type="fdt:display" required="yes"/>
    <attribute type="fdt:statusFlag"/>
    <element type="fdt:Unit" minOccurs="0" maxOccurs="1"/><element type="fdt:Ranges" minOccurs="0" maxOccurs="1"/>
</ElementType>
<ElementType name="DocumentVariables" content="eltOnly" order="seq" model="closed">
    <attribute type="fdt:name" required="yes"/>
    <element type="DocumentVariables" minOccurs="0" maxOccurs="*"/>
    <element type="DocumentVariable" minOccurs="0" maxOccurs="*"/>
</ElementType>
<ElementType name="FDT" content="eltOnly" order="seq" model="closed">
    <attribute type="title" required="yes"/>
    <element type="fdt:VersionInformation"/><element type="DocumentVariables" minOccurs="1" maxOccurs="*"/>
</ElementType>)" },
    { "DTMAuditTrailSchema.xml", R"(
<ElementType name="AuditTrailFunctionEvent" content="empty" model="closed">
    <attribute type="fdt:display" required="yes"/>
</ElementType>
<ElementType name="AuditTrailVariable" content="empty" model="closed">
    <attribute type="fdt:display" required="yes"/>
</ElementType>
<ElementType name="ChangedFrom" content="eltOnly" model="closed"><element type="AuditTrailVariable"/></ElementType>
<ElementType name="ChangedTo" content="eltOnly" model="closed"><element type="AuditTrailVariable"/></ElementType>
<ElementType name="AuditTrailVariableEvent" content="eltOnly" order="seq" model="closed">
    <attribute type="fdt:name" required="yes"/><element type="ChangedFrom"/><element type="ChangedTo"/>
</ElementType>
<ElementType name="AuditTrailEvent" content="eltOnly" order="one" model="closed">
    <element type="AuditTrailFunctionEvent"/><element type="AuditTrailVariableEvent"/>
</ElementType>
<ElementType name="FDT" content="eltOnly" order="seq" model="closed"><element type="AuditTrailEvent"/></ElementType>)" },
};

// The logger can be configured once in a process.
const _bstr_t& GetLogFile()
{
    // Comes before Path because the initialiser of Path uses it. It is static so that the folder
    // object lives until the process ends, as the logger keeps its file in there across all tests.
    static const TemporaryFolder Folder;
    // The lambda runs at the first call only, since a local static is initialised once. Later
    // calls return the stored path and leave the logger alone.
    static const _bstr_t Path = [] {
        const _bstr_t path = Folder / u"test.log";
        // Names the same file that ReadLog opens, so what is logged and what is read agree.
        // Messages logged before this line runs cannot be expected in it.
        GetLogger().Configure(u"<Configuration logLevel='3' outFile='" + path + u"'/>");
        return path;
    }();
    return Path;
}

// Returns the whole log as it is at this moment; nothing is cached between calls. The first call
// also configures the logger, by way of GetLogFile. If the file cannot be opened, for instance
// because nothing has been written yet, the result is an empty string and not an error.
std::string ReadLog()
{
    // The file is opened in text mode for the start position as well as for the search. Both
    // therefore see line ends translated in the same way, and a position taken from one read fits
    // the next.
    std::ifstream file(Platform::ToFileSystemPath(GetLogFile()));
    // Builds the string from a pair of iterators; the second, default constructed, marks the end
    // of the stream.
    return { std::istreambuf_iterator<char>(file), {} };
}

}

FrameSchemas::FrameSchemas()
{
    for (const Schema& schema : Schemas) {
        // The stream is a temporary, so it is flushed and closed at the end of this statement. A
        // named stream outside the loop could still hold text in its buffer when the loader reads
        // the folder. Each file gets the same root, which binds dt for the data types and fdt for
        // the shared names.
        std::ofstream(m_folder.Path() / schema.name)
            << "<Schema xmlns='urn:schemas-microsoft-com:xml-data' xmlns:dt='urn:schemas-microsoft-com:datatypes' "
               "xmlns:fdt='x-schema:FDTDataTypesSchema.xml'>"
            << schema.content << "</Schema>";
    }
    // Hands over the folder as a whole, so a schema has to be in it by now to be found.
    GetXMLLoader().LoadSchemaFolder(Platform::FromFileSystemPath(m_folder.Path()), false);
}

// This body runs before m_folder is destroyed, so the cache is reset while the folder object still
// exists. Without the reset, later tests could validate against schemas that this object brought.
// The cache belongs to the loader and not to the object, so two of these objects should not
// overlap.
FrameSchemas::~FrameSchemas() { GetXMLLoader().ResetSchemaCache(); }

// Works without an object, but the loader has these schemas only while a FrameSchemas lives, so a
// test declares one first. The empty string means that the text validated. Comparing the result
// with "" therefore prints the reason when a test fails.
std::string FrameSchemas::Check(const _bstr_t& text)
{
    try {
        // Signals an invalid text by throwing, so reaching the next line is what proves the text
        // valid.
        GetXMLLoader().Validate(u"test", text, true);
        return {};
    } catch (const CBaseException& error) {
        // Just the description is reported, without code or source. Exceptions of other kinds are
        // not caught here; they leave Check and fail the test as unexpected.
        return error.GetDescription().ToUtf8();
    }
}

// Takes the present length of the log as its start, so messages from earlier tests in the same
// process are left out. With 500 characters already logged, for example, every search begins at
// position 500. The object must be created before the code whose messages are to be counted.
LogRecord::LogRecord()
    : m_start(ReadLog().size())
{
}

// Counts occurrences of the text and not lines or records, so a text that appears twice in one
// message counts twice.
std::size_t LogRecord::Count(const std::string& text) const
{
    // Reads the file again each time, so a later call also covers what was logged since the
    // earlier one. The start never moves, which makes counts cumulative over the life of the
    // object.
    const std::string log = ReadLog();
    std::size_t count = 0;
    // Continues behind each hit, so overlapping matches are not counted: "aa" occurs once in
    // "aaa". The text must not be empty, because the search would then stay at the same position
    // forever. A start at the end of the log finds nothing and gives 0.
    for (std::size_t at = log.find(text, m_start); at != log.npos; at = log.find(text, at + text.size()))
        ++count;
    return count;
}
