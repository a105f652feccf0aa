/*
 * Feeds escape sequences to an Emulator and compares the screen, the looks of cells, the history,
 * the title and the answers with what is expected. Input goes in through `feed`; what comes back
 * is read from `screen()` or arrives through the `answer` and `copy` callbacks, which a test has
 * to set before it feeds. The tests build their own terminals, mostly tiny ones, so that wrapping
 * and scrolling happen after a few characters. Rows count from 0 at the top of the screen, and
 * negative rows are history.
 */
#include "terminal/shown.h"

#include <gtest/gtest.h>

#include <QRegularExpression>

using namespace qorv;
using test::rowText;
using test::shown;

// Each case gives the text of the screen and the zero-based place of the cursor afterwards. After
// ten characters in ten columns the cursor still stands in column 9; only the eleventh takes it to
// the next row, which is why "0123456789a" ends at 1, 1.
TEST(Emulator, MeansWhatTerminfoSays) {
    struct {
        const char* name;
        QByteArray bytes;                          // on 5 rows of 10 columns
        QString screen;
        int row, column;
    } cases[] = {
        {"a full line waits for the next character", "0123456789", "0123456789", 0, 9},
        {"and goes on in the next row", "0123456789a", "0123456789\na", 1, 1},
        {"return ends the wait", "0123456789\rx", "x123456789", 0, 1},
        {"no wrapping", "\x1b[?7l0123456789abc", "012345678c", 0, 9},
        {"wide characters go whole into the next row", "12345678" "9文", "123456789\n文", 1, 2},
        {"accents join the character before", "e\u0301x", "e\u0301x", 0, 2},
        {"also on the last column", "012345678e\u0301x", "012345678e\u0301\nx", 1, 1},
        {"half a wide character does not stay", "文字\b\b\bx", " x字", 0, 2},
        {"tabs", "a\tb\x1b[ZX", "a       X", 0, 9},
        {"a tab behind a full line hides none of it", "0123456789\tab", "0123456789\nab", 1, 2},
        {"moving", "\x1b[3;4Hx\x1b[Ay\x1b[2Dz\x1b[Bw", "\n   zy\n   xw", 2, 5},
        {"erasing a line", "abcdef\x1b[3D\x1b[K\x1b[2D\x1b[1K", "  c", 0, 1},
        {"erasing the screen", "a\r\nb\r\nc\x1b[2;1H\x1b[J", "a", 1, 0},
        {"inserting and deleting characters", "abcdef\x1b[4D\x1b[2@\x1b[5G\x1b[P", "ab  def", 0, 4},
        {"insert mode", "abc\r\x1b[4hxy\x1b[4l", "xyabc", 0, 2},
        {"erasing characters", "abcdef\x1b[2G\x1b[3X", "a   ef", 0, 1},
        {"inserting and deleting lines", "a\r\nb\r\nc\x1b[2;1H\x1b[L\x1b[1;1H\x1b[M", "\nb\nc", 0, 0},
        {"a scrolled region", "a\r\nb\r\nc\r\nd\x1b[2;3r\x1b[3;1H\nx", "a\nc\nx\nd", 2, 1},
        {"backwards at its top", "a\r\nb\r\nc\r\nd\x1b[2;3r\x1b[2;1H\x1bMx", "a\nx\nb\nd", 1, 1},
        {"places inside the margins", "\x1b[2;4r\x1b[?6h\x1b[2;2Hx\x1b[9;1Hy", "\n\n x\ny", 3, 1},
        {"columns between margins", "abcdef\r\nghijkl\x1b[?69h\x1b[2;4s\x1b[1;2H\x1b[S", "ahijef\ng   kl", 0, 1},
        {"text wraps between them", "\x1b[?69h\x1b[3;5s\x1b[1;3Habcd", "  abc\n  d", 1, 3},
        {"repeating, but one row at most", "ab\x1b[3b\r\nx\x1b[65535b", "abbbb\nxxxxxxxxxx\nx", 2, 1},
        {"and only what was just written", "ab\x1b[2b\x1b[2b\x1b[2;1H\x1b[2b", "abbb", 1, 0},
        {"lines", "\x1b(0lqk\x1b(B q", "┌─┐ q", 0, 5},
        {"the alternate screen comes and goes", "abc\x1b[?1049hx\x1b[2;2Hy\x1b[?1049ld", "abcd", 0, 4},
        {"what a killed program left there goes", "\x1b[?1049hold\x1b[2;2H\x1b[?1049hx", "\n x", 1, 2},
        {"a saved place", "ab\x1b" "7\x1b[3;3Hx\x1b" "8c", "abc\n\n  x", 0, 3},
        {"initialising clears nothing", "abc\x1b[!p\x1b[?3;4l\x1b[4l\x1b>", "abc", 0, 3},
        {"broken text", "a\xFF" "b\xE6\x96", "a\uFFFDb", 0, 3},
        {"unknown sequences vanish", "a\x1b[?5;1$zb\x1b]777;x\x07" "c\x1bP1$rx\x1b\\d\x1b_e\x1b\\f", "abcdf", 0, 5},
        {"controls inside a sequence", "ab\x1b[\r2Cx", "abx", 0, 3},
        {"a text that is broken off", "a\x1b]0;t\x1b[2Cx", "a  x", 0, 4},
        {"all of it anew", "abc\x1b[?7l\x1b[3;4r\x1b" "cx", "x", 0, 1},
    };
    for (auto& one : cases) {
        // Both terminals get the same bytes, one at once and the other singly. They must agree, so
        // a sequence or a UTF-8 character that is cut between two calls of `feed` has to be kept
        // until its rest arrives.
        Emulator whole(5, 10), cut(5, 10);
        whole.feed(one.bytes);
        for (char byte : one.bytes) cut.feed({&byte, 1});
        for (auto* terminal : {&whole, &cut}) {
            EXPECT_EQ(shown(*terminal), one.screen) << one.name;
            EXPECT_EQ(std::pair(terminal->screen().cursor().row, terminal->screen().cursor().column),
                      std::pair(one.row, one.column))
                << one.name;
        }
    }
}

