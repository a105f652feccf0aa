/*
 * Drives a terminal view in a window with made-up keys, clicks, wheel turns, drops and composed
 * text, and judges it by what the terminal shows, what the session records or what reaches the
 * clipboard. The fixture runs a shell command that ends in cat -v, so the bytes the view sends
 * come back as readable text. The session and the view don't exist before start(), so a test that
 * needs them calls it first. Bytes fed straight to the emulator bypass that program and stand for
 * its output.
 */
#include "platform/testing/fakes.h"
#include "platform/testing/robot.h"
#include "platform/input/clipboard.h"
#include "platform/windows/focus.h"
#include "platform/windows/window.h"
#include "support/application.h"
#include "terminal/TerminalView.h"
#include "terminal/Tiles.h"
#include "terminal/shown.h"

#include <gtest/gtest.h>

using namespace qorv;
using test::shown;
using test::waitFor;

namespace {

// A terminal with a program that shows each byte it gets, control characters as ^X.
struct View : testing::Test {
    QApplication& application = test::application();
    FakesScope outside;
    Window window{{.size = {700, 300}}};
    std::shared_ptr<TerminalSession> session;
    TerminalView* view = nullptr;
    QStringList opened;

    // Copied text and opened addresses land in the fixture, where a test can read them back.
    // Returning true reports each address as opened.
    View() {
        fakes().clipboard = std::make_shared<QMimeData>();
        fakes().open = [this](const QString& address) {
            opened += address;
            return true;
        };
    }
    // The text stands inside single quotes as the format of a shell printf: a single quote would
    // end it and a percent sign would start a conversion. Callers double their backslashes so that
    // printf, not C++, decodes the escapes.
    void start(const QString& print = {}) {
        // Raw mode without echo hands control bytes to cat and keeps the terminal from showing
        // them a second time. The title is printed after the text, so once it reads "ready" the
        // emulator has taken in the text as well.
        const TerminalStart command{"stty raw -echo; printf '" + print + "\\033]0;ready\\007'; exec cat -v", {}};
        session = std::make_shared<TerminalSession>(std::nullopt, Location::folder("/"), command, std::nullopt);
        view = new TerminalView(session);
        window.setContent(view);
        window.bringForward();
        view->setLook(font(12, Weight::Regular, Design::Mono), {});
        giveFocus(view);
        ASSERT_TRUE(waitFor([&] { return window.isActiveWindow() && session->title.peek() == "ready"; }));
    }
    bool says(const QString& text) const {
        return waitFor([&] { return shown(session->emulator).contains(text); });
    }
    // The point is half-way down the row but at the left edge of a whole column, so a drag from
    // column 5 to column 3 of the next row starts before the sixth character and ends after the
    // third.
    QPointF cell(int row, double column) const {                         // with the font above
        const QSizeF size = view->cell();
        return {10 + column * size.width(), 4 + (row + 0.5) * size.height()};
    }
};

}  // namespace

// A green tick is green, and only what is a picture by itself or asks to be one has colours of its own.
TEST_F(View, DrawsSignsInTheColourOfTheText) {
    Tiles tiles(font(13, Weight::Regular, Design::Mono), 2);
    // The tick is expected as a mask only where this family is installed, so the test holds on
    // machines with and without it.
    const bool hasTextFont = fontForFamily("DejaVu Sans Mono", 13).has_value();
    const std::tuple<const char*, int, Tile::Kind> cases[] = {
        {"\u2714", 1, hasTextFont ? Tile::Mask : Tile::Picture}, {"\u2764\ufe0f", 2, Tile::Picture}, {"\u26a1", 2, Tile::Picture},
        {"\u2192", 1, Tile::Mask}, {"\ue0b0", 1, Tile::Mask}, {"a", 1, Tile::Mask},
    };
    for (const auto& [text, columns, kind] : cases)
        EXPECT_EQ(tiles.tile(QString::fromUtf8(text), columns, Tiles::Plain).kind, kind) << text;
}

