#pragma once

#include "Platform/Com/ComPtr.h"
#include "Platform/Fdt/Controls.h"
#include "UIFramework/Control/UserInterface.h"
#include "UIFramework/Fields/Descriptors/ParameterDescriptionFactory.h"

// One of the DTM's two data sets as the pages of one control reach it: DataSource::Offline is what the project stores,
// DataSource::Online what is known of the device. A DTM that fails throws _com_error.
class CDataAccess {
public:
    CDataAccess(ComPtr<IParameterAccess> access, std::int32_t dataSource, const IUIController& controller);

    // As the data set has it now; empty when it is not known.
    QString GetValue(std::uint32_t parameterId) const;
    // Into the data set alone, whoever the user is. Answers why not, or nothing.
    QString Enter(std::uint32_t parameterId, const QString& value) const;
    // Of what the DTM knows by name; empty when it has none.
    QString GetItem(const _bstr_t& name) const;
    // The DTM moves the whole data set from or to the device, or is about to.
    bool IsTransferring() const { return GetItem(u"IsTransferring") == QStringLiteral("1"); }
    // Whether the DTM takes the request.
    bool Manage(EEditRequest request, const _bstr_t& data) const;

    // Throws std::invalid_argument when the DTM does not describe the parameter in this way. The description is one for
    // all who ask for the parameter.
    template <class Descriptor> const Descriptor& Describe(std::uint32_t parameterId) const
    {
        auto* descriptor = dynamic_cast<const Descriptor*>(Find(parameterId));
        if (descriptor == nullptr)
            ThrowUnknown(parameterId);
        return *descriptor;
    }

    bool IsEditAllowed() const { return m_controller.IsEditAllowed(); }
    std::int32_t GetDataSource() const { return m_dataSource; }
    IDirectParameterAccess& GetDescriptions() const { return m_descriptions; }
    const ComPtr<IParameterAccess>& GetInterface() const { return m_access; }

protected:
    const IUIController& GetController() const { return m_controller; }

private:
    const IParameterDescription* Find(std::uint32_t parameterId) const;
    [[noreturn]] static void ThrowUnknown(std::uint32_t parameterId);

    const ComPtr<IParameterAccess> m_access;
    const std::int32_t m_dataSource;
    const IUIController& m_controller;
    mutable CParameterDescriptionFactory m_descriptions; // remembers the descriptions alone
};
