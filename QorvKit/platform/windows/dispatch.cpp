/*
 * Decides who gets a key press: the focused view, a command of the window, a standard edit such as
 * Copy, or the menu bar. A press is first turned into a list of chords it may stand for, in order
 * of preference; this list differs when a terminal has the keyboard. `dispatchKey` walks that list
 * for a real press. `keysToPress` goes the other way, trying presses through the same translation
 * to find one that reaches a wanted command, so the two must stay in step.
 */
#include "platform/windows/dispatch.h"

#include "platform/input/keytable.h"
#include "platform/windows/focus.h"
#include "platform/windows/menu.h"
#include "platform/windows/window.h"

#include <QApplication>
#include <QKeyEvent>

#include <vector>

namespace qorv {

namespace {

std::optional<StandardEdit> standardEdit(const Chord& chord) {
    // Tested first, because the next line turns away chords with more than Command.
    if (chord == Chord{QStringLiteral("z"), Mod::Command | Mod::Shift}) return StandardEdit::Redo;
    if (chord.mods != Mod::Command || chord.key.size() != 1) return {};
    switch (chord.key[0].unicode()) {
        case u'z': return StandardEdit::Undo;
        case u'x': return StandardEdit::Cut;
        case u'c': return StandardEdit::Copy;
        case u'v': return StandardEdit::Paste;
        case u'a': return StandardEdit::SelectAll;
        default: return {};
    }
}

// On some desktops Qt's text fields have more keys, such as Ctrl+E for the end of the line. Here these run commands, also from a
// field.
bool isForCommands(const Chord& chord) {
    return chord.mods == Mod::Command && chord.key.size() == 1 && chord.key[0].isLetter() && !standardEdit(chord);
}

bool claims(QWidget* view, const Chord& chord, const QKeyEvent& press) {
    if (!view) return false;
    // Our own views answer directly; the question below is for Qt's widgets.
    if (auto* ours = dynamic_cast<KeyView*>(view)) return ours->claims(chord);
    if (isForCommands(chord)) return false;
    // Qt's text fields tell by accepting this question.
    QKeyEvent question(QEvent::ShortcutOverride, press.key(), press.modifiers(), press.nativeScanCode(), press.nativeVirtualKey(),
                       press.nativeModifiers(), press.text(), press.isAutoRepeat());
    // A new event starts out accepted, so without this a view that ignores the question would seem
    // to claim the key.
    question.ignore();
    QCoreApplication::sendEvent(view, &question);
    return question.isAccepted();
}

// Ctrl+Tab also stands for Super+Tab, which desktops keep for themselves.
std::vector<Chord> withFirst(const Chord& pressed) {
    const Chord fullScreen{QStringLiteral("f"), Mod::Control | Mod::Command};
    if (secondChord(fullScreen) == pressed) return {pressed, fullScreen};
    // Swaps Command for Control, so that Command+Tab yields Control+Tab. It is added only if
    // `secondChord` leads from there back to what was pressed.
    Chord first{pressed.key, (pressed.mods & ~Mods(Mod::Command)) | Mod::Control};
    if (pressed.mods & Mod::Command && secondChord(first) == pressed) return {pressed, first};
    return {pressed};
}

// While a terminal has the keyboard, plain Ctrl+key and Alt+key are its program's. Ctrl+Shift+key stands for Command+key, or
// for Command+Shift+key when nothing has Command+key.
std::vector<Chord> fromTerminal(const Chord& pressed, Key key) {
    bool commandOrControl = pressed.mods & (Mod::Command | Mod::Control);
    if (key >= Key::F1) return withFirst(pressed);             // F11 is full screen in other terminals, too
    if (key == Key::Tab) return commandOrControl ? withFirst(pressed) : std::vector<Chord>();
    // An empty list leaves the key to the terminal's program.
    if (pressed.mods == Mod::Command || !commandOrControl) return {};
    if (pressed.mods != (Mod::Command | Mod::Shift)) return {pressed};
    bool byPlace = key >= Key::Digit1 && key <= Key::Digit9;
    // Command+Shift+K gives Command+K, then Command+Shift+K. For the digits 1 to 9 the character
    // comes from the key, as Shift may have changed the one in the chord.
    return {{byPlace ? keyCharacter(key) : pressed.key, Mod::Command}, pressed};
}

Key keyOf(const QString& character) {
    // Searches downwards from the last key; a character that no key has ends at Key::None.
    int key = int(Key::F35);
    while (key > int(Key::None) && keyCharacter(Key(key)) != character) key--;
    return Key(key);
}

}  // namespace

Chord keysToPress(const Chord& wanted, const Window* window, bool heardByView) {
    const auto* view = dynamic_cast<KeyView*>(focusedView(window));
    const bool isDoubleShift = wanted.key == u"⇧";             // no key press, and heard everywhere
    if (!view || !view->isTerminal() || wanted.key.isEmpty() || isDoubleShift) return wanted;
    // The terminal's claim must agree with who is to hear the chord, or no press can bring it
    // there.
    if (view->claims(wanted) != heardByView) return {};
    const auto isTaken = [&](const Chord& chord) {
        return view->claims(chord) || standardEdit(chord) || (window->commands && window->commands(chord));
    };
    const Chord plain = secondChord(wanted).value_or(wanted);
    // For Command+K without a second chord, the plain press yields an empty list in a terminal.
    // With Shift added the list begins with Command+K, so the answer is Command+Shift+K.
    for (const Chord& pressed : {plain, Chord{plain.key, plain.mods | Mod::Shift}}) {
        for (const Chord& chord : fromTerminal(pressed, keyOf(pressed.key))) {
            // Compared before `isTaken`, since the wanted chord is usually taken itself, by its
            // own command. An earlier chord that is taken would swallow the press, so that attempt
            // ends.
            if (chord == wanted) return pressed;
            if (isTaken(chord)) break;
        }
    }
    return {};
}

bool dispatchKey(const InputEvent& event, const QKeyEvent& press) {
    auto pressed = chordOf(event);
    if (!pressed) return false;
    QWidget* focused = event.window ? focusedView(event.window) : QApplication::focusWidget();
    auto* ours = dynamic_cast<KeyView*>(focused);
    bool terminal = ours && ours->isTerminal();
    // Outside a terminal the view is asked once, about the chord as pressed. A terminal is asked
    // about each translated chord in the loop.
    if (!terminal && claims(focused, *pressed, press)) return false;

    for (auto& chord : terminal ? fromTerminal(*pressed, event.key) : withFirst(*pressed)) {
        if (terminal && ours->claims(chord)) return false;
        auto command = event.window && event.window->commands ? event.window->commands(chord) : std::nullopt;
        if (command) {
            if (command->enabled) command->run();
            // A disabled command still ends the search, but the key counts as not taken and goes
            // on to the view.
            return command->enabled;
        }
        if (auto edit = standardEdit(chord)) {
            // Copying nothing must not reach a terminal's program: there Ctrl+Shift+C would interrupt it.
            return perform(focused, *edit) || terminal;
        }
    }
    if (!event.window) return false;
    // Second pass, over the other chords the same press may mean. Here disabled commands are
    // passed over, and standard edits are not tried.
    for (auto& other : otherChords(press)) {
        if (other == *pressed || !event.window->commands) continue;
        for (auto& chord : terminal ? fromTerminal(other, event.key) : withFirst(other)) {
            // Gives up this reading only; the next one is still tried.
            if (terminal && ours->claims(chord)) break;
            const auto command = event.window->commands(chord);
            if (command && command->enabled) return command->run(), true;
        }
    }
    // The menu bar comes last, and not from a terminal, whose program keeps Alt+key.
    return !terminal && openMenu(*event.window, *pressed);
}

}  // namespace qorv
