#include "UIFramework/Widgets/Toolkit.h"

#include "Platform/Threads/Apartment.h"

#include <QAbstractEventDispatcher>

#include <clocale>

CToolkit::CToolkit(int& argumentCount, char** arguments)
    : m_application(argumentCount, arguments)
{
    // The application took over the user's locale; numbers in texts keep their point.
    std::setlocale(LC_NUMERIC, "C");
    // Waking the loop hands nothing over between threads; it looks for itself each time.
    auto* loop = QAbstractEventDispatcher::instance();
    QObject::connect(loop, &QAbstractEventDispatcher::awake, &m_application, [] { Platform::DispatchWaiting(); });
    Platform::SetWakeUp([loop] { loop->wakeUp(); });
}

CToolkit::~CToolkit() { Platform::SetWakeUp({}); }
