/*
 * Answers the calls with which the frame fetches and sets a DTM's documents and asks for its
 * channels and functions. The getters that return text give AnswerFrame a condition, the frame's
 * out pointer and a lambda that fills the answer from a callback, the parameter document or the
 * function manager. Information, parameter and function documents then pass through FitToFrame,
 * which adapts them to the frame's schemas if need be. _SetParameters and _GetChannels check their
 * out pointer themselves and do their work in RunBody.
 */
#include "DTM/Framework/Object/DTMBase.h"

#include "DTM/Documents/DTMInformationDocumentImpl.h"
#include "DTM/Documents/FdtVersionExtender.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Paths.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Text/FdtEnumerations.h"
#include "DTM/Foundation/Xml/XMLLoader.h"

#include <string_view>

namespace {

// A document that the frame's schemas refuse is put into the form of the frame's FDT version. Throws when they refuse
// that one too.
void FitToFrame(
    CDTMBaseImpl& dtm, _bstr_t& document, void (CXMLTagFilterBase::*filter)(_bstr_t&), const SourceLocation& here)
{
    // The first validation is only a probe, so its exception is swallowed and a document that
    // passes is left untouched. The second one carries the caller's location, and its exception
    // reaches the caller.
    try {
        GetXMLLoader().Validate({}, document, true);
    } catch (const CBaseException&) {
        (dtm.GetVersionExtender().GetTagFilter().*filter)(document);
        GetXMLLoader().Validate(here, document, true);
    }
}

// The identifier comes from the frame and must not lead out of the schema folder.
bool HasProtocolSchemas(const _bstr_t& schemaPath, const _bstr_t& protocolId)
{
    const std::u16string_view name = protocolId;
    // The name is tested before the path is built and looked up, so FileExists is not asked about
    // a name with a separator, a colon or two dots in a row. A name like "a..b" is refused too,
    // although it would stay in the folder.
    return name.find_first_of(u"\\/:") == name.npos && name.find(u"..") == name.npos
        && FileExists(CombinePath(schemaPath, protocolId));
}

}

HRESULT CDTMBase::_GetInformation(BSTR* document)
{
    return AnswerFrame(
        HERE, ECondition::DtmInformation, document,
        [&](_bstr_t& answer) {
            answer = Callback_GetInformation();
            // A document from the first callback takes precedence. Only when it is empty is one
            // built from an information object, which gets its owner before the second callback
            // fills it.
            if (answer.empty()) {
                CDTMInformationDocumentImpl information;
                information.SetOwner(this);
                Callback_FillInformation(information);
                answer = information.GetXML();
            }
            FitToFrame(*this, answer, &CXMLTagFilterBase::FilterInformationDocument, HERE);
        },
        u"Returned information XML");
}

HRESULT CDTMBase::_GetDeviceIdentificationInformation(
    const _bstr_t& deviceType, const _bstr_t& protocolId, BSTR* document)
{
    return AnswerFrame(HERE, ECondition::DtmInformation2, document, [&](_bstr_t& answer) {
        const CDeviceType identifiedType(deviceType, this);
        // The protocol is tested before the device type, so a type that fails both tests is
        // reported as ProtocolNotSupported. Either refusal leaves the answer unfilled.
        if (!identifiedType.HasProtocol(protocolId))
            return SignalErrorCode(HERE, ErrorCode::ProtocolNotSupported);
        if (!Callback_IsDeviceTypeSupported(identifiedType))
            return SignalErrorCode(HERE, ErrorCode::DeviceTypeNotSupported);
        answer = Callback_GetDeviceIdentificationInformation(identifiedType, protocolId);
        // A missing schema is signalled without an early return, so the answer set above stays in
        // place.
        if (!HasProtocolSchemas(GetSchemaPath(), protocolId))
            SignalErrorCode(HERE, ErrorCode::ProtocolSchemaNotFound);
    });
}

HRESULT CDTMBase::_GetParameters(const _bstr_t&, BSTR* document)
{
    return AnswerFrame(
        HERE, ECondition::DtmParameter, document,
        [&](_bstr_t& answer) {
            answer = GetParameterDocument().GetParameters();
            FitToFrame(*this, answer, &CXMLTagFilterBase::FilterParameterDocument, HERE);
        },
        u"Returned parameter document");
}

