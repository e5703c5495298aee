#include "DTM/Framework/Links/DTMProxy.h"

#include "DTM/Communication/Profibus/BusInformation.h"
#include "DTM/Foundation/Failures/ErrorTexts.h"
#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Foundation/Text/Conversions.h"

constexpr const OLECHAR* WholeDevice = u"FDT"; // the parameter path

const ComPtr<IUnknown>& CDTMProxy::LoadDTM()
{
    if (!m_dtm)
        m_dtm = m_containerServices->GetDTMForSystemTag(m_systemTag);
    if (!m_dtm)
        throw CBaseException(HERE, ErrorCode::DtmNotFound, _bstr_t());
    return m_dtm;
}

void CDTMProxy::ReleaseDTM()
{
    if (!m_dtm)
        return;
    m_containerServices->ReleaseDTMForSystemTag(m_systemTag);
    m_dtm.Reset();
}

ComPtr<IDtmParameter> CDTMProxy::GetParameterAccess()
{
    ComPtr<IDtmParameter> parameters = LoadDTM();
    if (!parameters)
        throw CBaseException(HERE, ErrorCode::InterfaceNotSupported, u"IDtmParameter");
    return parameters;
}

void CDTMProxy::GetBusInformation(CDTMParameterDocumentImpl& document)
{
    _bstr_t xml;
    GetParameterAccess()->GetParameters(_bstr_t(WholeDevice).GetBSTR(), xml.GetAddress());
    document.LoadXML(xml);
}

void CDTMProxy::SetParameterDocument(const CDTMParameterDocumentImpl& document)
{
    VARIANT_BOOL isAccepted = VARIANT_FALSE;
    const HRESULT result
        = GetParameterAccess()->SetParameters(_bstr_t(WholeDevice).GetBSTR(), document.GetXML().GetBSTR(), &isAccepted);
    if (FAILED(result) || !FromVariantBool(isAccepted))
        throw CBaseException(HERE, ErrorCode::ParametersNotAccepted, _bstr_t());
}

void CDTMProxy::SetBusInformation(const CBusInformation& busInformation)
{
    RethrowFrom(HERE, [&] {
        CDTMParameterDocumentImpl document;
        GetBusInformation(document);
        if (!busInformation.Update(document.GetDocument()))
            document.SetBusInformation(busInformation);
        const std::unique_ptr<CBusInformation> expected = busInformation.Clone();
        document.WriteToTarget(*expected);
        SetParameterDocument(document);

        GetBusInformation(document);
        const std::unique_ptr<CBusInformation> kept = busInformation.Clone();
        document.WriteToTarget(*kept);
        if (!kept->IsEqual(*expected))
            throw CBaseException(HERE, ErrorCode::ParametersNotAccepted, _bstr_t());
    });
}
