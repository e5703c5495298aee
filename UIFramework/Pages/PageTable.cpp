/*
 * Parses the text form of a page into an SPageTable. ReadPageTable cuts the pieces into lines,
 * SplitLine cuts a line into words, and ReadLine takes these either as the size of the page or,
 * through ReadField and ReadOption, as one field. The size has to come before the fields, since
 * each field is checked against it. The helpers throw with a bare reason, to which ReadPageTable
 * adds the line; the first failure ends the reading.
 */
#include "UIFramework/Pages/PageTable.h"

#include <QStringList>

#include <algorithm>
#include <iterator>
#include <set>
#include <stdexcept>

namespace {

template <class Value> struct SWord {
    const char16_t* word;
    Value value;
};

// A new kind needs a row here and a case in MakeWidget, which throws for a kind that it does not
// know.
constexpr SWord<EFieldKind> Kinds[] = {
    { u"label", EFieldKind::Label },
    { u"group", EFieldKind::Group },
    { u"entry", EFieldKind::Entry },
    { u"choice", EFieldKind::Choice },
    { u"check", EFieldKind::Check },
    { u"option", EFieldKind::Option },
    { u"button", EFieldKind::Button },
    { u"progress", EFieldKind::Progress },
    { u"list", EFieldKind::List },
    { u"spin", EFieldKind::Spin },
    { u"icon", EFieldKind::Icon },
    { u"lamp", EFieldKind::Lamp },
    { u"dial", EFieldKind::Dial },
    { u"travel", EFieldKind::Travel },
    { u"health", EFieldKind::Health },
    { u"value", EFieldKind::Value },
    { u"thermometer", EFieldKind::Thermometer },
    { u"bars", EFieldKind::Bars },
    { u"grid", EFieldKind::Grid },
    { u"plot", EFieldKind::Plot },
};

// Pointers to members let one row set one flag, so a new mark needs no code in ReadOption.
constexpr SWord<bool SPageField::*> Marks[] = {
    { u"readonly", &SPageField::isReadOnly },
    { u"digits", &SPageField::isDigitsOnly },
    { u"upper", &SPageField::isUpperCase },
    { u"editable", &SPageField::isEditable },
    { u"disabled", &SPageField::isDisabled },
    { u"hidden", &SPageField::isHidden },
    { u"wrapped", &SPageField::isWrapped },
    { u"state", &SPageField::hasState },
    { u"first", &SPageField::startsGroup },
};

// Listed so that a misspelt look fails while the table is read; CPageFields passes the word on
// unchecked.
constexpr const char16_t* Looks[]
    = { u"soft", u"strong", u"title", u"name", u"chip", u"chipStrong", u"chipWarning", u"chipAlarm" };

template <class Value, std::size_t Count> const Value* Find(const SWord<Value> (&table)[Count], const QString& word)
{
    const auto found = std::find_if(
        std::begin(table), std::end(table), [&](const auto& row) { return QStringView(row.word) == word; });
    return found != std::end(table) ? &found->value : nullptr;
}

// Words by blanks; a text in quotes is one word and keeps its first quote. A backslash keeps a quote within the text.
QStringList SplitLine(const QString& line)
{
    QStringList words;
    QString word;
    bool isQuoted = false;
    for (const QChar character : line) {
        if (!isQuoted && character == u'#')
            break;
        // Must be tested before the plain quote. The quote takes the place of the backslash, so "a
        // \"b\"" gives the text a "b".
        if (character == u'"' && word.endsWith(u'\\')) {
            word.back() = character;
        } else if (character == u'"') {
            // Only the opening quote is kept, and ReadOption knows a caption by it. The closing
            // one does not end the word, so a blank must follow it.
            isQuoted = !isQuoted;
            if (isQuoted)
                word += character;
        } else if (character == u' ' && !isQuoted) {
            if (!word.isEmpty())
                words.append(word);
            word.clear();
        } else {
            word += character;
        }
    }
    if (isQuoted)
        throw std::invalid_argument("no closing quote");
    if (!word.isEmpty())
        words.append(word);
    return words;
}

int ReadNumber(const QString& word)
{
    bool isNumber = false;
    const int number = word.toInt(&isNumber);
    if (!isNumber)
        throw std::invalid_argument("no number: " + word.toStdString());
    return number;
}

void ReadOption(const QString& word, SPageField& field)
{
    // Captions are tested first, so that a quoted text such as "right" is not taken for a mark.
    if (word.startsWith(u'"'))
        field.caption = word.mid(1).replace(QStringLiteral("\\n"), QStringLiteral("\n"));
    else if (word.startsWith(QStringLiteral("TT_")))
        field.tip = word;
    else if (word.startsWith(QStringLiteral("icon:")))
        field.icon = ReadNumber(word.mid(5));
    else if (word == QStringLiteral("right"))
        field.alignment = Qt::AlignRight;
    else if (word == QStringLiteral("centre"))
        field.alignment = Qt::AlignHCenter;
    else if (const auto* mark = Find(Marks, word))
        field.*(*mark) = true;
    else if (std::any_of(
                 std::begin(Looks), std::end(Looks), [&](const auto* look) { return QStringView(look) == word; }))
        field.look = word;
    else
        throw std::invalid_argument("unknown word: " + word.toStdString());
}

SPageField ReadField(const QStringList& words)
{
    const auto* kind = Find(Kinds, words[0]);
    if (kind == nullptr)
        throw std::invalid_argument("unknown kind: " + words[0].toStdString());
    // The kind, the number and four values for the place; the words after these six are options
    // and may be absent.
    if (words.size() < 6)
        throw std::invalid_argument("number and place are missing");
    SPageField field;
    field.kind = *kind;
    field.number = words[1] == QStringLiteral("-") ? 0 : ReadNumber(words[1]);
    field.place = { ReadNumber(words[2]), ReadNumber(words[3]), ReadNumber(words[4]), ReadNumber(words[5]) };
    for (const QString& word : words.mid(6))
        ReadOption(word, field);
    return field;
}

void ReadLine(const QStringList& words, SPageTable& table, std::set<int>& numbers)
{
    if (words[0] == QStringLiteral("page") && words.size() == 3) {
        table.size = QSize(ReadNumber(words[1]), ReadNumber(words[2]));
        return;
    }
    if (table.size.isEmpty())
        throw std::invalid_argument("the size of the page must come first");
    SPageField field = ReadField(words);
    // Many fields may have 0, so only other numbers are checked. The set serves the whole table,
    // so a number also collides with one from another piece.
    if (field.number != 0 && !numbers.insert(field.number).second)
        throw std::invalid_argument("this number stands here twice");
    const SDialogPlace& place = field.place;
    // The edge itself is allowed: on a page of 447 by 109, a group at 6, 48 that is 440 by 60 ends
    // at 446 and 108 and could be one unit wider and higher.
    if (place.x < 0 || place.y < 0 || place.width <= 0 || place.height <= 0
        || place.x + place.width > table.size.width() || place.y + place.height > table.size.height())
        throw std::invalid_argument("this stands outside of the page");
    table.fields.push_back(std::move(field));
}

}

SPageTable ReadPageTable(const SPageText& text)
{
    SPageTable table;
    std::set<int> numbers;
    QStringList lines;
    // Each piece is split by itself, so a line cannot run on into the next piece. An empty piece
    // gives one empty line, which is passed over below.
    for (const char* piece : text.pieces)
        lines += QString::fromUtf8(piece).split(u'\n');
    for (const QString& line : lines) {
        try {
            const QStringList words = SplitLine(line);
            if (!words.isEmpty())
                ReadLine(words, table, numbers);
        } catch (const std::invalid_argument& failure) {
            throw std::invalid_argument(std::string(failure.what()) + " in \"" + line.trimmed().toStdString() + '"');
        }
    }
    return table;
}
