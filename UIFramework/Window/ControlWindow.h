#pragma once

#include "UIFramework/Widgets/Notice.h"
#include "UIFramework/Window/PaneTabNavigator.h"

#include <QWidget>

class CActionArea;
class CIdentificationArea;
class CLabel;
class CNavigationArea;
class CStatusArea;
class CToolbarArea;
class IUIController;
class QSplitter;
class QStackedWidget;

// The window of one user interface: its areas around the pages. It owns them all.
class CControlWindow final : public QWidget {
public:
    explicit CControlWindow(IUIController& controller);

    CIdentificationArea* const identificationArea;
    CToolbarArea* const toolbarArea;
    CLabel* const notice; // hidden without a text
    QSplitter* const splitter;
    CNavigationArea* const navigationArea; // the splitter's left
    QStackedWidget* const pages; // its right
    CActionArea* const actionArea;
    CStatusArea* const statusArea;

    // Before it is shown for the first time, in its final size.
    CNotice<> onFirstShow { this };

    // The page gets the rest.
    void SetNavigationWidth(int width);
    // No page is shown until one is activated, and after the shown one went.
    void ShowNoPage();

protected:
    bool focusNextPrevChild(bool next) override;
    void keyPressEvent(QKeyEvent* event) override; // F1
    void showEvent(QShowEvent* event) override;

private:
    IUIController& m_controller;
    CPaneTabNavigator m_panes;
    bool m_wasShown = false;
};
