#pragma once

#include "DeviceModel/Parameters/Initializers.h"

class CBaseLibraryInterfaces;
class CMethodStore;
class COperations;
class ICommonServices;
class ICommunication;
class IIdentificationService;
class IParameters;
class IUIService;

// The services that methods and their built-in functions work with. Owns none of them; lives as long as the device
// model. The pointers are null until the device model has created what they stand for.
class CMethodEnvironment {
public:
    CMethodEnvironment(CBaseLibraryInterfaces* interfaces, IParameters* parameters, ICommunication* communication,
        ICommonServices* commonServices, IIdentificationService* identificationService);
    virtual ~CMethodEnvironment() = default;

    ICommonServices* GetCommonServices() const { return commonServices; }
    // Throws while there is none.
    CMethodStore& GetMethodStore() const;

    CBaseLibraryInterfaces* interfaces;
    IParameters* parameters;
    ICommunication* communication;
    ICommonServices* commonServices;
    CMethodStore* methodStore = nullptr;
    IIdentificationService* identificationService;
    IUIService* uiService = nullptr;
    COperations* operations = nullptr;
    // For methods that work on a copy of the device's parameters.
    ParameterInitializerFactory createParameterInitializer;
};
