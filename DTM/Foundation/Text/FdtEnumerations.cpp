/*
 * Turns the numbers of FDT enumerations into document texts and back by their position in constant
 * tables: the place of an entry plus the number of the first entry is its value. The one-line
 * functions at the end pair a table with that first number and, towards text, with the answer for
 * numbers outside the table; ToText and ToValue do the lookup. Reordering a table or inserting in
 * its middle changes what existing numbers mean, so the order has to stay in step with the
 * enumerations in the header.
 */
#include "DTM/Foundation/Text/FdtEnumerations.h"

#include <algorithm>
#include <span>

namespace {

using Texts = std::span<const OLECHAR* const>;

// The text of a value in a list that starts with the value first.
_bstr_t ToText(Texts texts, std::int32_t value, std::int32_t first, const OLECHAR* rest)
{
    // Subtracts in 64 bits, because the lowest 32-bit value minus a first of 1 would overflow. The
    // value 0 in a list that starts at 1 gives index -1 and so the rest.
    const std::int64_t index = std::int64_t { value } - first;
    return index >= 0 && index < std::ssize(texts) ? texts[static_cast<std::size_t>(index)] : rest;
}

// A text that is not in the table gives 0 whatever first is. In a list that starts at 1 this lies
// outside the list; in one that starts at 0 it is also the number of the first entry, so the
// caller cannot tell the two apart.
std::int32_t ToValue(Texts texts, const _bstr_t& text, std::int32_t first)
{
    const auto found = std::ranges::find(texts, text);
    return found != texts.end() ? first + static_cast<std::int32_t>(found - texts.begin()) : 0;
}

// Numbered from 1: "timeout" has index 6 and belongs to FdtErrorTimeout, which is 7.
constexpr const OLECHAR* CommunicationErrors[] = { u"abort", u"noConnection", u"invalidCommunicationReference",
    u"notSupportedFeature", u"busy", u"noParallelServices", u"timeout", u"noPendingRequest", u"dtmSpecific",
    u"unknownError", u"sequenceTimeExpired" };
constexpr const OLECHAR* MessageTypes[]
    = { u"messageExclamation", u"messageInformation", u"messageQuestion", u"messageStop" };
constexpr const OLECHAR* ButtonSets[] = { u"buttonsAbortRetryIgnore", u"buttonsOk", u"buttonsOkCancel",
    u"buttonsRetryCancel", u"buttonsYesNo", u"buttonsYesNoCancel" };
// Read with two different first numbers, 0 for the default button and 1 for the answer.
constexpr const OLECHAR* Buttons[]
    = { u"buttonAbort", u"buttonRetry", u"buttonIgnore", u"buttonOk", u"buttonCancel", u"buttonYes", u"buttonNo" };
// "notSupported" is left out on purpose of the numbering: the list starts at 1, and
// FdtPhaseNotSupported is 0, which both directions reach through their fallback.
constexpr const OLECHAR* OperationPhases[] = { u"engineering", u"commissioning", u"runtime", u"service" };
constexpr const OLECHAR* UserLevels[] = { u"observer", u"operator", u"maintenance", u"planningEngineer" };
constexpr const OLECHAR* DataSetStates[] = { u"default", u"validModified", u"invalidModified", u"allDataLoaded" };
constexpr const OLECHAR* DeviceGraphicStates[] = { u"device", u"diagnosis", u"oem" };
constexpr const OLECHAR* DocumentClassifications[]
    = { u"help", u"technicalDocumentation", u"orderingInformation", u"miscellaneous" };
constexpr const OLECHAR* CommunicationTypes[] = { u"supported", u"required" };
constexpr const OLECHAR* LevelsOfSupport[] = { u"full", u"partial" };
constexpr const OLECHAR* StandardFunctions[] = { u"fdtAdjustSetValue", u"fdtAssetManagement", u"fdtAuditTrail",
    u"fdtConfiguration", u"fdtDiagnosis", u"fdtForce", u"fdtManagement", u"fdtObserve", u"fdtOfflineCompare",
    u"fdtOfflineParameterize", u"fdtOnlineCompare", u"fdtOnlineParameterize", u"fdtIdentify", u"fdtCalibration",
    u"fdtMainOperation", u"fdtNetworkManagement" };
// Numbered from 1, so "byte" is 1 and "dtmSpecific", at index 19, is 20.
constexpr const OLECHAR* DataTypes[] = { u"byte", u"float", u"double", u"int", u"unsigned", u"enumerator",
    u"bitEnumerator", u"index", u"ascii", u"packedAscii", u"password", u"bitString", u"hexString", u"date", u"time",
    u"dateAndTime", u"duration", u"binary", u"structured", u"dtmSpecific" };
constexpr const OLECHAR* StatusFlags[] = { u"ok", u"warning", u"error", u"invalid" };

}

_bstr_t FdtCommunicationErrorToString(std::int32_t value) { return ToText(CommunicationErrors, value, 1, u""); }
// The fallback is an entry of the table itself, so an unknown number reads the same as 1.
_bstr_t FdtMessageTypeToString(std::int32_t value) { return ToText(MessageTypes, value, 0, u"messageInformation"); }
_bstr_t FdtButtonSetToString(std::int32_t value) { return ToText(ButtonSets, value, 0, u"buttonsOk"); }
_bstr_t FdtButtonToString(std::int32_t value) { return ToText(Buttons, value, 0, u""); }
_bstr_t FdtOperationPhaseToString(std::int32_t value) { return ToText(OperationPhases, value, 1, u"notSupported"); }
_bstr_t FdtUserLevelToString(std::int32_t value) { return ToText(UserLevels, value, 0, u"observer"); }
_bstr_t FdtDataSetStateToString(std::int32_t value) { return ToText(DataSetStates, value, 0, u"default"); }
// Needs no table, since every number but 1 gives the same text.
_bstr_t FdtVersionToString(std::int32_t value) { return value == 1 ? u"Fdt 1.2.1" : u"Fdt 1.2"; }
_bstr_t FdtDeviceGraphicStateToString(std::int32_t value) { return ToText(DeviceGraphicStates, value, 0, u""); }
_bstr_t FdtDocumentClassificationToString(std::int32_t value) { return ToText(DocumentClassifications, value, 0, u""); }
_bstr_t FdtCommunicationTypeToString(std::int32_t value) { return ToText(CommunicationTypes, value, 0, u""); }
_bstr_t FdtLevelOfSupportToString(std::int32_t value) { return ToText(LevelsOfSupport, value, 0, u""); }
_bstr_t FdtStandardFunctionToString(std::int32_t value) { return ToText(StandardFunctions, value, 1, u""); }
_bstr_t FdtDataTypeToString(std::int32_t value) { return ToText(DataTypes, value, 1, u""); }
_bstr_t FdtStatusFlagToString(std::int32_t value) { return ToText(StatusFlags, value, 1, u""); }

// "runtime" has index 2 and gives 3; "notSupported" is not found and gives 0, which is its number.
std::int32_t StringToFdtOperationPhase(const _bstr_t& text) { return ToValue(OperationPhases, text, 1); }
std::int32_t StringToFdtDataSetState(const _bstr_t& text) { return ToValue(DataSetStates, text, 0); }
std::int32_t StringToFdtUserLevel(const _bstr_t& text) { return ToValue(UserLevels, text, 0); }
// Not the inverse of FdtButtonToString: "buttonOk" has index 3 and gives 4, FdtAnswerOk, while
// FdtButtonToString gives that text for 3. An unknown text gives FdtAnswerNone.
std::int32_t StringToFdtButton(const _bstr_t& text) { return ToValue(Buttons, text, FdtAnswerAbort); }
