#include "support.h"

#include "platform/paths.h"
#include "store/TerminalManager.h"
#include "support/repository.h"
#include "ui/FileTree.h"
#include "ui/FileTreePanel.h"
#include "ui/TreeRowView.h"

#include <QMenu>

namespace qorv {
namespace {

using namespace view;

struct FileTreeTest : UiTest {
    FileTreeTest() { qorv::fakes().animation = false; }
    void open(const test::Repository& repository) {
        project = std::make_shared<Project>(repository.location());
        store->attach(project);
        store->selectedProjectID.set(project->id);
        project->refresh();
        show(FileTreePanel{.project = project}.provide(store.get()), {240, 600});
        store->window = window.get();
        ASSERT_TRUE(test::waitFor([&] { return project->treeIndex != nullptr; }));
        store->focusTree();
        ASSERT_TRUE(test::waitFor([&] { return store->focusedListID() == "tree"; }));
    }
    QString selected() const { return project->treeSelectedID.peek().value_or("none"); }
    void choose(const QString& row, const QString& item) {
        robot::click(window.get(), at(row), 1, {}, Qt::RightButton);
        ASSERT_TRUE(test::waitFor([] { return QApplication::activePopupWidget(); }));
        auto* menu = QApplication::activePopupWidget();
        const auto actions = menu->actions();
        auto found = std::ranges::find(actions, item, &QAction::text);
        ASSERT_NE(found, actions.end());
        (*found)->trigger();
        menu->close();
        QApplication::processEvents();
    }
    std::shared_ptr<Project> project;
};

TEST_F(FileTreeTest, IsWalkedByArrowKeys) {
    test::Repository repository;
    repository.write("src/app/main.c", "1");
    repository.write("src/app/deep/one.c", "1");
    repository.write("zebra.txt", "1");
    repository.commit("Files");
    open(repository);
    press("↓");
    EXPECT_EQ(selected(), "d:src/app");
    press("→");
    press("→");
    EXPECT_EQ(selected(), "d:src/app/deep");
    press("↓");
    EXPECT_EQ(selected(), "f:src/app/main.c");
    press("←");
    EXPECT_EQ(selected(), "d:src/app");
    press("←");
    EXPECT_FALSE(has("main.c"));
    press("←");
    EXPECT_EQ(selected(), "d:src/app");
}

TEST_F(FileTreeTest, IsFilteredByTyping) {
    test::Repository repository;
    repository.write("src/app/main.c", "1");
    repository.write("src/app/other.c", "1");
    repository.write("zebra.txt", "1");
    repository.commit("Files");
    open(repository);
    robot::type(window.get(), "qqq");
    EXPECT_TRUE(test::waitFor([&] { return has("No files match"); }));
    for (int i = 0; i < 3; i++) press("⌫");        // the keyboard has stayed
    robot::type(window.get(), "app /m*");          // what is in no path goes elsewhere
    EXPECT_EQ(project->treeFilter.peek(), "app/m");
    EXPECT_TRUE(test::waitFor([&] { return selected() == "f:src/app/main.c"; }));
    press("⎋");
    EXPECT_TRUE(test::waitFor([&] { return has("zebra.txt"); }));
    EXPECT_TRUE(has("main.c"));                    // its folders are open now
    EXPECT_EQ(selected(), "f:src/app/main.c");
}

// The file name would cancel what is being typed in the terminal, and run a command.
TEST_F(FileTreeTest, TypesNoControlCharactersIntoTerminals) {
    test::Repository repository;
    const QString keys = "a\x03\rrm -rf x";
    repository.write(keys, "1");
    repository.write("it's.txt", "1");
    QStringList typed;
    store->terminals->send = [&](const QString& text, Project&) { typed += text; };
    open(repository);
    choose("it's.txt", "Insert Path into Terminal");
    EXPECT_EQ(typed.size(), 1);
    choose(shownPath(keys), "Insert Path into Terminal");
    EXPECT_EQ(typed.size(), 1);
    EXPECT_TRUE(*store->toast);
}

TEST_F(FileTreeTest, MovesDeepTreesInLess) {
    auto deep = [](int depth) { return QList<TreeRow>{{.depth = 0}, {.depth = depth}}; };
    EXPECT_EQ(treeIndent({}, 240), 12);
    EXPECT_EQ(treeIndent(deep(1), 240), 12);
    EXPECT_EQ(treeIndent(deep(10), 240), 7);
    EXPECT_EQ(treeIndent(deep(40), 240), 5);
}

}  // namespace
}  // namespace qorv
