#include "settings/Keymap.h"

#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>
#include <array>

namespace qorv {

// Copying, closing, quitting and the like. A user who has lost one of these keys can hardly get it back.
static bool isReserved(const Chord& keys) {
    constexpr std::array all{"⌘C", "⌘V", "⌘X", "⌘A", "⌘Z", "⇧⌘Z", "⌘Q", "⌘W", "⌘M", "⌘,", "⌘F", "⌘G", "⇧⌘G", "⌃⌘F", "⌘⇥"};
    const auto pressed = [](const Chord& chord) { return secondChord(chord).value_or(chord); };      // F11 is full screen too
    return std::ranges::any_of(all, [&](const char* reserved) {
        return pressed(*parseShortcut(QString::fromUtf8(reserved))) == pressed(keys);
    });
}

// A key that moves or types something in every list and text must not run a command by itself.
static bool canStandAlone(const QString& key) { return key >= functionKeyString(1) && key <= functionKeyString(35); }

std::optional<QString> shortcutProblem(const QString& key, Mods mods) {
    if (isReserved({key, mods}))
        return fill(say("%1 is kept by the system or for editing.", "%1 留给系统或复制、粘贴、撤销等编辑操作。"), shownKeys(Chord{key, mods}));
    if (mods & (Mod::Command | Mod::Control | Mod::Option) || canStandAlone(key)) return {};
    return say("A shortcut needs Ctrl, Alt or Super, unless it is an F key.", "快捷键要带 Ctrl、Alt 或 Super，F1–F12 等功能键除外。");
}

QString keymapText(const Keymap& keymap) {
    QString text = QString(keymapHeader) + '\n';
    for (const auto& [id, keys] : keymap.asKeyValueRange()) text += id + '=' + keys + '\n';
    return text;
}

Keymap parseKeymap(const QString& text, const QSet<QString>& validIDs) {
    Keymap keymap;
    for (QStringView line : lines(text, Breaks::All)) {
        const auto equals = line.indexOf('=');
        if (equals < 0 || trimBlanks(line).startsWith('#')) continue;
        const QString id = trimBlanks(line.first(equals)).toString();
        const QString keys = trimBlanks(line.sliced(equals + 1)).toString();
        if (!validIDs.contains(id)) continue;
        const auto chord = parseShortcut(keys);
        if (chord || keys.isEmpty()) keymap[id] = chord ? formatShortcut(chord->key, chord->mods) : QString();
    }
    return keymap;
}

}  // namespace qorv
