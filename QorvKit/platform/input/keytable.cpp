#include "platform/input/keytable.h"

#include "platform/tasks/timers.h"
#include "platform/text/text.h"

#include <QKeyEvent>

#include <QtGui/private/qkeymapper_p.h>

#include <algorithm>
#include <array>
#include <bit>
#include <utility>

namespace qorv {

namespace {

// What the main block of a US board types, by the scan codes of X11 and Wayland. For layouts without Latin letters, whose users
// expect Ctrl+K where the K would be.
char16_t latinAt(quint32 scanCode) {
    constexpr std::u16string_view digits = u"1234567890-=", top = u"qwertyuiop[]",
                                  middle = u"asdfghjkl;'`", bottom = u"\\zxcvbnm,./";
    for (auto [first, row] : {std::pair{10u, digits}, {24u, top}, {38u, middle}, {51u, bottom}}) {
        if (scanCode >= first && scanCode < first + row.size()) return row[scanCode - first];
    }
    return 0;
}

// The other half of a US key, for events that were made by a program and know no layout.
char16_t withoutShift(char16_t typed) {
    constexpr std::u16string_view shifted = u"~!@#$%^&*()_+{}|:\"<>?", plain = u"`1234567890-=[]\\;',./";
    auto at = shifted.find(typed);
    return at == shifted.npos ? typed : plain[at];
}

// All that the key can stand for, each with the modifiers that it then has. Later versions of Qt give the number a type.
std::vector<int> possibleKeys(const QKeyEvent& event) {
    std::vector<int> keys;
    for (auto possible : QKeyMapper::possibleKeys(const_cast<QKeyEvent*>(&event))) keys.push_back(std::bit_cast<int>(possible));
    return keys;
}

bool isCombination(const QKeyEvent& event) {
    return bool(event.modifiers() & (Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier));
}

bool isLatin(QChar c) { return c.script() == QChar::Script_Latin || c.script() == QChar::Script_Common; }

// Of the letter typed last, where the window system does not tell.
bool typedLatin = true;

// Of the layout in use. Where it has none, signs too are looked for where a US board has them.
bool hasLatinLetters() {
    constexpr quint32 placeOfA = 38;
    for (int possible : possibleKeys(QKeyEvent(QEvent::KeyPress, Qt::Key_unknown, Qt::NoModifier, placeOfA, 0, 0))) {
        if (possible > 0 && possible <= 0xffff) return isLatin(QChar(possible));
    }
    return typedLatin;
}

Key digitAt(quint32 scanCode, int qtKey) {
    int place = scanCode ? int(scanCode) - 10 : qtKey - Qt::Key_1;
    return place >= 0 && place < 9 ? Key(int(Key::Digit1) + place) : Key::None;
}

constexpr std::array namedKeys{
    std::pair{Qt::Key_Return, Key::Return}, std::pair{Qt::Key_Enter, Key::Return},   std::pair{Qt::Key_Tab, Key::Tab},
    std::pair{Qt::Key_Backtab, Key::Tab},   std::pair{Qt::Key_Space, Key::Space},    std::pair{Qt::Key_Backspace, Key::Backspace},
    std::pair{Qt::Key_Delete, Key::Delete}, std::pair{Qt::Key_Escape, Key::Escape},  std::pair{Qt::Key_Home, Key::Home},
    std::pair{Qt::Key_End, Key::End},       std::pair{Qt::Key_PageUp, Key::PageUp},  std::pair{Qt::Key_PageDown, Key::PageDown},
    std::pair{Qt::Key_Left, Key::Left},     std::pair{Qt::Key_Right, Key::Right},    std::pair{Qt::Key_Up, Key::Up},
    std::pair{Qt::Key_Down, Key::Down},     std::pair{Qt::Key_Shift, Key::Shift},    std::pair{Qt::Key_Insert, Key::Insert},
};

Key namedKey(int qtKey) {
    if (qtKey >= Qt::Key_F1 && qtKey <= Qt::Key_F35) return Key(int(Key::F1) + qtKey - Qt::Key_F1);
    auto found = std::ranges::find(namedKeys, qtKey, &std::pair<Qt::Key, Key>::first);
    return found == namedKeys.end() ? Key::None : found->second;
}

// Shift and "]" arrive as "}". Qt knows the combinations that a real event can stand for; the one that keeps all its modifiers
// names the key itself.
char16_t baseCharacter(const QKeyEvent& event) {
    int key = event.key();
    if (event.modifiers() & Qt::ShiftModifier) {
        int held = (event.modifiers() & ~Qt::KeypadModifier).toInt();
        for (int possible : possibleKeys(event)) {
            if ((possible & int(Qt::KeyboardModifierMask)) == held) key = possible & ~int(Qt::KeyboardModifierMask);
        }
        if (key == event.key()) key = withoutShift(char16_t(key));
    }
    char16_t typed = char16_t(key);
    char16_t latin = isCombination(event) && !isLatin(typed) ? latinAt(event.nativeScanCode()) : 0;
    return latin ? latin : typed;
}

Mods heldAfter(const QKeyEvent& event) {           // a modifier went down or up
    Mods held = modsOf(event.modifiers());
    constexpr std::array keys{std::pair{Qt::Key_Shift, Mod::Shift}, std::pair{Qt::Key_Control, Mod::Command},
                              std::pair{Qt::Key_Alt, Mod::Option}, std::pair{Qt::Key_Meta, Mod::Control}};
    for (auto [key, mod] : keys) {
        if (event.key() == key) held.setFlag(mod, event.type() == QEvent::KeyPress);
    }
    return held;
}

}  // namespace

bool isModifierKey(const QKeyEvent& event) {
    int key = event.key();
    return (key >= Qt::Key_Shift && key <= Qt::Key_ScrollLock) || key == Qt::Key_AltGr || key == Qt::Key_Super_L ||
           key == Qt::Key_Super_R || key == Qt::Key_Hyper_L || key == Qt::Key_Hyper_R;
}

int qtKeyOf(const QString& character) {
    for (auto [qtKey, key] : namedKeys) {
        if (keyCharacter(key) == character) return qtKey;
    }
    for (int number = 1; number <= 35; number++) {
        if (functionKeyString(number) == character) return Qt::Key_F1 + number - 1;
    }
    return upper(character)[0].unicode();
}

std::vector<Chord> otherChords(const QKeyEvent& event) {
    std::vector<Chord> chords;
    for (int possible : possibleKeys(event)) {
        const int key = possible & ~int(Qt::KeyboardModifierMask);
        const auto held = Qt::KeyboardModifiers(possible & int(Qt::KeyboardModifierMask));
        if (key > 0 && key <= 0xffff) chords.push_back({lower(QString(QChar(key))), modsOf(held)});
    }
    // As it was typed, where "." needs Shift.
    if (event.key() <= 0xffff) chords.push_back({lower(QString(QChar(event.key()))), modsOf(event.modifiers())});
    // By its place, where the layout has no digit there without Shift, and brackets only with AltGr.
    constexpr std::u16string_view byPlace = u"1234567890[]";
    const char16_t latin = latinAt(event.nativeScanCode());
    if (latin && (!hasLatinLetters() || (byPlace.contains(latin) && !byPlace.contains(char16_t(event.key())))))
        chords.push_back({QString(QChar(latin)), modsOf(event.modifiers())});
    return chords;
}

InputEvent inputOf(const QKeyEvent& event) {
    InputEvent input{.type = event.type() == QEvent::KeyPress ? InputEvent::KeyDown : InputEvent::KeyUp,
                     .key = namedKey(event.key()),
                     .mods = modsOf(event.modifiers()),
                     .repeat = event.isAutoRepeat(),
                     .time = seconds()};
    if (isModifierKey(event)) {
        input.type = InputEvent::Modifiers;
        input.mods = heldAfter(event);
        return input;
    }
    for (QChar c : event.text()) {
        if (c.isSurrogate() || !isControl(c.unicode())) input.text += c;     // Ctrl+K types U+000B
    }
    if (input.key == Key::Space) input.base = QStringLiteral(" ");
    const char16_t latin = latinAt(event.nativeScanCode());
    if (!isCombination(event) && input.text.size() == 1 && input.text[0].isLetter()) typedLatin = isLatin(input.text[0]);
    const bool isAccent = event.key() >= Qt::Key_Dead_Grave && event.key() <= Qt::Key_Dead_Longsolidusoverlay;
    if (isAccent && isCombination(event) && latin) input.base = QString(QChar(latin));       // it waits for no letter then
    if (input.key != Key::None || event.key() <= 0 || event.key() > 0xffff) return input;
    input.base = lower(QString(QChar(baseCharacter(event))));
    input.key = digitAt(event.nativeScanCode(), event.key());
    return input;
}

}  // namespace qorv
