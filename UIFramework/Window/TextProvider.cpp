/*
 * Asks the DTM for a text by its key and answers the key behind "##" when there is none. The other
 * lookups build on that mark: by number the English table stands in, by name the bare key does.
 */
#include "UIFramework/Window/TextProvider.h"

#include <map>

namespace {

// The numbers have gaps: for 2 and 12 there is no English text, and the marked key is what
// remains. Parts in braces such as {min} are handed out unfilled.
const std::map<std::uint32_t, const char*> EnglishTexts {
    { 0, "Connected" },
    { 1, "Disconnected" },
    { 3, "ValidModified" },
    { 4, "InvalidModified" },
    { 5, "AllDataLoaded" },
    { 6, "Default" },
    { 7, "Communication with device is in progress" },
    { 8, "Data set" },
    { 9, "Data set locked" },
    { 10, "Device" },
    { 11, "Device locked" },
    { 13, "Failure" },
    { 14, "Functional check" },
    { 15, "Off specification" },
    { 16, "Maintenance required" },
    { 17, "OK" },
    { 18, "Diagnosis deactivated" },
    { 19, "Unknown validation error" },
    { 20, "Numeric value must be within {min} and {max}" },
    { 21, "String length must be within {min} and {max}" },
    { 22, "Input is not a valid whole number" },
    { 23, "Input is not a valid floating number" },
    { 24, "Input value must be divisible by {step}" },
    { 25, "Data modified in device" },
    { 26, "Direct mode" },
    { 27, "This button is currently disabled!" },
    { 28, "Value is not available!" },
    { 29, "This value is read from device periodically!" },
    { 30, "This value is modified!" },
    { 31, "Collapse" },
    { 32, "Expand" },
    { 33, "No answer" },
};

QString MarkMissing(const QString& key) { return QStringLiteral("##") + key; }

}

QString CTextProvider::GetText(const QString& key) const
{
    const auto text = m_dtm.GetText(ToBstr(key));
    return text ? ToQString(*text) : MarkMissing(key);
}

QString CTextProvider::GetTextById(std::uint32_t id) const
{
    const QString key = QStringLiteral("UI_TEXT_%1").arg(id);
    const QString text = GetText(key);
    // Only the mark of this very key counts as missing: for 17, "##UI_TEXT_17" leads on to the
    // table and its "OK".
    if (text != MarkMissing(key))
        return text;
    const auto found = EnglishTexts.find(id);
    return found != EnglishTexts.end() ? QString::fromLatin1(found->second) : text;
}

QString CTextProvider::GetTextOrKey(const QString& key) const
{
    const QString text = GetText(key);
    return text.startsWith(QStringLiteral("##")) ? key : text;
}
