#include "model/CommitLog.h"
#include "settings/HistorySettings.h"
#include "support.h"

#include "support/repository.h"
#include "store/graph/GitGraphModel.h"
#include "store/graph/GraphPopup.h"
#include "ui/graph/CommitGraphList.h"
#include "ui/graph/GraphLayer.h"
#include "view/focus.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using namespace view;
using test::waitFor;

TEST(GraphColumns, ShareTheCardWhateverWasStored) {
    const struct {
        double card;
        std::optional<double> branches, details;
        bool wantsDetails;
        std::vector<double> expected;              // branches, commits, details
    } cases[] = {
        {1000, {}, {}, false, {270, 729, 0}}, {1000, {}, {}, true, {178, 520, 300}}, {750, {}, {}, true, {229, 520, 0}},
        {800, 600, {}, false, {279, 520, 0}}, {800, 50, {}, false, {140, 659, 0}},   {1300, {}, 9000, true, {140, 400, 758}},
        {100, {}, {}, true, {140, 0, 0}},
    };
    for (const auto& [card, branches, details, wantsDetails, expected] : cases) {
        const auto columns = GraphColumns::of(card, branches, details, wantsDetails);
        EXPECT_THAT((std::vector{columns.branches, columns.commits, columns.details}), testing::ElementsAreArray(expected)) << card;
    }
}

TEST(GraphLanes, TakeAThirdOfAWideList) {
    EXPECT_EQ(shownLanes(0, 900), 1);
    EXPECT_EQ(shownLanes(30, 900), 21);
    EXPECT_EQ(shownLanes(5, 900), 5);
    EXPECT_EQ(shownLanes(30, 610), 14);
    EXPECT_EQ(shownLanes(30, 300), 6);             // where the subjects need the room
}

struct Graph : UiTest {
    test::Repository repo;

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
    press("↓");                                    // past the heading
    EXPECT_EQ(store->gitGraph->selectedBranchID.peek(), "ref:refs/heads/main");
    press("↓");
    ASSERT_TRUE(waitFor([&] { return !has("Mend 🐛 it") && has("Begin"); }));
    press("Space");
    EXPECT_TRUE(store->gitGraph->list.peek().favorites.value("refs/heads/old"));
    press("→");
    ASSERT_TRUE(waitFor([&] { return focusedList(window.get()) == "graph"; }));
    press("↩");
    auto* project = store->selectedProject();
    EXPECT_FALSE(store->popup.peek());
    EXPECT_EQ(project->tab.peek(), ProjectTab::log);
    EXPECT_EQ(project->log.query.peek().refs, QStringList("refs/heads/old"));
}

}  // namespace
}  // namespace qorv
