#pragma once

#include "DeviceModel/UIDescription/ParameterDescriptionBuilder.h"
#include "DeviceModel/UIDescription/ViewBuilder.h"
#include "Platform/Text/Bstr.h"

#include <cstdint>
#include <memory>
#include <vector>

class CBrandingManager;
class CPrimitiveParameter;
class CUserInfo;
class IAuditService;
class ICommonServices;
class IDTMNotification;
class IOperations;
class IParameters;

// Tells the user-interface controls what to show and lets them edit it. The data source is the number of a parameter
// store; an unknown one is thrown. The documents are texts, in the current language. Once it is set up, any thread may
// use it, but for the data of views, which belong to one.
class IUIService {
public:
    virtual ~IUIService() = default;

    // The data of the controls in a "ListOfControls", or of a whole view.
    virtual _bstr_t GetViewData(std::uint32_t dataSource, const _bstr_t& controlList) = 0;
    virtual _bstr_t GetViewData(
        const CUserInfo& userInfo, const _bstr_t& progId, std::uint32_t dataSource, std::int32_t viewId)
        = 0;
    // The navigation of the control with the ProgID, or one of its views.
    virtual _bstr_t GetLayoutDescription(const CUserInfo& userInfo, const _bstr_t& progId, std::uint32_t dataSource)
        = 0;
    virtual _bstr_t GetLayoutDescription(
        const CUserInfo& userInfo, const _bstr_t& progId, std::uint32_t dataSource, std::int32_t viewId)
        = 0;
    // The first form also answers an EParameterClass.
    virtual _bstr_t GetParameterDescription(
        std::uint32_t dataSource, std::uint32_t parameterId, std::int32_t& parameterClass)
        = 0;
    virtual _bstr_t GetParameterDescription(std::uint32_t dataSource, std::uint32_t parameterId) = 0;
    // Sets the parameter from what the user typed, with an entry for the audit trail. Never throws: answers the empty
    // text, or why it failed.
    virtual _bstr_t SetEngineeringValue(std::uint32_t dataSource, std::uint32_t parameterId, const _bstr_t& value) = 0;
    // Without a builder nothing is described any more.
    virtual void SetParameterDescriptionBuilder(std::unique_ptr<IParameterDescriptionBuilder> builder) = 0;
    // Run the actions of all parameters in a view of a layout description, or in a "ListOfControls". Failures are
    // logged and end here.
    virtual void ExecutePreEditActions(std::uint32_t dataSource, const _bstr_t& layout, std::int32_t viewId) = 0;
    virtual void ExecutePreEditActions(std::uint32_t dataSource, const _bstr_t& controlList) = 0;
    // False when the action failed or the parameter has no single value.
    virtual bool ExecutePostEditAction(std::uint32_t dataSource, std::uint32_t parameterId) = 0;
    virtual void SetBrandingManager(const CBrandingManager* brandingManager) = 0; // not owned
    // See IParameterDescriptionBuilder.
    virtual void SetValidityPeriod(std::uint32_t seconds) = 0;
};

// What a UI service works with; not owned.
struct CUIServiceEnvironment {
    IParameters& parameters;
    ICommonServices& commonServices;
    IDTMNotification& notification;
    IAuditService& auditService;
    IOperations* operations = nullptr; // a device model may have no methods
};

// Everything but the layout descriptions.
class CUIServiceBase : public IUIService {
public:
    explicit CUIServiceBase(const CUIServiceEnvironment& environment);

    using IUIService::GetLayoutDescription;
    _bstr_t GetViewData(std::uint32_t dataSource, const _bstr_t& controlList) override;
    _bstr_t GetViewData(
        const CUserInfo& userInfo, const _bstr_t& progId, std::uint32_t dataSource, std::int32_t viewId) override;
    _bstr_t GetParameterDescription(
        std::uint32_t dataSource, std::uint32_t parameterId, std::int32_t& parameterClass) override;
    _bstr_t GetParameterDescription(std::uint32_t dataSource, std::uint32_t parameterId) override;
    _bstr_t SetEngineeringValue(std::uint32_t dataSource, std::uint32_t parameterId, const _bstr_t& value) override;
    void SetParameterDescriptionBuilder(std::unique_ptr<IParameterDescriptionBuilder> builder) override;
    void ExecutePreEditActions(std::uint32_t dataSource, const _bstr_t& layout, std::int32_t viewId) override;
    void ExecutePreEditActions(std::uint32_t dataSource, const _bstr_t& controlList) override;
    bool ExecutePostEditAction(std::uint32_t dataSource, std::uint32_t parameterId) override;
    void SetBrandingManager(const CBrandingManager* brandingManager) override { m_brandingManager = brandingManager; }
    void SetValidityPeriod(std::uint32_t seconds) override;

protected:
    const CUIServiceEnvironment& GetEnvironment() const { return m_environment; }
    const CBrandingManager* GetBrandingManager() const { return m_brandingManager; }
    void LogError(const _bstr_t& text, const _bstr_t& details = {}) const;
    // Null for an unknown parameter and for one without a single value.
    CPrimitiveParameter* FindPrimitiveParameter(std::uint32_t dataSource, std::uint32_t parameterId) const;

private:
    bool HasDescriptions(const OLECHAR* errorText) const;
    void ExecutePreEditActionsOf(std::uint32_t dataSource, const std::vector<IXMLDOMNodePtr>& controls);

    const CUIServiceEnvironment m_environment;
    CViewBuilder m_viewBuilder;
    std::unique_ptr<IParameterDescriptionBuilder> m_descriptions;
    const CBrandingManager* m_brandingManager = nullptr;
};