// Codes of one SGR sequence and the look that a character written after it must have. Later codes
// change what earlier ones set: in "1;999;97;22" the unknown 999 is passed over, 97 gives palette
// colour 15 and 22 takes the bold away again. An empty code counts as 0, so "31;" ends with the
// plain look.
TEST(Emulator, KeepsLooks) {
    struct {
        QByteArray codes;
        Look look;
    } cases[] = {
        {"1;31;44", {.text = {Colour::Palette | 1}, .ground = {Colour::Palette | 4}, .marks = Mark::Bold}},
        {"38;5;200;7", {.text = {Colour::Palette | 200}, .marks = Mark::Inverse}},
        {"38;2;1;2;3;3", {.text = {Colour::Rgb | 0x010203}, .marks = Mark::Italic}},
        {"48:2::1:2:3;9", {.ground = {Colour::Rgb | 0x010203}, .marks = Mark::Struck}},
        {"48:2:1:2:3;9", {.ground = {Colour::Rgb | 0x010203}, .marks = Mark::Struck}},
        {"4:3;58:5:9", {.underline = {Colour::Palette | 9}, .marks = quint32(Underline::Curly) << 16}},
        {"1;999;97;22", {.text = {Colour::Palette | 15}}},
        {"31;", {}},
    };
    for (auto& one : cases) {
        Emulator terminal(2, 10);
        QByteArray answers;
        terminal.answer = [&](QByteArray bytes) { answers += bytes; };
        terminal.feed("\x1b[" + one.codes + "mx");
        // A cell holds only a key to its look; the screen turns it into the colours and marks
        // themselves.
        EXPECT_EQ(terminal.screen().look(terminal.screen().row(0).cells[0].look), one.look) << one.codes.constData();

        // What the terminal tells of it makes the same again.
        terminal.feed("\x1bP$qm\x1b\\");
        // An assertion that stops the test, since the cutting below relies on both ends being
        // there.
        ASSERT_TRUE(answers.startsWith("\x1bP1$r") && answers.endsWith("m\x1b\\")) << answers.constData();
        terminal.feed("\x1b[m\x1b[" + answers.sliced(5).chopped(2) + "y");
        EXPECT_EQ(terminal.screen().look(terminal.screen().row(0).cells[1].look), one.look) << answers.constData();
    }
}

