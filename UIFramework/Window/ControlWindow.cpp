/*
 * Stacks the areas of a user interface in a column, with navigation and pages side by side in the
 * splitter. The Tab key moves through navigation, pages and actions by way of m_panes, and F1 goes
 * to the controller. The first show event tells the owner once.
 */
#include "UIFramework/Window/ControlWindow.h"

#include "UIFramework/Areas/ActionArea.h"
#include "UIFramework/Areas/IdentificationArea.h"
#include "UIFramework/Areas/NavigationArea.h"
#include "UIFramework/Areas/StatusArea.h"
#include "UIFramework/Areas/ToolbarArea.h"
#include "UIFramework/Widgets/Label.h"
#include "UIFramework/Widgets/Look.h"

#include <QKeyEvent>
#include <QSplitter>
#include <QStackedWidget>
#include <QVBoxLayout>

#include <utility>

// Members are initialised in the order of the header. There the splitter must stay before
// navigationArea and pages, which take it as parent and are placed in it from left to right.
CControlWindow::CControlWindow(IUIController& controller)
    : identificationArea(new CIdentificationArea(this, controller))
    , toolbarArea(new CToolbarArea(this, controller))
    , notice(new CLabel(this))
    , splitter(new QSplitter(this))
    , navigationArea(new CNavigationArea(splitter, controller))
    , pages(new QStackedWidget(splitter))
    , actionArea(new CActionArea(this, controller))
    , statusArea(new CStatusArea(this, controller))
    , m_controller(controller)
{
    // Its colour shows between the areas.
    setProperty("kind", "lines");
    // A class derived from QWidget does not paint the background of its style sheet without this.
    setAttribute(Qt::WA_StyledBackground);
    splitter->setHandleWidth(1);
    splitter->setChildrenCollapsible(false);
    // While the user drags the handle only a line moves; the panes are laid out once, when it is
    // let go.
    splitter->setOpaqueResize(false);
    notice->setProperty("kind", "notice");
    notice->hide();
    auto* empty = new QWidget;
    empty->setProperty("kind", "page");
    empty->setAttribute(Qt::WA_StyledBackground);
    // Takes index 0, on which ShowNoPage relies, so no page may be inserted before it.
    pages->addWidget(empty);

    auto* column = new QVBoxLayout(this);
    column->setContentsMargins(0, 0, 0, 0);
    column->setSpacing(1);
    column->addWidget(identificationArea);
    column->addWidget(toolbarArea);
    column->addWidget(notice);
    // Only the splitter stretches, so it takes the height that the other areas leave.
    column->addWidget(splitter, 1);
    column->addWidget(actionArea);
    column->addWidget(statusArea);
    m_panes.SetPanes({ navigationArea, pages, actionArea });
    ApplyLook(*this);
}

void CControlWindow::SetNavigationWidth(int width)
{
    layout()->activate(); // a hidden window has not given the splitter its size yet
    // With a splitter of 801, a handle of 1 and a width of 200, the pages get 600.
    splitter->setSizes({ width, splitter->width() - splitter->handleWidth() - width });
}

void CControlWindow::ShowNoPage() { pages->setCurrentIndex(0); }

bool CControlWindow::focusNextPrevChild(bool next) { return m_panes.MoveFocus(window()->focusWidget(), next); }

void CControlWindow::keyPressEvent(QKeyEvent* event)
{
    // Arrives here only when the focused child left the key unhandled, since key events pass on to
    // the parent.
    if (event->key() == Qt::Key_F1)
        m_controller.ShowHelp(std::int32_t(EHelpSource::NavigationArea));
    else
        QWidget::keyPressEvent(event);
}

void CControlWindow::showEvent(QShowEvent* event)
{
    QWidget::showEvent(event);
    // The flag is set before the receiver runs, so a show event that it causes does not tell
    // again.
    if (!std::exchange(m_wasShown, true))
        onFirstShow();
}
