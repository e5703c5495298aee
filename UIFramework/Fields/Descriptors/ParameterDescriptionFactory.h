#pragma once

#include "UIFramework/Fields/Descriptors/ParameterDescriptor.h"

#include <map>
#include <memory>

// Describes the parameters of one DTM to the pages of one user interface. Which class a description has follows from
// the parameter: numeric, string, enumeration, bits, date or time, array.
class CParameterDescriptionFactory final : public IDirectParameterAccess {
public:
    explicit CParameterDescriptionFactory(ComPtr<IParameterAccess> access);

    IParameterDescription* GetParameter(std::int32_t dataSource, std::int32_t parameterId) override;

private:
    std::unique_ptr<CParameterDescriptor> Create(std::int32_t dataSource, std::int32_t parameterId) const;

    const ComPtr<IParameterAccess> m_access;
    std::map<std::int32_t, std::unique_ptr<CParameterDescriptor>> m_descriptions;
};
