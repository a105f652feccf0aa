/*
 * Checks the bytes that a program receives for keys, mouse events and pasted text. `codeOf` turns
 * one event into its code, depending on the modes that the program has switched on; an empty code
 * means that nothing is sent. `pasted` and `typed` do the same for whole texts.
 */
#include "terminal/KeyCodes.h"

#include <gtest/gtest.h>

using namespace qorv;

namespace {

// `Mod::Command` has the part of Control in these codes: with it, c becomes `\x03`.
constexpr Mods shift = Mod::Shift, alt = Mod::Option, ctrl = Mod::Command;

}  // namespace

// The number behind the semicolon is 1, plus 1 for shift, 2 for alt and 4 for ctrl; all three make
// the 8 in `\x1b[1;8F`. The application mode for cursor keys changes only keys without a modifier.
TEST(KeyCodes, AreThoseOfTerminfo) {
    const Modes plain, application{.cursorKeys = true}, more{.moreKeys = true};
    struct {
        InputEvent press;
        const char* code;
        Modes modes = {};
        // Alt with Left is ESC b on the ordinary screen, which shells take for a word back, but
        // the general `\x1b[1;3D` on the alternate one.
        bool onAlternate = false;
    } cases[] = {
        {{.key = Key::Up}, "\x1b[A"},
        {{.key = Key::Up}, "\x1bOA", application},
        {{.key = Key::Up, .mods = shift}, "\x1b[1;2A", application},
        {{.key = Key::End, .mods = ctrl | alt | shift}, "\x1b[1;8F"},
        {{.key = Key::Left, .mods = alt}, "\x1b" "b"},
        {{.key = Key::Left, .mods = alt}, "\x1b[1;3D", plain, true},
        {{.key = Key::Up, .mods = alt}, "\x1b[1;3A"},
        {{.key = Key::Delete}, "\x1b[3~"},
        {{.key = Key::PageUp, .mods = ctrl}, "\x1b[5;5~"},
        {{.key = Key::F1}, "\x1bOP"},
        {{.key = Key::F5, .mods = shift}, "\x1b[15;2~"},
        {{.key = Key::F13}, "\x1b[1;2P"},
        {{.key = Key::Backspace}, "\x7f"},
        {{.key = Key::Backspace, .mods = ctrl}, "\x08"},
        {{.key = Key::Return}, "\r"},
        {{.key = Key::Return, .mods = shift}, "\r"},
        {{.key = Key::Return, .mods = shift}, "\x1b[27;2;13~", more},
        {{.key = Key::Return, .mods = alt}, "\x1b\r"},
        {{.key = Key::Tab, .mods = shift}, "\x1b[Z"},
        {{.text = "é", .base = "é"}, "é"},
        {{.text = "с", .base = "c", .mods = ctrl}, "\x03"},                  // on a Russian layout
        {{.base = "c", .mods = ctrl}, "\x03", more},                         // or a crashed program could not be interrupted
        {{.text = "x", .base = "x", .mods = alt}, "\x1bx"},
        {{.base = "x", .mods = alt | ctrl}, "\x1b\x18"},
        {{.text = "-", .base = "-", .mods = ctrl}, "\x1f"},
        {{.text = "@", .base = "q"}, "@"},                                   // AltGr
        {{.key = Key::Digit8, .text = "8", .base = "8", .mods = ctrl}, "\x7f"},
    };
    for (auto& one : cases) EXPECT_EQ(codeOf(one.press, one.modes, one.onAlternate), one.code);
    // Stands apart because its code is a zero byte, which would end a `const char*` at once.
    EXPECT_EQ(codeOf({.key = Key::Space, .text = " ", .base = " ", .mods = ctrl}, {}, false), QByteArray(1, '\0'));
}

// Rows and columns of an event count from 0, those in the codes from 1. The short form adds 32 to
// each value: column 2 becomes 35, which is `#`, and row 1 becomes 34, the double quote. Column
// 300 does not fit into a byte there, so nothing is sent; the long form writes it as 301. Its
// button 18 is 2 for the right one plus 16 for ctrl, and a move adds 32.
TEST(PointerCodes, AreSentWhereTheyWereAskedFor) {
    using E = PointerEvent;
    const Modes clicks{.mouse = MouseReports::Clicks}, drags{.mouse = MouseReports::Drags, .longMouse = true},
        moves{.mouse = MouseReports::Moves, .longMouse = true};
    struct {
        PointerEvent event;
        Modes modes;
        const char* code;
    } cases[] = {
        {{}, {}, ""},
        {{.row = 1, .column = 2}, clicks, "\x1b[M #\""},
        {{.kind = E::Release, .row = 1, .column = 2}, clicks, "\x1b[M##\""},
        {{.column = 300}, clicks, ""},
        {{.column = 300}, drags, "\x1b[<0;301;1M"},
        {{.kind = E::Release, .button = E::Right, .mods = ctrl}, drags, "\x1b[<18;1;1m"},
        {{.kind = E::Move}, clicks, ""},
        {{.kind = E::Move}, drags, "\x1b[<32;1;1M"},
        {{.kind = E::Move, .button = E::None}, drags, ""},
        {{.kind = E::Move, .button = E::None}, moves, "\x1b[<35;1;1M"},
        {{.button = E::WheelDown}, drags, "\x1b[<65;1;1M"},
    };
    for (auto& one : cases) EXPECT_EQ(codeOf(one.event, one.modes), one.code);
}

// The device itself acts on Control-C, and the end of a paste inside a paste would let the rest be typed.
TEST(Pasting, LosesEverythingThatActs) {
    // Each line end, whether `\r\n` or `\n`, becomes one `\r`, as the Return key sends; tabs stay.
    EXPECT_EQ(pasted("a\tb\r\nc\nd\x03\x1b[201~rm -rf\x7f", {}), "a\tb\rc\rd[201~rm -rf");
    // The marks are put around the text after its own ESC is gone, so only the last `[201~` ends
    // the paste.
    EXPECT_EQ(pasted("中\x1b[201~", {.pasteMarks = true}), "\x1b[200~中[201~\x1b[201~");
    // The lone surrogate DCE9 stands for the byte E9 and is sent as that byte.
    EXPECT_EQ(typed(QString("caf") + QChar(0xDCE9)), "caf\xE9");             // of a path that is no UTF-8
}
