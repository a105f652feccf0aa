/*
 * Turns key events, the keymap's symbols and the words shown to people into one another, with the
 * one-character `Chord` in the middle. An event becomes a chord by way of its text, notation is
 * parsed into one, and what people see is built from one wherever the notation can be read. The
 * same constant tables serve reading and writing, which keeps the two directions in step. Nothing
 * here changes any shared state, so calls may come in any order.
 */
#include "platform/input/keys.h"

#include "platform/input/input.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"

#include <algorithm>
#include <array>
#include <utility>

namespace qorv {

namespace {

struct NamedKey {
    Key key;
    char16_t character;                            // in a `Chord`
    const char16_t* symbol;                        // in the keymap
    const char16_t* shown;                         // to people
};
// Lookups go by key, by character and by symbol and take the first match, so none of these may
// stand in two rows.
constexpr std::array namedKeys{
    NamedKey{Key::Return, 0x000D, u"↩", u"Return"},
    NamedKey{Key::Space, 0x0020, u"Space", u"Space"},
    NamedKey{Key::Tab, 0x0009, u"⇥", u"Tab"},
    NamedKey{Key::Escape, 0x001B, u"⎋", u"Esc"},
    NamedKey{Key::Backspace, 0x007F, u"⌫", u"Backspace"},
    NamedKey{Key::Up, 0xF700, u"↑", u"↑"},
    NamedKey{Key::Down, 0xF701, u"↓", u"↓"},
    NamedKey{Key::Left, 0xF702, u"←", u"←"},
    NamedKey{Key::Right, 0xF703, u"→", u"→"},
    NamedKey{Key::Home, 0xF729, u"↖", u"Home"},
    NamedKey{Key::End, 0xF72B, u"↘", u"End"},
    NamedKey{Key::PageUp, 0xF72C, u"⇞", u"Page Up"},
    NamedKey{Key::PageDown, 0xF72D, u"⇟", u"Page Down"},
    NamedKey{Key::Delete, 0xF728, u"⌦", u"Delete"},
    NamedKey{Key::Insert, 0xF727, u"Insert", u"Insert"},
};
// F1 to F35 take U+F704 to U+F726, which ends just below Insert at U+F727.
constexpr char16_t firstFunctionKey = 0xF704;

struct NamedMod {
    Mod mod;
    char16_t symbol;
};
// `formatShortcut` writes the symbols in the order of these rows.
constexpr std::array namedMods{NamedMod{Mod::Control, u'⌃'}, NamedMod{Mod::Option, u'⌥'}, NamedMod{Mod::Shift, u'⇧'},
                               NamedMod{Mod::Command, u'⌘'}};

std::optional<Mod> modOfSymbol(QChar symbol) {
    for (auto& named : namedMods) {
        if (symbol == named.symbol) return named.mod;
    }
    return {};
}

const NamedKey* keyOfCharacter(const QString& character) {
    auto found = std::ranges::find_if(namedKeys, [&](auto& named) { return character == QChar(named.character); });
    return found == namedKeys.end() ? nullptr : &*found;
}

int functionNumber(const QString& key) {           // 0: none
    if (key.size() != 1) return 0;
    // U+F70F gives 0xF70F - 0xF704 + 1 = 12. An "a" falls far below 1 and Delete, U+F728, gives
    // 37, so both end as 0.
    int number = key[0].unicode() - firstFunctionKey + 1;
    return number >= 1 && number <= 35 ? number : 0;
}

// Cuts the modifiers off the front. The last character is never one: "⌘" alone is a key.
Mods takeMods(QStringView& text) {
    Mods mods;
    while (text.size() >= 2) {
        auto mod = modOfSymbol(text[0]);
        if (!mod) break;
        mods |= *mod;
        text = text.mid(1);
    }
    return mods;
}

QString withMods(Mods mods, const QString& key) {
    QString shown;
    if (mods & Mod::Control) shown += u"Super+";
    if (mods & Mod::Command) shown += u"Ctrl+";
    if (mods & Mod::Option) shown += u"Alt+";
    if (mods & Mod::Shift) shown += u"Shift+";
    return shown + key;
}

}  // namespace

Mods modsOf(Qt::KeyboardModifiers modifiers) {
    Mods mods;
    mods.setFlag(Mod::Shift, modifiers & Qt::ShiftModifier);
    mods.setFlag(Mod::Control, modifiers & Qt::MetaModifier);
    mods.setFlag(Mod::Option, modifiers & Qt::AltModifier);
    mods.setFlag(Mod::Command, modifiers & Qt::ControlModifier);
    return mods;
}

Qt::KeyboardModifiers qtModifiers(Mods mods) {
    Qt::KeyboardModifiers modifiers;
    modifiers.setFlag(Qt::ShiftModifier, mods & Mod::Shift);
    modifiers.setFlag(Qt::MetaModifier, mods & Mod::Control);
    modifiers.setFlag(Qt::AltModifier, mods & Mod::Option);
    modifiers.setFlag(Qt::ControlModifier, mods & Mod::Command);
    return modifiers;
}

QString keyCharacter(Key key) {
    // The function keys close the enum, so one comparison is enough; a key added after F35 would
    // be taken for one of them.
    if (key >= Key::F1) return functionKeyString(int(key) - int(Key::F1) + 1);
    if (key >= Key::Digit1 && key <= Key::Digit9) return QChar(u'1' + int(key) - int(Key::Digit1));
    auto found = std::ranges::find(namedKeys, key, &NamedKey::key);
    return found == namedKeys.end() ? QString() : QString(QChar(found->character));
}

QString functionKeyString(int number) { return QChar(firstFunctionKey + number - 1); }

std::optional<QString> keyText(const InputEvent& event) {
    // Digit keys are known by place, so their text has to come from the layout: where that place
    // types "&", the chord gets "&" and not "1". Shift has a name but no character and ends as
    // nothing.
    bool byName = event.key != Key::None && !(event.key >= Key::Digit1 && event.key <= Key::Digit9);
    QString text = byName ? keyCharacter(event.key) : event.base;
    return text.isEmpty() ? std::nullopt : std::optional(text);
}

std::optional<Chord> chordOf(const InputEvent& event) {
    auto key = keyText(event);
    return key ? std::optional(Chord{*key, event.mods}) : std::nullopt;
}

QString formatShortcut(const QString& key, Mods mods) {
    if (key.isEmpty()) return {};
    QString text;
    for (auto& named : namedMods) {
        if (mods & named.mod) text += QChar(named.symbol);
    }
    if (int number = functionNumber(key)) return text + u'F' + QString::number(number);
    if (auto* named = keyOfCharacter(key)) return text + QString::fromUtf16(named->symbol);
    const QString large = upper(key);              // "ß" would become "SS" and "µ" another letter: what is stored must read back
    return text + (lower(large) == key ? large : key);
}

std::optional<Chord> parseShortcut(const QString& text) {
    QStringView rest = trimBlanks(text);
    Mods mods = takeMods(rest);
    // Has to come before the single character below, which would accept "↩" as a key of its own
    // instead of Return.
    for (auto& named : namedKeys) {
        if (rest == QStringView(named.symbol)) return Chord{QChar(named.character), mods};
    }
    // "F" alone is the letter, "F12" the function key. "F0" and "F36" fall through and are refused
    // below as more than one character.
    if (rest.size() > 1 && rest[0] == u'F') {
        qint64 number = parseInt(rest.mid(1)).value_or(0);
        if (number >= 1 && number <= 35) return Chord{functionKeyString(int(number)), mods};
    }
    if (rest.isEmpty() || countCharacters(rest) != 1) return {};
    return Chord{lower(rest), mods};
}

QString shownKeys(const Chord& chord) { return shownKeys(formatShortcut(chord.key, chord.mods)); }

QString shownKeys(const QString& notation) {
    // Has to be asked first: the parser would take one ⇧ as the modifier and the other as the key.
    if (notation == u"⇧⇧") return say("Double Shift", "双击 Shift");
    auto chord = parseShortcut(notation);
    if (!chord) {                                  // "⌘click"
        QStringView word = notation;
        Mods mods = takeMods(word);
        return withMods(mods, word.toString());
    }
    // People see the replacement: "⌃⇥" reads "Ctrl+Tab", not "Super+Tab".
    if (auto second = secondChord(*chord)) chord = second;
    if (auto* named = keyOfCharacter(chord->key)) return withMods(chord->mods, QString::fromUtf16(named->shown));
    return withMods(chord->mods, formatShortcut(chord->key, {}));
}

std::optional<Chord> secondChord(const Chord& chord) {
    if (chord == Chord{QStringLiteral("f"), Mod::Control | Mod::Command}) return Chord{functionKeyString(11), {}};
    bool offered = chord.key == u"\t" ? !(chord.mods & ~Mods(Mod::Control | Mod::Shift))
                                      : (chord.key == u"." || chord.key == u",") && chord.mods == (Mod::Control | Mod::Shift);
    // Tab and Shift+Tab count as offered too; without this check for Control, plain Tab would turn
    // into Ctrl+Tab.
    if (!offered || !(chord.mods & Mod::Control)) return {};
    // Command takes the place of Control and Shift stays: ⌃⇧⇥ becomes ⇧⌘⇥. The result holds no
    // Control, so it has no second chord in turn.
    return Chord{chord.key, (chord.mods & ~Mods(Mod::Control)) | Mod::Command};
}

}  // namespace qorv
