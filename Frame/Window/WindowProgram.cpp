/*
 * Tells whether a display is configured and runs the window program around one project.
 */
#include "Frame/Window/WindowProgram.h"

#include "Frame/Window/FrameWindow.h"
#include "UIFramework/Widgets/Toolkit.h"

#include <cstdlib>

bool HasDisplay()
{
    // A variable that is set but empty counts as missing.
    for (const char* name : { "DISPLAY", "WAYLAND_DISPLAY", "QT_QPA_PLATFORM" }) {
        const char* value = std::getenv(name);
        if (value != nullptr && *value != '\0')
            return true;
    }
    return false;
}

int ShowProject(int argumentCount, char** arguments, const std::function<void()>& prepare, const _bstr_t& projectPath)
{
    // Qt needs its application object before the first widget and until after the last.
    CToolkit toolkit(argumentCount, arguments);
    CFrameWindow window;
    window.show();
    window.Guard(prepare);
    window.Guard([&] { window.OpenProject(projectPath); });
    return toolkit.Run();
}
