/*
 * Stores and reads single text properties of a channel in the DTM's repository. Reader and writer
 * share one key format, so changing it cuts off what is already stored.
 */
#include "DeviceModel/Profibus/Channels/ChannelProperties.h"

#include "DTM/Foundation/Failures/FailureFrames.h"
#include "DTM/Framework/DataSet/PersistenceManager.h"
#include "DTM/Framework/Object/DTMBase.h"

namespace {

// Channel "Flow", document "default" and name "x" give "ChannelProperty::Flow::default::x".
_bstr_t MakeKey(const _bstr_t& channelId, const _bstr_t& document, const _bstr_t& name)
{
    return u"ChannelProperty::" + channelId + u"::" + document + u"::" + name;
}

}

std::optional<_bstr_t> ReadChannelProperty(
    CDTMBase& dtm, const _bstr_t& channelId, const _bstr_t& document, const _bstr_t& name)
{
    std::optional<_bstr_t> value;
    IRepository& repository = dtm.GetPersistenceManager().GetRepository();
    // A failed lookup leaves the value unset, so callers see a missing item and an unreadable one
    // alike.
    IgnoreFailureOf([&] { value = repository.GetItem(MakeKey(channelId, document, name)).ToText(); });
    return value;
}

void WriteChannelProperty(
    CDTMBase& dtm, const _bstr_t& channelId, const _bstr_t& document, const _bstr_t& name, const _bstr_t& value)
{
    dtm.GetPersistenceManager().GetRepository().SetItem(MakeKey(channelId, document, name), _variant_t(value));
}
