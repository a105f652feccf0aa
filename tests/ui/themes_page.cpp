/*
 * Writes custom themes as JSON files into the data folder, lets the shared theme library read them
 * and tries out the strips of theme cards with mouse, keys, wheel and scroll bar. What is chosen
 * is read back from the library's keys for light and dark. Library and folder outlast a test, so
 * the fixture cleans up both.
 */
#include "support.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/windows/focus.h"
#include "themes/ThemeLibrary.h"
#include "ui/settings/ThemeStrip.h"
#include "ui/settings/ThemesPage.h"

namespace qorv {
namespace {

using namespace view;

struct ThemesTest : UiTest {
    ~ThemesTest() override {
        library.setScheme("default", {});
        files::removeItem(folder);
    }
    // Theme number i is named "Mine i" and gets the key "custom:i", after its file name. The
    // library has to reload once the files are written, or the strips would not offer them.
    void addThemes(int count) {
        files::makeFolders(folder);
        for (int i = 1; i <= count; i++)
            files::writeAtomic(fill("%1/%2.json", folder, i),
                               fill(R"({"name": "Mine %1", "light": {"ui.accent": "#0080ff"}})", i).toUtf8());
        library.reloadCustomThemes();
    }
    const QString folder = join(dataFolder(), "Themes");
    ThemeLibrary& library = ThemeLibrary::shared();
};

TEST_F(ThemesTest, AreAllOfferedForEachAppearance) {
    addThemes(2);
    library.setScheme("custom:gone", false);
    Probe probe(View(ThemesPage{}).provide(store.get()), {900, 700});
    EXPECT_EQ(probe.texts().count("gone"), 2);     // a label and its text, in the light strip only
    // Two strips, each with a label and its text, make four. The missing theme above makes two,
    // for it is offered only where it is chosen.
    EXPECT_EQ(probe.texts().count("Mine 2"), 4);
    EXPECT_EQ(probe.texts().count("Custom"), 2);
    EXPECT_EQ(probe.texts().count("— Active"), 1);
    // The light strip's label and text come first, so index 2 is the card in the dark strip.
    // Choosing there must leave the light key alone.
    probe.find("Dracula", 2).click();
    EXPECT_EQ(*library.darkKey, "dracula");
    EXPECT_EQ(*library.lightKey, "custom:gone");
}

TEST_F(ThemesTest, AreChosenWithTheArrowKeys) {
    addThemes(9);
    show(ThemeStrip{.dark = false}, {400, 130});
    click("Solarized");
    // More presses than there are cards: the choice stops at the last one instead of starting
    // over, and the strip scrolls along until that card lies wholly in view.
    for (int i = 0; i < 20; i++) press("→");
    EXPECT_EQ(*library.lightKey, "custom:9");
    EXPECT_TRUE(QRectF(0, 0, 400, 130).contains(at("Mine 9")));
    for (int i = 0; i < 20; i++) press("←");
    EXPECT_EQ(*library.lightKey, "default");
}

TEST_F(ThemesTest, ScrollByOneCardForEachNotch) {
    addThemes(3);                                  // six cards of 120 points each, less than two of them out of sight
    // The gap makes the page higher than its window of 300, so it can scroll down once the strip
    // has nothing left to scroll.
    struct Page : Component {
        View body() { return Scroll(VStack({.spacing = 0}, {ThemeStrip{.dark = false}, Gap(10, 400)})); }
    };
    Probe probe(Page{}, {540, 300});
    auto place = [&] { return probe.find("Solarized").frame().topLeft(); };
    QPointF before = place();
    probe.wheel({100, 60}, -1);
    EXPECT_EQ(place() - before, QPointF(-120, 0));
    // Less than a whole card is left after the first notch, so this one goes just to the end of
    // the strip.
    probe.wheel({100, 60}, -1);
    double end = place().x();
    probe.wheel({100, 60}, -1);                    // at its end: now the page moves
    EXPECT_EQ(place().x(), end);
    EXPECT_LT(place().y(), before.y());

    auto bar = probe.find("Scroll bar").frame();
    probe.click(bar.topLeft() + QPointF(2, 5));    // beside the thumb
    EXPECT_EQ(place().x(), before.x());
    // The click has brought the strip back to its start, so the thumb is at the left again and can
    // be gripped there and pulled to the end.
    probe.drag(bar.topLeft() + QPointF(20, 5), bar.topRight() + QPointF(0, 5));
    EXPECT_EQ(place().x(), end);
}

}  // namespace
}  // namespace qorv