// Whatever is answered may end up in a shell.
TEST(Emulator, AnswersNothingThatAProgramGave) {
    // The answers are built from numbers and fixed text alone. A colour that was set comes back in
    // a form of the terminal's own: #102030 as 1010/2020/3030, each byte doubled. Titles, the
    // clipboard and unknown requests yield nothing, or a refusal that repeats no part of the
    // question.
    struct {
        QByteArray question, answer;
    } cases[] = {
        {"\x1b[c", "\x1b[?62;22c"},
        {"\x1b[2;3H\x1b[6n", "\x1b[2;3R"},
        {"\x1b[18t", "\x1b[8;5;10t"},
        {"\x1b[?2004h\x1b[?2004$p\x1b[?2027$p", "\x1b[?2004;1$y\x1b[?2027;0$y"},
        {"\x1b]4;1;#102030\x07\x1b]4;1;?\x07", "\x1b]4;1;rgb:1010/2020/3030\x07"},
        {"\x1b]11;?\x1b\\", "\x1b]11;rgb:ffff/ffff/ffff\x1b\\"},
        {"\x1b]0;rm -rf\x07\x1b[21t\x1b[20t\x1b[>q\x05", ""},
        {"\x1b]52;c;?\x07", ""},
        {"\x1bP$qrm -rf\x1b\\", "\x1bP0$r\x1b\\"},
        {"\x1bP+q544e\x1b\\", "\x1bP0+r\x1b\\"},
    };
    for (auto& one : cases) {
        // The size matters here, as the question `\x1b[18t` is to be answered with 5 rows and 10
        // columns.
        Emulator terminal(5, 10);
        QByteArray answers;
        terminal.answer = [&](QByteArray bytes) { answers += bytes; };
        terminal.feed(one.question);
        EXPECT_EQ(answers, one.answer) << one.question.constData();
    }
}

// With 3 rows on the screen and at most 4 in the history, seven lines can be read back. Five lines
// leave 2 in the history; after nine, 3 to 6 are there, 7 to 9 are on the screen, and 1 and 2 are
// gone.
TEST(Emulator, ScrollsBackOnlyWhatLeavesTheTop) {
    Emulator terminal(3, 10, 4);
    terminal.feed("1\r\n2\r\n3\r\n4\r\n5");
    EXPECT_EQ(test::rowsText(terminal, -terminal.screen().history()), QStringList({"1", "2", "3", "4", "5"}));
    terminal.feed("\r\n6\r\n7\r\n8\r\n9");
    EXPECT_EQ(test::rowsText(terminal, -terminal.screen().history()), QStringList({"3", "4", "5", "6", "7", "8", "9"}));

    // The region covers the upper two rows, with the cursor on its last. The line feed pushes 7
    // into the history, because the region begins at the top of the screen, and 3 falls out at the
    // other end. The 9 lies outside the region and does not move.
    terminal.feed("\x1b[1;2r\x1b[2;1H\nnew");                               // a status line stays below
    EXPECT_EQ(test::rowsText(terminal, -terminal.screen().history()), QStringList({"4", "5", "6", "7", "8", "new", "9"}));
    // Neither deleting the top line nor line feeds on the alternate screen may disturb the number
    // of rows kept.
    terminal.feed("\x1b[r\x1b[M\x1b[?1049h\n\n\n\n\x1b[?1049l");
    EXPECT_EQ(terminal.screen().history(), 4);
    terminal.feed("\x1b[3J");
    EXPECT_EQ(terminal.screen().history(), 0);
}

