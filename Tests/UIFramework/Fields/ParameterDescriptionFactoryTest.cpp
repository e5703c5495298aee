/*
 * Turns XML documents into typed parameter descriptors and checks what the descriptors report. A
 * fake parameter access answers with the type number, text and result code that a test has put
 * into it. The fixture's Get fills the fake, builds a new factory on it and returns the descriptor
 * cast to the class the test expects. Since Get replaces the factory, a reference from an earlier
 * call must not be used after the next one. Later changes to the fake take effect when the factory
 * or the descriptor is asked to read again.
 */
#include "UIFramework/Fields/Descriptors/ParameterDescriptionFactory.h"
#include "Platform/Com/ComError.h"
#include "Platform/Com/ComObject.h"
#include "UIFramework/Control/Texts.h"
#include "UIFramework/Fields/Descriptors/TypedDescriptors.h"

#include <gtest/gtest.h>

#include <stdexcept>

namespace {

// Answers one document whatever the parameter.
struct CFakeAccess final : ComObject<IParameterAccess> {
    // Fills the outputs even when result is a failure, so a test can set an error without clearing
    // the rest. Copy makes a new string, which the caller has to free as COM requires.
    HRESULT GetControlData(LONG dataSource, LONG, LONG* parameterType, BSTR* controlData) override
    {
        lastSource = dataSource;
        *parameterType = type;
        *controlData = text.Copy();
        return result;
    }

    // Decides which descriptor class comes back: in these tests 0 is numeric, 1 string, 2
    // enumeration, 3 bit enumeration, 6 date or time and 7 value array, while 4 gives none.
    LONG type = 0;
    _bstr_t text;
    HRESULT result = S_OK;
    // Lets a test see that the data source given to the factory arrives here.
    LONG lastSource = 0;

