#pragma once

#include "Platform/Com/ComObject.h"
#include "Platform/Fdt/Controls.h"
#include "Platform/Text/Bstr.h"

#include <functional>
#include <string>
#include <vector>

// The page of a device method as a user interface sends it back, with the button that was pressed and what was entered.
_bstr_t AnswerPage(const _bstr_t& page, const _bstr_t& button, const _bstr_t& value = {});

// A user interface of a DTM, without a face: what the frame and the DTM see of one. On the frame's thread.
class CHostedControl final : public ComObject<IDtmActiveXControl, IUpdateUI> {
public:
    _bstr_t progId = u"Frame.HostedControl"; // under which the DTM gets to know it
    std::vector<std::string> updates; // the DTM's notifications, such as "1 <DTMInfo isCommunicating='1' />"
    std::function<void()> onUpdate; // runs inside each of them

    // Registers with the DTM and locks its data set; refused when it is locked already.
    HRESULT Init(BSTR invokeId, IDispatch* dtm, BSTR functionCall, VARIANT_BOOL* result) override;
    // Takes both back.
    HRESULT PrepareToRelease(VARIANT_BOOL* result) override;
    HRESULT UpdateUI(LONG kind, VARIANT data) override;

private:
    ComPtr<IDTMBaseServices> m_dtm;
    _bstr_t m_invokeId;
    VARIANT_BOOL m_hasLock = VARIANT_FALSE;
};
