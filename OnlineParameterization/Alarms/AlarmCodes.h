#pragma once

#include "UIFramework/Control/Texts.h"

#include <QColor>

// What the device's numbers for an alarm mean. A number without a meaning is shown as it is.
struct SAlarmCategory {
    const char* name; // in English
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
