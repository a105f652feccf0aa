
#include "platform/drawing/fonts.h"
#include "platform/files/prefs.h"
#include "platform/testing/fakes.h"
#include "platform/text/json.h"
#include "platform/text/language.h"
#include "platform/windows/appearance.h"
#include "settings/ChangesSettings.h"
#include "settings/HistorySettings.h"
#include "settings/LookSettings.h"
#include "settings/ProjectSettings.h"
#include "settings/RegionSettings.h"
#include "settings/TerminalSettings.h"
#include "settings/ToolSettings.h"
#include "settings/ViewerSettings.h"
#include "settings/WindowLayout.h"
#include "support/application.h"
#include "support/folder.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

using WindowLayout::Preset;
using WindowLayout::SizeKey;

struct PreferenceValues : testing::Test {
    test::Folder folder;
    std::unique_ptr<Preferences> stored;
    std::unique_ptr<Settings> settings;

    void SetUp() override { test::application(); }
    Settings& start(const QByteArray& json) {
        settings.reset();
        stored.reset();
        if (!json.isEmpty()) folder.write("preferences.json", json);
        stored = std::make_unique<Preferences>(folder.path("preferences.json"));
        settings = std::make_unique<Settings>(*stored);
        return *settings;
    }
    QJsonObject saved() {
        stored->flush();
        return readJson(folder.read("preferences.json"))->toObject();
    }
};

TEST_F(PreferenceValues, BeginWithTheDefaultsAndSurviveARestart) {
    const QJsonObject first = (start(""), saved());
    EXPECT_EQ(first, (QJsonObject{
        {"appearance", "dark"}, {"lightColorScheme", "default"}, {"darkColorScheme", "default"}, {"fontSize", 12},
        {"uiFontSize", 13}, {"terminalFontSize", 12}, {"unified", false}, {"ignoreWhitespace", false}, {"wrapLines", false},
        {"scrollIntoNextFile", false}, {"markdownFileView", "rendered"}, {"markdownDiffView", "source"},
        {"markdownWebPictures", false}, {"foldUnchanged", false}, {"foldContext", 3}, {"flatList", false},
        {"sidebarWidth", 240}, {"listWidth", 300}, {"terminalHeight", 280}, {"terminalWidth", 460}, {"listHeight", 260},
        {"sidebarHeight", 320}, {"columnWidth", 300}, {"layout", "standard"}, {"shortcuts", QJsonObject()},
        {"sidebarVisible", true}, {"listVisible", true}, {"viewerVisible", true}, {"terminalVisible", false},
        {"commitBoxHeight", 140}, {"commitBoxWidth", 380}, {"logDetailsWidth", 460}, {"followFile", false},
        {"showIgnoredFiles", false}, {"useStagingArea", false}, {"confirmCommitPush", true}, {"prominentScrollbars", false},
        {"autoFetchMinutes", 10}, {"scanDepth", 2}, {"projectTabs", false}, {"authorAvatars", "github"},
        {"logDetails", "all"}, {"branchFavorites", QJsonObject()}, {"gitGraphMaximized", false}, {"gitGraphDetails", true}}));

    settings->tools.editor.set(ExternalEditor{.name = "", .command = "vi %f"});
    settings->terminals.terminalTabs.set(QList<SavedTerminalTab>{{"a", "/a", true}, {"b", "/b"}});
    settings->history.branchFavorites.set({{"repo", {{"main", false}}}});
    settings->tools.shortcuts.set({{"git.push", "⌘ß"}});
    settings->regions.layout.set(Preset::compact);
    settings->history.logDetails.set(Settings::LogDetails::files);
    settings->tools.networkProxy.set("http://me:secret@proxy");
    settings->viewer.diffSplit.set(0.25);
    const QJsonObject second = saved();
    start("");
    EXPECT_EQ(saved(), second);
    EXPECT_EQ(settings->terminals.terminalTabs.peek()->first(), (SavedTerminalTab{"a", "/a", true}));
    EXPECT_EQ(settings->tools.editor.peek()->command, "vi %f");

    settings->tools.editor.set({});
    settings->viewer.diffSplit.set({});
    EXPECT_FALSE(saved().contains("editorName") || saved().contains("editorCommand") || saved().contains("diffSplit"));
}

