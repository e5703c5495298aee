#pragma once

#include "Platform/Com/ComPtr.h"
#include "Platform/Fdt/Controls.h"
#include "Platform/Text/Bstr.h"

#include <optional>

// What other DTMs offer their user interfaces in place of IDTMBaseServices. Only the named operations are known; the
// others keep them at their positions.
struct Y6_EXPORT IControlRegistration : IDispatch {
    static constexpr GUID Iid = "eb452898-962e-4299-bfc4-98f4c258df3d"_guid;

    virtual HRESULT Register(
        BSTR progId, BSTR invokeId, IUnknown* control, VARIANT_BOOL lockDataSet, VARIANT_BOOL* result)
        = 0;
    virtual HRESULT Unregister(BSTR invokeId, VARIANT_BOOL unlockDataSet, VARIANT_BOOL* result) = 0;

protected:
    ~IControlRegistration() = default;
};

struct Y6_EXPORT IExtendedDTMServices : IDispatch {
    static constexpr GUID Iid = "6563a3bc-9dce-4d6c-8435-b9c4932192a7"_guid;

    virtual HRESULT Other1() = 0;
    virtual HRESULT Other2() = 0;
    virtual HRESULT Other3() = 0;
    virtual HRESULT GetText(BSTR key, BSTR* text) = 0;
    virtual HRESULT Other5() = 0;
    virtual HRESULT Other6() = 0;
    virtual HRESULT Other7() = 0;
    virtual HRESULT GetDTMInfo(BSTR* document) = 0;

protected:
    ~IExtendedDTMServices() = default;
};

// What every user interface needs of its DTM, whichever interfaces the DTM has for it.
class CDtmServices {
public:
    CDtmServices() = default;
    explicit CDtmServices(const ComPtr<IUnknown>& dtm);

    // False: the DTM knows no user interfaces.
    bool CanRegister() const { return m_registration || m_base; }
    // Lets the DTM's notifications reach the control. Answers whether the DTM locked its data set for it. Throws
    // _com_error when the DTM failed: the control would show old values for ever.
    bool Register(const _bstr_t& progId, const _bstr_t& invokeId, IUnknown* control) const;
    void Unregister(const _bstr_t& invokeId, bool unlockDataSet) const;

    std::optional<_bstr_t> GetText(const _bstr_t& key) const; // none: nobody to ask, or the question failed
    _bstr_t GetInformation() const; // the DTMInfo document; empty when there is none

private:
    ComPtr<IControlRegistration> m_registration;
    ComPtr<IExtendedDTMServices> m_extended;
    ComPtr<IDTMBaseServices> m_base;
};
