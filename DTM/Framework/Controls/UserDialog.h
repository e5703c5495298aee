#pragma once

#include "DTM/Interfaces/DtmInterfaces.h"

#include <cstdint>

// Messages and questions to the user, shown by the frame. The calls return when the user has answered. Keeps nothing:
// make one where it is needed.
class CUserDialog {
public:
    // Not owned.
    explicit CUserDialog(IContainerServices* containerServices)
        : m_containerServices(containerServices)
    {
    }

    // Types, button sets, buttons and answers: FdtEnumerations.h. A frame that cannot show the message is no failure.
    void ShowDialog(std::int32_t messageType, const _bstr_t& title, const _bstr_t& message);
    // Never throws; answers FdtAnswerNone when there is no answer, whatever the reason. An answer is numbered one
    // higher than the button offered as default.
    std::int32_t ShowDialog(std::int32_t messageType, const _bstr_t& title, const _bstr_t& message,
        std::int32_t buttonSet, std::int32_t defaultButton);

private:
    IContainerServices* m_containerServices;
};
