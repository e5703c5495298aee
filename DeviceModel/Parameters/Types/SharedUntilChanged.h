#pragma once

#include <atomic>
#include <cstdint>
#include <utility>

// A description that many owners share by copying it: the first change gives its owner one of its own. As small as a
// pointer, because a project holds hundreds of thousands of them.
template <class Description> class CSharedUntilChanged {
public:
    CSharedUntilChanged() = default;
    explicit CSharedUntilChanged(Description description)
        : m_shared(new SShared { std::move(description) })
    {
    }
    CSharedUntilChanged(const CSharedUntilChanged& other) noexcept
        : m_shared(other.m_shared)
    {
        if (m_shared != nullptr)
            ++m_shared->holders;
    }
    CSharedUntilChanged(CSharedUntilChanged&& other) noexcept
        : m_shared(std::exchange(other.m_shared, nullptr))
    {
    }
    ~CSharedUntilChanged()
    {
        if (m_shared != nullptr && --m_shared->holders == 0)
            delete m_shared;
    }
    CSharedUntilChanged& operator=(CSharedUntilChanged other) noexcept
    {
        std::swap(m_shared, other.m_shared);
        return *this;
    }

    // An empty one when none was set.
    const Description& operator*() const
    {
        static const Description none {};
        return m_shared != nullptr ? m_shared->description : none;
    }
    const Description* operator->() const { return &**this; }

    Description& Change()
    {
        if (m_shared == nullptr || m_shared->holders != 1)
            *this = CSharedUntilChanged(**this);
        return m_shared->description;
    }

private:
    struct SShared {
        Description description;
        std::atomic<std::uint32_t> holders = 1;
    };

    SShared* m_shared = nullptr;
};
