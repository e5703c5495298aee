#pragma once

#include "Platform/Text/Bstr.h"

#include <functional>

// Whether the user has a screen to show a window on.
bool HasDisplay();
// Shows the frame's window with a project until the user closes it, and there tells why, when the preparation or the
// opening fails. Answers the exit code of the program.
int ShowProject(int argumentCount, char** arguments, const std::function<void()>& prepare, const _bstr_t& projectPath);
