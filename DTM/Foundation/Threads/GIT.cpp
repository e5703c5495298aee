/*
 * Keeps one standard COM global interface table, made on demand, and moves interface pointers
 * through it by cookie. GetTable hands out a counted pointer taken under the lock, so the table
 * itself is called with the lock free and stays alive even if ReleaseTable drops the member
 * meanwhile.
 */
#include "DTM/Foundation/Threads/GIT.h"

#include "DTM/Foundation/Failures/BaseException.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Threads/AutoLock.h"
#include "Platform/Com/ClassObjects.h"

std::uint32_t CGIT::RegisterInterface(IUnknown* object, REFIID iid)
{
    DWORD cookie = 0;
    if (FAILED(GetTable()->RegisterInterfaceInGlobal(object, iid, &cookie)))
        throw CBaseException(HERE, ErrorCode::InterfaceNotRegistered, {});
    return cookie;
}

void CGIT::RevokeInterface(std::uint32_t cookie)
{
    // Copies the member instead of calling GetTable, so that a revoke never makes a table.
    CAutoLock lock(m_lock);
    const ComPtr<IGlobalInterfaceTable> table = m_table;
    lock.Unlock();
    if (cookie != 0 && table)
        table->RevokeInterfaceFromGlobal(cookie);
}

void CGIT::ReleaseTable()
{
    const CAutoLock lock(m_lock);
    m_table.Reset();
}

void* CGIT::Fetch(std::uint32_t cookie, REFIID iid)
{
    void* object = nullptr;
    // Cookie 0 is sorted out first and so creates no table.
    if (cookie == 0 || FAILED(GetTable()->GetInterfaceFromGlobal(cookie, iid, &object)))
        return nullptr;
    return object;
}

ComPtr<IGlobalInterfaceTable> CGIT::GetTable()
{
    const CAutoLock lock(m_lock);
    if (!m_table && FAILED(CreateComponent(CLSID_StdGlobalInterfaceTable, m_table)))
        ThrowComError(E_POINTER);
    return m_table;
}

CGIT& GetGIT() { return CGIT::GetInstance(); }
