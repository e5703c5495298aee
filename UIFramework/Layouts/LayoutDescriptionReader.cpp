/*
 * Builds the navigation tree and the pages from a layout document. ReadLayoutDescription replaces
 * the tree entries, then creates each GenericView with its fields and registers it in place of the
 * view with the same number. Selecting an entry comes last, when the views that the entries refer
 * to are registered.
 */
#include "UIFramework/Layouts/LayoutDescriptionReader.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "UIFramework/Control/AreaInterfaces.h"
#include "UIFramework/Control/GlobalUtilities.h"
#include "UIFramework/Control/UserInterface.h"
#include "UIFramework/Fields/Controls/ControlFactory.h"
#include "UIFramework/Layouts/GenericApplicationView.h"

#include <algorithm>
#include <optional>

namespace {

std::int32_t ReadId(const IXMLDOMNodePtr& element, const OLECHAR* attribute)
{
    // Entries and views read their numbers through this same conversion, so they match even where
    // a large one wraps: 4294967295 becomes -1 in both.
    return std::int32_t(CGlobalUtilities::ToULong(CGlobalUtilities::GetNodeText(element, attribute)));
}

void AddEntries(INavigationArea& navigation, const IXMLDOMNodeListPtr& elements, QTreeWidgetItem* parent)
{
    while (const IXMLDOMNodePtr element = elements->nextNode()) {
        SNavigationEntry& entry = navigation.AddEntry(ReadId(element, u"./@assignedApplicationViewId"),
            CGlobalUtilities::GetNodeQString(element, u"./@label"), parent);
        entry.tag = CGlobalUtilities::GetNodeQString(element, u"./@tag");
        // Selects direct children only; deeper ones come with the next recursion and are not added
        // twice. An element without children ends it.
        AddEntries(navigation, element->selectNodes(u"./Entry"), entry.item);
    }
}

// The widest label of the fields, so that none of them is wrapped.
int MeasureLabels(const IXMLDOMNodePtr& element, const QWidget& page)
{
    int width = 0;
    // Looks at the direct children of the view only. Without labels the width stays 0.
    const IXMLDOMNodeListPtr labels = element->selectNodes(u"./*/@label");
    while (const IXMLDOMNodePtr label = labels->nextNode())
        width = std::max(width, page.fontMetrics().horizontalAdvance(ToQString(label->text())));
    return width;
}

bool HasDivider(const IXMLDOMNodePtr& element)
{
    // A missing attribute reads as "0" and gives no divider; a text that is no number leaves this
    // true.
    bool hasDivider = true;
    IgnoreFailureOf([&] {
        const _bstr_t text = CGlobalUtilities::GetNodeText(element, u"./@verticalDivider", u"0");
        hasDivider = CConversions::ToInt32(text) != 0;
    });
    return hasDivider;
}

std::unique_ptr<CApplicationViewBase> CreateView(const IXMLDOMNodePtr& element, IUIController& controller)
{
    const bool autoSizeLabels = CConversions::ToBool(CGlobalUtilities::GetNodeText(element, u"./@autoSizeLables"));
    const _bstr_t manager = CGlobalUtilities::GetNodeText(element, u"./@layoutManager", u"DummyLayout");
    // Without a layoutManager attribute the name is DummyLayout. The divider attribute is read for
    // DoubleColumnLayout only.
    auto view = std::make_unique<CGenericApplicationView>(ReadId(element, u"./@viewId"), controller,
        FindLayoutManager(ToQString(manager)), manager == u"DoubleColumnLayout" && HasDivider(element));
    if (autoSizeLabels) {
        // Applies the style to the page first; otherwise the labels could be measured in a font
        // that they are not shown in.
        view->GetPage().ensurePolished();
        view->SetLabelWidth(MeasureLabels(element, view->GetPage()));
    }
    const IXMLDOMNodeListPtr children = element->selectNodes(u"./*");
    while (const IXMLDOMNodePtr child = children->nextNode()) {
        // A child that yields no control is skipped. The others are added in document order, which
        // is the order the layout manager gets them in.
        if (auto control = CreateFdtControl(child, *view, controller))
            view->Add(std::move(control));
    }
    view->ArrangeControls();
    return view;
}

}

void ReadLayoutDescription(const _bstr_t& layout, IUIController& controller)
{
    // Text that gives no document changes nothing: the present tree and views stay.
    const IXMLDOMDocument2Ptr document = CGlobalUtilities::CreateDocumentFromText(layout);
    if (!document)
        return;
    INavigationArea* navigation = controller.GetNavigationArea();
    const IXMLDOMNodeListPtr entries = document->selectNodes(u"//NavigationArea/Entry");
    // Without an area or without entries in the document, the tree and its selection are left
    // alone.
    const bool hasEntries = navigation != nullptr && entries->length() != 0;
    std::optional<std::int32_t> selected;
    if (hasEntries) {
        // Remembers the view number and not the item, because DeleteAllItems below does away with
        // the items.
        if (const SNavigationEntry* entry = navigation->GetItemData(navigation->GetSelectedItem()))
            selected = entry->viewId;
        navigation->DeleteAllItems();
        AddEntries(*navigation, entries, nullptr);
    }
    if (CGlobalUtilities::GetNodeText(document, u"//NavigationArea/@hide") == u"1")
        controller.HideNavigationArea(true);

    const IXMLDOMNodeListPtr views = document->selectNodes(u"//ApplicationArea/GenericView");
    while (const IXMLDOMNodePtr element = views->nextNode()) {
        // The new view is complete before the old one is removed, so an exception while reading
        // leaves the old one registered.
        auto view = CreateView(element, controller);
        controller.RemoveView(view->GetViewId());
        controller.RegisterView(std::move(view));
    }

    if (!hasEntries)
        return;
    // Returns to the view selected before, or to the root item if there was none. When the new
    // tree lacks that view, nothing is selected here.
    QTreeWidgetItem* item = selected ? navigation->FindItemByViewId(*selected) : navigation->GetRootItem();
    if (item == nullptr)
        return;
    navigation->SelectItem(item);
    navigation->FocusTree();
}
