#pragma once

#include <functional>
#include <memory>

class CMethodEnvironment;
class ICommonServices;
class IDownloadService;
class IOperations;
class IUploadService;
class IVirtualMemory;

// Fills a part of the device model from the device's description. Used once; the bases below own nothing.
class IInitializer {
public:
    virtual ~IInitializer() = default;

    virtual void Initialize() = 0;
};

class CParameterInitializerBase : public IInitializer {
public:
    // Names are registered only with common services.
    CParameterInitializerBase(IVirtualMemory& store, ICommonServices* commonServices, IOperations* operations)
        : m_store(store)
        , m_commonServices(commonServices)
        , m_operations(operations)
    {
    }

protected:
    IVirtualMemory& m_store;
    ICommonServices* m_commonServices;
    IOperations* m_operations;
};

// Makes the device's own parameter initializer, which belongs to a layer above this one.
using ParameterInitializerFactory = std::function<std::unique_ptr<IInitializer>(
    IVirtualMemory& store, ICommonServices* commonServices, IOperations* operations)>;

// Runs the device's parameter initializer. A failure is logged and ends here: what it created before stays.
class CParameterInitializerCustom final : public IInitializer {
public:
    explicit CParameterInitializerCustom(std::unique_ptr<IInitializer> initializer)
        : m_initializer(std::move(initializer))
    {
    }

    void Initialize() override;

private:
    std::unique_ptr<IInitializer> m_initializer;
};

class CMethodInitializerBase : public IInitializer {
public:
    explicit CMethodInitializerBase(CMethodEnvironment& environment)
        : m_environment(environment)
    {
    }

protected:
    CMethodEnvironment& m_environment;
};

class CCommunicationServiceInitializerBase : public IInitializer {
public:
    CCommunicationServiceInitializerBase(IUploadService* uploadService, IDownloadService* downloadService)
        : m_uploadService(uploadService)
        , m_downloadService(downloadService)
    {
    }

protected:
    IUploadService* m_uploadService;
    IDownloadService* m_downloadService;
};
