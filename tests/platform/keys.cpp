/*
 * Checks shortcuts in the notation of the keymap: they are parsed to a chord and formatted back to
 * one fixed spelling, and separately turned into the names people find on their keys.
 */
#include "platform/input/keys.h"

#include "platform/text/language.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

TEST(Shortcuts, AreReadAndWrittenInTheNotationOfTheKeymap) {
    // An empty chord means that the text must be refused; the written form is then empty too.
    struct Case {
        const char16_t* text;
        std::optional<Chord> chord;
        const char16_t* written;
    };
    // Modifiers may come in any order but are written in one: ⌘⇧K is read as k with both and
    // written ⇧⌘K. A modifier sign alone counts as a key. ß, µ and ı stay as they are, since their
    // capitals would be other letters.
    const Case cases[]{
        {u"  ⇧⌘] ", Chord{u"]"_qs, Mod::Shift | Mod::Command}, u"⇧⌘]"},
        {u"⌘⇧K", Chord{u"k"_qs, Mod::Shift | Mod::Command}, u"⇧⌘K"},
        {u"⌥F12", Chord{functionKeyString(12), Mod::Option}, u"⌥F12"},
        {u"F", Chord{u"f"_qs, {}}, u"F"},
        {u"⌘Space", Chord{u" "_qs, Mod::Command}, u"⌘Space"},
        {u"⌘", Chord{u"⌘"_qs, {}}, u"⌘"},
        {u"⌃⇧⇥", Chord{u"\t"_qs, Mod::Control | Mod::Shift}, u"⌃⇧⇥"},
        {u"⌘⌫", Chord{u"\x7f"_qs, Mod::Command}, u"⌘⌫"},
        {u"⌘ß", Chord{u"ß"_qs, Mod::Command}, u"⌘ß"},
        {u"⌥µ", Chord{u"µ"_qs, Mod::Option}, u"⌥µ"},
        {u"ı", Chord{u"ı"_qs, {}}, u"ı"},
        {u"⌘Ö", Chord{u"ö"_qs, Mod::Command}, u"⌘Ö"},
        {u"F0", {}, u""}, {u"F36", {}, u""}, {u"Fx", {}, u""}, {u"⌘space", {}, u""}, {u"", {}, u""}, {u"  ", {}, u""},
    };
    for (auto& [text, chord, written] : cases) {
        auto read = parseShortcut(QString::fromUtf16(text));
        EXPECT_EQ(read, chord) << QString::fromUtf16(text).toStdString();
        EXPECT_EQ(read ? formatShortcut(read->key, read->mods) : QString(), QString::fromUtf16(written));
    }
}

TEST(Shortcuts, AreShownWithTheNamesOnTheKeys) {
    setUsesChinese(false);
    // ⌘ becomes Ctrl. ⌃ becomes Super with F, but Ctrl in ⌃⇧⇥ and ⌃⇧., so the name depends on the
    // whole shortcut.
    const std::pair<const char16_t*, const char*> cases[]{
        {u"⇧⌘K", "Ctrl+Shift+K"}, {u"⌥F12", "Alt+F12"},       {u"⌘click", "Ctrl+click"}, {u"⇧⇧", "Double Shift"},
        {u"⇟", "Page Down"},      {u"⌃⇧⇥", "Ctrl+Shift+Tab"}, {u"⌃⇧.", "Ctrl+Shift+."},  {u"⌃F", "Super+F"},
        {u"", ""},
    };
    for (auto& [notation, shown] : cases) EXPECT_EQ(shownKeys(QString::fromUtf16(notation)), QString::fromUtf8(shown));
}

}  // namespace
}  // namespace qorv
