#pragma once

#include <array>
#include <atomic>
#include <cstddef>
#include <cstdint>

namespace Platform::Xml {

// Nodes come and go by the thousand, so those of a document lie in common pages. A page is used again once nothing in
// it lives, on whatever thread that happens.
class NodeMemory {
public:
    static constexpr std::size_t NodeSize = 88;

    NodeMemory() = default;
    NodeMemory(const NodeMemory&) = delete;
    NodeMemory& operator=(const NodeMemory&) = delete;
    ~NodeMemory();

    struct Place {
        void* memory = nullptr;
        std::uint8_t number = 0; // within its page, to find that by
    };
    Place Allocate();

private:
    struct Page;

public:
    // Takes nodes back; neighbours go together.
    class Return {
    public:
        Return() = default;
        Return(const Return&) = delete;
        Return& operator=(const Return&) = delete;
        ~Return() { Leave(m_page, m_count); }

        void Add(Place place);

    private:
        Page* m_page = nullptr;
        std::uint32_t m_count = 0;
    };

private:
#ifdef __SANITIZE_ADDRESS__
    // So that the sanitizer sees each node.
    static constexpr std::uint8_t NodesPerPage = 1;
    static constexpr std::size_t MaximumSpares = 0;
#else
    static constexpr std::uint8_t NodesPerPage = 32;
    static constexpr std::size_t MaximumSpares = 512;
#endif

    struct Page {
        std::atomic<std::uint32_t> users; // living nodes and places not given out yet
        alignas(std::max_align_t) std::array<std::byte, NodeSize * NodesPerPage> nodes;
    };
    class SparePages;

    static void Leave(Page* page, std::uint32_t count);

    static SparePages Spares;
    Page* m_page = nullptr;
    std::uint8_t m_next = NodesPerPage;
};

}
