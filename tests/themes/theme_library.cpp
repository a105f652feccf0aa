/*
 * Checks a theme library that works on preferences and a folder of its own: choosing a theme for
 * each appearance, reading custom themes from disk, importing and exporting. A choice goes into
 * the preferences, changes the spec and the chrome colours, raises the revision and is announced
 * to listeners. The fixture counts those announcements, and start() makes a new library over the
 * same storage, as a restart would. The last test uses the shared library instead.
 */
#include "themes/ThemeLibrary.h"

#include "platform/drawing/shapes.h"
#include "platform/files/prefs.h"
#include "platform/tasks/background.h"
#include "platform/tasks/error.h"
#include "platform/testing/fakes.h"
#include "platform/text/language.h"
#include "platform/windows/appearance.h"
#include "settings/Settings.h"
#include "support/application.h"
#include "support/folder.h"
#include "themes/ChromeColors.h"
#include "themes/ThemeFile.h"
#include "themes/ThemeSpec.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

// Name and accent go into the JSON as they are, so a test can pass broken bytes on purpose; a
// quote would need its own escape.
QByteArray themeText(const QByteArray& name, const QByteArray& accent) {
    return R"({"name": ")" + name + R"(", "light": {"ui.accent": ")" + accent + R"("}})";
}

// The members build on each other: preferences lie in the folder, settings read the preferences
// and the library takes the settings. Their order here is the order in which they are made.
struct ThemesTest : testing::Test {
    FakesScope fakes;
    test::Folder folder;
    Preferences stored{folder.path("preferences.json")};
    Settings settings{stored};
    std::unique_ptr<ThemeLibrary> library;
    int announced = 0;
    Listening listening = schemeChanged().listen([this] { announced++; });

    void SetUp() override {
        test::application();
        setUsesChinese(false);
        setDesktopAppearance(Appearance::Light);
        setAppearance(Appearance::System);
        start();
        // Setting the appearance and making the library may announce something themselves; tests
        // count from here.
        announced = 0;
    }
    // The new library is made before the old one goes, so for a moment both exist.
    void start() { library = std::make_unique<ThemeLibrary>(settings, folder.path("Themes")); }
    QStringList keys() const {
        QStringList keys;
        for (auto& theme : library->customThemes.peek()) keys << theme.key;
        return keys;
    }
    // The file lies beside the Themes folder, not in it. An empty result means that the import
    // worked.
    QString importProblem(const QByteArray& text) {
        folder.write("new.json", text);
        try {
            library->importTheme(folder.path("new.json"));
            return "";
        } catch (const Error& error) {
            return error.text;
        }
    }
};

TEST_F(ThemesTest, AreChosenForEachAppearance) {
    // Without a second argument the choice is for both appearances; true means dark and false
    // light.
    library->setScheme("solarized", {});
    EXPECT_EQ(*library->spec, builtInThemes()["solarized"]);
    library->setScheme("dracula", true);
    EXPECT_EQ(library->spec->name, "Solarized Light + Dracula Dark");
    // The desktop is light, so the window colour still comes from Solarized although the dark half
    // has changed.
    EXPECT_EQ(library->chrome->window, QColor(0xFDF6E3));
    EXPECT_EQ(library->revision, 2);
    EXPECT_EQ(announced, 2);
    library->setScheme("dracula", true);
    EXPECT_EQ(announced, 2) << "nothing has changed";
    EXPECT_EQ(stored.text("lightColorScheme"), "solarized");
    EXPECT_EQ(stored.text("darkColorScheme"), "dracula");

    start();
    EXPECT_EQ(library->spec->name, "Solarized Light + Dracula Dark");
    EXPECT_EQ(library->canvasTheme(true).background, QColor(0x282A36));
    EXPECT_EQ(library->canvasTheme(false).syntax.size(), 10);
}

TEST_F(ThemesTest, FollowTheDesktopToDark) {
    int rebuilt = 0;
    Reader view([&] { rebuilt++; });
    view.track([&] { return library->chrome->textPrimary; });
    setDesktopAppearance(Appearance::Dark);
    EXPECT_EQ(rebuilt, 1);
    EXPECT_GE(announced, 1);                       // the program's own library may be there, too
    EXPECT_EQ(library->chrome->window, QColor(0x1E1F22));
    EXPECT_TRUE(*library->dark);
    // The revision counts changes of the theme, not switches between its light and dark halves.
    EXPECT_EQ(library->revision, 0) << "the theme is the same";
}