HRESULT CDTMBase::_SetParameters(const _bstr_t&, const _bstr_t& document, VARIANT_BOOL* result)
{
    Trace(HERE, document);
    if (result == nullptr)
        return E_POINTER;
    *result = VARIANT_FALSE;
    // RunBody gets no condition here. The condition is verified within CaptureFailure instead, so
    // that a refusal is signalled and logged below like other failures.
    RunBody(HERE, {}, [&] {
        CPersistenceManager& dataSet = GetPersistenceManager();
        // Kept outside the captured lambda so that the code after a failure still knows whether
        // there is a lock to give back.
        bool isLocked = false;
        const CBaseException failure = CaptureFailure(HERE, [&] {
            VerifyCondition(ECondition::DtmParameter);
            if (GetUserInfo().GetUserLevel() == FdtUserObserver)
                throw CBaseException(HERE, ErrorCode::PermissionDenied, {});
            CDTMParameterDocumentImpl parameters;
            parameters.Initialize(nullptr, document);
            isLocked = dataSet.LockDataSet();
            // A lock that is not granted ends the call without an exception: the result stays
            // VARIANT_FALSE and nothing is signalled below.
            if (!isLocked)
                return;
            GetXMLLoader().CheckNamespace(GetXMLLoader().LoadFromString(document, true, GetFdtNamespaceManager()),
                u"x-schema:DTMParameterSchema.xml");
            // The result is true even if the callback reports no change. The change only decides
            // whether the data set is marked as modified and a save is requested.
            const bool isChanged = Callback_SetParameters(parameters);
            *result = VARIANT_TRUE;
            if (isChanged) {
                SetDataSetState(FdtDataSetValidModified);
                dataSet.RequestSaveIfDirty();
            }
        });
        if (failure.HasError()) {
            SignalError(failure.GetErrorText());
            SignalErrorCode(HERE, ErrorCode::ParametersNotAccepted);
            LogFailure(failure);
        }
        // Reached after success and failure alike, because CaptureFailure has turned the exception
        // into a value.
        if (isLocked)
            dataSet.UnlockDataSet();
    });
    return S_OK;
}

HRESULT CDTMBase::_GetChannels(IFdtChannelCollection** channels)
{
    Trace(HERE);
    if (channels == nullptr)
        return E_POINTER;
    *channels = nullptr;
    // The temporary pointer takes a reference of its own and Detach hands it to the frame, so the
    // collection kept by the DTM is not affected when the frame releases its pointer.
    RunBody(HERE, ECondition::DtmChannel, [&] { *channels = ComPtr<IFdtChannelCollection>(GetChannels()).Detach(); });
    return S_OK;
}

HRESULT CDTMBase::_GetActiveXGuid(const _bstr_t& functionCall, BSTR* classId)
{
    return AnswerFrame(HERE, ECondition::DtmActiveXInformation, classId,
        [&](_bstr_t& answer) { answer = GetFunctionManager().FindActiveXClassId(functionCall); });
}

HRESULT CDTMBase::_GetActiveXProgId(const _bstr_t& functionCall, BSTR* progId)
{
    return AnswerFrame(HERE, ECondition::DtmActiveXInformation, progId,
        [&](_bstr_t& answer) { answer = GetFunctionManager().FindActiveXProgId(functionCall); });
}

HRESULT CDTMBase::_GetFunctions(const _bstr_t& operationState, BSTR* functions)
{
    return AnswerFrame(HERE, ECondition::GetFunctions, functions, [&](_bstr_t& answer) {
        answer = GetFunctionManager().GetXML(operationState);
        FitToFrame(*this, answer, &CXMLTagFilterBase::FilterFunctionsDocument, HERE);
    });
}

HRESULT CDTMBase::_InvokeFunctionRequest(const _bstr_t& invokeId, const _bstr_t& functionCall, VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, ECondition::InvokeFunctionRequest, result,
        [&] { GetFunctionManager().ExecuteFunction(invokeId, functionCall); });
}

HRESULT CDTMBase::_PrivateDialogEnabled(VARIANT_BOOL enabled, VARIANT_BOOL* result)
{
    return AnswerFrame(
        HERE, ECondition::PrivateDialogEnabled, result, [&] { CanOpenPrivateDialog(FromVariantBool(enabled)); });
}
