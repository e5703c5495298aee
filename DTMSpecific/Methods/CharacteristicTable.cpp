/*
 * Before a point of the characteristic is transferred, an action runs the method that makes the
 * device show this point, and for the first point also the one that reads the table's size. The
 * action puts the point into a small XML argument and runs the methods as sub-methods from the
 * store; SelectTableEntry takes the number out again and writes it to the device. The selection
 * has to come first, because what the device shows depends on it.
 */
#include "DTMSpecific/Methods/CharacteristicTable.h"

#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"
#include "DTM/Foundation/Xml/XMLLoader.h"
#include "DTM/Foundation/Xml/XMLUtilities.h"
#include "DTMSpecific/Methods/DeviceMethod.h"
#include "DTMSpecific/Parameters/MethodIds.h"
#include "DTMSpecific/Parameters/ParameterIds.h"
#include "DeviceModel/Common/CommonServices.h"
#include "DeviceModel/Methods/MethodEnvironment.h"
#include "DeviceModel/Methods/MethodStore.h"
#include "DeviceModel/Parameters/ParameterStore.h"

#include <array>

namespace {

// The id is the base for the kind of access plus what GetTableX answers for the point, so reading
// and writing the same point count from different bases.
std::int32_t GetActionId(ETableAccess access, std::uint32_t point)
{
    const bool reads = access == ETableAccess::Read;
    return (reads ? MethodId::PreReadTablePoint : MethodId::PreWriteTablePoint)
        + static_cast<std::int32_t>(ParameterId::GetTableX(point));
}

// Point 7 gives Method_Pre_Write_Action_trans1_tab_x_value_7 for writing. The beginning for
// reading differs in more than the verb, so neither can be derived from the other.
_bstr_t MakeActionName(ETableAccess access, std::uint32_t point)
{
    const bool reads = access == ETableAccess::Read;
    return (reads ? u"MethodID_Pre_Read_Action_trans1_tab_x_value_" : u"Method_Pre_Write_Action_trans1_tab_x_value_")
        + CConversions::ToString(point);
}

// All device models share these.
const _bstr_t& GetActionName(ETableAccess access, std::uint32_t point)
{
    using Names = std::array<_bstr_t, ParameterId::TablePointCount>;
    const auto make = [](ETableAccess nameAccess) {
        Names names;
        for (std::uint32_t i = 0; i < names.size(); ++i)
            names[i] = MakeActionName(nameAccess, i);
        return names;
    };
    // Both lists are built in the first call and stay until the program ends, so the returned
    // reference remains valid. A point beyond the table makes at() throw std::out_of_range.
    static const Names readNames = make(ETableAccess::Read);
    static const Names writeNames = make(ETableAccess::Write);
    return (access == ETableAccess::Read ? readNames : writeNames).at(point);
}

}

void SelectTableEntry(CDeviceMethod& method, const _bstr_t& argument)
{
    const IXMLDOMDocument2Ptr document = GetXMLLoader().LoadFromString(argument, false, GetNullNamespaceManager());
    const IXMLDOMNodePtr info = document->selectSingleNode(u"//ParameterInfo");
    // Thrown before anything is written, so the device keeps the point that it has selected.
    if (info == nullptr)
        throw CBaseException(HERE, ErrorCode::InvalidArgument, {});
    const std::int32_t entry = CConversions::ToInt(CXMLUtilities::GetAttributeValue(info, u".", u"value"));
    method.Write(EMethodCommand::WriteTabEntry, ParameterId::Trans1TabEntry, static_cast<std::uint8_t>(entry));
}

void ReadTableSize(CDeviceMethod& method) { method.Read(EMethodCommand::ReadTabActualNumber); }

CTablePointAction::CTablePointAction(CMethodEnvironment& environment, ETableAccess access, std::uint32_t point)
    : CMethodBase(
        environment, GetActionId(access, point), GetActionName(access, point), {}, {}, false, EMethodStore::Selected)
    , m_access(access)
    , m_point(point)
{
}

_bstr_t CTablePointAction::DoExecute(const _bstr_t&, IMethod*)
{
    // Aborting leaves this action unfinished, which is the sign that the point must not be
    // transferred.
    if (!RunDeviceMethod(MethodId::SetTabEntry))
        ThrowAbort();
    // The size that a download brings to the device must not be replaced by the one that it finds there.
    if (m_point == 0 && (m_access == ETableAccess::Read || GetStore().IsOnline()))
        RunDeviceMethod(MethodId::ReadTabSize);
    // A size that could not be read has only been logged: the selected point may still be
    // transferred.
    return {};
}

bool CTablePointAction::RunDeviceMethod(std::int32_t methodId)
{
    // Stays false when the store has no such method and when the run throws, so both are logged
    // below like a run that did not finish.
    bool hasFinished = false;
    IgnoreFailureOf([&] {
        if (IMethod* method = GetEnvironment().GetMethodStore().GetMethod(methodId)) {
            RunSubMethod(*method,
                u"<ParameterInfos><ParameterInfo value='" + CConversions::ToString(m_point) + u"' /></ParameterInfos>");
            hasFinished = method->HasFinished();
        }
    });
    if (!hasFinished)
        GetEnvironment().commonServices.GetLogger().Log(
            EDeviceModelLogLevel::Error, u"Error executing method from a generated action", u"method_set_tab_entry");
    return hasFinished;
}
