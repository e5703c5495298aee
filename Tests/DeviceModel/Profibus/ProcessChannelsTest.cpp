/*
 * Puts the process channels of a modular device through rebuilds, the topology listing and the
 * writes of the frame. A test selects a module for a slot, lets the service rebuild the channels
 * and looks one up by its id in the channel collection of the DTM. Channels are read and changed
 * through an XML document per protocol, while their tag and protection can also be asked through a
 * second interface. A rebuild makes new channel objects, so a test has to look its channel up
 * again afterwards.
 */
#include "DTM/Documents/FdtElements.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTM/Framework/Channel/ChannelCallback.h"
#include "DTM/Framework/DataSet/PersistenceManager.h"
#include "DeviceModel/Profibus/Channels/ProfibusProcessChannel.h"
#include "Platform/Com/Channels.h"
#include "Tests/CapturedLog.h"
#include "Tests/DeviceModel/Profibus/ModuleFixture.h"

namespace {

// A channel answers for each of the two protocols separately. A tag written for DP/V1 leaves the
// DP/V0 document as it was, while the application tag of the frame shows in both, so a reading has
// to say which protocol it means.
constexpr const OLECHAR* Dpv0 = u"036D1497-387B-11D4-86E1-00E0987270B9";
constexpr const OLECHAR* Dpv1 = u"036D1499-387B-11D4-86E1-00E0987270B9";

class ProcessChannels : public CModuleTest {
protected:
    // Null when there is none.
    ComPtr<IFdtChannel> Find(const OLECHAR* id) const
    {
        // The result of get_Item is dropped. An unknown id shows only in the pointer that stays
        // null, so callers assert on it before they use the channel.
        ComPtr<IDispatch> channel;
        dtm->GetChannelCollection()->get_Item(_variant_t(_bstr_t(id)), channel.GetAddress());
        return channel;
    }
    LONG GetCount() const
    {
        LONG count = 0;
        dtm->GetChannelCollection()->get_Count(&count);
        return count;
    }
    static IXMLDOMDocument2Ptr ReadDocument(const ComPtr<IFdtChannel>& channel, const OLECHAR* protocol = Dpv1)
    {
        // A failed call is recorded but does not end the helper; the text is parsed all the same,
        // and the caller goes on with whatever document comes of it.
        _bstr_t text;
        EXPECT_EQ(S_OK, channel->GetChannelParameters(nullptr, _bstr_t(protocol).GetBSTR(), text.GetAddress()));
        return GetXMLLoader().LoadFromString(text, false, GetNullNamespaceManager());
    }
    static std::string Read(
        const ComPtr<IFdtChannel>& channel, const OLECHAR* attribute, const OLECHAR* protocol = Dpv1)
    {
        // The path matches the attribute on whatever element carries it, so callers need not know
        // the structure of the document. Attributes of the data types schema need their fdt:
        // prefix.
        return CXMLUtilities::GetNodeValue(ReadDocument(channel, protocol), _bstr_t(u"//@") + attribute).ToUtf8();
    }
    static std::string GetTag(const ComPtr<IFdtChannel>& channel)
    {
        _bstr_t tag;
        ComPtr<IChannelConfiguration>(channel)->GetChannelTag(tag.GetAddress());
        return tag.ToUtf8();
    }
    static bool IsProtected(const ComPtr<IFdtChannel>& channel)
    {
        VARIANT_BOOL isProtected = VARIANT_FALSE;
        ComPtr<IChannelConfiguration>(channel)->IsChannelProtected(&isProtected);
        return isProtected == VARIANT_TRUE;
    }
    // As the frame does it: changes attributes of the channel's document.
    static bool Write(const ComPtr<IFdtChannel>& channel, std::initializer_list<SAttributeValue> attributes,
        const OLECHAR* protocol = Dpv1)
    {
        // The document is the DP/V1 one even if another protocol is passed. With a foreign
        // protocol the write then differs from an accepted one in the protocol alone.
        const IXMLDOMDocument2Ptr document = ReadDocument(channel);
        SetAttributes(document->selectSingleNode(u"//FDTChannel"), attributes);
        // Starts as false, so a call that fails without setting it counts as a refusal too.
        VARIANT_BOOL result = VARIANT_FALSE;
        channel->SetChannelParameters(
            nullptr, _bstr_t(protocol).GetBSTR(), _bstr_t(document->xml()).GetBSTR(), &result);
        return result == VARIANT_TRUE;
    }
    std::string ReadTopology() const
    {
        // The service gets both containers empty and fills the document in place. The expected
        // texts begin with InternalTopology, which shows that it also takes away the
        // ChannelReferences directly under DtmDevice.
        const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(
            u"<FDT xmlns='x-schema:DTMParameterSchema.xml' xmlns:fdt='x-schema:FDTDataTypesSchema.xml'><DtmDevice>"
            u"<fdt:ChannelReferences/><InternalTopology/></DtmDevice></FDT>",
            false, GetNullNamespaceManager());
        service.FillChannelReferences(document);
        std::string text;
        // Flattens the tree in document order: each element gives its name, the value of its first
        // attribute if it has one, and a blank. Nesting is lost, so only the order tells which
        // channel belongs to which module.
        for (const IXMLDOMNodePtr& node : SelectNodes(document, u"//DtmDevice//*")) {
            text += node->nodeName().ToUtf8();
            if (const IXMLDOMNodePtr first = node->attributes()->item(0))
                text += ":" + first->nodeValue().ToText().ToUtf8();
            text += " ";
        }
        return text;
    }
};

}

