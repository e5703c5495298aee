#pragma once

#include "Platform/Text/Bstr.h"

#include <cstdint>

// Enumerated values of the FDT documents and their texts. Numbers without a text give the one that each list names as
// its rest, or the empty text.

enum FdtCommunicationError : std::int32_t {
    FdtErrorAbort = 1,
    FdtErrorNoConnection,
    FdtErrorInvalidCommunicationReference,
    FdtErrorNotSupportedFeature,
    FdtErrorBusy,
    FdtErrorNoParallelServices,
    FdtErrorTimeout,
    FdtErrorNoPendingRequest,
    FdtErrorDtmSpecific,
    FdtErrorUnknown,
    FdtErrorSequenceTimeExpired
};

enum FdtDataSetState : std::int32_t {
    FdtDataSetDefault = 0,
    FdtDataSetValidModified,
    FdtDataSetInvalidModified,
    FdtDataSetAllDataLoaded
};

enum FdtUserLevel : std::int32_t { FdtUserObserver = 0, FdtUserOperator, FdtUserMaintenance, FdtUserPlanningEngineer };

enum FdtOperationPhase : std::int32_t {
    FdtPhaseNotSupported = 0,
    FdtPhaseEngineering,
    FdtPhaseCommissioning,
    FdtPhaseRuntime,
    FdtPhaseService
};

enum FdtMessageType : std::int32_t {
    FdtMessageExclamation = 0,
    FdtMessageInformation,
    FdtMessageQuestion,
    FdtMessageStop
};

enum FdtButtonSet : std::int32_t {
    FdtButtonsAbortRetryIgnore = 0,
    FdtButtonsOk,
    FdtButtonsOkCancel,
    FdtButtonsRetryCancel,
    FdtButtonsYesNo,
    FdtButtonsYesNoCancel
};

// The answer to a message. The default button offered is numbered one lower: FdtButtonToString.
enum FdtAnswer : std::int32_t {
    FdtAnswerNone = 0,
    FdtAnswerAbort,
    FdtAnswerRetry,
    FdtAnswerIgnore,
    FdtAnswerOk,
    FdtAnswerCancel,
    FdtAnswerYes,
    FdtAnswerNo
};

_bstr_t FdtCommunicationErrorToString(std::int32_t value);
_bstr_t FdtMessageTypeToString(std::int32_t value); // rest: information
_bstr_t FdtButtonSetToString(std::int32_t value); // rest: OK
_bstr_t FdtButtonToString(std::int32_t value); // from 0 "buttonAbort" to 6 "buttonNo"
_bstr_t FdtOperationPhaseToString(std::int32_t value); // rest: "notSupported"
_bstr_t FdtUserLevelToString(std::int32_t value); // rest: observer
_bstr_t FdtDataSetStateToString(std::int32_t value); // rest: default
_bstr_t FdtVersionToString(std::int32_t value); // 1 "Fdt 1.2.1", rest: "Fdt 1.2"
_bstr_t FdtDeviceGraphicStateToString(std::int32_t value); // from 0: device, diagnosis, oem
_bstr_t FdtDocumentClassificationToString(std::int32_t value); // from 0: help, technical, ordering, miscellaneous
_bstr_t FdtCommunicationTypeToString(std::int32_t value); // 0 supported, 1 required
_bstr_t FdtLevelOfSupportToString(std::int32_t value); // 0 full, 1 partial
_bstr_t FdtStandardFunctionToString(std::int32_t value); // the application id, 1 to 16
_bstr_t FdtDataTypeToString(std::int32_t value); // 1 to 20
_bstr_t FdtStatusFlagToString(std::int32_t value); // from 1: ok, warning, error, invalid

// Any other text gives 0.
std::int32_t StringToFdtOperationPhase(const _bstr_t& text);
std::int32_t StringToFdtDataSetState(const _bstr_t& text);
std::int32_t StringToFdtUserLevel(const _bstr_t& text);
std::int32_t StringToFdtButton(const _bstr_t& text); // an FdtAnswer
