#pragma once

#include "DeviceModel/UIDescription/LayoutBuilder.h"
#include "DeviceModel/UIDescription/UIServiceBase.h"

// Takes its layouts from a file. When that cannot be used, the frame is told and every answer stays empty.
class CUIService final : public CUIServiceBase {
public:
    CUIService(const CUIServiceEnvironment& environment, const _bstr_t& layoutPath);

    _bstr_t GetLayoutDescription(const CUserInfo& userInfo, const _bstr_t& progId, std::uint32_t dataSource) override;
    // Always empty: the file describes controls as wholes.
    _bstr_t GetLayoutDescription(
        const CUserInfo& userInfo, const _bstr_t& progId, std::uint32_t dataSource, std::int32_t viewId) override;

private:
    std::unique_ptr<CLayoutBuilder> m_layoutBuilder; // null when its file could not be used
};
