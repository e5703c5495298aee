#include "DeviceModel/Services/ExportService.h"

#include "DTM/Framework/Object/DTMParameterDocumentImpl.h"
#include "DeviceModel/Services/AuditService.h"
#include "DeviceModel/Services/ObserveService.h"
#include "Tests/DeviceModel/Services/ServiceFixture.h"

namespace {

class ExportService : public CServiceTest {
protected:
    ExportService()
    {
        audit.Start();
        document.Initialize(nullptr, {});
        for (CVirtualMemory* store : { &online, &offline })
            dynamic_cast<CNumericParameter&>(store->GetPrimitiveParameter(Level)).AddRange(5, 500);
    }

    std::vector<std::string> Select(const _bstr_t& query)
    {
        std::vector<std::string> values;
        const IXMLDOMNodeListPtr nodes = document.GetDocument()->selectNodes(query);
        while (const IXMLDOMNodePtr node = nodes->nextNode())
            values.push_back(node->nodeValue().ToText().ToUtf8());
        return values;
    }
    void SetAll(const _bstr_t& query, const _bstr_t& value)
    {
        const IXMLDOMNodeListPtr nodes = document.GetDocument()->selectNodes(query);
        while (const IXMLDOMNodePtr node = nodes->nextNode())
            node->put_nodeValue(value);
    }

    CAuditService audit { services, *dtm };
    CExportServiceBase service { services, parameters, &audit, *dtm };
    CDTMParameterDocumentImpl document;
};

TEST_F(ExportService, ShowsTheOfflineValues)
{
    for (const std::uint32_t parameterId : { Name, Level, Unit, Value, AccessCode, Name })
        service.AddExportedVariable(parameterId);
    SetValue(offline, Name, u"A'B");
    SetValue(offline, Unit, u"1");
    service.ExportVariables(document);
    service.ExportVariables(document); // replaces the former ones
    EXPECT_THAT(Select(u"//ExportedVariables/fdt:DtmVariables/fdt:DtmVariable/@name"),
        ElementsAre("name", "level", "unit", "value"));
    EXPECT_THAT(Select(u"//fdt:Variant/@dataType"), ElementsAre("ascii", "int", "enumerator", "float"));
    EXPECT_THAT(Select(u"//fdt:Variant/@byteLength"), ElementsAre("3", "2", "1", "4"));
    EXPECT_THAT(Select(u"//fdt:StringData/@string"), ElementsAre("A'B"));
    // A value out of its range is marked; the range of the second number says nothing.
    EXPECT_THAT(Select(u"//fdt:DtmVariable[@statusFlag='invalid']/@name"), ElementsAre("level"));
    EXPECT_THAT(Select(u"//fdt:NumberData/@number"), ElementsAre("0", "5", "500", "0.00"));
    EXPECT_THAT(Select(u"//fdt:Variant//fdt:EnumeratorEntry/@index"), ElementsAre("1", "0", "1"));
    EXPECT_THAT(Select(u"//fdt:Unit//fdt:EnumeratorEntry/@name"), ElementsAre("##inch"));
    EXPECT_EQ(OnlineStoreId, parameters.GetSelectedVirtualMemoryId());
}

TEST_F(ExportService, TakesBackWhatTheFrameMayWrite)
{
    for (const std::uint32_t parameterId : { Level, Name, Unit })
        service.AddExportedVariable(parameterId);
    service.ExportVariables(document);
    SetAll(u"//fdt:DtmVariable[@name='level']//fdt:NumberData/@number", u"77");
    SetAll(u"//fdt:StringData/@string", u"NEW");
    SetAll(u"//fdt:Variable/fdt:EnumeratorEntry/@index", u"9"); // is none of its values
    frame->calls.clear();
    service.ImportVariables(document);
    EXPECT_EQ("0", Show(online, Level));
    EXPECT_THAT(frame->calls, IsEmpty());

    SetAll(u"//@writeAccess", u"true");
    service.ImportVariables(document);
    EXPECT_EQ("77", Show(online, Level));
    EXPECT_EQ("NEW", Show(online, Name));
    EXPECT_EQ("0", Show(online, Unit));
    EXPECT_THAT(frame->TakeCalls(),
        ElementsAre("OnStartTransaction SYS", testing::HasSubstr("\"77\""), "OnEndTransaction SYS",
            "OnStartTransaction SYS", testing::HasSubstr("\"NEW\""), "OnEndTransaction SYS",
            testing::StartsWith("OnErrorMessage")));

    SetAll(u"//fdt:DtmVariable/@name", u"code"); // the device's, which the audit trail must not tell
    service.ImportVariables(document);
    EXPECT_EQ("77", Show(online, AccessCode));
    EXPECT_THAT(frame->TakeCalls(), testing::Each(testing::Not(testing::HasSubstr("\"77\""))));

    SetAll(u"//fdt:DtmVariable/@name", u"nobody");
    service.ImportVariables(document);
    EXPECT_THAT(frame->calls, testing::Each("OnErrorMessage SYS|##EXPORT_SERVICE_ERROR_SETTING_PARAM"));
    EXPECT_EQ(3u, frame->calls.size());
}

class ObserveService : public CServiceTest { };

TEST_F(ObserveService, DescribesTheObservedParameters)
{
    CObserveService service({ &parameters, &services });
    EXPECT_EQ(u"<ObserveUIParams/>", service.GetObserveUIParams());
    for (const std::uint32_t parameterId :
        { std::uint32_t(Name), std::uint32_t(Level), 4711u, std::uint32_t(Level), std::uint32_t(Unit) })
        service.AddObservedParameter(parameterId);
    service.RemoveObservedParameter(Unit);
    service.RemoveObservedParameter(Unit);
    EXPECT_EQ(5u, services.notifications.size());
    EXPECT_THAT(services.notifications, testing::Each("all 1700 "));
    EXPECT_EQ(u"<ObserveUIParams><Parameter parameterID=\"6\" name=\"name\" label=\"##\" unit=\"\"/>"
              u"<Parameter parameterID=\"1\" name=\"level\" label=\"##LEVEL\" unit=\"##mm\"/></ObserveUIParams>",
        service.GetObserveUIParams());
}

}