TEST_F(ProcessChannels, FollowTheChosenModules)
{
    // The first number is the slot, the second the module. Module 2 brings the channels value,
    // local and level, and slot 2 still has the module named None, which adds nothing: three in
    // all.
    ASSERT_TRUE(Select(1, 2));
    ASSERT_TRUE(service.RebuildChannels(false));
    EXPECT_EQ(3, GetCount());
    const ComPtr<IFdtChannel> local = Find(u"local");
    ASSERT_TRUE(local);
    const struct {
        const OLECHAR* attribute;
        const char* value;
    } attributes[] = { { u"vendor", "Acme" }, { u"fdt:tag", "local" }, { u"fdt:id", "local" }, { u"number", "1" },
        { u"fdt:dataType", "unsigned" }, { u"fdt:signalType", "output" }, { u"protectedByChannelAssignment", "0" },
        { u"bitPosition", "32" }, { u"bitLength", "8" }, { u"slotNumber", "1" }, { u"index", "24" } };
    for (const auto& [attribute, value] : attributes)
        EXPECT_EQ(value, Read(local, attribute)) << _bstr_t(attribute);
    _bstr_t path;
    local->GetChannelPath(path.GetAddress());
    EXPECT_EQ(u"SYS/local", path);

    // A value without a read command ends its module, a module that is not there is passed over.
    ASSERT_TRUE(Select(2, 77));
    // The false tells of the unknown module 77 in slot 2 only; the three channels of slot 1 are
    // there nevertheless. An empty slot, by contrast, is no failure.
    EXPECT_FALSE(service.RebuildChannels(false));
    EXPECT_EQ(3, GetCount());
    ASSERT_TRUE(Select(2, NoModule));
    EXPECT_TRUE(service.RebuildChannels(false));
}

TEST_F(ProcessChannels, AreListedUnderTheirModules)
{
    // Slot 1 has a module from the start, yet no module is listed before the first rebuild.
    EXPECT_EQ("InternalTopology InternalChannel ", ReadTopology());
    ASSERT_TRUE(Select(1, 2) && Select(2, 1));
    ASSERT_TRUE(service.RebuildChannels(false));
    // The module name ends in two blanks of its own, and the separator makes the third. The level
    // channel is named under both modules, although the collection holds it under a single id.
    EXPECT_EQ("InternalTopology InternalChannel Module:2 fdt:VersionInformation:All fdt:ChannelReferences "
              "fdt:ChannelReference:value fdt:ChannelReference:local fdt:ChannelReference:level "
              "InternalChannel Module:1 fdt:VersionInformation:Level   fdt:ChannelReferences "
              "fdt:ChannelReference:level ",
        ReadTopology());
    // One that could not be created leaves the others where they belong.
    dtm->RemoveAllChannels();
    // References are found by id in the collection: with level alone put back, it appears under
    // both modules again, while value and local drop out.
    dtm->AddChannel(u"level", MakeObject<CProfibusProcessChannel>(*dtm, nullptr));
    EXPECT_EQ("InternalTopology InternalChannel Module:2 fdt:VersionInformation:All fdt:ChannelReferences "
              "fdt:ChannelReference:level InternalChannel Module:1 fdt:VersionInformation:Level   "
              "fdt:ChannelReferences fdt:ChannelReference:level ",
        ReadTopology());
}

