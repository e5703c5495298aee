#pragma once

#include "DeviceModel/Common/Initializers.h"

#include <cstdint>

class CMethodStore;
class COperations;
class ICommonServices;
class ICommunication;
class IDTMNotification;
class IIdentificationService;
class IParameters;
class IUINotification;
class IUIService;

// The services that methods and their built-in functions work with. Owns none of them; lives as long as the device
// model.
class CMethodEnvironment {
public:
    CMethodEnvironment(IUINotification& openControls, IParameters& parameterStores,
        ICommunication* communicationService, ICommonServices& services, IIdentificationService* identification)
        : controls(openControls)
        , parameters(parameterStores)
        , communication(communicationService)
        , commonServices(services)
        , identificationService(identification)
    {
    }

    // Throws while there is none.
    CMethodStore& GetMethodStore() const;

    IUINotification& controls;
    IParameters& parameters;
    ICommunication* communication;
    ICommonServices& commonServices;
    CMethodStore* methodStore = nullptr; // from the creation of the operations on
    IIdentificationService* identificationService;
    IUIService* uiService = nullptr;
    COperations* operations = nullptr;
    IDTMNotification* frame = nullptr; // hears what the user must know when no control can show it
    std::uint32_t countdownInterval = 1000; // the second of the pages that count down, in milliseconds
    // For methods that work on a copy of the device's parameters.
    ParameterInitializerFactory createParameterInitializer;
};
