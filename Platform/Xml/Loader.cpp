/*
 * Turns XML text or an XML file into a document tree and, on failure, tells the code, the reason
 * and the place. Text in memory is converted to UTF-8 and tried with LoadQuickly first; when that
 * declines, the tree is emptied and Loader reads the same bytes again with expat. Files go
 * straight to Loader. Its callbacks hand the parser's events to a TreeBuilder, which can stop the
 * parser, and the failure is then put together from both, so it must be fetched while the Loader
 * still lives. IsName asks the same parser about names with letters beyond ASCII.
 */
#include "Platform/Xml/Loader.h"

#include "Platform/Com/ComError.h"
#include "Platform/Files/Files.h"
#include "Platform/Xml/QuickLoader.h"
#include "Platform/Xml/TreeBuilder.h"

#include <expat.h>
#include <iconv.h>

#include <algorithm>
#include <array>
#include <cerrno>
#include <climits>
#include <memory>
#include <new>
#include <string>

namespace Platform::Xml {

namespace {

// Parse errors are told as this plus the parser's number.
constexpr auto FirstParseError = static_cast<HRESULT>(0xC00CE500);
constexpr std::size_t MaximumSourceText = 200;

// Appends a text in UTF-8; a half of a surrogate pair becomes a replacement character.
void AppendNarrow(std::u16string_view text, std::string& narrow)
{
    constexpr std::size_t Block = 16; // a fixed count lets the compiler take the whole block at once
    while (!text.empty()) {
        OLECHAR bits = 0;
        std::array<char, Block> block;
        if (text.size() >= Block) {
            for (std::size_t i = 0; i < Block; ++i) {
                // Gathers the bits of all sixteen units, so that one comparison afterwards tells
                // whether any of them is 0x80 or above. The narrowed copy is thrown away in that
                // case.
                bits |= text[i];
                block[i] = static_cast<char>(text[i]);
            }
            if (bits < 0x80) {
                narrow.append(block.data(), Block);
                text.remove_prefix(Block);
                continue;
            }
        }
        const auto isAscii = [](OLECHAR c) { return c < 0x80; };
        // Takes one run of ASCII and then one run of other characters. The second run is converted
        // as a whole, because cutting it could part a surrogate pair. Of "aé€b" this round appends
        // a, converts é€ together and leaves b for the next. As the text is not empty, at least
        // one run has a length and the loop moves on.
        const auto plainEnd = std::find_if_not(text.begin(), text.end(), isAscii);
        narrow.append(text.begin(), plainEnd);
        const auto otherEnd = std::find_if(plainEnd, text.end(), isAscii);
        if (otherEnd != plainEnd)
            narrow += _bstr_t(std::u16string_view(plainEnd, otherEnd)).ToUtf8();
        text.remove_prefix(static_cast<std::size_t>(otherEnd - text.begin()));
    }
}

// Reads every encoding and tells exactly what is wrong and where.
class Loader {
public:
    Loader(Document& document, const char* encoding);

    // False when the document is refused.
    bool Read(std::string_view text);
    // Without the place in the source.
    ParseFailure GetFailure() const;
    // In bytes of what was read.
    std::size_t GetFailurePlace() const;

private:
    struct ParserDeleter {
        void operator()(XML_Parser parser) const { XML_ParserFree(parser); }
    };

    // Every callback goes through here with the Loader as user data. When the builder's Run
    // answers false the parser is stopped for good, not suspended, and Read finds out why once
    // XML_Parse has returned.
    template <class Action> static void Run(void* loader, Action action)
    {
        auto& self = *static_cast<Loader*>(loader);
        // Expat may still make some calls after XML_StopParser, such as the end of an empty
        // element, so a stopped builder is not given anything more.
        if (!self.m_builder.IsStopped() && !self.m_builder.Run(action))
            XML_StopParser(self.m_parser.get(), XML_FALSE);
    }

