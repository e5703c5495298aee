#pragma once

#include "Platform/Com/Unknown.h"

#include <cstddef>
#include <type_traits>
#include <utility>

// Throws _com_error without error information: what the thread has belongs to some earlier call. Defined beside that
// class, which holds a pointer of this kind itself.
[[noreturn]] Y6_EXPORT void ThrowComError(HRESULT result);

// A counted reference. Access through a null pointer throws _com_error (E_POINTER): callers rely on catching it.
template <class Interface> class ComPtr {
public:
    ComPtr() noexcept = default;
    ComPtr(std::nullptr_t) noexcept { }
    ComPtr(Interface* object) noexcept
        : m_object(object)
    {
        if (m_object != nullptr)
            m_object->AddRef();
    }
    ComPtr(const ComPtr& other) noexcept
        : ComPtr(other.m_object)
    {
    }
    ComPtr(ComPtr&& other) noexcept
        : m_object(std::exchange(other.m_object, nullptr))
    {
    }
    // From another interface: converted in place where C++ allows it, else asked for. An object that does not have this
    // interface gives null; any other failure is thrown.
    template <class Other>
    requires(!std::is_same_v<Other, Interface>) ComPtr(const ComPtr<Other>& other)
    {
        if constexpr (std::is_convertible_v<Other*, Interface*> && !std::is_same_v<Interface, IUnknown>) {
            *this = ComPtr(static_cast<Interface*>(other.Get()));
        } else if (other) {
            void* object = nullptr;
            const HRESULT result = other.Get()->QueryInterface(Interface::Iid, &object);
            if (FAILED(result) && result != E_NOINTERFACE)
                ThrowComError(result);
            if (SUCCEEDED(result))
                m_object = static_cast<Interface*>(object);
        }
    }
    ~ComPtr() { Reset(); }

    ComPtr& operator=(const ComPtr& other) noexcept
    {
        ComPtr(other).Swap(*this);
        return *this;
    }
    ComPtr& operator=(ComPtr&& other) noexcept
    {
        ComPtr(std::move(other)).Swap(*this);
        return *this;
    }

    // Takes over a reference that the caller held.
    static ComPtr Attach(Interface* object) noexcept
    {
        ComPtr pointer;
        pointer.m_object = object;
        return pointer;
    }
    // Hands the reference over to an out argument.
    [[nodiscard]] Interface* Detach() noexcept { return std::exchange(m_object, nullptr); }
    // To receive an out argument; drops the present reference first.
    Interface** GetAddress() noexcept
    {
        Reset();
        return &m_object;
    }
    void Reset() noexcept
    {
        if (Interface* object = std::exchange(m_object, nullptr))
            object->Release();
    }
    void Swap(ComPtr& other) noexcept { std::swap(m_object, other.m_object); }

    Interface* Get() const noexcept { return m_object; }
    explicit operator bool() const noexcept { return m_object != nullptr; }
    Interface* operator->() const
    {
        if (m_object == nullptr)
            ThrowComError(E_POINTER);
        return m_object;
    }
    Interface& operator*() const { return *operator->(); }

    friend bool operator==(const ComPtr& left, const ComPtr& right) noexcept { return left.m_object == right.m_object; }
    friend bool operator==(const ComPtr& left, std::nullptr_t) noexcept { return left.m_object == nullptr; }

private:
    Interface* m_object = nullptr;
};

// A raw pointer asked for another interface; null when it has none.
template <class Interface, class Other> ComPtr<Interface> QueryAs(Other* object)
{
    return ComPtr<Interface>(ComPtr<IUnknown>(ComPtr<Other>(object)));
}

// Two pointers to one component, whatever interfaces they are.
template <class Left, class Right> bool IsSameObject(const ComPtr<Left>& left, const ComPtr<Right>& right)
{
    return ComPtr<IUnknown>(left) == ComPtr<IUnknown>(right);
}
