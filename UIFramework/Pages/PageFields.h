#pragma once

#include "UIFramework/Control/Texts.h"
#include "UIFramework/Display/SharedIcon.h"
#include "UIFramework/Pages/PageTable.h"

#include <QWidget>

#include <functional>
#include <map>

// The fields of one page, made from its table. The page owns the widgets.
class CPageFields {
public:
    // The content of the page gets the table's size.
    CPageFields(QWidget& page, const SPageTable& table, const ITextResource& texts);

    // Throws std::invalid_argument when there is no such field or it is of another kind.
    template <class Widget> Widget& Get(int number) const
    {
        auto* widget = dynamic_cast<Widget*>(Find(number));
        if (widget == nullptr)
            ThrowMissing(number);
        return *widget;
    }
    QWidget* Find(int number) const; // null: none
    // Of a field that is marked with "state".
    CSharedIcon& GetStateIcon(int number) const;
    CSharedIcon* FindStateIcon(int number) const; // null: none

    // Sets all captions and tips again, in the language of now.
    void ApplyTexts(const ITextResource& texts);

    // These show what the device tells with this parameter. Without one (0), what shows live values is as old as all
    // that the device has told; entries, grids, plots and texts of several lines never are, nor is what tells of now.
    static constexpr std::uint32_t Now = 0xFFFFFFFF;
    void SetSource(std::initializer_list<int> numbers, std::uint32_t parameter);
    void ShowAges(const std::function<bool(std::uint32_t parameter)>& isOld) const;
    // Whether there is a source of fields that can be seen for which it is true.
    bool HasSource(const std::function<bool(std::uint32_t parameter)>& condition) const;

private:
    struct SBuilt {
        SPageField field;
        QWidget* widget = nullptr;
        CSharedIcon* stateIcon = nullptr;
        std::uint32_t source = 0;
    };

    [[noreturn]] static void ThrowMissing(int number);
    const SBuilt* FindBuilt(int number) const;

    std::vector<SBuilt> m_fields;
    std::map<int, std::size_t> m_byNumber;
};

// What a widget shows is old: it is pale, in a dashed frame.
void SetPale(QWidget& widget, bool isPale);

// Of a label, an entry, a button or a frame; "&" is a character like any other.
void SetCaption(QWidget& widget, const QString& caption);

// The caption in the language of the texts, or as it is when they lack it. Its key is "CAPTION_" and the caption.
QString TranslateCaption(const ITextResource& texts, const QString& caption);
