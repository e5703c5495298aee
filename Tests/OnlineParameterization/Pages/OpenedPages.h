#pragma once

#include "Tests/OnlineParameterization/OpenedControl.h"
#include "Tests/UIFramework/PageFlaws.h"
#include "UIFramework/Widgets/EntryBox.h"

// The control with a ready device, whose pages a test opens and uses as a person does.
class OpenedPages : public DtmWithControl {
protected:
    void SetUp() override
    {
        DtmWithControl::SetUp();
        Connect();
        DtmWithControl::Open();
        ASSERT_TRUE(Waits([&] { return control->GetController().GetActiveViewId() == 1100; }));
    }
    // The device may be checked first.
    CApplicationViewBase& Open(std::int32_t viewId)
    {
        CUIController& controller = control->GetController();
        EXPECT_TRUE(Waits([&] {
            return !controller.IsNavigationAreaHidden() && controller.GetNavigationArea()->SelectView(viewId)
                && controller.GetActiveViewId() == viewId;
        })) << viewId;
        return *controller.GetView(controller.GetActiveViewId());
    }
    static bool Waits(const std::function<bool()>& condition)
    {
        // Serves the DTM at once.
        const auto isMet = [&] {
            QApplication::processEvents();
            return condition();
        };
        return ServeUntil(isMet, 20000);
    }
    // Of one kind, in the order of the page.
    template <class Widget> static std::vector<Widget*> FindFields(const QWidget& page)
    {
        std::vector<Widget*> fields;
        for (QObject* child : page.children()) {
            if (auto* field = dynamic_cast<Widget*>(child))
                fields.push_back(field);
        }
        return fields;
    }
    static bool IsUsable(const QWidget& page)
    {
        const auto entries = FindFields<CEntryBox>(page);
        return entries.empty() || entries.front()->isEnabled();
    }
    static bool HasLabel(const QWidget& page, const char* text)
    {
        return std::ranges::any_of(
            FindFields<CLabel>(page), [&](const CLabel* label) { return label->text() == QString::fromLatin1(text); });
    }
    // The one that follows its label.
    template <class Widget> static Widget& FindField(const QWidget& page, const char* label)
    {
        bool isNext = false;
        for (auto* field : FindFields<QWidget>(page)) {
            if (auto* found = dynamic_cast<Widget*>(field); found != nullptr && isNext)
                return *found;
            const auto* text = dynamic_cast<const CLabel*>(field);
            isNext = isNext || (text != nullptr && text->text() == QString::fromLatin1(label));
        }
        throw std::invalid_argument(label);
    }
    bool CanClick(const char* caption) const
    {
        const auto buttons = FindFields<CButton>(*control->GetWindow().actionArea);
        return std::ranges::any_of(buttons, [&](const CButton* button) {
            return button->isEnabled() && button->text() == QString::fromLatin1(caption);
        });
    }
    void Type(CEntryBox& entry, const char* text)
    {
        entry.setFocus();
        entry.selectAll();
        QTest::keyClicks(&entry, QString::fromLatin1(text));
    }
};
