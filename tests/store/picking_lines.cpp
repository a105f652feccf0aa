#include "canvas/CodeScrollContainer.h"
#include "changes_fixture.h"
#include "store/committing/Committing.h"

#include <gmock/gmock.h>

using namespace qorv;
using namespace qorv::test;
using testing::ElementsAre;

struct PickingLines : ChangesTest {
    CodeScrollContainer container;

    void show(bool staging) {
        open({{"a", "1\n2\n3\n4\n5\n"}}, {{"a", "one\ntwo\n3\n4\nfive\n"}}, staging);
        container.resize(800, 600);
        store->viewer->attach(container);
        store->updateViewer();
        ASSERT_TRUE(waitFor([&] { return container.canvas->commitTicks.has_value(); }));
    }
    Menu menu() const {
        Menu menu;
        store->addInclusionItems(menu, *project);
        return menu;
    }
    QStringList titles() const {
        QStringList titles;
        for (const auto& item : menu()) titles.append(item.title);
        return titles;
    }
};

TEST_F(PickingLines, LeavesThemOutOfTheCommit) {
    show(false);
    EXPECT_TRUE(titles().isEmpty());
    container.canvas->contextHunk = 1;
    EXPECT_THAT(titles(), ElementsAre("Exclude This Change from Commit"));
    menu()[0].run();
    EXPECT_THAT(titles(), ElementsAre("Include This Change in Commit"));
    EXPECT_EQ(container.canvas->commitTicks, (CommitTicks{true, {4}, {4}}));

    container.canvas->select({0, 0}, {0, 3});
    EXPECT_THAT(titles(), ElementsAre("Exclude Selected Lines from Commit"));
    menu()[0].run();
    container.canvas->select({0, 0}, {1, 2});
    EXPECT_THAT(titles(), ElementsAre("Include Selected Lines in Commit", "Exclude Selected Lines from Commit"));

    project->commitMessage.set("Two");
    Committing::commit(*store);
    settle();
    EXPECT_EQ(repository.git({"show", "HEAD:a"}), "1\ntwo\n3\n4\n5");
}

TEST_F(PickingLines, StagesThem) {
    show(true);
    container.canvas->select({1, 0}, {1, 3});
    EXPECT_THAT(titles(), ElementsAre("Stage Selected Lines"));
    menu()[0].run();
    settle();
    EXPECT_EQ(repository.git({"show", ":a"}), "1\ntwo\n3\n4\n5");
}
