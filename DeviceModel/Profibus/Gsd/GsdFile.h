#pragma once

#include "DeviceModel/Profibus/Gsd/ProfibusModule.h"

#include <map>
#include <memory>

// The texts of an enumerated parameterisation value.
using CPrmText = std::map<std::int32_t, _bstr_t>;

// One parameterisation value that the GSD file describes.
struct CExtUserPrmData {
    _bstr_t name;
    _bstr_t dataType;
    _bstr_t defaultValue;
    _bstr_t allowedValues;
    std::int32_t textReference = 0;
    _bstr_t changeable = u"1";
    _bstr_t visible = u"1";
};

// What a GSD file says, the description of a PROFIBUS device for its master. All DTMs of a process share it.
struct CGsdFile {
    std::map<_bstr_t, _bstr_t> texts;
    std::map<_bstr_t, std::int32_t> numbers;
    std::map<_bstr_t, _bstr_t> userParameterData;
    std::map<std::int32_t, CPrmText> prmTexts;
    std::map<std::int32_t, CExtUserPrmData> extUserPrmData;
    CProfibusModules modules;
    CProfibusModuleSlots slots;
    bool isComplete = false; // else it ends where the file could not be read on
};

// Never fails: a file that cannot be opened gives the keywords with their defaults. Any thread.
std::shared_ptr<const CGsdFile> LoadGsdFile(const _bstr_t& path);
