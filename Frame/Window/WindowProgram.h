#pragma once

#include "Platform/Text/Bstr.h"

// Whether the user has a screen to show a window on.
bool HasDisplay();
// Shows the frame's window with a project until the user closes it. Answers the exit code of the program.
int ShowProject(int argumentCount, char** arguments, const _bstr_t& projectPath);
