/*
 * Checks when CDefaultLogger writes, what a line looks like and which level it takes from its
 * configuration. The fixture builds the configuration element around a file in a temporary folder,
 * and the tests read that file back byte by byte. A logger takes a configuration only while no
 * file is open, so tests that configure twice call Close in between.
 */
#include "DTM/Foundation/Failures/Logger.h"
#include "Tests/TemporaryFolder.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>
#include <iterator>

using testing::MatchesRegex;

namespace {

class LoggerTest : public testing::Test {
protected:
    bool Configure(const _bstr_t& attributes, const _bstr_t& name = u"log.txt")
    {
        return logger.Configure(u"<Configuration outFile='" + folder / name + u"' " + attributes + u"/>");
    }
    // Binary mode keeps the \r\n of the lines visible to the patterns.
    std::string ReadLog() const
    {
        std::ifstream file(folder.Path() / "log.txt", std::ios::binary);
        return { std::istreambuf_iterator<char>(file), {} };
    }
    // Counts upwards until a level is refused, which supposes that the logged levels have no gap:
    // with 1 to 4 logged and 5 refused the result is 4.
    std::int32_t GetLevel() const
    {
        std::int32_t level = 0;
        while (logger.IsLogged(level + 1))
            ++level;
        return level;
    }

    const TemporaryFolder folder;
    CDefaultLogger logger;
};

}

TEST_F(LoggerTest, IsSilentUntilAFileIsOpen)
{
    EXPECT_FALSE(logger.Log(LOG_LEVEL_ERROR, u"", u"", u"", u""));
    EXPECT_FALSE(logger.Configure(u"no document"));
    // The folder does not exist, so the file cannot be created and the logger stays silent.
    EXPECT_FALSE(Configure(u"", u"missing\\log.txt"));
    EXPECT_FALSE(logger.LogText(u"lost"));
    EXPECT_TRUE(Configure(u""));
    EXPECT_TRUE(logger.LogText(u"kept"));
    // The answer is true although nothing changes: the next text would still go to log.txt, and
    // level 5 is not taken.
    EXPECT_TRUE(Configure(u"logLevel='5'", u"other.txt")); // too late
    EXPECT_FALSE(logger.IsLogged(LOG_LEVEL_INFO));
    EXPECT_THAT(ReadLog(), MatchesRegex("\\[....-..-.. ..:..:..\\....\\] \\[TID=[0-9]+\\] kept\r\n"));
}

TEST_F(LoggerTest, WritesEveryFieldOnItsLine)
{
    ASSERT_TRUE(Configure(u"truncate='1'"));
    EXPECT_TRUE(logger.Log(LOG_LEVEL_ERROR, u"FIC-100", u"place", u"text", u"details"));
    // Without a logLevel attribute warnings are written and information is not.
    EXPECT_FALSE(logger.Log(LOG_LEVEL_INFO, u"", u"", u"", u""));
    EXPECT_TRUE(logger.Log(LOG_LEVEL_WARNING, u"", u"", u"", u""));
    // Empty fields keep their lines, so the second entry ends in three empty ones; only the comma
    // behind the level goes away with its text.
    EXPECT_THAT(ReadLog(),
        MatchesRegex("\\[.*\\] Level: 1, FIC-100\r\nplace\r\ntext\r\ndetails\r\n\\[.*\\] Level: 2\r\n\r\n\r\n\r\n"));
}

TEST_F(LoggerTest, EmptiesTheFileOnlyWhenTold)
{
    std::ofstream(folder.Path() / "log.txt") << "old";
    ASSERT_TRUE(Configure(u""));
    EXPECT_EQ(ReadLog(), "old");
    logger.Close();
    EXPECT_FALSE(logger.LogText(u"closed"));
    ASSERT_TRUE(Configure(u"truncate='1'"));
    EXPECT_EQ(ReadLog(), "");
}

TEST_F(LoggerTest, TakesTheLevelByNameOrNumber)
{
    // Names must be complete. Unknown names and numbers outside the range, such as 0, 9 and -1,
    // give level 1.
    for (const auto& [text, level] :
        std::initializer_list<std::pair<const OLECHAR*, std::int32_t>> { { u"LOG_LEVEL_TRACE", 4 }, { u"5", 5 },
            { u"3", 3 }, { u"0", 1 }, { u"9", 1 }, { u"trace", 1 }, { u"-1", 1 } }) {
        ASSERT_TRUE(Configure(u"logLevel='" + _bstr_t(text) + u"'"));
        EXPECT_EQ(GetLevel(), level) << _bstr_t(text);
        // Without this the next round's configuration would be ignored.
        logger.Close();
    }
}
