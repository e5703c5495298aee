#include "UIFramework/Fields/Controls/ControlFactory.h"

#include "UIFramework/Control/UserInterface.h"
#include "UIFramework/Fields/Controls/BitControls.h"
#include "UIFramework/Fields/Controls/ButtonControls.h"
#include "UIFramework/Fields/Controls/ChoiceControls.h"
#include "UIFramework/Fields/Controls/DatePickerControl.h"
#include "UIFramework/Fields/Controls/FloatBarControl.h"
#include "UIFramework/Fields/Controls/NumericControl.h"
#include "UIFramework/Fields/Controls/TextLabels.h"

namespace {

template <class Control> std::unique_ptr<IFdtControl> Make(const SFieldContext& context)
{
    auto control = std::make_unique<Control>(context);
    control->ApplyEditability();
    return control;
}

template <> std::unique_ptr<IFdtControl> Make<CFdtImageControl>(const SFieldContext& context)
{
    auto image = std::make_unique<CFdtImageControl>(context);
    return image->HasImage() ? std::move(image) : nullptr;
}

struct SKind {
    const OLECHAR* name;
    std::unique_ptr<IFdtControl> (*make)(const SFieldContext& context);
};

constexpr SKind Kinds[] = {
    { u"FdtTextControl", Make<CFdtTextControl> },
    { u"FdtPackedAsciiControl", Make<CFdtPackedAsciiControl> },
    { u"FdtNumericControl", Make<CFdtNumericControl> },
    { u"FdtIPAddressControl", Make<CFdtIPAddressControl> },
    { u"FdtComboBoxControl", Make<CFdtComboBoxControl> },
    { u"FdtCustomComboBoxControl", Make<CFdtComboBoxControl> },
    { u"FdtOptionControl", Make<CFdtOptionControl> },
    { u"FdtBitEnumeratedControl", Make<CFdtBitEnumeratedControl> },
    { u"FdtLEDControl", Make<CFdtLEDControl> },
    { u"FdtDatePickerControl", Make<CFdtDatePickerControl> },
    { u"FdtFloatBarControl", Make<CFdtFloatBarControl> },
    { u"FdtButtonControl", Make<CFdtButtonControl> },
    { u"FdtLabelButtonControl", Make<CFdtLabelButtonControl> },
    { u"FdtImageControl", Make<CFdtImageControl> },
    { u"FdtCaptionControl", Make<CFdtCaptionControl> },
    { u"FdtStaticTextControl", Make<CFdtStaticTextControl> },
    { u"FdtStaticControl", Make<CFdtStaticControl> },
};

}

std::unique_ptr<IFdtControl> CreateFdtControl(
    const IXMLDOMNodePtr& description, CApplicationViewBase& view, IUIController& controller)
{
    if (!description || description->nodeType() != EXmlNodeType::Element)
        return nullptr;
    const _bstr_t name = description->nodeName();
    for (const SKind& kind : Kinds) {
        if (name == kind.name)
            return kind.make({ description, view, controller });
    }
    return nullptr;
}
