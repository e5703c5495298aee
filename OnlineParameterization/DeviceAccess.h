#pragma once

#include "Platform/Com/ComPtr.h"
#include "Platform/Fdt/Controls.h"
#include "UIFramework/Control/UserInterface.h"
#include "UIFramework/Fields/Descriptors/ParameterDescriptionFactory.h"

// The device as the pages of one control reach it: through the DTM's online data set. What is requested happens later,
// and the DTM then tells each parameter that has come from the device (ControlUpdate::ParameterReceived) or could not
// be written (ParameterWriteFailed). A DTM that fails throws _com_error.
class CDeviceAccess {
public:
    CDeviceAccess(ComPtr<IParameterAccess> access, const IUIController& controller);

    // While the device is not ready, no reads are requested: each would have the DTM check it anew.
    void SetReady(bool isReady) { m_isReady = isReady; }

    // False when the DTM takes no more requests for now.
    bool RequestRead(std::uint32_t parameterId) const;
    // Before those that wait already.
    void RequestUrgentRead(std::uint32_t parameterId) const;
    // Enters the value and has it written. Answers why not, or nothing. Refuses while nobody may edit.
    QString Write(std::uint32_t parameterId, const QString& value) const;

    bool IsEditAllowed() const { return m_controller.IsEditAllowed(); }
    // Both without asking who the user is.
    QString Enter(std::uint32_t parameterId, const QString& value) const; // into the data set alone
    void RequestWrite(std::uint32_t parameterId) const;

    // Whether the DTM takes the request for the online data set.
    bool Manage(EEditRequest request, const _bstr_t& data) const;

    // As the data set has it now; empty when it is not known.
    QString GetValue(std::uint32_t parameterId) const;
    // Throws std::invalid_argument when the DTM does not describe the parameter in this way. The description is one for
    // all who ask for the parameter.
    template <class Descriptor> const Descriptor& Describe(std::uint32_t parameterId) const
    {
        auto* descriptor = dynamic_cast<const Descriptor*>(Find(parameterId));
        if (descriptor == nullptr)
            ThrowUnknown(parameterId);
        return *descriptor;
    }
    IDirectParameterAccess& GetDescriptions() const { return m_descriptions; }
    const ComPtr<IParameterAccess>& GetInterface() const { return m_access; }

private:
    const IParameterDescription* Find(std::uint32_t parameterId) const;
    [[noreturn]] static void ThrowUnknown(std::uint32_t parameterId);

    const ComPtr<IParameterAccess> m_access;
    const IUIController& m_controller;
    bool m_isReady = true;
    mutable CParameterDescriptionFactory m_descriptions; // remembers the descriptions alone
};
