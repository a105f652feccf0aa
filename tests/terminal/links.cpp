/*
 * Checks how addresses are found in the text of a terminal and how a selection turns cells into
 * text. Both read the screen by row and column and have to join rows that were only wrapped, while
 * a real line break separates them. A selection must also hold on to its text when the output
 * scrolls.
 */
#include "terminal/Emulator.h"
#include "terminal/TerminalLinks.h"
#include "terminal/TerminalSelection.h"

#include <gtest/gtest.h>

using namespace qorv;
using Unit = TerminalSelection::Unit;

// A full stop or a closing bracket at the end belongs to the link only if the address needs it:
// `x_(y)` keeps its bracket and loses the next one. A Latin letter right before "http" prevents a
// link, a Chinese character does not.
TEST(TerminalLinks, EndWhereAReaderWouldEndThem) {
    struct {
        QString text;
        QStringList links;
    } cases[] = {
        {"see https://a.de/b?c=1#d.", {"https://a.de/b?c=1#d"}},
        {"(http://a.de/x_(y)), [https://a.de/[1]]!", {"http://a.de/x_(y)", "https://a.de/[1]"}},
        {"xhttp://a.de 中http://a.de/中", {"http://a.de/"}},
        {"HTTP://a.de http:// https://... http", {}},
        {"<http://a.de>'https://b.de'", {"http://a.de", "https://b.de"}},
    };
    for (auto& one : cases) {
        // The ranges count whole code points, hence UTF-32 and not the units of a QString.
        auto characters = one.text.toStdU32String();
        QStringList links;
        for (auto [begin, end] : TerminalLinks::ranges(characters))
            links += QString::fromUcs4(characters.data() + begin, end - begin);
        EXPECT_EQ(links, one.links);
    }
}

TEST(TerminalLinks, FollowWrappedLines) {
    Emulator terminal(5, 10);
    terminal.feed("a http://example.com/path b\r\nhttp://x/y\r\nz");
    // Each part is a row, its first column and a number of cells. The address has 23 characters: 8
    // from column 2 on, 10 in the full row, and 5 in the last.
    TerminalLinks::Link link{"http://example.com/path", {{0, 2, 8}, {1, 0, 10}, {2, 0, 5}}};
    EXPECT_EQ(TerminalLinks::find(terminal.screen(), 0, 2), link);
    EXPECT_EQ(TerminalLinks::find(terminal.screen(), 2, 4), link);
    EXPECT_EQ(TerminalLinks::find(terminal.screen(), 2, 5), std::nullopt);
    // This address fills its row to the last column, but a line break follows, so the z below is
    // no part of it.
    EXPECT_EQ(TerminalLinks::find(terminal.screen(), 3, 9)->address, "http://x/y");

    // What a program marks is a link under any text.
    terminal.feed("\x1b[2J\x1b[H\x1b]8;;https://a.de\x1b\\click\x1b]8;;\x1b\\!");
    EXPECT_EQ(TerminalLinks::find(terminal.screen(), 0, 2), (TerminalLinks::Link{"https://a.de", {{0, 0, 5}}}));
    EXPECT_EQ(TerminalLinks::find(terminal.screen(), 0, 5), std::nullopt);
}

TEST(TerminalSelection, TakesCharactersWordsAndLines) {
    Emulator terminal(5, 10);
    // Ten columns wrap this into "one ./two/", "three.cpp:" and "12 四五"; "  last  " follows in row
    // 3.
    terminal.feed("one ./two/three.cpp:12 四五\r\n  last  ");
    const Screen& screen = terminal.screen();
    // The head may lie before the anchor with the same result. By characters the later end is
    // excluded; words and lines are widened on both sides, so `{1, 1}` alone yields the whole path
    // without its ":12".
    struct {
        CellPosition anchor, head;
        Unit unit;
        QString text;
    } cases[] = {
        {{0, 4}, {1, 2}, Unit::Character, "./two/th"},
        {{1, 2}, {0, 4}, Unit::Character, "./two/th"},
        {{1, 1}, {1, 1}, Unit::Word, "./two/three.cpp"},
        {{2, 0}, {0, 1}, Unit::Word, "one ./two/three.cpp:12"},
        {{2, 4}, {2, 4}, Unit::Word, "四五"},
        {{0, 3}, {0, 3}, Unit::Word, " "},
        {{1, 3}, {1, 3}, Unit::Line, "one ./two/three.cpp:12 四五"},
        {{2, 0}, {3, 0}, Unit::Line, "one ./two/three.cpp:12 四五\n  last  "},
    };
    for (auto& one : cases) EXPECT_EQ(TerminalSelection::between(screen, one.anchor, one.head, one.unit).text(screen), one.text);
    // With `true` it is a block: columns 4 and 5 of both rows, each on a line of its own.
    EXPECT_EQ((TerminalSelection{{0, 4}, {1, 6}, true}).text(screen), "./\ne.");

    // It stays with its text, and ends when that changes.
    auto selected = TerminalSelection::between(screen, {1, 1}, {1, 1}, Unit::Word);
    quint64 now = screen.now();
    // Scrolls the selected rows into the history, yet the same selection still finds them.
    terminal.feed("\r\n\r\n\r\n\r\n");
    EXPECT_EQ(selected.text(screen), "./two/three.cpp");
    EXPECT_TRUE(selected.isUnchangedSince(now, screen));
    // Writes to another row, which must not count as a change.
    terminal.feed("\x1b[Hx");
    EXPECT_TRUE(selected.isUnchangedSince(now, screen));
    // Clearing the history takes the selected text itself away.
    terminal.feed("\x1b[3J");
    EXPECT_FALSE(selected.isUnchangedSince(now, screen));
}
