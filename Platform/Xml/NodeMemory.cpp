/*
 * Gives out memory for nodes from pages of equal places and uses a page again once its count of
 * users reaches zero. A NodeMemory fills one page after another, and a Return collects places that
 * come back; both give up their share of a page through Page::Leave. Empty pages wait in a list
 * shared by all threads under a mutex, where Allocate looks before it takes new memory. Making and
 * destroying the nodes themselves is left to the caller.
 */
#include "Platform/Xml/NodeMemory.h"

#include <array>
#include <atomic>
#include <memory>
#include <mutex>
#include <utility>

namespace Platform::Xml {

namespace {

#ifdef __SANITIZE_ADDRESS__
// So that the sanitizer sees each node.
constexpr std::uint8_t NodesPerPage = 1;
constexpr std::size_t MaximumSpares = 0;
#else
constexpr std::uint8_t NodesPerPage = 32;
constexpr std::size_t MaximumSpares = 512;
#endif

}

struct NodeMemory::Page {
    static void Leave(Page* page, std::uint32_t count);

    // Starts at the full number of places, so a page cannot be used again while its NodeMemory may
    // still give some out. If 10 of 32 were given out, the destructor takes off 22 and the 10
    // nodes keep the page.
    std::atomic<std::uint32_t> users; // living nodes and places not given out yet
    alignas(std::max_align_t) std::array<std::byte, NodeSize * NodesPerPage> nodes;
};

// Never destroyed, because nodes may outlive every other static object.
class NodeMemory::SparePages {
public:
    std::unique_ptr<Page> Take()
    {
        const std::scoped_lock lock(m_mutex);
        return std::unique_ptr<Page>(m_count != 0 ? m_pages[--m_count] : nullptr);
    }
    void Give(std::unique_ptr<Page> page)
    {
        const std::scoped_lock lock(m_mutex);
        // When the list is full, the page stays with its unique_ptr and is freed on return.
        if (m_count < MaximumSpares)
            m_pages[m_count++] = page.release();
    }

private:
    std::mutex m_mutex;
    std::size_t m_count = 0;
    std::array<Page*, MaximumSpares> m_pages {};
};

constinit NodeMemory::SparePages NodeMemory::Spares;

void NodeMemory::Page::Leave(Page* page, std::uint32_t count)
{
    // The one whose share was all that remained gives the page away. The memory order makes
    // everything that other threads did in the page happen before its next use. A count of zero
    // also covers a null page.
    if (count != 0 && page->users.fetch_sub(count, std::memory_order_acq_rel) == count)
        Spares.Give(std::unique_ptr<Page>(page));
}

NodeMemory::Return::~Return() { Page::Leave(m_page, m_count); }

void NodeMemory::Return::Add(Place place)
{
    // Goes back from the place to the first one and from there to the page around it, so memory
    // and number must be just as Allocate gave them.
    std::byte* first = static_cast<std::byte*>(place.memory) - place.number * NodeSize;
    Page* page = reinterpret_cast<Page*>(first - offsetof(Page, nodes));
    // The count is kept back while places of the same page follow each other, so a run of them
    // costs one atomic operation.
    if (page != m_page)
        Page::Leave(std::exchange(m_page, page), std::exchange(m_count, 0));
    ++m_count;
}

NodeMemory::~NodeMemory() { Page::Leave(m_page, m_left); }

NodeMemory::Place NodeMemory::Allocate()
{
    if (m_left == 0) {
        std::unique_ptr<Page> page = Spares.Take();
        if (page == nullptr)
            page.reset(new Page);
        page->users.store(NodesPerPage, std::memory_order_relaxed);
        m_page = page.release();
        m_left = NodesPerPage;
    }
    // Places go out from the front: with 32 left the number is 0, with 1 left it is 31.
    const auto number = static_cast<std::uint8_t>(NodesPerPage - m_left--);
    return { m_page->nodes.data() + number * NodeSize, number };
}

}
