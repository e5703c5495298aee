/*
 * Lets the user pick one diagnostic alarm and read, change and write its category, priority,
 * enabling and symptom limits. Picking an alarm builds rows for it and gives them to the base
 * class, whose reading and writing is overridden here. The limits are handled as single device
 * parameters, while the three settings travel together in one record that CAlarmSettings reads for
 * a given alarm. As that record may hold another alarm's settings, they reach the fields through
 * OnSettings, after a check that they belong to the picked alarm.
 */
#include "OnlineParameterization/Alarms/DiagnosticAlarmView.h"

#include "OnlineParameterization/AlarmInformation.h"
#include "OnlineParameterization/Alarms/AlarmCodes.h"
#include "OnlineParameterization/Alarms/SymptomTable.h"
#include "OnlineParameterization/ControlFace.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/CheckBox.h"
#include "UIFramework/Widgets/ChoiceBox.h"
#include "UIFramework/Widgets/EntryBox.h"
#include "UIFramework/Widgets/Label.h"

#include <algorithm>

namespace {

// The field numbers must agree with EField and with GetValueField and GetLabelField: six hidden
// pairs run from 716 to 727, an even entry followed by its odd label.
constexpr char DiagnosticAlarmFrame[] = R"(
page 447 314
group    -   6  48 183  53  "Alarm"
group    - 190  48 128  53  "Category"
group    - 319  48  87  53  "Priority"
group    - 407  48  39  53  "Enabled"
choice 712  21  72 160  13  state TT_DIAC_CMB_ALARMDES
choice 713 205  72 107  13  state TT_DIAC_CMB_URGENCY
choice 714 334  72  66  13  state TT_DIAC_CMB_PRIORITY
check  318 425  73  14  10  state TT_DIAC_CHK_ENABLE
group    -   6 103 318 211  "Symptoms Limits"
entry  716  26 118  72  13  right hidden state
label  717 106 120 212  10  hidden
entry  718  26 136  72  13  right hidden state
label  719 106 138 212  10  hidden
entry  720  26 154  72  13  right hidden state
label  721 106 156 212  10  hidden
entry  722  26 172  72  13  right hidden state
label  723 106 174 212  10  hidden
entry  724  26 190  72  13  right hidden state
label  725 106 192 212  10  hidden
entry  726  26 208  72  13  right hidden state
label  727 106 210 212  10  hidden
group    - 326 103 120 107  "Actions"
button 503 361 124  50  15  "Read" TT_DIAC_BN_READ
button 504 361 150  50  15  "Default" TT_DIAC_BN_DEFAUVAL
button 505 361 176  50  15  "Apply" TT_DIAC_BN_APPLY
group    - 326 212 120 102  "Help"
label    - 334 226 106  84  "1. Select any Diagnostic Alarm from the Alarm Description dropdown list and click on Read button to display symptom limits.\n\n2. Modify the symptom limits and click on Apply button to write new symptom limits into the device." wrapped soft
)";
constexpr SParameterPage DiagnosticAlarmPage {
    .table = DiagnosticAlarmFrame, .parameters = {}, .canObserversRead = true
};

// Enumerators without a number count on from the one before, which gives 504 and 505 for the
// buttons and 713 and 714 for Category and Priority.
enum EField {
    Enabled = 318,
    ReadButton = 503,
    DefaultButton,
    ApplyButton,
    Alarm = 712,
    Category,
    Priority,
    FirstValue = 716
};
constexpr int MostSymptoms = 6;

// Entries and labels alternate in the frame, so symptom 2 has its value in 716 + 2 * 2 = 720 and
// its label in 721.
constexpr int GetValueField(int symptom) { return FirstValue + 2 * symptom; }
constexpr int GetLabelField(int symptom) { return GetValueField(symptom) + 1; }

