/*
 * Bundles a control, its model and a fake DTM, so that a test can open, notify and release the
 * control in single calls. When a view is requested, the model registers a CTestPage for it. Model
 * and pages append to the one log that CTestControl owns, which therefore shows the order of
 * events across all of them.
 */
#pragma once

#include "Tests/UIFramework/Window/FakeDtm.h"
#include "UIFramework/Control/EditModelBase.h"
#include "UIFramework/Pages/ApplicationViewBase.h"
#include "UIFramework/Window/FdtActiveXImpl.h"

#include <QApplication>

#include <functional>
#include <string>
#include <vector>

// A page that writes down what happens to it.
class CTestPage final : public CApplicationViewBase {
public:
    CTestPage(std::int32_t viewId, IUIController& controller, std::vector<std::string>& log)
        : CApplicationViewBase(viewId, controller)
        , m_log(log)
    {
    }
    ~CTestPage() override { Note("gone"); }

    void Activate() override
    {
        CApplicationViewBase::Activate();
        Note("active");
    }
    void Deactivate() override
    {
        CApplicationViewBase::Deactivate();
        Note("left");
    }
    void OnUpdateUI(std::int32_t kind, const _bstr_t&) override { Note("hears " + std::to_string(kind)); }

private:
    // Puts the view's id in front, so page 7 hearing kind 500 gives "7 hears 500".
    void Note(const std::string& what) { m_log.push_back(std::to_string(GetViewId()) + " " + what); }

    std::vector<std::string>& m_log;
};

// Makes each page that is asked for, up to number 99, and writes down what it hears.
class CTestModel final : public CEditModelBase {
public:
    explicit CTestModel(std::vector<std::string>& itsLog)
        : log(itsLog)
    {
    }

    std::vector<std::string>& log;
    std::function<void()> onStart;
    std::function<void(CActionEvent&)> onAction;
    std::function<void(std::int32_t kind)> onUpdate;
    bool canClose = true;

    using CEditModelBase::GetController;

    void Start() override
    {
        if (onStart)
            onStart();
    }
    void UpdateUI(std::int32_t kind, const _bstr_t&) override
    {
        // Written before the callback runs, so the entry stands even if onUpdate throws.
        log.push_back("model hears " + std::to_string(kind));
        if (onUpdate)
            onUpdate(kind);
    }
    bool CanClose() override { return canClose; }
    void ShowHelp(std::int32_t source) override { log.push_back("help " + std::to_string(source)); }
    bool OnActionEvent(CActionEvent& event) override
    {
        log.push_back("action " + std::to_string(event.actionId) + " " + std::to_string(event.state));
        if (onAction)
            onAction(event);
        return true;
    }
    bool OnViewRequestEvent(CViewRequestEvent& event) override
    {
        // The comparison comes first: a request for 100 makes no page and returns false.
        return event.viewId < 100
            && GetController().RegisterView(std::make_unique<CTestPage>(event.viewId, GetController(), log));
    }
};

constexpr char16_t FunctionCall[] = u"<FDT xmlns='x-schema:DTMFunctionCallSchema.xml'/>";

// A user interface and its DTM, as a frame holds them.
class CTestControl {
public:
    // Declared first and thus destroyed last: the model and the pages hold references to it, and a
    // page writes to it even from its destructor.
    std::vector<std::string> log;
    // Not the owner: the control takes the model over through the unique_ptr below. The order of
    // these members matters, as the model needs the log and the control needs the model.
    CTestModel* const model = new CTestModel(log);
    ComPtr<CFdtActiveXImpl> control { new CFdtActiveXImpl(u"Test.UICtrl", std::unique_ptr<IUIEditModel>(model)) };
    ComPtr<CFakeDtm> dtm = MakeObject<CFakeDtm>();

    CUIController& GetController() { return control->GetController(); }
    // For use only while the window exists, since the widget is dereferenced directly.
    CControlWindow& GetWindow()
    {
        QWidget* widget = nullptr;
        control->GetWidget(&widget);
        return static_cast<CControlWindow&>(*widget);
    }
    bool Init(const _bstr_t& functionCall = FunctionCall)
    {
        VARIANT_BOOL result = VARIANT_FALSE;
        const _bstr_t invokeId = u"ID";
        // The outcome is read from result alone. It starts as VARIANT_FALSE, so a call that fails
        // without writing it counts as refused.
        control->Init(invokeId.GetBSTR(), dtm.Get(), functionCall.GetBSTR(), &result);
        return result == VARIANT_TRUE;
    }
    void Show()
    {
        // Tests rely on this width: a tree that gets a quarter of 940 is 235 wide.
        GetWindow().resize(940, 680);
        GetWindow().show();
        // Widgets get the keyboard focus only in the active window, so tests of the focus need
        // this and the processing of events after it.
        QApplication::setActiveWindow(&GetWindow());
        QApplication::processEvents();
    }
    HRESULT Notify(std::int32_t kind, const _bstr_t& data = {}) { return control->UpdateUI(kind, _variant_t(data)); }
    bool Release()
    {
        VARIANT_BOOL result = VARIANT_FALSE;
        control->PrepareToRelease(&result);
        return result == VARIANT_TRUE;
    }
    // Leaves the log empty, so the next expectation sees only what happens from then on.
    std::vector<std::string> TakeLog() { return std::exchange(log, {}); }
};
