/*
 * Turns key presses, pointer events and pasted text into the bytes a program in the terminal
 * reads. Both forms of codeOf depend on the Modes that the program has set through its control
 * sequences, so the same key can give different bytes from one moment to the next. Modifiers are
 * first folded into one number, which the helpers then write into the codes. An empty result means
 * that nothing is to be sent.
 */
#include "terminal/KeyCodes.h"

#include "platform/files/paths.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

namespace {

// Super counts for nothing: no code has a place for it.
int modifierNumber(Mods mods) {
    // One more than the sum of the bits, so 1 means no modifier and Shift with Command is 6.
    // Whoever needs the bits takes the one off again.
    return 1 + (mods & Mod::Shift ? 1 : 0) + (mods & Mod::Option ? 2 : 0) + (mods & Mod::Command ? 4 : 0);
}

QByteArray lettered(char letter, int mods, bool isShort) {                    // arrows and F1 to F4
    // The short form has no place for modifiers, so with one the long form is used whatever
    // `isShort` says: Shift+Up is ESC [1;2A.
    if (mods == 1) return QByteArray(isShort ? "\x1bO" : "\x1b[") + letter;
    return "\x1b[1;" + QByteArray::number(mods) + letter;
}

QByteArray numbered(int number, int mods) {
    QByteArray code = "\x1b[" + QByteArray::number(number);
    if (mods != 1) code += ';' + QByteArray::number(mods);
    return code + '~';
}

QByteArray functionKey(int number, int mods) {
    // Taking one off gives the bits, where Shift is the lowest: F15 becomes F3 with 2, and
    // Command+F13 goes from 5 to 6. Beyond F24 the step repeats.
    if (number > 12) return functionKey(number - 12, (mods - 1 | 1) + 1);    // F13 is the same as Shift+F1
    if (number <= 4) return lettered(char('P' + number - 1), mods, true);
    // The codes have gaps, hence a table. It starts at F5 and ends at F12.
    constexpr int codes[] = {15, 17, 18, 19, 20, 21, 23, 24};
    return numbered(codes[number - 5], mods);
}

QByteArray moveKey(char letter, const InputEvent& press, const Modes& modes, bool onAlternate) {
    // Shells know no other word movement; on the alternate screen programs expect what terminfo says.
    const bool isByWord = press.mods == Mod::Option && !onAlternate;
    // The literal is split because f and b are hex digits and would otherwise be read as part of
    // the escape.
    if (isByWord && letter == 'C') return "\x1b" "f";
    if (isByWord && letter == 'D') return "\x1b" "b";
    return lettered(letter, modifierNumber(press.mods), modes.cursorKeys);
}

// By the key, not by what it types: on a Russian layout Ctrl+C types "с".
std::optional<char> controlCode(char16_t base) {
    // The low five bits of a letter are its control code: c is 0x63 and gives 3. Zero is a real
    // code as well, so a key without one returns empty.
    if (base >= 'a' && base <= 'z') return char(base & 0x1F);
    switch (base) {
        case '@': case ' ': case '2': case '`': return 0;
        case '[': case '3': return 0x1B;
        case '\\': case '4': return 0x1C;
        case ']': case '5': return 0x1D;
        case '^': case '6': return 0x1E;
        case '_': case '7': case '/': case '-': return 0x1F;
        case '8': return 0x7F;
        default: return {};
    }
}

QByteArray unusual(char code, int mods) {
    return "\x1b[27;" + QByteArray::number(mods) + ';' + QByteArray::number(int(code)) + '~';
}

QByteArray named(char code, const InputEvent& press, const Modes& modes) {
    // Option alone needs no long code, as a leading ESC can express it. Once another modifier
    // calls for the long code, Option is counted in it: Shift+Return gives ESC [27;2;13~, with
    // Option 27;4;13.
    int mods = modifierNumber(press.mods & ~Mods(Mod::Option));
    QByteArray plain = code == '\r' && modes.newLine ? "\r\n" : QByteArray(1, code);
    if (mods != 1 && modes.moreKeys) return unusual(code, modifierNumber(press.mods));
    return press.mods & Mod::Option ? '\x1b' + plain : plain;
}

}  // namespace

