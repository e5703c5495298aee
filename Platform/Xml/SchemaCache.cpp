/*
 * Keeps schemas by namespace in a set that other threads may read while one is added. Adding
 * copies the set, puts the schema into the copy and swaps the pointer under the lock. Readers take
 * that pointer and go on with the set they got, even when another has taken its place.
 */
#include "Platform/Com/ComError.h"
#include "Platform/Com/ComObject.h"
#include "Platform/Xml/Schema.h"

#include <iterator>
#include <mutex>
#include <new>

namespace Platform::Xml {

namespace {

class SchemaCache final : public ComObject<IXMLDOMSchemaCollection> {
public:
    void add(const _bstr_t& uri, const _variant_t& path) override
    {
        // Read outside the lock: readers need not wait for the file, and an exception leaves the
        // set as it was.
        std::shared_ptr<const Schema> schema = ReadSchema(uri, path.ToText());
        const std::scoped_lock lock(m_mutex);
        auto schemas = std::make_shared<SchemaSet>(*m_schemas);
        // A second schema for a namespace takes the place of the first.
        schemas->insert_or_assign(uri, std::move(schema));
        m_schemas = std::move(schemas);
    }

    IXMLDOMNodePtr get(const _bstr_t& uri) const override
    {
        const auto schemas = GetAll();
        const auto found = schemas->find(uri);
        return found != schemas->end() ? found->second->root : nullptr;
    }

    LONG length() const override { return static_cast<LONG>(GetAll()->size()); }

    _bstr_t namespaceURI(LONG index) const override
    {
        const auto schemas = GetAll();
        if (index < 0 || index >= static_cast<LONG>(schemas->size()))
            ThrowComError(E_INVALIDARG);
        // The order is that of the namespaces in the map, so an add can shift the indexes.
        return std::next(schemas->begin(), index)->first;
    }

    std::shared_ptr<const SchemaSet> GetAll() const
    {
        const std::scoped_lock lock(m_mutex);
        return m_schemas;
    }

private:
    mutable std::mutex m_mutex;
    // Never changed but replaced, so that a load goes on with the ones it began with.
    std::shared_ptr<const SchemaSet> m_schemas = std::make_shared<SchemaSet>();
};

}

std::shared_ptr<const SchemaSet> GetSchemas(const IXMLDOMSchemaCollectionPtr& collection)
{
    const auto* cache = dynamic_cast<const SchemaCache*>(collection.Get());
    return cache != nullptr ? cache->GetAll() : nullptr;
}

}

IXMLDOMSchemaCollectionPtr CreateSchemaCache()
{
    try {
        return MakeObject<Platform::Xml::SchemaCache>();
    } catch (const std::bad_alloc&) {
        return nullptr;
    }
}
