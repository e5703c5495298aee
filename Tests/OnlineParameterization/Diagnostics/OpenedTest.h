/*
 * Common ground for the tests of pages on which the device runs a test. SetUp puts the device out
 * of service and directs the choice of a file to a temporary folder; OpenTest then sets the page
 * that the other helpers search, so it has to come before them. Press and Shows wait for the page,
 * whereas CanPress and GetCurve take it as it is. LetDevicePass and SetMode act on the simulated
 * device itself.
 */
#pragma once

#include "OnlineParameterization/Pages/ResultFiles.h"
#include "Tests/OnlineParameterization/Pages/OpenedPages.h"
#include "Tests/TemporaryFolder.h"
#include "UIFramework/Display/Plot.h"
#include "UIFramework/Widgets/ChoiceBox.h"

// The page of a test that the device runs, with the device out of service and a file for the results.
class OpenedTest : public OpenedPages {
protected:
    static constexpr std::uint8_t OutOfService = 128;

    void SetUp() override
    {
        // Set before the base class does its part, so the device is already out of service by
        // then.
        SetMode(OutOfService);
        OpenedPages::SetUp();
        CResultFiles::choose = [this](const QString&) { return path; };
    }
    // The function holds this and is shared by all, so it must not outlive the fixture.
    ~OpenedTest() override { CResultFiles::choose = {}; }

    // With isFree false it returns without waiting for the page to become usable.
    QWidget& OpenTest(std::int32_t viewId, bool isFree = true)
    {
        page = &Open(viewId).GetPage();
        EXPECT_TRUE(!isFree || Passes([&] { return IsUsable(*page); })) << viewId;
        return *page;
    }
    void LetDevicePass(std::chrono::seconds time) const
    {
        positioner.Run([&](CPositionerChannel& channel) { channel.device.Advance(time); });
    }
    bool Shows(const char* text)
    {
        const bool isShown = Passes([&] { return HasLabel(*page, text); });
        EXPECT_TRUE(isShown) << GetStatus();
        return isShown;
    }
    // Takes the first label that wraps its words as the status, or nothing if there is none; Shows
    // adds it to its failure message.
    std::string GetStatus() const
    {
        const auto labels = FindFields<CLabel>(*page);
        const auto found = std::ranges::find_if(labels, [](const CLabel* label) { return label->wordWrap(); });
        return found != labels.end() ? (*found)->text().toStdString() : std::string();
    }
    bool CanPress(const char* caption) const
    {
        return std::ranges::any_of(FindFields<CButton>(*page), [&](const CButton* button) {
            return button->isEnabled() && button->text() == QString::fromLatin1(caption);
        });
    }
    // As soon as it can be pressed.
    void Press(const char* caption)
    {
        // A failure here ends only Press, and the calling test goes on.
        ASSERT_TRUE(Passes([&] { return CanPress(caption); })) << caption;
        for (auto* button : FindFields<CButton>(*page)) {
            if (button->isEnabled() && button->text() == QString::fromLatin1(caption))
                return button->click();
        }
    }
    CPlot& GetPlot() const { return *FindFields<CPlot>(*page).front(); }
    // The name must exist in the plot, as the result of the search is used unchecked. The
    // reference shows later changes of the curve too.
    const std::vector<QPointF>& GetCurve(const char* name) const
    {
        return GetPlot().FindChannel(QString::fromLatin1(name))->points;
    }
    void SetMode(std::uint8_t mode) const
    {
        positioner.Run([&](CPositionerChannel& channel) { channel.device.SetMode(mode); });
    }
    std::vector<int> GetCommands() const
    {
        std::vector<int> commands;
        positioner.Run([&](CPositionerChannel& channel) {
            for (const SDeviceCommand& command : channel.device.GetCommands())
                commands.push_back(command.request);
        });
        return commands;
    }
    // What was saved and is opened again makes the same file.
    void ExpectFilesToKeepAll()
    {
        ASSERT_TRUE(StaysForResultsOf(" Test"));
        Press("Save");
        const auto saved = CResultFiles::Read(path);
        ASSERT_TRUE(saved);
        Press("Clear All");
        EXPECT_TRUE(GetCurve("Output Position").empty());
        Press("Load");
        EXPECT_FALSE(GetCurve("Output Position").empty());
        Press("Save");
        EXPECT_EQ(saved, CResultFiles::Read(path));

        const auto shown = GetCurve("Output Position").size();
        // Half a file must be refused, and the curve already shown must stay.
        ASSERT_TRUE(CResultFiles::Write(path, saved->first(saved->size() / 2)));
        Press("Load");
        EXPECT_TRUE(HasLabel(*page, "results cannot be read or holds something else."));
        EXPECT_EQ(shown, GetCurve("Output Position").size());
    }

    // Stands before path, which is made from it.
    const TemporaryFolder folder;
    const QString path = QString::fromStdString((folder.Path() / "results").string());
    QWidget* page = nullptr;
};
