#pragma once

#include <cstddef>
#include <cstdint>

namespace Platform::Xml {

// Nodes come and go by the thousand, so those of a document lie in common pages. A page is used again once nothing in
// it lives, on whatever thread that happens.
class NodeMemory {
    struct Page;
    class SparePages;

public:
    static constexpr std::size_t NodeSize = 88;

    struct Place {
        void* memory = nullptr;
        std::uint8_t number = 0; // within its page, to find that by
    };

    // Takes nodes back; those of one page together.
    class Return {
    public:
        Return() = default;
        Return(const Return&) = delete;
        Return& operator=(const Return&) = delete;
        ~Return();

        void Add(Place place);

    private:
        Page* m_page = nullptr;
        std::uint32_t m_count = 0;
    };

    NodeMemory() = default;
    NodeMemory(const NodeMemory&) = delete;
    NodeMemory& operator=(const NodeMemory&) = delete;
    ~NodeMemory();

    Place Allocate();

private:
    static SparePages Spares;

    Page* m_page = nullptr;
    std::uint8_t m_left = 0; // places in it that were never given out
};

}
