#pragma once

#include "UIFramework/Display/SharedIcons.h"
#include "UIFramework/Fields/FieldInterfaces.h"

// The shared icon of a field or page in this state.
inline int GetStateIcon(EDataState state)
{
    switch (state) {
    case EDataState::Modified:
        return CSharedIcons::Changed;
    case EDataState::Refreshing:
        return CSharedIcons::Exchanging;
    case EDataState::NotAvailable:
        return CSharedIcons::NotAvailable;
    case EDataState::Error:
        return CSharedIcons::Rejected;
    case EDataState::Normal:
        break;
    }
    return CSharedIcons::InStep;
}
