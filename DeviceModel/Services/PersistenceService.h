#pragma once

#include "DTM/Interfaces/DtmInterfaces.h"

#include <cstdint>
#include <map>

class CBinaryBuffer;
class ICommonServices;
class IParameters;

// The device model's share of the data set: both parameter stores as one XML text.
class IPersistenceService {
public:
    virtual ~IPersistenceService() = default;

    // What the data set stores; lives as long as the service.
    virtual IPersistence* GetPersistence() = 0;
    // Stores a further object under its name, which must be one of an XML element. Not owned; the first of a name
    // stays.
    virtual void AddAdditionalData(const _bstr_t& name, IPersistence* object) = 0;
    // Null when there is none.
    virtual IPersistence* GetAdditionalData(const _bstr_t& name) const = 0;
};

class CPersistenceService final : public IPersistenceService, public IPersistence {
public:
    // None is owned.
    CPersistenceService(ICommonServices& commonServices, IParameters& parameters, IDTMNotification& notification)
        : m_commonServices(commonServices)
        , m_parameters(parameters)
        , m_notification(notification)
    {
    }

    IPersistence* GetPersistence() override { return this; }
    void AddAdditionalData(const _bstr_t& name, IPersistence* object) override;
    IPersistence* GetAdditionalData(const _bstr_t& name) const override;

    // A text that cannot be read is reported and thrown: the data set must be refused, or the next save would replace
    // it by defaults.
    void ReadFromXML(const _bstr_t& text) override;
    // A failure is reported and thrown, so that the frame keeps the data set that it has.
    _bstr_t WriteToXML() override;
    // By the offline values alone.
    bool IsDirty() const override;
    void ResetDirty() override;

private:
    void LoadStores(const IXMLDOMDocument2Ptr& document);
    _bstr_t GetStoredText(std::uint32_t storeId) const;
    void ReportFailure(const OLECHAR* messageKey, const OLECHAR* logText);

    ICommonServices& m_commonServices;
    IParameters& m_parameters;
    IDTMNotification& m_notification;
    std::map<_bstr_t, IPersistence*> m_additionalData;
};
