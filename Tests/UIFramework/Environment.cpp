/*
 * Sets up the apartment and the toolkit once before all tests and takes them down after the last.
 */
#include "Tests/Apartment.h"
#include "UIFramework/Widgets/Toolkit.h"

#include <gtest/gtest.h>

#include <optional>

namespace {

// All tests of windows share the application, without a display.
class CWindows final : public testing::Environment {
public:
    void SetUp() override
    {
        // Qt reads this when the application is created, so it has to come first.
        qputenv("QT_QPA_PLATFORM", "offscreen");
        m_apartment.emplace();
        m_toolkit.emplace(m_argumentCount, m_arguments);
    }
    void TearDown() override
    {
        // The toolkit goes before the apartment it was created in.
        m_toolkit.reset();
        m_apartment.reset();
    }

private:
    // Members, since Qt keeps referring to the arguments while the application lives.
    int m_argumentCount = 1;
    char m_name[5] = "Test";
    char* m_arguments[2] = { m_name, nullptr };
    std::optional<CApartment> m_apartment;
    std::optional<CToolkit> m_toolkit;
};

// Registered before main runs; the test framework owns and deletes it.
[[maybe_unused]] const auto* const windows = testing::AddGlobalTestEnvironment(new CWindows);

}
