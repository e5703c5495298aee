#include "OnlineParameterization/Alarms/AlarmCodes.h"

#include "UIFramework/Display/SharedIcons.h"
#include "UIFramework/Pages/PageFields.h"
#include "UIFramework/Widgets/Look.h"

namespace {

const SAlarmCategory Categories[AlarmCodeCount] = {
    { "Out of Specification", CSharedIcons::OutOfSpecification, QColor(0xFC, 0xF3, 0xC8) },
    { "Maintenance Required", CSharedIcons::Maintenance, QColor(0xE1, 0xEC, 0xF6) },
    { "Check Function", CSharedIcons::FunctionCheck, QColor(0xFB, 0xE6, 0xCF) },
    { "Failure", CSharedIcons::Failure, Colours::AlarmPale },
};
constexpr const char* Priorities[AlarmCodeCount] = { "Low", "Medium", "High", "Very High" };
constexpr const char* States[AlarmCodeCount] = { "INACTIVE & NAK", "ACTIVE & NAK", "INACTIVE & ACK", "ACTIVE & ACK" };

bool IsKnown(int code) { return code >= 0 && code < AlarmCodeCount; }

QString Translate(const ITextResource& texts, const char* name)
{
    return TranslateCaption(texts, QString::fromLatin1(name));
}

}

const SAlarmCategory* FindAlarmCategory(int category) { return IsKnown(category) ? &Categories[category] : nullptr; }

QString GetAlarmCategoryText(const ITextResource& texts, int category)
{
    return IsKnown(category) ? Translate(texts, Categories[category].name) : QString::number(category);
}

QString GetAlarmPriorityText(const ITextResource& texts, int priority)
{
    return IsKnown(priority) ? Translate(texts, Priorities[priority]) : QString::number(priority);
}

QString GetAlarmStateText(const ITextResource& texts, int state)
{
    return IsKnown(state) ? Translate(texts, States[state]) : Translate(texts, "UNKNOWN-%1").arg(state);
}
