#pragma once

#include "Platform/Com/ComPtr.h"
#include "Platform/Fdt/Controls.h"

#include <QString>

#include <cstdint>
#include <vector>

struct CAlarmTextEntry {
    std::uint32_t id = 0;
    QString shortDescription;
    QString faultDescription;
    QString consequences;
};

// What the alarms of the device mean, from a file that ships with the DTM.
class CAlarmInformation {
public:
    // The DTM knows the file by the name of one of its items; the element is the one around the alarms. A file that
    // cannot be read gives no alarms. Texts that the file lacks in this language, such as "de", are the general ones.
    void Load(
        const ComPtr<IDTMBaseServices>& dtm, const _bstr_t& item, const _bstr_t& element, const _bstr_t& language = {});

    // Empty texts for a number that has none; of two entries the later one.
    const CAlarmTextEntry& GetAlarm(std::uint32_t id) const;
    // In the order of the file.
    const std::vector<CAlarmTextEntry>& GetAlarms() const { return m_alarms; }

private:
    std::vector<CAlarmTextEntry> m_alarms;
};
