#pragma once

#include "Platform/Com/ComPtr.h"
#include "Platform/Fdt/Controls.h"
#include "Platform/Xml/Dom.h"
#include "UIFramework/Fields/ParameterDescription.h"

// "EUInt16", in any letter case; what is not in the list is Unknown.
EValueType ToValueType(const _bstr_t& name);

// What a parameter's ControlData document says of it. What the last document lacks is empty: nothing that was read
// before may pass for the value of now.
class CParameterDescriptor : public IParameterDescription {
public:
    struct SControlData {
        LONG parameterType = 0;
        _bstr_t text;
    };
    // Throws _com_error when the DTM fails.
    static SControlData Fetch(IParameterAccess* access, std::int32_t dataSource, std::int32_t parameterId);
    // An empty element when the text holds none.
    static IXMLDOMNodePtr FindControlData(const _bstr_t& text);

    CParameterDescriptor(ComPtr<IParameterAccess> access, std::int32_t parameterId);

    const QString& GetLabel() const override { return m_label; }
    const QString& GetTooltip() const override { return m_tooltip; }
    const QString& GetValue() const override { return m_value; }
    const QString& GetUnit() const override { return m_unit; }
    const QString& GetName() const override { return m_name; }
    EValueType GetValueType() const override { return m_valueType; }
    void Reload(std::int32_t dataSource) override;

    void Read(const IXMLDOMNodePtr& controlData);

protected:
    // The part of the class; the common one has been read.
    virtual void ReadDetails(const IXMLDOMNodePtr& controlData) = 0;

private:
    const ComPtr<IParameterAccess> m_access;
    const std::int32_t m_parameterId;
    QString m_label;
    QString m_tooltip;
    QString m_value;
    QString m_unit;
    QString m_name;
    EValueType m_valueType = EValueType::Unknown;
};