TEST_F(ProcessChannels, KeepWhatTheFrameHasSet)
{
    ASSERT_TRUE(service.RebuildChannels(false));
    const ComPtr<IFdtChannel> channel = Find(u"level");
    // Three attributes go in with one write. It is accepted because the channel is not yet
    // protected when it arrives.
    ASSERT_TRUE(Write(channel,
        { { u"fdt:tag", u"FIC 7" }, { u"protectedByChannelAssignment", u"1" }, { u"frameApplicationTag", u"PLC 3" } }));
    EXPECT_EQ("FIC 7", GetTag(channel));
    EXPECT_EQ("level", Read(channel, u"fdt:tag", Dpv0));
    EXPECT_EQ("PLC 3", Read(channel, u"frameApplicationTag", Dpv0));
    EXPECT_TRUE(IsProtected(channel));
    EXPECT_FALSE(Select(1, 2)); // the frame relies on the module

    // A new name leaves the assignment alone.
    EXPECT_EQ(S_OK, ComPtr<IChannelConfiguration>(channel)->SetChannelTag(_bstr_t(u"Level 7").GetBSTR()));
    EXPECT_TRUE(IsProtected(channel));
    EXPECT_EQ("PLC 3", Read(channel, u"frameApplicationTag"));

    IRepository& repository = dtm->GetPersistenceManager().GetRepository();
    // The writes above have made the repository dirty. The first round shows that a rebuild does
    // not clear that flag, the second that it does not set it either.
    for (const bool isDirty : { true, false }) {
        if (!isDirty)
            repository.ClearDirty();
        ASSERT_TRUE(service.RebuildChannels(true));
        EXPECT_EQ(isDirty, repository.IsDirty());
    }
    const ComPtr<IFdtChannel> restored = Find(u"level");
    // The old channel is still held here, so its address cannot be reused, and a different pointer
    // proves a new object. Whatever it knows of the frame's settings was therefore restored.
    EXPECT_NE(channel, restored);
    // The tag set through SetChannelTag and the one in the document are kept apart: the first
    // became Level 7, the second is still FIC 7, and the rebuild brings back both.
    EXPECT_EQ("Level 7", GetTag(restored));
    EXPECT_EQ("FIC 7", Read(restored, u"fdt:tag"));
    EXPECT_EQ("PLC 3", Read(restored, u"frameApplicationTag"));
    EXPECT_TRUE(IsProtected(restored));

    EXPECT_FALSE(Write(restored, { { u"fdt:tag", u"Other" } })); // still protected
    // Lifting the protection is the one change that a protected channel accepts here; after it the
    // module of the slot may be changed again.
    EXPECT_TRUE(Write(restored, { { u"protectedByChannelAssignment", u"0" } }));
    EXPECT_FALSE(IsProtected(restored));
    EXPECT_TRUE(Select(1, 2));
}

TEST_F(ProcessChannels, RefuseWhatDoesNotFit)
{
    // Stands for an owner that turns down each new parameter document. It is declared before the
    // channel that gets its address, so it is destroyed after the local reference to that channel.
    struct CRefusal final : CChannelCallbackBase {
        bool Callback_SetChannelParameters(const _bstr_t&, const _bstr_t&, const _bstr_t&) override { return false; }
    } refusal;
    ASSERT_TRUE(service.RebuildChannels(false));
    const ComPtr<IFdtChannel> channel = Find(u"level");
    const CapturedLog log;
    // Each of these writes breaks one rule: the id is fixed, a tag may not hold the slash that
    // separates the parts of a channel path, the protection is 0 or 1, and the protocol must be
    // known. The last check shows that no refused tag was kept.
    EXPECT_FALSE(Write(channel, { { u"fdt:id", u"other" } }));
    EXPECT_FALSE(Write(channel, { { u"fdt:tag", u"a/b" } }));
    EXPECT_FALSE(Write(channel, { { u"protectedByChannelAssignment", u"maybe" } }));
    EXPECT_FALSE(Write(channel, { { u"fdt:tag", u"new" } }, u"{HART}"));
    EXPECT_EQ("level", Read(channel, u"fdt:tag"));

    // Made by hand, this channel has neither id nor protocol yet, and the three calls report the
    // same error for that.
    const auto refusing = MakeObject<CProfibusProcessChannel>(*dtm, &refusal);
    _bstr_t text;
    EXPECT_EQ(HRESULT(0x80040210), refusing->GetParameterXML(text.GetAddress()));
    EXPECT_EQ(HRESULT(0x80040210), refusing->SetParameterXML(text.GetBSTR()));
    EXPECT_EQ(HRESULT(0x80040210), refusing->GetSupportedProtocolsXML(text.GetAddress()));
    // The id can be given once. The second call changes nothing, and level is read back below.
    refusing->SetChannelId(_bstr_t(u"level").GetBSTR());
    refusing->SetChannelId(_bstr_t(u"other").GetBSTR());
    refusing->AddSupportedProtocol(_bstr_t(Dpv1).GetBSTR(), _bstr_t(u"DP/V1").GetBSTR());
    refusing->GetChannelId(text.GetAddress());
    EXPECT_EQ(u"level", text);
    EXPECT_EQ(HRESULT(0x8004022F), refusing->SetChannelTag(_bstr_t(u"a/b").GetBSTR()));
    EXPECT_EQ(HRESULT(0x8004020E), refusing->SetParameterXML(_bstr_t(u"<FDT/>").GetBSTR()));
    // Starts as true, unlike in Write, so that the false expected below must come from the call
    // itself.
    VARIANT_BOOL result = VARIANT_TRUE;
    // The document comes from the good channel and carries the same id, level, which leaves the
    // callback as the one to refuse it.
    refusing->SetChannelParameters(
        nullptr, _bstr_t(Dpv1).GetBSTR(), _bstr_t(ReadDocument(channel)->xml()).GetBSTR(), &result);
    EXPECT_EQ(VARIANT_FALSE, result);
    // Without a document of its own, a protocol gets the common one.
    EXPECT_EQ("level", Read(ComPtr<IFdtChannel>(refusing.Get()), u"fdt:id"));
}
