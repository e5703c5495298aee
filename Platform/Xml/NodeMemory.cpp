#include "Platform/Xml/NodeMemory.h"

#include <memory>
#include <mutex>

namespace Platform::Xml {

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
        if (m_count < MaximumSpares)
            m_pages[m_count++] = page.release();
    }

private:
    std::mutex m_mutex;
    std::size_t m_count = 0;
    std::array<Page*, MaximumSpares> m_pages {};
};

constinit NodeMemory::SparePages NodeMemory::Spares;

NodeMemory::~NodeMemory()
{
    if (m_next != NodesPerPage)
        Leave(m_page, NodesPerPage - m_next);
}

NodeMemory::Place NodeMemory::Allocate()
{
    if (m_next == NodesPerPage) {
        std::unique_ptr<Page> page = Spares.Take();
        if (page == nullptr)
            page.reset(new Page);
        page->users.store(NodesPerPage, std::memory_order_relaxed);
        m_page = page.release();
        m_next = 0;
    }
    const std::uint8_t number = m_next++;
    return { m_page->nodes.data() + number * NodeSize, number };
}

void NodeMemory::Return::Add(Place place)
{
    std::byte* first = static_cast<std::byte*>(place.memory) - place.number * NodeSize;
    Page* page = reinterpret_cast<Page*>(first - offsetof(Page, nodes));
    if (page != m_page) {
        Leave(m_page, m_count);
        m_page = page;
        m_count = 0;
    }
    ++m_count;
}

void NodeMemory::Leave(Page* page, std::uint32_t count)
{
    if (page != nullptr && page->users.fetch_sub(count, std::memory_order_acq_rel) == count)
        Spares.Give(std::unique_ptr<Page>(page));
}

}
