/*
 * Builds what one control needs to talk to its device, hands the pieces on as one context, and
 * loads two sets of alarm texts in the current language.
 */
#pragma once

#include "OnlineParameterization/AlarmInformation.h"
#include "OnlineParameterization/ViewFactory.h"

// What one control knows and uses of its device, from its start to its end.
struct SDeviceSession {
    SDeviceSession(const ComPtr<IParameterAccess>& access, IUIController& controller)
        : answers(controller.GetClock())
        , device(access, controller, answers)
        , command(device, state, controller.GetClock())
        , context { controller, device, answers, command, state, alarms, diagnosticAlarms }
    {
        // Reads the language through context, the last member to be built, so it cannot move into
        // the initializer list.
        LoadAlarms(access);
    }

    // Again when the language has changed.
    void LoadAlarms(const ComPtr<IDTMBaseServices>& dtm)
    {
        const _bstr_t language
            = ToBstr(context.controller.GetTextResource().GetText(QStringLiteral("ID_LANGUAGE_CODE")));
        alarms.Load(dtm, u"AlarmInformationPath", u"AlarmInformation", language);
        diagnosticAlarms.Load(dtm, u"DiagnosticAlarmInformationPath", u"DiagnosticAlarmInformation", language);
    }

    CDeviceAnswers answers;
    CDeviceAccess device;
    CDeviceUIState state;
    // Declared after device and state because its destructor still writes aborts that are due
    // through them.
    CDeviceCommand command;
    CAlarmInformation alarms;
    CAlarmInformation diagnosticAlarms;
    const SPageContext context;
};
