/*
 * Tests the tabs of the projects, the list of all projects and the colours of their avatars. The
 * place of a drop is first worked out from fixed frames without any view; then the bar is dragged
 * and scrolled in a Probe 900 wide, and the list is driven by keys in a window. Order, selection
 * and what is set aside are read back from the store.
 */
#include "store/Viewing.h"
#include "support.h"

#include "model/Project.h"
#include "ui/controls/ProjectAvatar.h"
#include "ui/frame/AllProjectsList.h"
#include "ui/frame/ProjectTabBar.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using namespace view;
using testing::ElementsAre;

struct ProjectTabs : UiTest {
    ProjectTabs() {
        qorv::fakes().animation = false;
        store->projectGroups.set({});
        store->setAsideProjects.set({});
        store->collapsedProjects.set({});
    }
    // Selects the first project once all are added, so it needs at least one folder.
    void add(const QStringList& folders) const {
        for (const auto& folder : folders) {
            auto project = std::make_shared<Project>(Location::folder(folder));
            store->projects.modify([&](auto& all) { all.append(project); });
        }
        store->selectedProjectID.set(store->projects->first()->id);
    }
    QStringList names() const {
        QStringList names;
        for (const auto& project : store->projects.peek()) names += project->name.peek();
        return names;
    }
    QString selected() const { return store->selectedProject()->name.peek(); }
};

TEST_F(ProjectTabs, AreDroppedWhereTheLineStands) {
    QUuid a = QUuid::createUuid(), b = QUuid::createUuid(), c = QUuid::createUuid();
    auto tab = [](const QString& key, const QUuid& root, bool aside = false) {
        return TopTab{.key = key, .kind = {}, .roots = {root}, .projects = {}, .aside = aside};
    };
    const QList tabs{tab("a", a), tab("b", b), tab("c", c, true)};
    // The tabs are 100 wide with gaps of 4, and a mark stands in the middle of its gap: 112 lies
    // between 110, where a ends, and 114, where b begins.
    const TabFrames frames{
        .tabs = {{"a", {10, 5, 100, 28}}, {"b", {114, 5, 100, 28}}, {"c", {218, 5, 100, 28}}},
        .lessUsed = {500, 7, 80, 24},
    };
    struct {
        QPointF point;
        // The middle of a is at 60, so 61 already means before b. The button takes drops from
        // slightly outside: 497 is 3 to its left and counts, 495 is 5 away and does not.
        TabDrop drop;
    } cases[] = {
        {{20, 10}, {.before = a, .mark = 8}},
        {{61, 10}, {.before = b, .mark = 112}},
        {{230, 10}, {.mark = 216}},                // never before or after one of the less used
        {{497, 2}, {.onLessUsed = true}},
        {{495, 10}, {.mark = 216}},
    };
    for (auto& [point, drop] : cases) EXPECT_EQ(tabDrop(point, tabs, frames), drop) << point.x();
    EXPECT_EQ(tabDrop({20, 10}, {}, frames), TabDrop());
}

TEST_F(ProjectTabs, AreReorderedAndSetAsideByDragging) {
    add({"/one", "/two", "/three"});
    Probe bar(ProjectTabBar{}.provide(store.get()), {900, 38});
    auto at = [&](const QString& tab) { return bar.find(tab).frame().center(); };
    EXPECT_FALSE(bar.has("Less Used"));
    bar.drag(at("three"), at("one") - QPointF(30, 0));
    EXPECT_THAT(names(), ElementsAre("three", "one", "two"));

    bar.press(at("one"));
    // The button for the less used is not there until a drag has begun, so its place can only be
    // asked for after this move.
    bar.move(at("one") + QPointF(20, 0));
    bar.move(at("Less Used"));
    bar.release(at("Less Used"));
    EXPECT_THAT(*store->setAsideProjects, ElementsAre("/one"));
    EXPECT_TRUE(bar.has("Less Used · 1"));
    // Setting a project aside leaves its place in the order alone.
    EXPECT_THAT(names(), ElementsAre("three", "one", "two"));
}

TEST_F(ProjectTabs, ScrollToTheCurrentOne) {
    QStringList folders;
    for (int i = 1; i <= 40; i++) folders += "/repository-" + QString::number(i);
    add(folders);
    Probe bar(ProjectTabBar{}.provide(store.get()), {900, 38});
    EXPECT_GT(bar.find("repository-40").frame().left(), 900);
    Viewing::select(*store, *store->projects->last());
    bar.settle();
    EXPECT_LT(bar.find("repository-40").frame().right(), 900);
    // The wheel moves the bar away from the selected tab, back to the first one.
    bar.wheel({400, 19}, 100);
    EXPECT_GT(bar.find("repository-1").frame().left(), 0);
}

TEST_F(ProjectTabs, AreFoundInTheListOfAllProjects) {
    add({"/src/app", "/src/lib", "/old", "/src/app/vendor/zlib"});
    store->projectGroups.set({"/src"});
    store->setAsideProjects.set({"/old"});
    int closed = 0;
    // Closing is only counted, so the list stays up and the test can go on after each Return.
    show(AllProjectsList{.close = [&] { closed++; }}.provide(store.get()), {320, 480});
    ASSERT_TRUE(test::waitFor([&] { return window->findChild<QWidget*>() && has("vendor/zlib"); }));
    EXPECT_TRUE(has("Less Used"));

    press("↑");                                    // the last one, below the heading
    press("↩");
    EXPECT_EQ(selected(), "old");
    press("⇞");
    press("↓");
    press("↩");
    EXPECT_EQ(selected(), "app");
    // "lib" is found in zlib as well, so the arrows still have somewhere to go.
    robot::type(window.get(), " lib");             // the pick is gone: the first that was found counts
    EXPECT_FALSE(has("old"));
    press("↓");
    press("↓");
    press("↓");
    press("↩");
    EXPECT_EQ(selected(), "zlib");
    robot::type(window.get(), " nowhere");
    EXPECT_TRUE(has("No projects match"));
    press("↩");
    // Three times Return had a project to open and closed the list. The fourth found nothing and
    // must not count; Escape makes it four.
    EXPECT_EQ(closed, 3);
    press("⎋");
    EXPECT_EQ(closed, 4);
}

TEST_F(ProjectTabs, NamesKeepTheirColours) {
    EXPECT_EQ(stableStringHash(""), 5381);
    // The hash starts at 5381 and takes each character as hash * 33 + c: 177670 after "a", 5863208
    // after "b", 193485963 after "c". Longer names overflow into negative numbers and must still
    // get a colour. Another result here would give projects other colours.
    EXPECT_EQ(stableStringHash("abc"), 193485963);
    EXPECT_EQ(avatarColors("abc").from, QColor(0xB57BEE));
    EXPECT_LT(stableStringHash("documentation"), 0);
    EXPECT_EQ(avatarColors("documentation").from, QColor(0x34C8A0));
}

}  // namespace
}  // namespace qorv
