/*
 * Checks the commit graph at three levels: the arithmetic that shares out widths, one row drawn by
 * itself, and the whole layer worked by keys. The width tests are tables of plain calls and need
 * no window. The layer tests share a fixture that fills a small repository, selects it as the
 * project and opens the popup before the layer is shown. What Git has read arrives later, so they
 * wait for text or focus before going on to keys that depend on it.
 */
#include "model/CommitLog.h"
#include "model/Project.h"
#include "settings/HistorySettings.h"
#include "support.h"

#include "support/repository.h"
#include "store/graph/GitGraphModel.h"
#include "store/graph/GraphPopup.h"
#include "ui/graph/GraphLayer.h"
#include "ui/graph/GraphRowView.h"
#include "view/focus.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using namespace view;
using test::waitFor;

TEST(GraphColumns, ShareTheCardWhateverWasStored) {
    // The widths add up to the card less one for each border between shown columns: 1241 gives 248
    // + 691 + 300 = 1239, and 940 without details gives 200 + 739 = 939. A stored width gives way
    // so that the commits keep 400: 600 asked of 800 becomes 399. At 761 the details drop out
    // though they are wanted, and at 100 the branches keep 200 while the commits get nothing.
    const struct {
        double card;
        std::optional<double> branches, details;
        bool wantsDetails;
        std::vector<double> expected;              // branches, commits, details
    } cases[] = {
        {1241, {}, {}, true, {248, 691, 300}}, {940, {}, {}, false, {200, 739, 0}},   {1084, {}, {}, true, {217, 594, 271}},
        {884, {}, {}, true, {200, 461, 221}},  {761, {}, {}, true, {200, 560, 0}},    {3000, {}, {}, true, {270, 2428, 300}},
        {800, 600, {}, false, {399, 400, 0}},  {800, 50, {}, false, {140, 659, 0}},   {1300, {}, 9000, true, {260, 400, 638}},
        {1300, 9000, {}, true, {678, 400, 220}}, {100, {}, {}, true, {200, 0, 0}},
    };
    for (const auto& [card, branches, details, wantsDetails, expected] : cases) {
        const auto columns = GraphColumns::of(card, branches, details, wantsDetails);
        EXPECT_THAT((std::vector{columns.branches, columns.commits, columns.details}), testing::ElementsAreArray(expected))
            << card;
    }
}

TEST(GraphColumns, LeaveTheSubjectsTheirRoom) {
    const struct {
        // With 30 lanes to draw, a narrower list gives up the hash first (691), then the author
        // (461), then the date (300), while the lanes shrink from 8 to 2. Few lanes take no more
        // than they need, 3 for 3, but a row without lanes still counts 1.
        double list;
        int lanes;
        std::vector<double> expected;              // date, author, hash, lanes
    } cases[] = {
        {739, 30, {70, 120, 58, 8}}, {691, 30, {70, 120, 0, 8}}, {594, 30, {70, 120, 0, 6}}, {461, 30, {70, 0, 0, 6}},
        {300, 30, {0, 0, 0, 5}},     {100, 30, {0, 0, 0, 2}},    {739, 3, {70, 120, 58, 3}}, {739, 0, {70, 120, 58, 1}},
    };
    for (const auto& [list, lanes, expected] : cases) {
        const auto columns = GraphRowColumns::of(list, lanes, true);
        EXPECT_THAT((std::vector<double>{columns.date, columns.author, columns.hash, double(columns.lanes)}),
                    testing::ElementsAreArray(expected))
            << list;
    }
}

struct GraphRows : UiTest {};

TEST_F(GraphRows, MarkWhatIsNotPushedInOneColumn) {
    const auto place = [](const QStringList& refs) {
        GraphRowView row{.columns = GraphRowColumns::of(600, 1, true), .unpushed = true, .under = Qt::white};
        row.row.commit = {.hash = "a", .refs = refs, .subject = "Mend"};
        row.onChips = [](const RefChipFrames&) {};
        return Probe(row, {600, 26}).find("Not pushed: on no remote branch yet").frame().x();
    };
    // A row without chips and one with a tag must give the same left edge, or the marks would not
    // line up down the list.
    EXPECT_EQ(place({}), place({"tag: refs/tags/v1"}));
}

struct Graph : UiTest {
    test::Repository repo;

    // The branch is made between the two commits, so "old" ends at "Begin". Choosing it must
    // therefore hide the later commit, which the keyboard test relies on.
    Graph() {
        qorv::fakes().animation = false;
        store->settings.history.gitGraphDetails.set(true);
        repo.commit("Begin", "a", "1\n");
        repo.git({"branch", "old"});
        repo.commit("Mend :bug: it", "b", "2\n");
        auto project = std::make_shared<Project>(repo.location());
        store->projects.modify([&](auto& all) { all.append(project); });
        store->selectedProjectID.set(project->id);
        GraphPopup::show(*store, *project, {});
        show(View(GraphLayer{}).provide(store.get()), {1300, 700});
    }
};

TEST_F(Graph, IsWorkedByKeyboard) {
    ASSERT_TRUE(waitFor([&] { return has("Mend 🐛 it") && has("old") && has("b"); }));
    press("⇥");                                    // to the branches
    ASSERT_TRUE(waitFor([&] { return focusedList(window.get()) == "branches"; }));
    press("↓");
    // The first stop is the header of the section, not a branch, so the keys that follow fold and
    // unfold it.
    EXPECT_EQ(store->gitGraph->selectedBranchID.peek(), "section:local");
    const auto isClosed = [&] { return store->gitGraph->list.peek().closedSections.contains("local"); };
    press("←");
    EXPECT_TRUE(isClosed());
    press("↩");
    EXPECT_FALSE(isClosed());
    press("↓");
    EXPECT_EQ(store->gitGraph->selectedBranchID.peek(), "ref:refs/heads/main");
    press("↓");
    ASSERT_TRUE(waitFor([&] { return !has("Mend 🐛 it") && has("Begin"); }));
    press("Space");
    EXPECT_TRUE(store->gitGraph->list.peek().favorites.value("refs/heads/old"));
    press("→");
    ASSERT_TRUE(waitFor([&] { return focusedList(window.get()) == "graph"; }));
    press("↩");
    // Return in the graph closes the popup and leaves the project on its log, narrowed to the
    // branch chosen before.
    auto* project = store->selectedProject();
    EXPECT_FALSE(store->popup.peek());
    EXPECT_EQ(project->tab.peek(), ProjectTab::log);
    EXPECT_EQ(project->log.query.peek().refs, QStringList("refs/heads/old"));
}

TEST_F(Graph, HasTheKeyboardBeforeItsCommits) {
    ASSERT_TRUE(waitFor([&] { return has("Mend 🐛 it") && has("old"); }));
    press("⇥");
    ASSERT_TRUE(waitFor([&] { return focusedList(window.get()) == "branches"; }));
    // Without commits there is no row to focus, yet the list must still take the keyboard from the
    // branches.
    store->gitGraph->log.peek()->clear();
    store->gitGraph->focusGraph();
    EXPECT_TRUE(waitFor([&] { return focusedList(window.get()) == "graph"; }));
}

}  // namespace
}  // namespace qorv