TEST(Emulator, WrapsAnewAtAnotherWidth) {
    const QByteArray text = "first line that is long\r\n\r\n  中文字符混在 text 里面\r\nlast$ ";
    Emulator terminal(6, 20);
    terminal.feed(text);
    QStringList before = test::rowsText(terminal, -terminal.screen().history());
    // Ends with the first width again, so that the text can be compared with `before`. Two columns
    // are the least that hold a wide character.
    for (int width : {7, 33, 10, 11, 2, 80, 20}) {
        terminal.resize(6, width);
        // The prompt is the last text, so the cursor must be on the last row at every width,
        // counted from the start of the history.
        EXPECT_EQ(terminal.screen().cursor().row + terminal.screen().history(),
                  test::rowsText(terminal, -terminal.screen().history()).size() - 1) << width;
    }
    EXPECT_EQ(test::rowsText(terminal, -terminal.screen().history()), before);
    // "last$ " has six characters, so the space at the end must survive the wrapping as well.
    EXPECT_EQ(terminal.screen().cursor().column, 6);

    // While a program is on the alternate screen, the text behind it follows all the same.
    terminal.feed("\x1b[?1049h\x1b[Hprogram");
    // Only the program's screen can be seen now. The text behind it shows its state after the
    // return below, where x must follow the prompt directly.
    terminal.resize(4, 12);
    EXPECT_EQ(shown(terminal), "program");
    terminal.resize(6, 20);
    terminal.feed("\x1b[?1049lx");
    EXPECT_EQ(rowText(terminal, terminal.screen().cursor().row), "last$ x");
}

// When the height changes, rows move between screen and history at the top, but only as far as the
// cursor and the text require.
TEST(Emulator, KeepsItsPlaceWhenTheHeightChanges) {
    Emulator terminal(4, 10);
    terminal.feed("1\r\n2\r\n3\r\n4\r\n5\r\n6\x1b[H\x1b[2Jprompt$");
    // Four more rows are added while there are older lines in the history. Those must not come
    // down over the prompt, which stays in row 0.
    terminal.resize(8, 10);
    EXPECT_EQ(rowText(terminal, 0), "prompt$");    // a cleared screen stays so

    terminal.feed("\r\n1\r\n2\r\n3\r\n4\r\n5\r\n6\r\n7\r\n8");
    // The prompt and eight lines make nine rows. Three fit, and they are the last ones, since the
    // cursor stands there; the others go into the history.
    terminal.resize(3, 10);
    EXPECT_EQ(shown(terminal), "6\n7\n8");
    // Two rows are gained and two come back from the history, 4 and 5.
    terminal.resize(5, 10);
    EXPECT_EQ(shown(terminal), "4\n5\n6\n7\n8");
}