// Builds the rows of the picked alarm: the three settings come first, with standards that depend
// on the alarm, and then one row per symptom. Without an alarm there are no rows.
std::vector<SParameterField> MakeAlarmFields(std::uint32_t alarm)
{
    if (alarm == 0)
        return {};
    const SAlarmStandard standard = GetAlarmStandard(alarm);
    std::vector<SParameterField> fields {
        { .field = Category,
            .parameter = CAlarmSettings::Category,
            .kind = SParameterField::Position,
            .standard = standard.category,
            .items = AlarmCategories },
        { .field = Priority,
            .parameter = CAlarmSettings::Priority,
            .kind = SParameterField::Position,
            .standard = standard.priority,
            .items = AlarmPriorities },
        { .field = Enabled,
            .parameter = CAlarmSettings::IsOn,
            .kind = SParameterField::Check,
            .standard = standard.isOn },
    };
    int number = 0;
    // Numbers the value fields in the order of GetSymptoms. ShowSymptoms labels them in the same
    // order, so both must go through the same list, and it must not be longer than MostSymptoms.
    for (const SSymptom& symptom : GetSymptoms(alarm))
        fields.push_back(symptom.MakeField(GetValueField(number++)));
    return fields;
}

}

CDiagnosticAlarmView::CDiagnosticAlarmView(std::int32_t viewId, const SPageContext& context)
    : CParameterView(viewId, context, DiagnosticAlarmPage)
{
    // A record can still arrive after the user has picked another alarm, so its id is compared
    // before anything is shown.
    m_settings.onRead = [this](std::uint32_t alarm) {
        if (alarm == m_alarm) // else it was picked before
            OnSettings();
    };
    GetFields().Get<CChoiceBox>(Alarm).onSelect = [this] { PickAlarm(); };
    GetFields().Get<CButton>(ReadButton).onClick = [this] { OnRead(); };
    GetFields().Get<CButton>(DefaultButton).onClick = [this] { OnDefault(); };
    GetFields().Get<CButton>(ApplyButton).onClick = [this] { OnApply(); };
    ListAlarms();
    ClearFields();
}

// Fills the choice and m_alarms in step. The prompt takes item 0, so alarm i of m_alarms is item i
// + 1.
void CDiagnosticAlarmView::ListAlarms()
{
    m_alarms.clear();
    QStringList names { TranslateCaption(GetTexts(), QStringLiteral("Select an alarm")) };
    for (const CAlarmTextEntry& alarm : GetContext().diagnosticAlarms.GetAlarms()) {
        if (alarm.id <= LastOutputAlarm)
            continue; // has another page
        m_alarms.push_back(alarm.id);
        names.append(alarm.shortDescription);
    }
    auto& choice = GetFields().Get<CChoiceBox>(Alarm);
    choice.SetItems(names);
    // Finds the alarm by its id, so the user's pick survives a new listing. An alarm at index 2 is
    // selected as item 3, and one that is not listed falls back to the prompt.
    const auto picked = std::ranges::find(m_alarms, m_alarm);
    choice.Select(picked != m_alarms.end() ? int(picked - m_alarms.begin()) + 1 : 0);
}

// The old values are cleared before the new rows are shown, so that no limit of the former alarm
// stands under the new one. m_rows is a member so that the rows outlast this call.
void CDiagnosticAlarmView::PickAlarm()
{
    const int position = GetFields().Get<CChoiceBox>(Alarm).GetSelected();
    // Item 0 is the prompt and means no alarm; item 3 is m_alarms[2].
    m_alarm = position > 0 ? m_alarms.at(std::size_t(position) - 1) : 0;
    ClearFields();
    m_rows = MakeAlarmFields(m_alarm);
    m_table.fields = m_rows;
    ShowTable(m_table);
    ShowSymptoms();
}

void CDiagnosticAlarmView::ClearFields()
{
    GetFields().Get<CChoiceBox>(Category).Select(-1);
    GetFields().Get<CChoiceBox>(Priority).Select(-1);
    GetFields().Get<CCheckBox>(Enabled).setChecked(false);
    for (int i = 0; i < MostSymptoms; ++i)
        GetFields().Get<CEntryBox>(GetValueField(i)).SetText({});
}

// Shows one entry, label and state icon per symptom and hides the remaining rows. A picked alarm
// without symptoms gets a remark in the first label, with its entry hidden.
void CDiagnosticAlarmView::ShowSymptoms()
{
    const auto symptoms = GetSymptoms(m_alarm);
    for (int i = 0; i < MostSymptoms; ++i) {
        const bool isUsed = std::size_t(i) < symptoms.size();
        const bool isRemark = i == 0 && m_alarm != 0 && !isUsed;
        auto& label = GetFields().Get<CLabel>(GetLabelField(i));
        label.setText(isUsed ? TranslateCaption(GetTexts(), QString::fromLatin1(symptoms[std::size_t(i)].label))
                : isRemark   ? TranslateCaption(GetTexts(), QStringLiteral("No symptoms to set"))
                             : QString());
        label.setVisible(isUsed || isRemark);
        GetFields().Get<CEntryBox>(GetValueField(i)).setVisible(isUsed);
        GetFields().GetStateIcon(GetValueField(i)).setVisible(isUsed);
    }
}