    // The remaining methods exist so that the struct can be instantiated; they leave their output
    // parameters untouched.
    HRESULT GetLayoutDescription(BSTR, LONG, BSTR*) override { return E_NOTIMPL; }
    HRESULT GetViewDataForUser(BSTR, LONG, LONG, BSTR*) override { return E_NOTIMPL; }
    HRESULT GetViewData(LONG, BSTR, BSTR*) override { return E_NOTIMPL; }
    HRESULT SetEngineeringValue(LONG, LONG, BSTR, VARIANT*) override { return E_NOTIMPL; }
    HRESULT RequestParameterRead(LONG, BSTR, LONG, VARIANT_BOOL, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT RequestParameterWrite(LONG, BSTR, LONG, VARIANT_BOOL, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT CancelParameterReads(BSTR, VARIANT_BOOL, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT CancelParameterWrites(BSTR, VARIANT_BOOL, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT ManageEditSession(LONG, LONG, BSTR, VARIANT_BOOL*) override { return E_NOTIMPL; }
    HRESULT GetDataSourceOfFunction(BSTR, LONG*) override { return E_NOTIMPL; }
    HRESULT GetLayoutDescriptionById(BSTR, LONG, LONG, BSTR*) override { return E_NOTIMPL; }
};

class ParameterDescriptionFactory : public testing::Test {
protected:
    // The fake is filled first because GetParameter reads from it. A new factory is needed for
    // each call, since a factory hands out the same object again for a parameter while the type
    // changes between calls. The cast to a reference throws std::bad_cast if the descriptor is of
    // another class, which fails the test.
    template <class Descriptor> Descriptor& Get(LONG type, const _bstr_t& text)
    {
        access->type = type;
        access->text = text;
        factory = std::make_unique<CParameterDescriptionFactory>(access);
        return dynamic_cast<Descriptor&>(*factory->GetParameter(2, 7));
    }

    ComPtr<CFakeAccess> access = MakeObject<CFakeAccess>();
    // Null until Get has run, so a test that uses it directly must call Get first.
    std::unique_ptr<CParameterDescriptionFactory> factory;
};

TEST_F(ParameterDescriptionFactory, ReadsAnewAndNeverShowsAnOldValue)
{
    // ControlData may lie below another element, as here, or be the root, as in the next document.
    // The missing min shows as the empty place between the last two bars.
    auto& travel = Get<CNumericParameterDescriptor>(0,
        u"<ViewData><ControlData label='Travel' unit='mm' name='travel' value='12.5' tooltip='How far' "
        u"valueType='EFLOAT' max='100'/></ViewData>");
    EXPECT_EQ(QStringLiteral("Travel|mm|travel|12.5|How far||100"),
        QStringList({ travel.GetLabel(), travel.GetUnit(), travel.GetName(), travel.GetValue(), travel.GetTooltip(),
                        travel.GetMin(), travel.GetMax() })
            .join(u'|'));
    EXPECT_EQ(EValueType::Float, travel.GetValueType());

    // Leaves out max, which was 100 before: an attribute absent from the new document must become
    // empty and not keep its old value.
    access->text = u"<ControlData value='13'/>";
    EXPECT_EQ(&travel, factory->GetParameter(1, 7)) << "one description for all data sources";
    EXPECT_EQ(1, access->lastSource);
    EXPECT_EQ(QStringLiteral("13"), travel.GetValue());
    EXPECT_EQ(QString(), travel.GetMax());
    for (const char16_t* damaged : { u"<ControlData value='\x01'/>", u"<Other/>", u"" }) {
        // Puts a good value back in each round. Without it the value would still be empty from the
        // round before, and the check after Reload would prove nothing.
        travel.Read(CParameterDescriptor::FindControlData(u"<ControlData value='13' valueType='EUInt8'/>"));
        access->text = damaged;
        travel.Reload(2);
        EXPECT_EQ(QString(), travel.GetValue()) << _bstr_t(damaged);
        EXPECT_EQ(EValueType::Unknown, travel.GetValueType());
    }
}

TEST_F(ParameterDescriptionFactory, FailsWithTheDtm)
{
    // One factory serves the whole sequence, which shows that neither a failed call nor a null
    // answer is remembered: after E_FAIL and type 4, the same parameter 7 is delivered once the
    // type is 0.
    access->result = E_FAIL;
    CParameterDescriptionFactory failing(access);
    EXPECT_THROW(failing.GetParameter(2, 7), _com_error);
    access->result = S_OK;
    access->type = 4;
    EXPECT_EQ(nullptr, failing.GetParameter(2, 7));
    access->type = 0;
    EXPECT_NE(nullptr, failing.GetParameter(2, 7)) << "described later";
    // Constructor and call stand in one statement, so the exception may come from either.
    EXPECT_THROW(CParameterDescriptionFactory(nullptr).GetParameter(2, 7), _com_error);
}

TEST_F(ParameterDescriptionFactory, ReadsTheListsOfEachKind)
{
    // The leading zeros do not make the length octal: 0040 is 40, not 32. A length with trailing
    // letters is refused as a whole and gives -1, not 12.
    const auto& tag
        = Get<CStringParameterDescriptor>(1, u"<ControlData valueType='EPackedAscii' stringLength='0040'/>");
    EXPECT_TRUE(tag.IsPacked());
    EXPECT_EQ(40, tag.GetStringLength());
    EXPECT_EQ(-1, Get<CStringParameterDescriptor>(1, u"<ControlData stringLength='12abc'/>").GetStringLength());

    // Four choices are given and two remain. The tag x is no number, and the correct choice 3
    // behind it is missing too, so the list ends at the first bad tag.
    const auto& mode = Get<CEnumParameterDescriptor>(2,
        u"<ControlData><ChoiceCollection><Choice caption='Off' tag='0'/><Choice caption='On' tag='1' tooltip='Runs'/>"
        u"<Choice caption='Odd' tag='x'/><Choice caption='Lost' tag='3'/></ChoiceCollection></ControlData>");
    ASSERT_EQ(2U, mode.GetChoices().size());
    EXPECT_EQ(QStringLiteral("Runs"), mode.GetChoices()[1].tooltip);
    EXPECT_EQ(QStringLiteral("On"), mode.GetCaption(1));
    EXPECT_EQ(QString(), mode.GetCaption(3));

    const auto& alarms = Get<CBitEnumParameterDescriptor>(3,
        u"<ControlData><BitEnumeratorList><BitEnumerator label='Hot' tooltip='Too hot' value='4'/></BitEnumeratorList>"
        u"</ControlData>");
    // Looks up by the value of the enumerator, not by its position; a value that is not listed
    // gives an empty text.
    EXPECT_EQ(QStringLiteral("Hot"), alarms.GetLabelOfValue(4));
    EXPECT_EQ(QStringLiteral("Too hot"), alarms.GetTooltipOfValue(4));
    EXPECT_EQ(QString(), alarms.GetLabelOfValue(2));
    // The type is still 3 from the Get above. A negative bit value makes the whole call throw,
    // unlike the bad choice tag, which merely ends its list.
    access->text = u"<ControlData><BitEnumeratorList><BitEnumerator value='-1'/></BitEnumeratorList></ControlData>";
    EXPECT_THROW(factory->GetParameter(2, 7), std::exception);

    const auto& array = Get<CFFValueArrayParameterDescriptor>(7,
        u"<ControlData><FFValueArray elementType='e' valueType='v'><ArrayElement index='1' value='5' "
        u"description='d'/></FFValueArray></ControlData>");
    ASSERT_EQ(1U, array.GetElements().size());
    EXPECT_EQ(QStringLiteral("e v 1 5 d"),
        QStringList({ array.GetElementType(), array.GetElementValueType(), array.GetElements()[0].index,
                        array.GetElements()[0].value, array.GetElements()[0].description })
            .join(u' '));
}

TEST_F(ParameterDescriptionFactory, ReadsDatesAndTimes)
{
    // A value that does not fit its type leaves the defaults, year 0, month 1 and day 1, with
    // nothing taken over in part. This happens to 31.12.2019 and to the date and time without its
    // two flags. In 500-7 the parts are milliseconds and days; the time value -42 is read despite
    // leading blanks and the unit behind it.
    const struct {
        const char16_t* type;
        const char16_t* value;
        const char* expected; // year month day hour minute second milliseconds days flags time value
    } cases[] = {
        { u"EDate", u"2019-12-31", "2019 12 31 0 0 0 0 0 0 0 0" },
        { u"EDate", u"31.12.2019", "0 1 1 0 0 0 0 0 0 0 0" },
        { u"ETime", u"500-7", "0 1 1 0 0 0 500 7 0 0 0" },
        { u"EFFTimeValue", u"  -42ms", "0 1 1 0 0 0 0 0 0 0 -42" },
        { u"EFFDateAndTime", u"2020-02-29 23:59:58.999 1 0", "2020 2 29 23 59 58 999 0 1 0 0" },
        { u"EFFDateAndTime", u"2020-02-29 23:59:58.999", "0 1 1 0 0 0 0 0 0 0 0" },
        { u"EFFDuration", u"1-2", "0 1 1 0 0 0 1 2 0 0 0" },
    };
    for (const auto& [type, value, expected] : cases) {
        const auto& read = Get<CDateOrTimeParameterDescriptor>(
            6, _bstr_t(u"<ControlData valueType='") + type + u"' value='" + value + u"'/>")
                               .GetDateOrTime();
        std::ostringstream found;
        // The casts make month and day print as numbers even if their type is as small as a
        // character.
        found << read.year << ' ' << int(read.month) << ' ' << int(read.day) << ' ' << read.hour << ' ' << read.minute
              << ' ' << read.second << ' ' << read.milliseconds << ' ' << read.days << ' ' << read.firstFlag << ' '
              << read.secondFlag << ' ' << read.timeValue;
        EXPECT_EQ(expected, found.str()) << _bstr_t(value);
    }
    // The type is still 6 from the loop, so the null comes from the unknown valueType alone.
    access->text = u"<ControlData valueType='EOther'/>";
    EXPECT_EQ(nullptr, CParameterDescriptionFactory(access).GetParameter(2, 7));
}

}
