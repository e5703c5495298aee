#pragma once

#include "Platform/Com/Unknown.h"

class QWidget;

// Carried by a user interface: the frame asks it for its widget and puts that into a window of its own. The widget
// belongs to the user interface and goes with it.
struct Y6_EXPORT IHostedWidget : IUnknown {
    static constexpr GUID Iid = "6a0d5c0e-3c1f-4c55-9d0e-58c1f6f2a7b4"_guid;

    virtual HRESULT GetWidget(QWidget** widget) = 0;

protected:
    ~IHostedWidget() = default;
};