TEST_F(View, GivesEveryKeyToTheProgram) {
    start();
    struct {
        const char *keys, *bytes;
    } cases[] = {{"⌘C", "^C"}, {"F7", "^[[18~"}, {"⇧⇥", "^[[Z"}, {"⌥X", "^[x"}, {"↑", "^[[A"}, {"⎋", "^["}};
    // The dot marks where the bytes of a key end. Without it the lone "^[" of Escape would already
    // be found in the "^[x" of an earlier case.
    for (auto& one : cases) {
        robot::press(&window, one.keys);
        robot::type(&window, ".");
        EXPECT_TRUE(says(QString(one.bytes) + ".")) << one.keys << "\n" << shown(session->emulator).toStdString();
    }
    int tab = 0, step = 0;
    session->activateTab = [&](int number) { tab = number; };
    session->cycleTab = [&](int by) { step = by; };
    robot::press(&window, "⇧⌘3");
    robot::press(&window, "⇧⌘⇥");
    EXPECT_EQ(std::pair(tab, step), std::pair(3, -1));
}

TEST_F(View, SelectsCopiesAndPastes) {
    start("some words\\r\\nand https://a.de/b more\\r\\n");
    // Column 7 lies within "words", which fills columns 5 to 9; two clicks take the word and,
    // further down, three take the line.
    robot::click(&window, cell(0, 7), 2);
    robot::press(&window, "⇧⌘C");
    EXPECT_EQ(pastedText(), "words");
    robot::drag(&window, cell(0, 5), cell(1, 3));
    robot::press(&window, "⇧⌘C");
    EXPECT_EQ(pastedText(), "words\nand");
    robot::click(&window, cell(1, 3), 3);
    robot::press(&window, "⇧⌘C");
    EXPECT_EQ(pastedText(), "and https://a.de/b more");

    session->emulator.feed("\x1b[?2004h");
    // The program has asked for bracketed paste, so the text arrives between 200~ and 201~. The
    // control character is dropped and the line feed becomes a carriage return, shown as ^M.
    copyText("one\x03\ntwo");
    robot::press(&window, "⇧⌘V");
    EXPECT_TRUE(says("^[[200~one^Mtwo^[[201~"));

    robot::click(&window, cell(1, 8), 1, Mod::Command);
    EXPECT_EQ(opened, QStringList("https://a.de/b"));
}

TEST_F(View, ScrollsDownAgainAlsoWhereAProgramWantsTheMouse) {
    start();
    session->emulator.feed(QByteArray("a line\r\n").repeated(60));
    robot::scroll(&window, cell(3, 3), {0, 2});
    EXPECT_TRUE(session->scrolledTo);
    // From here on the program asks for mouse events, yet the wheel must still bring a scrolled
    // view back down to the end.
    session->emulator.feed("\x1b[?1000h");
    robot::scroll(&window, cell(3, 3), {0, -2});
    EXPECT_FALSE(session->scrolledTo);
}

// The words stay selected wherever another size puts them, also those that have scrolled off.
TEST_F(View, KeepsWhatIsSelectedInAnotherSize) {
    start("\\033[H");
    for (int i = 0; i < 30; i++)
        session->emulator.feed("a rather long line with 中文 in it, which a narrow window wraps: number " +
                               QByteArray::number(i) + "\r\n");
    robot::scroll(&window, cell(3, 3), {0, 2});
    const auto selected = [&] { return session->selection.text(session->emulator.screen()); };
    // The first drag runs down over several rows, the second backwards within one row.
    for (const auto& [from, to] : {std::pair(cell(1, 23), cell(3, 64)), std::pair(cell(2, 68), cell(2, 55))}) {
        robot::drag(&window, from, to);
        const QString text = selected();
        ASSERT_GT(text.size(), 10);
        // The size of the window at the start comes last, so that the second drag meets the same
        // layout as the first.
        for (const QSize size : {QSize(260, 300), QSize(333, 120), QSize(900, 500), QSize(700, 300)}) {
            window.resize(size);
            EXPECT_EQ(selected(), text) << size.width();
        }
    }
    // With Option the selection is a block. More width leaves its lines whole, but at 260 they
    // wrap and the block can't be kept.
    robot::drag(&window, cell(1, 2), cell(3, 8), Mod::Option);
    const QString block = selected();
    window.resize(900, 300);
    EXPECT_EQ(selected(), block);
    window.resize(260, 300);
    EXPECT_EQ(selected(), "") << "its lines have fallen apart";
    window.resize(700, 300);

    robot::click(&window, cell(2, 4), 3);
    const QString line = selected();
    // Neither a resize to the same size nor new output may disturb the selection.
    window.resize(700, 300);
    session->emulator.feed("more\r\n");
    EXPECT_EQ(selected(), line);
    // This switches to the alternate screen, whose text isn't wrapped anew on a resize but drawn
    // again by the program, so a selection there is dropped.
    session->emulator.feed("\x1b[?1049h\x1b[Hprogram");
    robot::click(&window, cell(0, 2), 2);
    EXPECT_EQ(selected(), "program");
    window.resize(400, 300);
    EXPECT_EQ(selected(), "") << "the program draws it anew";
}

