#pragma once

#include <QApplication>

// The window toolkit of a program that hosts user interfaces, on the thread of its apartment: calls into that apartment
// and messages posted to it run in the toolkit's loop. One for a process.
class CToolkit {
public:
    CToolkit(int& argumentCount, char** arguments);
    ~CToolkit();
    CToolkit(const CToolkit&) = delete;
    CToolkit& operator=(const CToolkit&) = delete;

    // Until the last window is closed.
    int Run() { return QApplication::exec(); }

private:
    QApplication m_application;
};