TEST_F(PreferenceValues, AreHeldToTheirLimits) {
    start(R"({"uiFontSize": 30, "terminalFontSize": 5, "fontSize": 40, "sidebarWidth": 170, "commitBoxHeight": 50,
              "diffSplit": 0.99, "foldContext": -3, "projectsHeight": -20, "logDetailsHeight": "20", "autoFetchMinutes": 15,
              "scanDepth": 9, "appearance": "Light", "authorAvatars": 1, "wrapLines": "true", "codeFontFamily": "",
              "editorName": "x", "editorCommand": "", "shortcuts": {"a": "b", "c": 1},
              "branchFavorites": {"r": {"main": true}}})");
    EXPECT_EQ(*settings->look.uiFontSize, 17);
    EXPECT_EQ(*settings->terminals.terminalFontSize, 9);
    EXPECT_EQ(*settings->viewer.fontSize, 40);
    EXPECT_EQ(*settings->regions.sidebarWidth, 170) << "what is shown has limits, larger letters make it wider";
    EXPECT_EQ(*settings->changes.commitBoxHeight, 96);
    EXPECT_EQ(settings->viewer.diffSplit.peek(), 0.95);
    EXPECT_EQ(*settings->viewer.foldContext, 0);
    EXPECT_EQ(settings->projects.projectsHeight.peek(), 0);
    EXPECT_EQ(settings->history.logDetailsHeight.peek(), std::nullopt);
    EXPECT_EQ(*settings->tools.autoFetchMinutes, 10);
    EXPECT_EQ(*settings->projects.scanDepth, 2);
    EXPECT_EQ(*settings->look.appearance, Appearance::Dark);
    EXPECT_EQ(*settings->history.authorAvatars, Settings::AuthorAvatars::github);
    EXPECT_FALSE(settings->viewer.wrapLines.peek());
    EXPECT_EQ(settings->viewer.codeFontFamily.peek(), std::nullopt);
    EXPECT_EQ(settings->tools.editor.peek(), std::nullopt);
    EXPECT_TRUE(settings->tools.shortcuts->isEmpty()) << "one bad entry spoils them all";
    EXPECT_EQ(*settings->history.branchFavorites, (QMap<QString, QMap<QString, bool>>{{"r", {{"main", true}}}}));

    start(R"({"autoFetchMinutes": 4294967306, "scanDepth": 8, "foldContext": 1e300, "fontSize": 1000000})");
    EXPECT_EQ(*settings->viewer.fontSize, 96);
    EXPECT_EQ(*settings->tools.autoFetchMinutes, 10) << "not by its lower bits: those are 10, too";
    EXPECT_EQ(*settings->projects.scanDepth, 8);
    EXPECT_EQ(*settings->viewer.foldContext, 20);
}

TEST_F(PreferenceValues, OfOldVersionsAreTakenOver) {
    start(R"({"colorScheme": "solarized", "darkColorScheme": "dracula", "lightColorScheme": "",
              "terminalPlacement": "fullWidth", "terminalUnderDiff": true})");
    EXPECT_EQ(*settings->look.lightScheme, "solarized");
    EXPECT_EQ(*settings->look.darkScheme, "dracula");
    EXPECT_EQ(*settings->regions.layout, Preset::terminalBottom);
    const QJsonObject now = saved();
    EXPECT_FALSE(now.contains("terminalPlacement") || now.contains("terminalUnderDiff"));
    EXPECT_EQ(now["layout"], "terminalBottom");

    EXPECT_EQ(*start(R"({"terminalPlacement": "fullwidth", "layout": "Compact"})").regions.layout, Preset::standard);
}

TEST_F(PreferenceValues, KeepTerminalTabsThatCannotBeRead) {
    start(R"({"terminalTabs": "later"})");
    EXPECT_EQ(settings->terminals.terminalTabs.peek(), std::nullopt);
    EXPECT_EQ(saved()["terminalTabs"], "later");

    start(R"({"terminalTabs": [{"project": "a"}, {"project": "b", "directory": "/b", "active": 1}]})");
    EXPECT_EQ(settings->terminals.terminalTabs.peek(), (QList<SavedTerminalTab>{{"b", "/b", false}}));
    EXPECT_EQ(start(R"({"terminalTabs": [{}]})").terminals.terminalTabs.peek(), QList<SavedTerminalTab>());
}

