#pragma once

#include "Platform/Xml/Dom.h"

// The parameter document with which a channel describes itself to the frame.
namespace ChannelDocument {

constexpr const OLECHAR* IdPath = u"/FDT/*/@fdt:id";

// A property of the channel that the data set keeps: its name there, and its place in a document.
struct SProperty {
    const OLECHAR* name;
    const OLECHAR* path;
};
constexpr SProperty Tag { u"tag", u"/FDT/*/@fdt:tag" };
// Only the channels of process values have these.
constexpr SProperty Protection { u"protectedByChannelAssignment", u"/FDT/*/@protectedByChannelAssignment" };
constexpr SProperty FrameApplicationTag { u"frameApplicationTag", u"//@frameApplicationTag" };

// The document of a channel that has no more than an identity.
const _bstr_t& GetTemplate();
// Throws for a tag that cannot be part of a path.
IXMLDOMDocument2Ptr Load(const _bstr_t& text, bool validate);
inline IXMLDOMDocument2Ptr Create() { return Load(GetTemplate(), false); }

}