// Gives each of 300,000 characters a colour and a link of its own, while 4 rows and 10 of history
// hold at most 560 cells. The terminal has to drop looks that no cell uses any more, or its memory
// would grow with the output.
TEST(Emulator, ForgetsColoursThatNothingShows) {
    Emulator terminal(4, 40, 10);
    for (int i = 0; i < 300'000; i++) {
        QByteArray number = QByteArray::number(i);
        // The number is spread over red, green and blue, so the colour read as one number is `i`
        // again.
        terminal.feed("\x1b[38;2;" + QByteArray::number(i >> 16) + ';' + QByteArray::number(i >> 8 & 255) + ';' +
                      QByteArray::number(i & 255) + "m\x1b]8;;https://example.com/" + number + "\x07x\x1b]8;;\x07" +
                      (i % 40 == 39 ? "\r\n" : ""));
    }
    const Screen& screen = terminal.screen();
    // The last number, 299,999, is 39 modulo 40. It fills a row and is followed by a line break,
    // so the cursor is in row 3 and the last character at the end of row 2.
    Cell last = screen.row(2).cells[39];
    EXPECT_EQ(screen.look(last.look).text.number(), 299'999u);
    EXPECT_EQ(screen.link(last), "https://example.com/299999");
    // The bound is far above the 560 cells, which allows clearing up now and then instead of after
    // each character, but far below 300,000.
    EXPECT_LT(screen.looksKept(), 20'000u);
}

TEST(Emulator, TellsTitlesAndCopiesPlainly) {
    Emulator terminal(4, 10);
    QString copied;
    terminal.copy = [&](QString text) { copied = text; };
    // The first title is never finished: the ESC of the second breaks it off. Of the second, 300
    // characters long, 256 remain.
    terminal.feed("\x1b]0;one\ntwo\x1b]2;" + QByteArray(300, 'x') + "\x07");
    EXPECT_EQ(terminal.title(), QString(256, 'x'));
    // `22` puts the title on a stack and `23` takes it back, so "other" is undone.
    terminal.feed("\x1b]0;vim\x07\x1b[22;0;0t\x1b]0;other\x07\x1b[23;0;0t");
    EXPECT_EQ(terminal.title(), "vim");
    // The text to copy arrives as base64 of UTF-8.
    terminal.feed("\x1b]52;c;5Lit5paH\x07");
    EXPECT_EQ(copied, "中文");
    terminal.feed("\x1b]52;c;////\x07");           // no text
    EXPECT_EQ(copied, "中文");
}

TEST(Emulator, PrintsItsOwnNotesBetweenHalfReadSequences) {
    Emulator terminal(4, 20);
    // Ends in the middle of a sequence on purpose. The `1m` that is fed after the note completes
    // it to `\x1b[31m`, so "red" has palette colour 1.
    terminal.feed("abc\x1b[3");
    // The note goes on a row of its own although the cursor is behind "abc". Its ESC is dropped
    // and "[2J" stays as plain text, so a note cannot control the screen.
    terminal.print(u"a note\x1b[2J\n");
    terminal.feed("1mred");
    EXPECT_EQ(shown(terminal), "abc\na note[2J\nred");
    EXPECT_EQ(terminal.screen().look(terminal.screen().row(1).cells[0].look).marks, quint32(Mark::Dim));
    EXPECT_EQ(terminal.screen().look(terminal.screen().row(2).cells[0].look).text, Colour{Colour::Palette | 1});
}

// Those that it knows are not told, and nothing that a program says in them.
TEST(Emulator, TellsSequencesThatItDoesNotKnowOnce) {
    qputenv("QORV_TRACE", "1");
    testing::internal::CaptureStderr();
    Emulator terminal(4, 20);
    // The second round repeats the same sequences and must add no line.
    for (int i = 0; i < 2; i++)
        terminal.feed("\x1b[1;31m\x1b[?25h\x1b(B\x1b]0;title\x07\x1b[?7777h\x1b[>4;2y\x1b]7777;secret\x07\x1bP1|x\x1b\\\x1b[77m");
    // Other tests run in the same process and would be traced too.
    qunsetenv("QORV_TRACE");
    QString told = QString::fromUtf8(testing::internal::GetCapturedStderr());
    // Removes what stands before the message on each line; without the multiline option `^` would
    // match at the first line only.
    told.remove(QRegularExpression("^.*terminal: ", QRegularExpression::MultilineOption));
    // The text of the unknown `]7777` is replaced by dots, so "secret" does not get into the
    // trace.
    EXPECT_EQ(told, "ESC [?7777h\nESC [>4;2y\nESC ]7777;...\nESC P1|\nESC [77m\n");
}
