/*
 * Shows one line of text, below it either a progress bar or advice in the same place, and a button
 * whose click is passed on through onButton. SetProgress and ShowAdvice each hide the widget of
 * the other, so the last call decides which of the two is seen.
 */
#include "OnlineParameterization/ConsistencyView.h"

#include "OnlineParameterization/ControlFace.h"
#include "UIFramework/Widgets/Button.h"
#include "UIFramework/Widgets/Label.h"

#include <QProgressBar>
#include <QVBoxLayout>

CConsistencyView::CConsistencyView(IUIController& controller)
    : CApplicationViewBase(Id, controller)
    , m_text(new CLabel(&GetPage()))
    , m_bar(new QProgressBar(&GetPage()))
    , m_advice(new CLabel(&GetPage()))
    , m_button(new CButton(&GetPage()))
{
    m_text->setProperty("kind", "name");
    m_text->setWordWrap(true);
    m_bar->setRange(0, 100);
    m_bar->setTextVisible(false);
    m_bar->setFixedHeight(20);
    m_advice->setWordWrap(true);
    m_button->setFixedHeight(26);
    m_button->setMinimumWidth(100);
    m_button->onClick = [this] { onButton(); };

    constexpr int Margin = 20;
    auto* column = new QVBoxLayout(&GetPage());
    column->setContentsMargins(Margin, Margin, Margin, Margin);
    column->setSpacing(10);
    column->addStretch();
    column->addWidget(m_text);
    column->addWidget(m_bar);
    column->addWidget(m_advice);
    column->addWidget(m_button, 0, Qt::AlignLeft);
    column->addStretch();
    // Hides the advice from the start, as bar and advice would otherwise both be visible until the
    // first call from outside.
    SetProgress(0);
}

void CConsistencyView::Activate()
{
    CApplicationViewBase::Activate();
    EnablePageButtons(GetController(), false, false, false);
}

void CConsistencyView::SetText(const QString& text) { m_text->setText(text); }

void CConsistencyView::SetProgress(int percent)
{
    m_advice->hide();
    m_bar->show();
    m_bar->setValue(percent);
}

void CConsistencyView::ShowAdvice(const QString& advice)
{
    m_bar->hide();
    m_advice->setText(advice);
    m_advice->show();
}

void CConsistencyView::SetButton(const QString& text) { m_button->setText(text); }

// Asks the window and not the application, whose focus widget would belong to an open dialog. A
// focused widget that is no CButton, such as a tree, keeps the focus.
void CConsistencyView::FocusButton()
{
    const QWidget* focused = window()->focusWidget(); // also while a dialog is open
    if (focused == nullptr || dynamic_cast<const CButton*>(focused) != nullptr)
        m_button->setFocus();
}
