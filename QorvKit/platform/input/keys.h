// Keys and their combinations: the one place where Qt's key numbers, private characters and key names meet.
//
// Command is Ctrl, Option is Alt, Shift is Shift, Control is Super. Nobody else names a `Qt::Key` or a key's number.

#pragma once

#include <QFlags>
#include <QString>

#include <functional>
#include <optional>

class QKeyEvent;
class QWidget;

namespace qorv {

struct InputEvent;

enum class Key {
    None,                                          // a letter or sign: look at what it types
    Return,                                        // the keypad's Enter too
    Tab, Space, Backspace, Delete, Escape,
    Insert, Home, End, PageUp, PageDown, Left, Right, Up, Down,
    Digit1, Digit2, Digit3, Digit4, Digit5, Digit6, Digit7, Digit8, Digit9,    // by place on the board, whatever they type
    Shift,                                         // either of the two
    F1, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12, F13, F14, F15, F16, F17, F18,
    F19, F20, F21, F22, F23, F24, F25, F26, F27, F28, F29, F30, F31, F32, F33, F34, F35,
};

enum class Mod : quint32 { Shift = 0x20000, Control = 0x40000, Option = 0x80000, Command = 0x100000 };
using Mods = QFlags<Mod>;
Q_DECLARE_OPERATORS_FOR_FLAGS(Mods)

Mods modsOf(Qt::KeyboardModifiers);                // Caps Lock and the keypad never count
Qt::KeyboardModifiers qtModifiers(Mods);

// A combination. `key` is one character as typed without modifiers, in lower case; keys that type nothing have a private
// character (U+F700 and up). Empty: no combination.
struct Chord {
    QString key;
    Mods mods;
    bool operator==(const Chord&) const = default;
};
QString keyCharacter(Key);                         // of a `Chord`; empty for None and Shift
QString functionKeyString(int number);             // F1 to F35
std::optional<QString> keyText(const InputEvent&); // the `key` of a key press; nothing for a bare modifier and the like
std::optional<Chord> chordOf(const InputEvent&);

// The notation of the keymap: ⌃ ⌥ ⇧ ⌘ in this order, then the key, as in "⇧⌘K", "⌥F12", "⌘Space".
QString formatShortcut(const QString& key, Mods);
std::optional<Chord> parseShortcut(const QString&);          // symbols in any order; nothing when it cannot be read

// For people: "Ctrl+Shift+K", "Page Up", "Double Shift". Takes the notation too, also with words: "⌘click", "⇧⇧", "⌃⇥".
QString shownKeys(const Chord&);
QString shownKeys(const QString& notation);

// Combinations with Super often belong to the desktop, so some have a second one: Ctrl+Tab does what Super+Tab would.
std::optional<Chord> secondChord(const Chord&);

// What the focused view and its parents do for the Edit menu.
enum class StandardEdit { Undo, Redo, Cut, Copy, Paste, Delete, SelectAll };

// A widget of ours that takes keys derives from this as well. Qt's text fields need nothing.
struct KeyView {
    virtual ~KeyView() = default;
    virtual bool claims(const Chord&) const { return false; }          // true: no command gets it, the view does
    virtual bool isTerminal() const { return false; }                  // plain Ctrl+key belongs to the program in it
    virtual bool canPerform(StandardEdit) const { return false; }
    virtual void perform(StandardEdit) {}
};

// Asks from `focused` upwards and takes the first that can. A text field keeps Undo even when it has nothing to undo:
// otherwise "undo" would roll back files.
bool canPerform(QWidget* focused, StandardEdit);
bool perform(QWidget* focused, StandardEdit);      // false: nobody could

// What a window answers when asked for the command of a combination.
struct KeyCommand {
    bool enabled = true;                           // a disabled one does not take the key
    std::function<void()> run;
};
using KeyCommands = std::function<std::optional<KeyCommand>(const Chord&)>;

}  // namespace qorv