TEST_F(View, TypesDroppedFilesButNoControlCharacters) {
    start();
    bool refused = false;
    session->refusePath = [&] { refused = true; };
    robot::drop(&window, cell(3, 3), {"/tmp/a b", "/etc/passwd"});
    EXPECT_TRUE(says("'/tmp/a b' /etc/passwd"));
    // The literal is split because \x15b would be read as one longer hex escape. One path with a
    // control character refuses the whole drop, so the good path beside it isn't typed either.
    robot::drop(&window, cell(3, 3), {"/tmp/ok", "/tmp/a\x15" "b"});
    EXPECT_TRUE(waitFor([&] { return refused; }));
    EXPECT_FALSE(shown(session->emulator).contains("ok"));
}

TEST_F(View, ScrollsWhatIsThereToScroll) {
    start("\\033[H");
    for (int i = 0; i < 100; i++) session->emulator.feed(QByteArray::number(i) + "\r\n");
    robot::scroll(&window, cell(3, 3), {0, 2});
    EXPECT_TRUE(session->scrolledTo.has_value());
    session->emulator.feed("more\r\n");            // the view stays with its text
    // The text of the topmost visible line, found through scrolledTo, tells whether the view still
    // stands at the same place after the rows were wrapped anew.
    const auto topLine = [&] {
        const Screen& screen = session->emulator.screen();
        QString text;
        for (const Cell& cell : screen.row(screen.rowOf(session->scrolledTo.value_or(0))).cells) text += screen.text(cell);
        return text;
    };
    const QString before = topLine();
    window.resize(window.width() / 2, window.height() - 60);
    EXPECT_TRUE(session->scrolledTo && topLine() == before) << "another size keeps it, too";
    const auto place = session->scrolledTo;
    robot::type(&window, "x");
    EXPECT_TRUE(place && !session->scrolledTo);

    // On the alternate screen, with no mouse events asked for, one turn of the wheel is sent as at
    // least three arrow keys.
    session->emulator.feed("\x1b[?1049h");
    robot::scroll(&window, cell(3, 3), {0, 1});
    EXPECT_TRUE(says("^[[A^[[A^[[A"));
    session->emulator.feed("\x1b[?1000h\x1b[?1006h\x1b[2J\x1b[H");
    // Reports count from one, so row 2 and column 4 become 5;3. Button 65 is the wheel turned
    // down; a click gives a press ending in M and a release ending in m.
    robot::scroll(&window, cell(2, 4), {0, -1});
    EXPECT_TRUE(says("^[[<65;5;3M"));
    robot::click(&window, cell(2, 4));
    EXPECT_TRUE(says("^[[<0;5;3M^[[<0;5;3m"));
}

// The window itself may not know yet that it is on another display.
TEST_F(View, FillsItsCellsAtTheScaleItIsPaintedAt) {
    start("\\033[H" + QString(40, 'W'));
    window.setUpdatesEnabled(false);               // else it would be painted at its own scale in between
    // Paints the view at twice the scale and returns, in the view's own units, the rightmost place
    // near the top whose colour differs from the background.
    const auto endOfInk = [&] {
        QImage picture(view->size() * 2, QImage::Format_RGB32);
        picture.setDevicePixelRatio(2);
        view->render(&picture);
        const QRgb ground = picture.pixel(2, 2);
        int end = 0;
        for (int y = 0; y < 60; y++)
            for (int x = end; x < picture.width(); x++)
                if (picture.pixel(x, y) != ground) end = x;
        return end / 2.0;
    };
    endOfInk();
    QCoreApplication::processEvents();
    // Forty letters fill columns 0 to 39 and the cursor column 40, so the ink ends where column 41
    // begins.
    EXPECT_NEAR(endOfInk(), cell(0, 41).x(), 3) << "behind the cursor";
}

TEST_F(View, SendsOnlyWhatAnInputMethodCommits) {
    start();
    robot::compose("zhong");
    robot::compose({}, "中");
    session->type(".");
    // The sign is E4 B8 AD in UTF-8. cat -v writes a high byte as M- and the byte less 80 hex: 64
    // is d, 38 is 8 and 2D is a hyphen.
    EXPECT_TRUE(says("M-dM-8M--."));
    EXPECT_FALSE(shown(session->emulator).contains("zhong"));
}
