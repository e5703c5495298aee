/*
 * Shows a text page and switches off all three page buttons.
 */
#include "OnlineParameterization/Pages/TextView.h"

#include "OnlineParameterization/ControlFace.h"

void CTextView::Activate()
{
    CTextPage::Activate();
    EnablePageButtons(GetController(), false, false, false);
}
