#pragma once

#include "DeviceModel/Profibus/Gsd/GsdFile.h"

#include <optional>
#include <string>
#include <string_view>
#include <utility>

// Reads the lines of a GSD file into its record. Throws at a line that must not be where it is, or that is absurd.
class CGsdParser {
public:
    explicit CGsdParser(CGsdFile& file);

    // One line of the file, without its end.
    void ReadLine(std::u16string_view line);
    // Behind the last line: adds what a file may leave out, the empty module and the slots.
    void Finish();

private:
    struct SModuleBlock {
        CProfibusModule module;
        bool expectsNumber = true; // on its next line
    };

    void ParseStatement(std::u16string_view line);
    void ParsePrmText(std::u16string_view line);
    void ParseExtUserPrmData(std::u16string_view line);
    void ParseSlot(std::u16string_view line);
    void BeginModule(std::u16string_view line);
    void ParseModule(std::u16string_view line);
    void StoreValue(std::u16string_view line);
    void AddSlot(std::int32_t number, CProfibusModuleSlot slot);
    std::int32_t FindOrAddEmptyModule();

    CGsdFile& m_file;
    std::u16string m_statement; // a line may go on in the next one
    // The open blocks, with their numbers.
    std::optional<std::pair<std::int32_t, CPrmText>> m_prmText;
    std::optional<std::pair<std::int32_t, CExtUserPrmData>> m_extUserPrmData;
    std::optional<SModuleBlock> m_module;
    bool m_isInSlots = false;
    std::int32_t m_moduleNumber = 0; // counts on where the file gives none
    std::size_t m_choiceCount = 0; // possible modules of all slots
};
