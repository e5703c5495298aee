#include "DeviceModel/Methods/MethodEnvironment.h"

#include <stdexcept>

CMethodStore& CMethodEnvironment::GetMethodStore() const
{
    if (methodStore == nullptr)
        throw std::runtime_error("No Method Store available");
    return *methodStore;
}
