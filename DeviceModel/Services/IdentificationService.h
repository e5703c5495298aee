#pragma once

// Tells whether the device at the other end is the one that the DTM is made for.
class IIdentificationService {
public:
    virtual ~IIdentificationService() = default;

    // Connects when needed and asks the device. Every failure is a no.
    virtual bool ReadIdentificationData() = 0;
};
