#pragma once

#include <memory>
#include <utility>

// A description that many owners may share: the first change gives its owner a copy of its own.
template <class Description> class CSharedUntilChanged {
public:
    const Description& operator*() const { return *m_description; }
    const Description* operator->() const { return m_description.get(); }
    explicit operator bool() const { return m_description != nullptr; }

    void Share(std::shared_ptr<const Description> description)
    {
        m_description = std::move(description);
        m_own = nullptr;
    }

    Description& Change()
    {
        if (m_own == nullptr) {
            auto own = m_description ? std::make_shared<Description>(*m_description) : std::make_shared<Description>();
            m_own = own.get();
            m_description = std::move(own);
        }
        return *m_own;
    }

private:
    std::shared_ptr<const Description> m_description;
    Description* m_own = nullptr; // the same one, when nobody else can hold it
};
