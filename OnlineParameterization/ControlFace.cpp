/*
 * Sets up the frame around the pages with its four buttons, and switches those that act on the
 * current page. The start number 1100 is the one under which the page table lists the dashboard.
 */
#include "OnlineParameterization/ControlFace.h"

#include "OnlineParameterization/ViewFactory.h"
#include "UIFramework/Control/AreaInterfaces.h"

namespace {

constexpr SWindowFace::SButton Buttons[]
    = { { CControlFace::Read, "BUTTON_LABEL_READ" }, { CControlFace::Default, "BUTTON_LABEL_DEFAULT" },
          { CControlFace::Apply, "BUTTON_LABEL_APPLY" }, { CControlFace::Close, "BUTTON_LABEL_CLOSE", true } };

}

CControlFace::CControlFace(IUIController& controller, ComPtr<IDTMBaseServices> dtm)
    : CWindowFace(controller, std::move(dtm), { { GetPages().begin(), GetPages().end() }, Buttons, Apply, 1100 })
{
    IStatusArea& status = *controller.GetStatusArea();
    status.SetLockState(IStatusArea::ELock::Device);
    status.SetDirectMode(true);
}

// Does nothing without an action area. Reading needs no right to edit: with all three arguments
// true, a user who may not edit still gets Read alone.
void EnablePageButtons(const IUIController& controller, bool read, bool setDefault, bool apply)
{
    IActionArea* actions = controller.GetActionArea();
    if (actions == nullptr)
        return;
    const bool mayEdit = controller.IsEditAllowed();
    actions->EnableButton(CControlFace::Read, read);
    actions->EnableButton(CControlFace::Default, setDefault && mayEdit);
    actions->EnableButton(CControlFace::Apply, apply && mayEdit);
}
