// The documents for print and audit trail, which the DTM writes from texts of the device.

#include "DTM/Documents/AuditTrailEvent.h"
#include "DTM/Documents/Documentation.h"
#include "Tests/Documents/TestTools.h"

#include <gtest/gtest.h>

TEST(Documentation, PlacesListsAndVariablesInOrder)
{
    const FrameSchemas schemas;
    CDocumentation documentation;
    documentation.Initialize(u"Title", u"Y6", u"v", u"1", u"2007-08-14", {});
    documentation.AddDocumentVariable(u"top", u"1", 0);
    documentation.PushVariableList(u"A");
    documentation.PushVariableList(u"B");
    documentation.AddDocumentVariable(u"inB", u"2", 3);
    // Belongs to the variable added last, inB. The schema wants both limits in a Range, so the
    // document has to stay valid although one of them is empty.
    documentation.AddRange({}, u"100");
    documentation.AddUnit(u"%");
    documentation.PopVariableList();
    documentation.AddDocumentVariable(u"inA", u"3", 0);
    // Empty limits and an empty unit must add no child elements to inA, which the last check
    // confirms.
    documentation.AddRange({}, {});
    documentation.AddUnit({});
    documentation.PopVariableList();
    documentation.PopVariableList(); // the top list stays
    documentation.PushVariableList(u"C");

    // The schema places nested lists before variables, yet "top" is added before list A.
    // Validation passes only if elements are placed by kind and not in the order of the calls.
    EXPECT_EQ(FrameSchemas::Check(documentation.GetXML()), "");
    const IXMLDOMNodePtr top = documentation.GetDocument()->selectSingleNode(u"/FDT/DocumentVariables");
    // C sits directly in the top list, so the surplus pop did not remove that list.
    EXPECT_TRUE(top->selectSingleNode(u"DocumentVariables[@fdt:name='C']"));
    EXPECT_TRUE(top->selectSingleNode(u"DocumentVariable[@fdt:name='top']"));
    EXPECT_TRUE(top->selectSingleNode(u"DocumentVariables[@fdt:name='A']/DocumentVariables[@fdt:name='B']/"
                                      u"DocumentVariable[@fdt:statusFlag='error']"));
    EXPECT_FALSE(top->selectSingleNode(u"DocumentVariables/DocumentVariable[@fdt:name='inA']")->hasChildNodes());
}

TEST(Documentation, NeedsAListAndAVariable)
{
    CDocumentation documentation;
    // Before Initialize the text is merely empty, whereas adding anything fails with 528.
    EXPECT_EQ(documentation.GetXML(), u"");
    EXPECT_EQ(FailureOf([&] { documentation.PushVariableList(u"A"); }), "528");
    EXPECT_EQ(FailureOf([&] { documentation.AddDocumentVariable(u"A", u"1", 0); }), "528");
    documentation.Initialize(u"Title", u"Y6", u"v", u"1", u"2007-08-14", {});
    documentation.AddDocumentVariable(u"A", u"1", 0);
    documentation.PushVariableList(u"B");
    // Opening list B ends the work on variable A, so there is no variable to take the unit.
    EXPECT_EQ(FailureOf([&] { documentation.AddUnit(u"%"); }), "528");
}

TEST(AuditTrailEvent, HoldsOneEventAtATime)
{
    const FrameSchemas schemas;
    CAuditTrailEvent event;
    EXPECT_EQ(FailureOf([&] { event.GetXML(); }), "528");
    // Markup characters must be escaped, and the empty new value must still validate.
    event.InitVariableEvent(u"Tag", u"<old> & \"older\"", {});
    EXPECT_EQ(FrameSchemas::Check(event.GetXML()), "");
    event.InitFunctionEvent(u"Download started.");
    EXPECT_EQ(event.GetXML().ToUtf8().find("AuditTrailVariableEvent"), std::string::npos);
    EXPECT_NE(event.GetXML().ToUtf8().find("Download started."), std::string::npos);
}

// A text of the device is as long as its field and filled up with zeros.
TEST(WrittenDocuments, EndTextsOfTheDeviceAtTheirFirstZero)
{
    // The length counts 3 letters, 2 zeros and 4 more letters. Without it, the view would end at
    // the first zero.
    const _bstr_t text(std::u16string_view(u"FIC\0\0junk", 9));
    CAuditTrailEvent event;
    event.InitVariableEvent(u"Tag", text, _bstr_t(std::u16string_view(u"\0\0", 2)));
    // The closing quote proves that nothing follows FIC in the attribute.
    EXPECT_NE(event.GetXML().ToUtf8().find("\"FIC\""), std::string::npos);
    EXPECT_EQ(FrameSchemas::Check(event.GetXML()), "");
    CDocumentation documentation;
    documentation.Initialize(u"Title", text, u"v", u"1", u"2007-08-14", {});
    documentation.AddDocumentVariable(u"Tag", text, 0);
    EXPECT_NE(documentation.GetXML().ToUtf8().find("fdt:display=\"FIC\""), std::string::npos);
}
