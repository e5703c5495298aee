/*
 * Turns the device's codes for the category, priority and state of an alarm into icons, colours
 * and translated texts. Each lookup first checks that the code is from 0 to 3; other categories
 * and priorities appear as the bare number, other states as UNKNOWN with the number.
 */
#include "OnlineParameterization/Alarms/AlarmCodes.h"

#include "UIFramework/Display/SharedIcons.h"
#include "UIFramework/Pages/PageFields.h"
#include "UIFramework/Widgets/Look.h"

namespace {

// Indexed by the category code, so the order must be that of AlarmCategories.
const SAlarmCategory Categories[AlarmCodeCount] = {
    { CSharedIcons::OutOfSpecification, QColor(0xFC, 0xF3, 0xC8) },
    { CSharedIcons::Maintenance, QColor(0xE1, 0xEC, 0xF6) },
    { CSharedIcons::FunctionCheck, QColor(0xFB, 0xE6, 0xCF) },
    { CSharedIcons::Failure, Colours::AlarmPale },
};
// In the order of EAlarmState: code 2 is Gone, which counts as acknowledged.
constexpr char States[] = "INACTIVE & NAK|ACTIVE & NAK|INACTIVE & ACK|ACTIVE & ACK";

bool IsKnown(int code) { return code >= 0 && code < AlarmCodeCount; }

QString Translate(const ITextResource& texts, const char* names, int code)
{
    // at() needs a valid index, so callers check IsKnown first. Code 2 in AlarmPriorities gives
    // "High".
    return TranslateCaption(texts, QString::fromLatin1(names).split(u'|').at(code));
}

}

const SAlarmCategory* FindAlarmCategory(int category) { return IsKnown(category) ? &Categories[category] : nullptr; }

QString GetAlarmCategoryText(const ITextResource& texts, int category)
{
    return IsKnown(category) ? Translate(texts, AlarmCategories, category) : QString::number(category);
}

QString GetAlarmPriorityText(const ITextResource& texts, int priority)
{
    return IsKnown(priority) ? Translate(texts, AlarmPriorities, priority) : QString::number(priority);
}

QString GetAlarmStateText(const ITextResource& texts, int state)
{
    return IsKnown(state) ? Translate(texts, States, state)
                          : TranslateCaption(texts, QStringLiteral("UNKNOWN-%1")).arg(state);
}