// The choice holds translated texts, so it is listed again in the new language. The labels of the
// symptoms are set anew for the same reason.
void CDiagnosticAlarmView::ApplyTexts()
{
    CParameterView::ApplyTexts();
    ListAlarms();
    ShowSymptoms();
}

// Reading and writing

void CDiagnosticAlarmView::RequestReads(const std::vector<std::uint32_t>& parameters)
{
    for (const std::uint32_t parameter : parameters) {
        if (!CAlarmSettings::IsPart(parameter))
            GetContext().device.RequestRead(parameter);
    }
    // The settings are parts of one record, so a single read for the picked alarm serves however
    // many of them are wanted.
    if (std::ranges::any_of(parameters, CAlarmSettings::IsPart))
        m_settings.Read(m_alarm);
}

void CDiagnosticAlarmView::OnParameter(std::uint32_t parameter)
{
    // The record of the settings may be about another alarm.
    if (!CAlarmSettings::IsPart(parameter))
        CParameterView::OnParameter(parameter);
}

// Passes the three settings to the base class, which OnParameter refuses to do, because here the
// record is known to be of the picked alarm.
void CDiagnosticAlarmView::OnSettings()
{
    for (const std::uint32_t parameter : { CAlarmSettings::IsOn, CAlarmSettings::Category, CAlarmSettings::Priority })
        CParameterView::OnParameter(parameter);
}

// The device raises no alarm by the limits of before: it is switched on when all of them are taken, and off first.
void CDiagnosticAlarmView::RequestWrites(const std::vector<std::uint32_t>& parameters)
{
    std::vector<std::uint32_t> ordered = parameters;
    // Replaces the single settings by one write of the whole record, which needs the values of all
    // three even if one has changed. With "0" in Enabled the record goes ahead of the limits,
    // otherwise behind them.
    if (std::erase_if(ordered, CAlarmSettings::IsPart) > 0) {
        const CParameterFields& fields = GetParameters();
        const QString isOn = fields.GetValue(Enabled);
        const QString refusal = GetContext().device.EnterRecord(
            CAlarmSettings::MakeRecord(m_alarm, { isOn, fields.GetValue(Category), fields.GetValue(Priority) }));
        if (!refusal.isEmpty())
            OnWriteFailed(CAlarmSettings::Alarm);
        else
            ordered.insert(isOn == QStringLiteral("0") ? ordered.begin() : ordered.end(), CAlarmSettings::Alarm);
    }
    GetContext().device.RequestWrites(ordered);
}

// The record has no field of its own, so its failure is passed on to the three settings that it
// carries.
void CDiagnosticAlarmView::OnWriteFailed(std::uint32_t parameter)
{
    CParameterView::OnWriteFailed(parameter);
    if (parameter != CAlarmSettings::Alarm)
        return;
    for (const std::uint32_t setting : { CAlarmSettings::IsOn, CAlarmSettings::Category, CAlarmSettings::Priority })
        CParameterView::OnWriteFailed(setting);
}

// The base class comes first, as the lines after it override what it has set. The choice is locked
// during a read, so the alarm cannot change under it.
void CDiagnosticAlarmView::UpdateEditability()
{
    CParameterView::UpdateEditability();
    EnablePageButtons(GetController(), false, false, false); // the page has its own
    GetFields().Get<CChoiceBox>(Alarm).setEnabled(!IsReading());
    for (const int setting : { Category, Priority, Enabled })
        GetFields().Find(setting)->setEnabled(IsEditable());
    GetFields().Get<CButton>(ReadButton).setEnabled(m_alarm != 0 && CanRead());
    GetFields().Get<CButton>(DefaultButton).setEnabled(IsEditable());
    GetFields().Get<CButton>(ApplyButton).setEnabled(IsEditable() && GetParameters().IsValid());
}
