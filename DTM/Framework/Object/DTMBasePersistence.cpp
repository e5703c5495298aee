/*
 * Answers the persistence calls and data set events of a DTM by running each body through RunBody
 * and turning the outcome into an HRESULT. Reading, writing, sizing and locking go to the
 * persistence manager, while _InitNew and _Load also move the state machine through BeginLife.
 * BeginLife can start an object's life a second time, when a released object is initialised or
 * loaded again.
 */
#include "DTM/Framework/Object/DTMBase.h"

HRESULT CDTMBase::_GetClassID(CLSID* classId)
{
    Trace(HERE);
    if (classId == nullptr)
        return E_POINTER;
    return RunBody(HERE, {}, [&] { *classId = Callback_GetClassID(); }) ? S_OK : E_FAIL;
}

HRESULT CDTMBase::_IsDirty()
{
    Trace(HERE);
    // Starts as false, so a body that fails before the assignment answers S_FALSE, the same as
    // unchanged data.
    bool isDirty = false;
    RunBody(HERE, {}, [&] { isDirty = GetPersistenceManager().IsDirty(); });
    return isDirty ? S_OK : S_FALSE;
}

void CDTMBase::BeginLife(EDtmState state)
{
    // Has to be read before SetState, which overwrites the state it asks for.
    const bool wasReleased = GetState() == EDtmState::Zombie;
    SetState(state, false, {});
    // The frame goes on with this object and must not lose it to the release that has not ended yet.
    if (!wasReleased)
        return;
    if (m_decoupler)
        m_decoupler->CancelClose();
    GetUIManager().Reopen();
}

HRESULT CDTMBase::_InitNew()
{
    const SourceLocation here = HERE_AS("CDTMBase::_InitNew (IPersistInit)");
    Trace(here);
    return RunBody(here, ECondition::PersistInitNew, [&] { BeginLife(EDtmState::NewCreated); }) ? S_OK : E_FAIL;
}

HRESULT CDTMBase::_Load(const ComPtr<IStream>& stream)
{
    Trace(HERE);
    return RunBody(HERE, ECondition::PersistLoad,
               [&] {
                   // The stream is read first: if that throws, BeginLife is not reached and the
                   // state stays as it was.
                   GetPersistenceManager().ReadFromStream(stream);
                   BeginLife(EDtmState::ExistingCreated);
               })
        ? S_OK
        : E_FAIL;
}

HRESULT CDTMBase::_Save(const ComPtr<IStream>& stream, bool clearDirty)
{
    Trace(HERE);
    return RunBody(HERE, ECondition::PersistSave, [&] { GetPersistenceManager().WriteToStream(stream, clearDirty); })
        ? S_OK
        : E_FAIL;
}

HRESULT CDTMBase::_GetSizeMax(std::uint64_t* size)
{
    Trace(HERE);
    if (size == nullptr)
        return E_POINTER;
    *size = 0;
    // The size is zeroed beforehand, so a failed calculation leaves 0 with the caller.
    return RunBody(HERE, {}, [&] { *size = GetPersistenceManager().CalculatePersistSize(); }) ? S_OK : E_FAIL;
}

HRESULT CDTMBase::_OnLockDataSet(const _bstr_t&, const _bstr_t&)
{
    Trace(HERE);
    // The outcome is dropped; the event is answered with S_OK either way.
    RunBody(HERE, {}, [&] { GetPersistenceManager().SetReadOnly(true); });
    return S_OK;
}

HRESULT CDTMBase::_OnUnlockDataSet(const _bstr_t&, const _bstr_t&, VARIANT_BOOL* result)
{
    return AnswerFrame(HERE, {}, result, [&] {
        GetPersistenceManager().SetReadOnly(false);
        // This is the answer after a successful unlock too, so false does not mark a failure here.
        return false;
    });
}

HRESULT CDTMBase::_OnChildParameterChanged(const _bstr_t& systemTag)
{
    Trace(HERE);
    RunBody(HERE, {}, [&] { Callback_OnChildParameterChanged(systemTag); });
    return S_OK;
}

HRESULT CDTMBase::_OnParameterChanged(const _bstr_t&, const _bstr_t&)
{
    Trace(HERE);
    return S_OK;
}
