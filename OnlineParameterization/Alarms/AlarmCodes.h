#pragma once

#include "UIFramework/Control/Texts.h"

#include <QColor>

// What the device's numbers for an alarm mean. A number without a meaning is shown as it is.
inline constexpr char AlarmCategories[] = "Out of Specification|Maintenance Required|Check Function|Failure";
inline constexpr char AlarmPriorities[] = "Low|Medium|High|Very High";

// As texts of the fields.
namespace AlarmCode {

inline constexpr char OutOfSpecification[] = "0";
inline constexpr char MaintenanceRequired[] = "1";
inline constexpr char CheckFunction[] = "2";
inline constexpr char Failure[] = "3";
inline constexpr char Low[] = "0";
inline constexpr char Medium[] = "1";
inline constexpr char VeryHigh[] = "3";

}

inline constexpr std::uint32_t LastOutputAlarm = 6; // all later ones are diagnostic alarms

struct SAlarmCategory {
    int icon;
    QColor pale; // behind its name
};
enum EAlarmState { GoneUnseen, Active, Gone, ActiveAcknowledged };

inline constexpr int AlarmCodeCount = 4; // of categories, priorities and states each

const SAlarmCategory* FindAlarmCategory(int category); // null: unknown
QString GetAlarmCategoryText(const ITextResource& texts, int category);
QString GetAlarmPriorityText(const ITextResource& texts, int priority);
QString GetAlarmStateText(const ITextResource& texts, int state);
inline bool IsAcknowledged(int state) { return state == EAlarmState::Gone || state == EAlarmState::ActiveAcknowledged; }
