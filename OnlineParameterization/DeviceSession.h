#pragma once

#include "OnlineParameterization/AlarmInformation.h"
#include "OnlineParameterization/ViewFactory.h"

// What one control knows and uses of its device, from its start to its end.
struct SDeviceSession {
    SDeviceSession(const ComPtr<IParameterAccess>& access, IUIController& controller)
        : device(access, controller)
        , answers(controller.GetClock())
        , command(device, state, controller.GetClock())
        , context { controller, device, answers, command, state, alarms, diagnosticAlarms }
    {
        const ComPtr<IDTMBaseServices> dtm = access;
        alarms.Load(dtm, u"AlarmInformationPath", u"AlarmInformation");
        diagnosticAlarms.Load(dtm, u"DiagnosticAlarmInformationPath", u"DiagnosticAlarmInformation");
    }

    CDeviceAccess device;
    CDeviceAnswers answers;
    CDeviceUIState state;
    CDeviceCommand command;
    CAlarmInformation alarms;
    CAlarmInformation diagnosticAlarms;
    const SPageContext context;
};
