/*
 * Exercises CVirtualMemory, a store of parameters, and CParameters, which stands in front of
 * several stores and passes calls to the selected one. Parameters come from a factory and are
 * changed through their value wrappers or by raw bytes. The effects are read back from the store's
 * buffers and from the log and notifications that the fixture's services collect. After BeginEdit,
 * setters work on a copy until CommitEdit takes it over or ResetEdit drops it.
 */
#include "DTM/Foundation/Failures/BaseException.h"
#include "DeviceModel/Parameters/Parameters.h"
#include "DeviceModel/Parameters/UpdaterBase.h"
#include "Tests/DeviceModel/Parameters/ParameterFixture.h"

#include <functional>
#include <stdexcept>

namespace {

using Ids = std::vector<std::uint32_t>;
using Texts = std::vector<std::string>;

// Lets a test give an updater's work as a function. The menu builder is read from the base class
// at the time of the call, so the function sees the one given for that run, or null.
class CFunctionUpdater final : public CUpdaterBase {
public:
    CFunctionUpdater(IVirtualMemory& store, std::function<void(IMenuBuilder*)> function)
        : CUpdaterBase(store, nullptr)
        , m_function(std::move(function))
    {
    }
    void Update() override { m_function(m_menuBuilder); }

private:
    std::function<void(IMenuBuilder*)> m_function;
};

class VirtualMemory : public CParameterTest { };
class ParameterRepository : public CParameterTest { };

TEST_F(VirtualMemory, FindsParametersWhateverTheOrderOfCreation)
{
    // The value is the low byte of the identifier: 41000 is 0xA028 and gives 40, 0xFFFFFFFF gives
    // 255. All five differ, so a mix-up between two parameters would show.
    for (const std::uint32_t identifier : { 7u, 0xFFFFFFFFu, 4u, 41000u, 5u })
        factory.CreateNumericParameter(identifier, {}, EUInt8)->GetValueWrapper().SetUInt8(std::uint8_t(identifier));
    for (const std::uint32_t identifier : { 4u, 5u, 7u, 41000u, 0xFFFFFFFFu })
        EXPECT_EQ(store.GetPrimitiveParameter(identifier).GetValueWrapper().GetUInt8(), std::uint8_t(identifier));
    EXPECT_EQ(store.GetReadableParameterIds(), (Ids { 4, 5, 7, 41000, 0xFFFFFFFF }));

    // HasParameter and GetParameterAt leave no trace in the log, even where the answer is null or
    // an exception. GetParameter also returns null for a missing identifier, but logs it.
    EXPECT_FALSE(store.HasParameter(6));
    EXPECT_EQ(store.GetParameterAt(0), nullptr);
    EXPECT_EQ(store.GetParameterAt(4), store.GetParameter(4));
    EXPECT_THROW(store.GetParameterAt(5), std::runtime_error);
    EXPECT_TRUE(services.log.empty());
    EXPECT_EQ(store.GetParameter(6), nullptr);
    EXPECT_EQ(services.log, (Texts { "0: Access violation! no 6" }));
}

TEST_F(VirtualMemory, ReplacesAParameterThatIsAddedAgain)
{
    CNumericParameter* first = factory.CreateNumericParameter(4, u"first", EUInt8);
    CNumericParameter* second = factory.CreateNumericParameter(4, u"second", EUInt8);
    EXPECT_EQ(store.GetParameter(4), second);
    // The replaced parameter has to stay alive in the store, or this would read freed memory.
    EXPECT_EQ(first->GetName(), u"first"); // others may still point to it
    EXPECT_EQ(services.log, (Texts { "0: Access violation! again 4" }));
    EXPECT_EQ(store.GetParameterAt(1), nullptr);
}

TEST_F(VirtualMemory, RefusesParametersOfAnotherKind)
{
    factory.CreateCollection(41000, u"collection");
    factory.CreateTimeParameter(4, u"time", ETimeKind::DateAndTime);
    factory.CreateEnumParameter(5, u"enumeration", EEnum16);
    // 41000 exists but is a collection, which is logged as a type violation; 6 doesn't exist,
    // which is an access violation. Both end in the same exception type, so only the log tells
    // them apart.
    EXPECT_THROW(store.GetPrimitiveParameter(41000), std::runtime_error);
    EXPECT_THROW(store.GetPrimitiveParameter(6), std::runtime_error);
    EXPECT_EQ(services.log, (Texts { "0: Type violation! no 41000", "0: Access violation! no 6" }));
    EXPECT_THROW(store.GetNumericParameter(4), std::runtime_error);
    EXPECT_THROW(store.GetNumericParameter(41000), std::runtime_error);
    // An enumeration counts as numeric, unlike the time parameter 4 above.
    EXPECT_EQ(&store.GetNumericParameter(5), store.GetParameter(5));
}

TEST_F(VirtualMemory, EditsAWorkingCopy)
{
    CValueWrapper& value = factory.CreateNumericParameter(4, {}, EUInt16)->GetValueWrapper();
    factory.CreateNumericParameter(5, {}, EUInt16);
    value.SetUInt16(1);
    // Without BeginEdit the 1 was written straight to the stored value, so there is nothing to
    // drop or to commit.
    EXPECT_FALSE(store.ResetEdit());
    EXPECT_FALSE(store.CommitEdit());

    store.BeginEdit();
    value.SetUInt16(2);
    // The getter sees the working copy, 2, while GetRawData still shows the stored 1. IsUnchanged
    // and GetChangedParameterIds tell of the difference between the two.
    EXPECT_EQ(value.GetUInt16(), 2);
    EXPECT_EQ(value.GetRawData()[0], 1);
    EXPECT_FALSE(value.IsUnchanged());
    EXPECT_EQ(store.GetChangedParameterIds(), (Ids { 4 }));
    EXPECT_TRUE(store.ResetEdit());
    EXPECT_EQ(value.GetUInt16(), 1);
    // The reset has made both copies equal again, so the commit finds nothing and the store
    // doesn't count as modified.
    EXPECT_FALSE(store.CommitEdit());
    EXPECT_FALSE(store.IsModified());

    // Editing goes on after ResetEdit; no second BeginEdit is needed for this value to wait for
    // its commit.
    value.SetUInt16(3);
    EXPECT_TRUE(store.CommitEdit());
    EXPECT_TRUE(store.IsModified());
    EXPECT_EQ(value.GetRawData()[0], 3);
    EXPECT_FALSE(store.HasChanges());

    CBinaryBuffer image;
    value.SetUInt16(4);
    // CopyTo takes the working copy, as the 4 isn't committed yet. Two 16-bit values follow each
    // other, low byte first: 4 gives 0400 and the untouched parameter 5 gives 0000.
    store.CopyTo(image);
    EXPECT_EQ(image.ToText(), u"04000000");
    // Puts the value back to the committed 3, so that the 4 below can only come from the image.
    store.ResetEdit();
    store.CopyFrom(image);
    EXPECT_EQ(value.GetUInt16(), 4);
    // The source is the store's own buffer here, and copying it must not lose the value.
    store.CopyFrom(store.GetBuffer(true));
    EXPECT_EQ(value.GetUInt16(), 4);
}

TEST_F(VirtualMemory, TakesOverValuesFromTheDevice)
{
    CNumericParameter* value = factory.CreateNumericParameter(4, {}, EUInt16);
    CNumericParameter* dependent = factory.CreateNumericParameter(9, {}, EUInt8);
    value->AddDependentParameter(dependent);
    int updates = 0;
    value->AddUpdater(std::make_unique<CFunctionUpdater>(store, [&](IMenuBuilder*) { ++updates; }));
    store.BeginEdit();

    store.SetRawValue(4, std::vector<std::uint8_t> { 0x34, 0x12 });
    EXPECT_EQ(value->GetValueWrapper().GetUInt16(), 0x1234);
    // A value from the device reaches the working copy and the stored value alike; otherwise it
    // would look like an edit waiting for its commit.
    EXPECT_TRUE(value->GetValueWrapper().IsUnchanged());
    EXPECT_EQ(services.TakeNotifications(), (Texts { "UI 100 4", "UI 100 9" }));
    // The same bytes again are still announced for the parameter itself, but neither its dependent
    // nor its updater hears of them.
    store.SetRawValue(4, std::vector<std::uint8_t> { 0x34, 0x12 });
    EXPECT_EQ(services.TakeNotifications(), (Texts { "UI 100 4" }));
    EXPECT_EQ(updates, 1);

    // The number of bytes has to match the type. One byte for a 16-bit value is refused as a whole
    // and the old value stays.
    EXPECT_THROW(store.SetRawValue(4, std::vector<std::uint8_t> { 0x56 }), CBaseException);
    EXPECT_EQ(value->GetValueWrapper().GetUInt16(), 0x1234);

    // The value does change below, from 0x1234 to 0x5678, but the kept dependent 9 is left out of
    // the notifications.
    store.KeepValue(9);
    store.SetRawValue(4, std::vector<std::uint8_t> { 0x78, 0x56 });
    EXPECT_EQ(services.TakeNotifications(), (Texts { "UI 100 4" })) << "the other one waits for its write";
}

TEST_F(VirtualMemory, RunsUpdatersAfterAChange)
{
    CNumericParameter* watched = factory.CreateNumericParameter(4, {}, EUInt8);
    CNumericParameter* target = factory.CreateNumericParameter(5, {}, EUInt8);
    // Serves only as an address that isn't null, to be compared with what the updater was given;
    // it must never be called through.
    const auto* menuBuilder = reinterpret_cast<IMenuBuilder*>(&services);
    const IMenuBuilder* given = nullptr;
    watched->AddUpdater(std::make_unique<CFunctionUpdater>(store, [&](IMenuBuilder* builder) {
        target->GetValueWrapper().SetUInt8(watched->GetValueWrapper().GetUInt8());
        given = builder;
    }));
    watched->GetValueWrapper().SetUInt8(3);
    // Setting an equal value is no change, which is why a single notification is expected below.
    watched->GetValueWrapper().SetUInt8(3);
    EXPECT_EQ(target->GetValueWrapper().GetUInt8(), 3);
    EXPECT_EQ(services.TakeNotifications(), (Texts { "UI 130 4" }));
    EXPECT_EQ(store.GetParameterIdsWithUpdaters(), (Ids { 4 }));

    // Only RunUpdaters can bring the 3 back, since the watched value doesn't change here.
    target->GetValueWrapper().SetUInt8(0);
    store.RunUpdaters();
    EXPECT_EQ(target->GetValueWrapper().GetUInt8(), 3);
    EXPECT_EQ(given, nullptr);
    store.RunUpdatersWith(const_cast<IMenuBuilder*>(menuBuilder));
    EXPECT_EQ(given, menuBuilder);
}

TEST_F(VirtualMemory, TellsItsTargets)
{
    store.AddNotificationTarget(u"UI2");
    // True lets a notification pass, so 42 reaches UI2 alone. An identifier given as text is
    // filtered by its number too, while "abc" isn't a number and goes to both targets.
    store.SetNotificationFilter(
        [](std::uint32_t identifier, const _bstr_t& target) { return identifier != 42 || target == u"UI2"; });
    store.NotifyParameterChangedByText(110, u"42");
    store.NotifyParameterChangedByText(110, u"abc");
    store.NotifyParameterChanged(110, 0xFFFFFFFF);
    EXPECT_EQ(services.TakeNotifications(),
        (Texts { "UI2 110 42", "UI 110 abc", "UI2 110 abc", "UI 110 4294967295", "UI2 110 4294967295" }));
    // With no sink, notifications are dropped without an error.
    store.SetNotificationSink(nullptr);
    store.NotifyParameterChangedByText(110, u"abc");
    store.NotifyParameterChanged(110, 42);
    EXPECT_TRUE(services.notifications.empty());
}

// A stored data set may hold fewer bytes than the parameters need.
TEST_F(VirtualMemory, SurvivesABufferThatIsTooShort)
{
    CNumericParameter* byte = factory.CreateNumericParameter(4, {}, EUInt8);
    CNumericParameter* word = factory.CreateNumericParameter(5, {}, EUInt16);
    CStringParameter* text = factory.CreateStringParameter(6, {}, EAscii, 4);
    CTimeParameter* time = factory.CreateTimeParameter(7, {}, ETimeKind::DateAndTime);
    // This is the store's live buffer, so assigning two bytes cuts it short for the parameters
    // that already exist. The first byte still serves parameter 4, but the word behind it reaches
    // past the end.
    CBinaryBuffer& buffer = store.GetBuffer(false);
    buffer.AssignFromText(u"0102");
    EXPECT_EQ(byte->GetValueWrapper().GetUInt8(), 1);
    EXPECT_THROW(word->GetValueWrapper().GetUInt16(), std::runtime_error);
    EXPECT_THROW(word->GetValueWrapper().SetUInt16(7), std::runtime_error);
    EXPECT_THROW(word->GetRawData(), std::runtime_error);
    EXPECT_THROW(store.SetRawValue(5, std::vector<std::uint8_t> { 1, 2 }), std::runtime_error);
    EXPECT_THROW(store.GetChangedParameterIds(), std::runtime_error);
    EXPECT_THROW(text->GetDisplayValue(), std::runtime_error);
    EXPECT_THROW(time->ApplyDefault(), std::runtime_error);
    // A refused write must not leave half a value behind, so the second byte is still 02.
    EXPECT_EQ(buffer.ToText(), u"0102");
}

TEST_F(VirtualMemory, LeavesGivenBuffersAlone)
{
    CBinaryBuffer first;
    CBinaryBuffer second;
    {
        CVirtualMemory other { &first, services, u"Other", false };
        CParameterFactory(other, nullptr).CreateNumericParameter(4, u"name", EUInt8);
        other.SetBuffer(second);
        CVirtualMemory owning { nullptr, services, u"Owning", false };
        owning.SetBuffer(second);
        CParameterFactory(owning, nullptr).CreateNumericParameter(4, u"name", EUInt16);
    }
    // Both stores are gone by now. The buffers they were given live on with one byte for the
    // EUInt8 and two for the EUInt16, and the parameters' names have left the services.
    EXPECT_EQ(first.ToText(), u"00");
    EXPECT_EQ(second.ToText(), u"0000");
    EXPECT_FALSE(services.names.HasName(u"name"));
}

TEST_F(ParameterRepository, StandsForTheSelectedStore)
{
    CVirtualMemory offline { nullptr, services, u"OfflineParameters", false };
    CParameterFactory(offline, nullptr).CreateNumericParameter(4, {}, EUInt8)->GetValueWrapper().SetUInt8(1);
    factory.CreateNumericParameter(4, {}, EUInt8)->GetValueWrapper().SetUInt8(2);
    {
        CParameters parameters;
        EXPECT_THROW(parameters.GetParameter(4), std::runtime_error);
        EXPECT_TRUE(parameters.AddVirtualMemory(store, OnlineStoreId));
        EXPECT_TRUE(parameters.AddVirtualMemory(offline, OfflineStoreId));
        CVirtualMemory third { nullptr, services, u"Third", false };
        // An identifier that is taken is refused, and the refused store stays unattached: it gets
        // no lock, while an accepted one shares the lock of the repository.
        EXPECT_FALSE(parameters.AddVirtualMemory(third, OnlineStoreId));
        EXPECT_EQ(third.GetLock(), nullptr);
        EXPECT_EQ(offline.GetLock(), parameters.GetLock());

        parameters.SelectVirtualMemory(OnlineStoreId);
        // A failed selection leaves the earlier one in place, as the checks below show.
        EXPECT_THROW(parameters.SelectVirtualMemory(3), std::runtime_error);
        EXPECT_THROW(parameters.SelectMatchingVirtualMemory(third), std::runtime_error);
        EXPECT_EQ(parameters.GetSelectedVirtualMemoryId(), OnlineStoreId);
        EXPECT_EQ(parameters.GetPrimitiveParameter(4).GetValueWrapper().GetUInt8(), 2);
        EXPECT_EQ(parameters.GetParameterAt(4), store.GetParameter(4));
        // Compares the selected store, which holds 2, with the buffer of the other, which holds 1.
        EXPECT_EQ(parameters.GetDifferingParameterIds(offline.GetBuffer(false)), (Ids { 4 }));
        parameters.SelectMatchingVirtualMemory(offline);
        EXPECT_EQ(parameters.GetPrimitiveParameter(4).GetValueWrapper().GetUInt8(), 1);

        // The edit goes to the selected store, by now the offline one, so the online store stays
        // unmodified.
        parameters.GetBufferAdministration().BeginEdit();
        parameters.GetPrimitiveParameter(4).GetValueWrapper().SetUInt8(5);
        parameters.GetBufferAdministration().CommitEdit();
        EXPECT_TRUE(parameters.IsModified(OfflineStoreId));
        EXPECT_FALSE(parameters.IsModified(OnlineStoreId));
        EXPECT_THROW(parameters.IsModified(3), std::runtime_error);
    }
    // The repository doesn't own its stores: the offline one is still there, with the committed 5,
    // after the repository is gone.
    EXPECT_EQ(offline.GetPrimitiveParameter(4).GetValueWrapper().GetUInt8(), 5);
}

}