TEST_F(PreferenceValues, StartAnewFromADamagedFileWhichIsKept) {
    start(R"({"uiFontSize": 17,)");
    EXPECT_EQ(*settings->look.uiFontSize, 13);
    QStringList told;
    stored->onProblem([&](const QString& problem) { told << problem; });
    EXPECT_EQ(told.size(), 1);
    EXPECT_EQ(saved()["uiFontSize"], 13);
    EXPECT_EQ(folder.read("preferences.damaged-1.json"), R"({"uiFontSize": 17,)");
}

TEST_F(PreferenceValues, TellThoseWhoReadALength) {
    start("");
    int rebuilt = 0;
    Reader reader([&] { rebuilt++; });
    const auto read = [&] { return reader.track([&] { return settings->regions.size(SizeKey::columnWidth); }); };
    EXPECT_EQ(read(), 300);
    settings->regions.setSize(300, SizeKey::columnWidth);
    settings->regions.setSize(250, SizeKey::sidebarWidth);
    EXPECT_EQ(rebuilt, 0);
    settings->regions.setSize(1000, SizeKey::columnWidth);
    EXPECT_EQ(rebuilt, 1);
    EXPECT_EQ(read(), 1000);
    EXPECT_EQ(settings->regions.sizes(), (QMap<SizeKey, double>{{SizeKey::sidebarWidth, 250}, {SizeKey::listWidth, 300},
                                                              {SizeKey::listHeight, 260}, {SizeKey::terminalHeight, 280},
                                                              {SizeKey::terminalWidth, 460}, {SizeKey::sidebarHeight, 320},
                                                              {SizeKey::columnWidth, 1000}}));
}

TEST_F(PreferenceValues, GrowRegionsWithTheirText) {
    start("");
    setInterfaceSize(16.25);                       // a quarter more than usual
    EXPECT_EQ(settings->regions.size(SizeKey::listWidth), 375);
    EXPECT_EQ(settings->regions.size(SizeKey::listHeight), 325);
    EXPECT_EQ(settings->regions.size(SizeKey::terminalHeight), 280);
    settings->regions.setSize(400, SizeKey::listHeight);
    setInterfaceSize(13);
    EXPECT_EQ(settings->regions.size(SizeKey::listHeight), 320);
}

TEST_F(PreferenceValues, ChooseTheLanguageOfTheNextStart) {
    setUsesChinese(false);
    using enum Settings::Language;
    const std::pair<const char*, Settings::Language> cases[]{{"[\"zh-Hant-TW\"]", chinese},
                                                             {"[\"en-GB\", \"zh-Hans\"]", english},
                                                             {"[]", system},
                                                             {"[1]", system},
                                                             {"\"zh\"", system}};
    for (auto& [list, language] : cases) {
        EXPECT_EQ(start(R"({"AppleLanguages": )" + QByteArray(list) + "}").look.language.peek(), language) << list;
    }

    settings->setLanguage(chinese);
    EXPECT_TRUE(settings->languageNeedsRestart());
    EXPECT_EQ(saved()["AppleLanguages"].toArray(), QJsonArray{"zh-Hans"});
    settings->setLanguage(english);
    EXPECT_FALSE(settings->languageNeedsRestart());
    settings->setLanguage(system);
    EXPECT_FALSE(saved().contains("AppleLanguages"));
    setUsesChinese(true);                          // while the system speaks none of it
    EXPECT_TRUE(settings->languageNeedsRestart());
    EXPECT_EQ(Settings::title(system), "跟随系统");
    EXPECT_EQ(Settings::title(english), "English");
    setUsesChinese(false);
}

TEST_F(PreferenceValues, ForceOrFollowTheAppearance) {
    const FakesScope fakes;
    setDesktopAppearance(Appearance::Light);
    start("").applyAppearance();
    EXPECT_EQ(appearance(), Appearance::Dark);
    settings->look.appearance.set(Appearance::System);
    settings->applyAppearance();
    EXPECT_EQ(appearance(), Appearance::Light);
}

}  // namespace
}  // namespace qorv