TEST_F(ThemesTest, OfTheFolderAreReadAgain) {
    folder.write("Themes/b.json", themeText("Alpha", "#111"));
    folder.write("Themes/a.JSON", themeText("alpha", "#222"));
    folder.write("Themes/Zoe.json", themeText("", "#333"));
    folder.write("Themes/.hidden.json", themeText("Hidden", "#444"));
    folder.write("Themes/broken.json", "{");
    folder.write("Themes/Notes.txt", themeText("Notes", "#555"));
    EXPECT_FALSE(library->reloadCustomThemes()) << "none of them is the active one";
    // The order goes by name without regard to case, and two equal names by key, so a comes before
    // b. Zoe has an empty name and is listed under that of its file. Hidden, broken and other
    // files are left out.
    EXPECT_EQ(keys(), (QStringList{"custom:a", "custom:b", "custom:Zoe"}));

    library->setScheme("custom:b", false);
    EXPECT_EQ(library->chrome->accent, QColor(0x111111));
    folder.write("Themes/b.json", themeText("Alpha", "#666"));
    library->reloadCustomThemesInBackground();
    ASSERT_TRUE(test::waitFor([&] { return library->chrome->accent == QColor(0x666666); }));

    // A chosen theme outlives its file with the colours last read. Other unknown keys give a theme
    // too: a custom one is named after its key, and anything else is the default.
    folder.remove("Themes/b.json");
    EXPECT_FALSE(library->reloadCustomThemes()) << "what is chosen keeps its colours";
    EXPECT_EQ(library->theme("custom:b").light[ThemeSlot::accent], 0x666666FF);
    EXPECT_EQ(library->theme("custom:Gone").name, "Gone");
    EXPECT_EQ(library->theme("gone"), builtInThemes()["default"]);
}

TEST_F(ThemesTest, AnImportIsNotUndoneByAnOlderReading) {
    // This reading may have seen the folder while it was still empty. Its late result must not
    // replace the list that the import has made, so the keys are watched for a while.
    library->reloadCustomThemesInBackground();
    test::waitFor([] { return backgroundCalls() > 0; });
    EXPECT_EQ(importProblem(themeText("New", "#123")), "");
    EXPECT_FALSE(test::waitFor([&] { return keys() != QStringList{"custom:New"}; }, std::chrono::milliseconds(100)));
}

TEST_F(ThemesTest, ImportedUnderTheSameFileNameLiveSideBySide) {
    const auto import = [&](const QByteArray& name, const QByteArray& accent) {
        folder.write("new.json", themeText(name, accent));
        const auto imported = library->importTheme(folder.path("new.json"));
        return std::tuple(imported.key, imported.replaced);
    };
    // Both names become the file name A-B. The second theme has another name and so gets a number,
    // while a further import under that same name replaces it.
    EXPECT_EQ(import("A/B", "#111"), std::tuple("custom:A-B", false));
    EXPECT_EQ(import("A:B", "#222"), std::tuple("custom:A-B 2", false));
    EXPECT_EQ(import("A:B", "#333"), std::tuple("custom:A-B 2", true));
    EXPECT_EQ(library->theme("custom:A-B").light[ThemeSlot::accent], 0x111111FF);
    EXPECT_EQ(library->theme("custom:A-B 2").light[ThemeSlot::accent], 0x333333FF);

    // A file that can't be read as a theme might be half-finished work, so the import takes
    // another name and leaves it untouched.
    folder.write("Themes/Mine.json", "{ half a theme");
    EXPECT_EQ(import("Mine", "#444"), std::tuple("custom:Mine 2", false));
    EXPECT_EQ(folder.read("Themes/Mine.json"), "{ half a theme");

    // Importing a file that already lies in the Themes folder keeps its key and makes no numbered
    // copy.
    const auto own = library->importTheme(folder.path("Themes/A-B 2.json"));
    EXPECT_EQ(own.key, "custom:A-B 2");
    EXPECT_FALSE(own.replaced);
}

TEST_F(ThemesTest, ThatAreBrokenChangeNothing) {
    EXPECT_EQ(importProblem("{\n  \"light\" {}\n}"), "Not valid JSON (line 2, column 11): expected :.");
    EXPECT_EQ(importProblem("{\"name\": \"\xff\"}"), "Couldn't read the file: it isn't UTF-8 text.");
    EXPECT_EQ(importProblem(QByteArray(2 << 20, ' ')), "Couldn't read the file: it is too large for a theme.");
    EXPECT_THROW(library->importTheme(folder.path("absent.json")), Error);
    // A failed import doesn't even create the folder.
    EXPECT_FALSE(folder.has("Themes"));
    EXPECT_EQ(announced, 0);
}

TEST_F(ThemesTest, ExportedAndImportedHaveTheSameColours) {
    library->setScheme("solarized", false);
    library->setScheme("dracula", true);
    const ThemeSpec before = *library->spec;
    EXPECT_EQ(library->exportTheme(folder.path("mixed")), folder.path("mixed.json"));
    // The path without an ending is completed to mixed.json, which exists by now. Only a path that
    // names the file in full may replace it.
    EXPECT_THROW(library->exportTheme(folder.path("mixed")), Error) << "nobody was asked about replacing mixed.json";
    EXPECT_EQ(library->exportTheme(folder.path("mixed.json")), folder.path("mixed.json"));
    const auto imported = library->importTheme(folder.path("mixed.json"));
    EXPECT_EQ(library->theme(imported.key), before);
}

TEST(SharedThemes, RebuildTheViewsThatReadThem) {
    test::application();
    const FakesScope fakes;
    setAppearance(Appearance::Dark);
    int rebuilt = 0;
    Reader view([&] { rebuilt++; });
    const auto build = [&] { return view.track([] { return chrome().window; }); };
    EXPECT_EQ(build(), QColor(0x1E1F22));
    ThemeLibrary::shared().setScheme("dracula", {});
    EXPECT_EQ(rebuilt, 1);
    EXPECT_EQ(build(), QColor(0x282A36));
    // The shared library and the appearance outlive this test, so both are put back.
    ThemeLibrary::shared().setScheme("default", {});
    setAppearance(Appearance::System);
}

}  // namespace
}  // namespace qorv
