/*
 * Starts the help viewer as a child process looked up through PATH, and leaves the wait for its
 * end to a separate thread so that the caller returns at once.
 */
#include "Platform/Files/Help.h"

#include "Platform/Files/Files.h"
#include "Platform/Threads/Waitable.h"

#include <spawn.h>
#include <string>
#include <sys/wait.h>
#include <unistd.h>

bool Platform::ShowHelp(const _bstr_t& file, std::int32_t contextId)
{
    if (!PathExists(file))
        return false;
    // These stay named locals because the argument array only points into them.
    std::string viewer = "xchm";
    std::string topic = "--contextid=" + std::to_string(contextId);
    std::string path = ToFileSystemPath(file);
    char* const arguments[] = { viewer.data(), topic.data(), path.data(), nullptr };
    pid_t process = 0;
    if (posix_spawnp(&process, viewer.c_str(), nullptr, nullptr, arguments, environ) != 0)
        return false;
    // Somebody has to see it end.
    return Thread::Start([process] { waitpid(process, nullptr, 0); }) != nullptr;
}
