#include "settings/Keymap.h"

#include "platform/text/language.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

TEST(Keymap, RefusesKeysThatAreNeededElsewhere) {
    setUsesChinese(false);
    const QString bare = "A shortcut needs Ctrl, Alt or Super, unless it is an F key.";
    const std::pair<const char*, std::optional<QString>> cases[]{
        {"K", bare}, {"⇧K", bare}, {"↑", bare}, {"↖", bare},
        {"⌥↑", {}}, {"F5", {}}, {"⇧F5", {}}, {"F35", {}},
        {"⌦", bare}, {"⌘⌦", {}},
        {"⌘C", "Ctrl+C is kept by the system or for editing."},
        {"⌘,", "Ctrl+, is kept by the system or for editing."},
        {"⌘⇥", "Ctrl+Tab is kept by the system or for editing."},
    };
    for (const auto& [keys, problem] : cases) {
        const auto chord = parseShortcut(keys);
        EXPECT_EQ(shortcutProblem(chord->key, chord->mods), problem) << keys;
    }
    EXPECT_EQ(shortcutProblem({}, {}), bare);
}

TEST(Keymap, IsKeptInAFileThatPeopleCanWrite) {
    const QSet<QString> ids{"view.log", "git.commitPush", "term.new"};
    const std::pair<const char*, Keymap> cases[]{
        {"  view.log \t=  ⌘⇧L ", {{"view.log", "⇧⌘L"}}},
        {"view.log=⌘Space\r\n\r\nterm.new =", {{"view.log", "⌘Space"}, {"term.new", ""}}},
        {"view.log=⌘J\nview.log=⌘space\nview.log", {{"view.log", "⌘J"}}},
        {"view.log=⌘J\u2028view.log=⌘=", {{"view.log", "⌘="}}},
        {" # view.log=⌘J\nview.nothing=⌘J\n=⌘J", {}},
    };
    for (const auto& [text, keymap] : cases) EXPECT_EQ(parseKeymap(text, ids), keymap) << text;

    const Keymap keymap{{"view.log", "⌘J"}, {"git.commitPush", ""}};
    EXPECT_EQ(keymapText(keymap), QString(keymapHeader) + "\ngit.commitPush=\nview.log=⌘J\n");
    EXPECT_EQ(parseKeymap(keymapText(keymap), ids), keymap);
}

}  // namespace
}  // namespace qorv
