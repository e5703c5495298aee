/*
 * Turns the menu tables into calls on a menu builder and lets the device models share the one
 * result. AddTree walks the rows of a tree in order and nests them by their level; AddElement adds
 * the controls of a row right after its item is opened.
 */
#include "DTMSpecific/Menus/MenuInitializer.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTMSpecific/Menus/MenuTables.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DeviceModel/UIDescription/MenuBuilder.h"

namespace {

void AddElement(IMenuBuilder& menus, const SMenuElement& element)
{
    const auto addParameter = [&](std::uint32_t parameterId) {
        menus.AddParameterControl(parameterId, true, element.kind == EMenuElement::ReadOnlyParameter, false, -1);
    };
    switch (element.kind) {
    case EMenuElement::Parameters:
    case EMenuElement::ReadOnlyParameter:
        // The ids follow one another: parameterId 100 with count 3 adds 100, 101 and 102.
        for (std::uint32_t i = 0; i < element.count; ++i)
            addParameter(element.parameterId + i);
        break;
    case EMenuElement::TablePoints:
        for (std::uint32_t point = 0; point < ParameterId::TablePointCount; ++point) {
            addParameter(ParameterId::GetTableX(point));
            addParameter(ParameterId::GetTableY(point));
        }
        break;
    case EMenuElement::MethodButton:
        menus.AddLabelButtonControl(element.method, true);
        break;
    case EMenuElement::Caption:
        menus.AddCaptionControl({}, true);
        break;
    }
}

void AddTree(IMenuBuilder& menus, const SMenuTree& tree)
{
    menus.CreateRootItem(tree.progId, false);
    std::int32_t openItems = 0;
    const auto closeItemsFrom = [&](std::int32_t level) {
        for (; openItems > level; --openItems)
            menus.EndSubMenu();
    };
    for (const SMenuRow& row : tree.rows) {
        // With levels 0, 1, 1, 0 the second 1 closes one item, the last 0 closes two, and the call
        // after the loop closes the one left. A row must be at most one level deeper than the row
        // before, as nothing here fills a gap.
        closeItemsFrom(row.level);
        // A row named Abc without a label gets "{Abc_Label}"; the tree's prefix goes into the
        // item's name but not into this key.
        const _bstr_t labelKey = row.label != nullptr ? row.label : _bstr_t(row.name) + u"_Label";
        menus.AddMenuItem(row.id, _bstr_t(tree.namePrefix) + row.name, u"{" + labelKey + u"}", true, -1);
        ++openItems;
        for (const SMenuElement& element : row.elements)
            AddElement(menus, element);
    }
    closeItemsFrom(0);
}

}

void CMenuInitializer::Initialize()
{
    LogFailureOf({}, HERE, [&] {
        // The first device model builds them for all.
        static const std::shared_ptr<const CMenuTrees> shared = [&] {
            for (const SMenuTree& tree : GetMenuTables())
                AddTree(m_menus, tree);
            return m_menus.ShareMenus();
        }();
        // The model whose builder made the menus comes through here as well.
        m_menus.UseMenus(shared);
    });
}