    std::unique_ptr<XML_ParserStruct, ParserDeleter> m_parser;
    TreeBuilder m_builder;
};

// Eight-bit encodings alone: what else the C library would convert is not for texts from outside.
int FindEncoding(void*, const char* name, XML_Encoding* encoding)
{
    // Compares the start of the name without regard to case: "Windows-1251" passes, while
    // "Shift_JIS" is answered with an error, which the parser reports as an unknown encoding.
    const auto hasStart = [&](std::string_view start) { return strncasecmp(name, start.data(), start.size()) == 0; };
    if (!hasStart("windows-125") && !hasStart("iso-8859-"))
        return XML_STATUS_ERROR;
    const iconv_t converter = iconv_open("UTF-32LE", name);
    if (converter == reinterpret_cast<iconv_t>(-1))
        return XML_STATUS_ERROR;
    // Converts each byte value on its own to fill the parser's table. In windows-1252 the byte
    // 0x80 is the euro sign, so map[128] becomes 0x20AC. A byte without a meaning gets -1, which
    // makes the parser refuse a text that contains it.
    for (int code = 0; code < 256; ++code) {
        char byte = static_cast<char>(code);
        char32_t character = 0;
        char* source = &byte;
        char* target = reinterpret_cast<char*>(&character);
        std::size_t sourceSize = 1;
        std::size_t targetSize = sizeof(character);
        const bool isKnown
            = iconv(converter, &source, &sourceSize, &target, &targetSize) != static_cast<std::size_t>(-1);
        encoding->map[code] = isKnown ? static_cast<int>(character) : -1;
    }
    iconv_close(converter);
    // The table has no entry below -1, so no byte begins a longer sequence and no conversion
    // function is needed. Nothing is kept for the parser either, so there is nothing to release.
    encoding->convert = nullptr;
    encoding->release = nullptr;
    return XML_STATUS_OK;
}

Loader::Loader(Document& document, const char* encoding)
    : m_parser(XML_ParserCreate(encoding))
    , m_builder(document)
{
    XML_Parser parser = m_parser.get();
    if (parser == nullptr)
        throw std::bad_alloc();
    // The parser keeps this address for its callbacks, so a Loader must stay where it was made.
    XML_SetUserData(parser, this);
    XML_SetElementHandler(
        parser,
        [](void* loader, const char* name, const char** attributes) {
            Run(loader, [&](TreeBuilder& builder) { builder.StartElement(name, attributes); });
        },
        [](void* loader, const char*) { Run(loader, [](TreeBuilder& builder) { builder.EndElement(); }); });
    XML_SetCharacterDataHandler(parser, [](void* loader, const char* text, int length) {
        Run(loader, [&](TreeBuilder& builder) { builder.AddText({ text, static_cast<std::size_t>(length) }); });
    });
    XML_SetCommentHandler(parser,
        [](void* loader, const char* text) { Run(loader, [&](TreeBuilder& builder) { builder.AddComment(text); }); });
    XML_SetProcessingInstructionHandler(parser, [](void* loader, const char* target, const char* text) {
        Run(loader, [&](TreeBuilder& builder) { builder.AddInstruction(target, text); });
    });
    XML_SetXmlDeclHandler(parser, [](void* loader, const char* version, const char*, int standalone) {
        Run(loader, [&](TreeBuilder& builder) { builder.SetDeclaration(version, standalone); });
    });
    // Entities, in the document or outside, can only come from here.
    XML_SetStartDoctypeDeclHandler(parser, [](void* loader, const char*, const char*, const char*, int) {
        Run(loader, [](TreeBuilder& builder) { builder.RefuseDocumentType(); });
    });
    XML_SetUnknownEncodingHandler(parser, FindEncoding, nullptr);
}

bool Loader::Read(std::string_view text)
{
    // In pieces as large as the parser takes: it begins an unfinished attribute or tag anew with each one.
    constexpr std::size_t LargestPiece = std::size_t(1) << 30;
    bool isGood = true;
    bool isLast = false;
    while (isGood && !isLast) {
        const std::string_view piece = text.substr(0, LargestPiece);
        text.remove_prefix(piece.size());
        // An empty text still makes one round with isLast set, so that the parser can report the
        // missing root element. The size of a piece, at most 2^30, fits the int that XML_Parse
        // takes.
        isLast = text.empty();
        isGood = XML_Parse(m_parser.get(), piece.data(), static_cast<int>(piece.size()), isLast) == XML_STATUS_OK;
        // Comes after XML_Parse has returned, so that an exception from the builder does not have
        // to pass through the C code of the parser. It is thrown on to the caller and not told as
        // a parse failure.
        m_builder.RethrowException();
    }
    return isGood;
}

ParseFailure Loader::GetFailure() const
{
    const XML_Error code = XML_GetErrorCode(m_parser.get());
    ParseFailure failure;
    // A text without any element is expat's error 3 and so gives 0xC00CE503.
    failure.code = FirstParseError + static_cast<HRESULT>(code);
    // The builder's own reason goes first: when it stopped the parser, the parser's error says no
    // more than that parsing was aborted.
    failure.reason
        = !m_builder.GetRefusal().empty() ? m_builder.GetRefusal() : _bstr_t::FromUtf8(XML_ErrorString(code));
    failure.line = static_cast<LONG>(XML_GetCurrentLineNumber(m_parser.get()));
    // Expat counts lines from one but columns from zero, hence the addition here alone.
    failure.position = static_cast<LONG>(XML_GetCurrentColumnNumber(m_parser.get())) + 1;
    return failure;
}

std::size_t Loader::GetFailurePlace() const
{
    // The parser answers -1 when it has no place to tell, which becomes the start of the text.
    return static_cast<std::size_t>(std::max<XML_Index>(XML_GetCurrentByteIndex(m_parser.get()), 0));
}

// The line around a place, or what of it lies near.
template <class Character>
std::basic_string_view<Character> GetSourceText(std::basic_string_view<Character> text, std::size_t place)
{
    // The zero ends the list, since the searches below take it as a C string.
    constexpr Character LineEnds[] = { '\r', '\n', 0 };
    // Without a line end ahead of the place the search answers npos, and adding one wraps it to 0,
    // the start of the text.
    const std::size_t lineStart = text.substr(0, place).find_last_of(LineEnds) + 1;
    const std::size_t lineEnd = std::min(text.find_first_of(LineEnds, place), text.size());
    // Starts at most 100 characters ahead of the place, but not before its line. For place 250 in
    // a line from 0 to 1000 this gives 150, and the text runs to 350; for place 40 it starts at 0.
    // The place must not lie beyond the end of the text.
    const std::size_t start = std::max(lineStart, place - std::min(place, MaximumSourceText / 2));
    return text.substr(start, std::min(lineEnd - start, MaximumSourceText));
}

// Where a place in a text's UTF-8 form lies in the text itself.
std::size_t FindUnit(std::u16string_view text, std::size_t narrowPlace)
{
    std::size_t unit = 0;
    for (std::size_t passed = 0; passed < narrowPlace && unit < text.size(); ++unit) {
        const OLECHAR c = text[unit];
        const bool isHalf = c >= 0xD800 && c <= 0xDFFF;
        // Counts the bytes that a unit takes in UTF-8. The halves of a surrogate pair count two
        // each, which makes the four of the pair. For "é€x" and byte 5 the sum goes 2, 5 and the
        // answer is unit 2, the x.
        passed += c < 0x80 ? 1 : c < 0x800 || isHalf ? 2 : 3;
    }
    return unit;
}

std::string ReadAll(std::FILE& file)
{
    std::string text;
    std::array<char, 65536> piece;
    while (const std::size_t size = std::fread(piece.data(), 1, piece.size(), &file))
        text.append(piece.data(), size);
    return text;
}

}

ParseFailure LoadText(Document& document, std::u16string_view text)
{
    std::string narrow;
    // Enough for pure ASCII; other text makes the string grow.
    narrow.reserve(text.size());
    AppendNarrow(text, narrow);
    if (LoadQuickly(document, narrow))
        return {};
    // The quick attempt may have built a part of the tree before it gave up, and Loader needs an
    // empty document. Its refusal is not a failure yet: what counts is the answer of the full
    // parser.
    RemoveChildren(GetNode(document));
    document.declaration = {};
    Loader loader(document, "UTF-8"); // whatever the text declares
    if (loader.Read(narrow))
        return {};
    ParseFailure failure = loader.GetFailure();
    // The parser counts bytes of the UTF-8 copy, while callers know the UTF-16 text, so the place
    // is translated before it is reported or used to cut out the source line.
    const std::size_t place = FindUnit(text, loader.GetFailurePlace());
    failure.filePosition = static_cast<LONG>(place);
    failure.sourceText = GetSourceText(text, place);
    return failure;
}

ParseFailure LoadFile(Document& document, const _bstr_t& path)
{
    const auto close = [](std::FILE* opened) { std::fclose(opened); };
    const std::unique_ptr<std::FILE, decltype(close)> file(OpenFile(path, "rb"));
    ParseFailure failure;
    if (file == nullptr) {
        // Every cause but denied access is told as a missing file.
        const bool isClosed = errno == EACCES;
        failure.code = static_cast<HRESULT>(isClosed ? 0x80070005 : 0x80070002);
        failure.reason = isClosed ? u"Access is denied." : u"The file cannot be found.";
    } else {
        const std::string text = ReadAll(*file);
        // Without a given encoding the parser goes by the byte order mark or the file's own
        // declaration, and asks FindEncoding about those it does not know.
        Loader loader(document, nullptr);
        if (loader.Read(text))
            return {};
        failure = loader.GetFailure();
        // Keeps the place inside the text, as GetSourceText needs. Here it stays a count of bytes,
        // unlike in LoadText.
        const std::size_t place = std::min(loader.GetFailurePlace(), text.size());
        failure.filePosition = static_cast<LONG>(place);
        failure.sourceText = _bstr_t::FromUtf8(GetSourceText(std::string_view(text), place));
    }
    failure.url = path;
    return failure;
}

bool IsName(std::u16string_view text)
{
    const auto isLetter = [](OLECHAR c) { return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z') || c == u'_'; };
    const auto isLater
        = [&](OLECHAR c) { return isLetter(c) || (c >= u'0' && c <= u'9') || c == u'-' || c == u'.' || c == u':'; };
    const std::size_t colon = text.find(u':');
    // Allows one colon with something on both sides: a:b passes, while :a, a: and a:b:c do not.
    // The test for empty text has to come first, because size() - 1 would wrap around there.
    if (text.empty() || colon == 0 || colon == text.size() - 1 || colon != text.rfind(u':'))
        return false;
    // Plain ASCII names, the common case, are settled without making a parser.
    if (isLetter(text[0]) && std::all_of(text.begin(), text.end(), isLater))
        return true;
    // Which other letters a name may have is for the parser to say.
    if (std::any_of(text.begin(), text.end(), [&](OLECHAR c) { return c < 0x80 && !isLater(c); }))
        return false;
    // What gets here has no space, quote, slash or angle bracket, so it cannot turn into an
    // attribute or a second tag: "é x='1'" was refused above. The name becomes an empty element,
    // and it is good if that parses as a whole document; 1a also comes this far and is refused by
    // the parser.
    std::string element = "<";
    AppendNarrow(text, element);
    element += "/>";
    const std::unique_ptr<XML_ParserStruct, decltype(&XML_ParserFree)> parser(
        XML_ParserCreate("UTF-8"), XML_ParserFree);
    return parser != nullptr
        && XML_Parse(parser.get(), element.data(), static_cast<int>(element.size()), XML_TRUE) == XML_STATUS_OK;
}

}