QByteArray codeOf(const InputEvent& press, const Modes& modes, bool onAlternate) {
    const int mods = modifierNumber(press.mods);
    switch (press.key) {
        case Key::Up: return moveKey('A', press, modes, onAlternate);
        case Key::Down: return moveKey('B', press, modes, onAlternate);
        case Key::Right: return moveKey('C', press, modes, onAlternate);
        case Key::Left: return moveKey('D', press, modes, onAlternate);
        case Key::Home: return moveKey('H', press, modes, onAlternate);
        case Key::End: return moveKey('F', press, modes, onAlternate);
        case Key::Insert: return numbered(2, mods);
        case Key::Delete: return numbered(3, mods);
        case Key::PageUp: return numbered(5, mods);
        case Key::PageDown: return numbered(6, mods);
        case Key::Return: return named('\r', press, modes);
        case Key::Escape: return named('\x1b', press, modes);
        case Key::Tab:
            // Comes before `named`, so Shift+Tab stays the same with and without moreKeys.
            if (press.mods & Mod::Shift) return "\x1b[Z";
            return named('\t', press, modes);
        case Key::Backspace: {
            QByteArray code(1, press.mods & Mod::Command ? '\x08' : '\x7f');
            return press.mods & Mod::Option ? '\x1b' + code : code;
        }
        case Key::Shift: return {};
        default: break;
    }
    // Relies on the order of Key: F1 and what follows it have to be the function keys, in
    // sequence.
    if (press.key >= Key::F1) return functionKey(int(press.key) - int(Key::F1) + 1, mods);

    QByteArray code = press.text.toUtf8();
    if (press.mods & Mod::Command && !press.base.isEmpty()) {
        auto control = controlCode(press.base[0].unicode());
        // Command+9 has no control code. With moreKeys it becomes ESC [27;5;57~, otherwise the
        // plain 9 is sent.
        if (!control && modes.moreKeys && press.base[0].unicode() < 128) return unusual(char(press.base[0].unicode()), mods);
        code = control ? QByteArray(1, *control) : press.base.toUtf8();
    }
    if (code.isEmpty() && press.mods & Mod::Option) code = press.base.toUtf8();
    return press.mods & Mod::Option && !code.isEmpty() ? '\x1b' + code : code;
}

QByteArray codeOf(const PointerEvent& event, const Modes& modes) {
    bool moves = event.kind == PointerEvent::Move;
    bool isWanted = !moves ? modes.mouse != MouseReports::None
                           : modes.mouse == MouseReports::Moves ||
                                 (modes.mouse == MouseReports::Drags && event.button != PointerEvent::None);
    if (!isWanted) return {};
    // The low bits are the button, 32 marks a move, and the modifier bits start at 4: dragging
    // with the left button and Shift gives 36.
    int button = event.button + (moves ? 32 : 0) + 4 * (modifierNumber(event.mods) - 1);
    if (modes.longMouse) {
        return "\x1b[<" + QByteArray::number(button) + ';' + QByteArray::number(event.column + 1) + ';' +
               QByteArray::number(event.row + 1) + (event.kind == PointerEvent::Release ? 'm' : 'M');
    }
    // The short form has no letter of its own for a release, so the button is swapped for None
    // while the modifiers stay.
    if (event.kind == PointerEvent::Release) button = button - event.button + PointerEvent::None;
    // 33 + 222 is 255, the most a byte can hold. Farther out the short form cannot name the cell,
    // so nothing is sent.
    if (event.column > 222 || event.row > 222) return {};
    return QByteArray("\x1b[M") + char(32 + button) + char(33 + event.column) + char(33 + event.row);
}

QByteArray typed(const QString& text) {
    QString clean;
    for (qsizetype i = 0; i < text.size(); i++) {
        QChar c = text[i];
        // A CR LF pair is one line end and must not press Return twice.
        if (c == '\n' && i > 0 && text[i - 1] == '\r') continue;
        if (c == '\n' || c == '\r') clean += '\r';
        else if (c == '\t' || !isControl(c.unicode())) clean += c;
    }
    return pathToBytes(clean);
}

QByteArray pasted(const QString& text, const Modes& modes) {
    // Since `typed` drops control characters, the text between the marks cannot contain the end
    // mark itself.
    return modes.pasteMarks ? "\x1b[200~" + typed(text) + "\x1b[201~" : typed(text);
}

}  // namespace qorv
