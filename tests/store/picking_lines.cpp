/*
 * Checks the menu items that take changes into a commit, leave them out or stage them, for a
 * clicked change as well as for selected lines. The tests set the click or the selection on the
 * canvas, build the menu from it and run an item, then look at the ticks or at git. As a file can
 * change while its menu is open, RememberedChanges has to find the same change again or report
 * that it is gone.
 */
#include "canvas/CodeScrollContainer.h"
#include "changes_fixture.h"
#include "model/RememberedChanges.h"
#include "model/Ticks.h"
#include "store/PickingLines.h"
#include "store/Viewing.h"
#include "store/committing/Committing.h"

#include <gmock/gmock.h>

using namespace qorv;
using namespace qorv::test;
using testing::ElementsAre;

struct PickingLinesTest : ChangesTest {
    CodeScrollContainer container;

    void show(bool staging) {
        open({{"a", "1\n2\n3\n4\n5\n"}}, {{"a", "one\ntwo\n3\n4\nfive\n"}}, staging);
        container.resize(800, 600);
        store->viewer->attach(container);
        Viewing::updateViewer(*store);
        ASSERT_TRUE(waitFor([&] { return container.canvas->commitTicks.has_value(); }));
    }
    Menu menu() const {
        Menu menu;
        PickingLines::addInclusionItems(*store, menu, *project);
        return menu;
    }
    QStringList titles() const {
        QStringList titles;
        for (const auto& item : menu()) titles.append(item.title);
        return titles;
    }
};

TEST_F(PickingLinesTest, LeavesThemOutOfTheCommit) {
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
    // The selection now covers "one", which is out, and "two", which is still in. Being mixed, it
    // offers both directions.
    container.canvas->select({0, 0}, {1, 2});
    EXPECT_THAT(titles(), ElementsAre("Include Selected Lines in Commit", "Exclude Selected Lines from Commit"));

    project->commitMessage.set("Two");
    Committing::commit(*store);
    settle();
    // Only "two" got in: "one" was left out by selection and "five" by its change.
    EXPECT_EQ(repository.git({"show", "HEAD:a"}), "1\ntwo\n3\n4\n5");
}

// Another program writes the file while the menu is open: what was clicked may have another number by now, or be gone.
TEST_F(PickingLinesTest, MeansWhatTheMenuWasOpenedOn) {
    // A text that is written under the open menu, and where the remembered change and line should
    // be found in it. Empty means that they are gone.
    struct Case {
        QByteArray now;
        std::optional<int> clicked;                // the second of two that were alike
        std::optional<QSet<ChangeLine>> selected;  // the line of the first one
    };
    const QByteArray then = "new\n1\n2\n3\nnew\n4\n5\nend\n";
    const QSet<ChangeLine> first{{false, 0, "new"}};
    // The first text has three changes: "new", "new" again, and "end". With both "new" still
    // standing alone, the second is found, even as number 2 once "two" comes in between. If one is
    // removed or grows to "0", "new", the other could be either, so nothing is found.
    const Case cases[]{
        {then, 1, first},
        {"0\nnew\n1\n2\n3\nnew\n4\n5\nend\n", {}, {}},
        {"new\n1\n2\n3\nnew\n4\n5\n", 1, first},
        {"1\n2\n3\nnew\n4\n5\nend\n", {}, {}},
        {"new\n1\ntwo\n3\nnew\n4\n5\nend\n", 2, first},
    };
    open({{"a", "1\n2\n3\n4\n5\n"}}, {{"a", then}});
    container.resize(800, 600);
    store->viewer->attach(container);
    const auto show = [&](const QByteArray& text) {
        repository.write("a", text);
        refresh(*project);
        Viewing::updateViewer(*store);
        // Waits for the text itself, since the viewer may still show the previous one, and the
        // menu would then be remembered on the wrong lines.
        ASSERT_TRUE(waitFor([&] {
            const auto& document = store->viewer->document.peek();
            return !store->viewer->isLoading.peek() && document && document->isText() &&
                   document->right->lines.join('\n').toUtf8() + '\n' == text;
        }));
    };
    for (const Case& each : cases) {
        show(then);
        const RememberedChanges menu(*store->viewer);
        show(each.now);
        EXPECT_EQ(menu.hunk(1, *store->viewer), each.clicked) << each.now.toStdString();
        EXPECT_EQ(menu.lines(first, *store->viewer), each.selected) << each.now.toStdString();
    }
}

TEST_F(PickingLinesTest, SaysThatTheClickedChangeIsGone) {
    show(false);
    container.canvas->contextHunk = 1;
    const auto leaveOut = menu()[0].run;
    // Takes back "five" alone, so the clicked change number 1 no longer exists, while the first
    // one stays. The item must not fall back on that one.
    repository.write("a", "one\ntwo\n3\n4\n5\n");
    refresh(*project);
    ASSERT_TRUE(waitFor([&] { return store->viewer->hunkCount.peek() == 1; }));
    leaveOut();
    EXPECT_TRUE(project->ticks.choices().leftOut.isEmpty());
    EXPECT_EQ(toast(), RememberedChanges::areGone());
}

TEST_F(PickingLinesTest, StagesThem) {
    show(true);
    container.canvas->select({1, 0}, {1, 3});
    EXPECT_THAT(titles(), ElementsAre("Stage Selected Lines"));
    menu()[0].run();
    settle();
    // ":a" is the file in the index: only the selected "two" is staged, though "one" belongs to
    // the same change.
    EXPECT_EQ(repository.git({"show", ":a"}), "1\ntwo\n3\n4\n5");
}
