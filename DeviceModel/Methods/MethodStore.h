#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <vector>

class ICommonServices;
class IMethod;

// The device's methods by their identifiers. Filled while the device model is set up, then only read.
class CMethodStore {
public:
    explicit CMethodStore(ICommonServices& commonServices);
    ~CMethodStore();

    // Also registers the method's name. A method that was there before is replaced, with a log entry.
    void AddMethod(std::int32_t methodId, std::unique_ptr<IMethod> method);
    // Null, with a log entry, for an unknown identifier.
    IMethod* GetMethod(std::int32_t methodId) const;

private:
    std::map<std::int32_t, std::unique_ptr<IMethod>> m_methods;
    std::vector<std::unique_ptr<IMethod>> m_replaced; // others may still point to them
    ICommonServices& m_commonServices;
};
