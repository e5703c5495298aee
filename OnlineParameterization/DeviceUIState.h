#pragma once

#include <QString>

#include <cstddef>
#include <cstdint>
#include <set>

// As the device tells it; the numbers are explained in Alarms/AlarmCodes.h.
struct SAlarm {
    std::uint32_t id = 0;
    int category = 0;
    int priority = 0;
    int state = 0;
};

// What the pages of one control know of its device together, so that it outlives each of them. The edit model owns it;
// on the window thread.
struct CDeviceUIState {
    std::int32_t m_alarmIndication = 0; // how many alarms are active
    QString m_alarmText; // of the latest alarm
    bool m_headerIndicatorShown = false; // the device is in failure mode
    bool m_isFailureModeOld = false; // and has not confirmed it since an order, or since it left a question open
    QString m_serviceText = QStringLiteral("SRV"); // or "OOS"
    QString m_modeText; // "AUTO", "DTM" or "LO"
    SAlarm m_selectedAlarm; // that the user wants to know more of
    bool m_inService = true;
    bool m_soundOn = false; // the user wants to hear of alarms
    std::int32_t m_recordedTest = 0; // the page of the test that the device has begun last
    std::set<std::int32_t> m_unsavedPages; // with results that are in no file

    bool m_pressureSensorsFitted = false;
    bool m_doubleActing = false;
    bool m_springReturn = false;
    bool m_valveTypeZero = false;

    // Units by their number; the texts are in the language of the DTM.
    std::int32_t m_pressureUnitCode = 0;
    QString m_pressureUnitText = QStringLiteral("bar");
    std::int32_t m_temperatureUnitCode = 0;
    QString m_temperatureUnitText;
    std::int32_t m_travelUnitCode = 0;
    QString m_travelUnit;
    double m_travelFullScale = 0; // of the dashboard's travel bars, in the travel unit
    double m_travelSpan = 0; // the stroke length
    std::int32_t m_travelSpanUnitCode = 0;
    QString m_travelSpanUnit;

    // The number of the unit in which the device tells the travel; between these two are lengths.
    enum ETravelUnit : std::int32_t { Percent = 0, Degree = 4 };
    // What 100 % are in that unit; 0 when it cannot be told.
    double GetFullTravel() const;

    // Empty for a number without a name, whatever the device says.
    static QString GetCalibrationText(std::size_t step);
    static QString GetCommandResultText(std::size_t result);
    static QString GetCommandStateText(std::size_t state);
    static QString GetPrivateDialogsMessage();
};
