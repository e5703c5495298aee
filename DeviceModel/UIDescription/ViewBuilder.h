#pragma once

#include "Platform/Text/Bstr.h"
#include "Platform/Xml/Dom.h"

#include <cstdint>

class IOperations;
class IParameterDescriptionBuilder;
class IVirtualMemory;

// Answers a user-interface control that opens a view: a "ViewData" document with the description of everything that
// the view's controls are bound to. A failure is logged and answered with the latest good answer.
class CViewBuilder {
public:
    // Without operations, controls that are bound to device methods are left out. Not owned.
    explicit CViewBuilder(const IOperations* operations)
        : m_operations(operations)
    {
    }

    // Of a view in a layout description.
    _bstr_t GetViewData(const IParameterDescriptionBuilder& descriptions, const IVirtualMemory& store,
        const _bstr_t& layout, std::int32_t viewId);
    // Of a "ListOfControls"; also tells whether one of them has an action that runs before users may edit.
    _bstr_t GetViewDataForControls(
        const IParameterDescriptionBuilder& descriptions, const IVirtualMemory& store, const _bstr_t& controlList);

private:
    class CViewData;

    template <class Body> _bstr_t Answer(const Body& body);

    const IOperations* m_operations;
    _bstr_t m_latestAnswer = u"<ViewData />";
};
