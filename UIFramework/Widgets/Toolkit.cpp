#include "UIFramework/Widgets/Toolkit.h"

#include "Platform/Threads/Apartment.h"

#include <clocale>

CToolkit::CToolkit(int& argumentCount, char** arguments)
    : m_application(argumentCount, arguments)
{
    // The application took over the user's locale; numbers in texts keep their point.
    std::setlocale(LC_NUMERIC, "C");
    Platform::SetWakeUp([application = &m_application] {
        QMetaObject::invokeMethod(
            application, [] { Platform::DispatchWaiting(); }, Qt::QueuedConnection);
    });
}

CToolkit::~CToolkit() { Platform::SetWakeUp({}); }
