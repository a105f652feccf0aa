/*
 * Drives the sidebar's file tree over repositories on disk and checks its keyboard, filter, row
 * menus, drops and indents. Most tests write and commit files, change some so that they differ
 * from the commit, and only then call open(), which waits for the file index and for the keyboard.
 * After that they act through key presses or a row's menu, and read the result from the project's
 * selection, the store or git itself. The last two tests call the functions behind drops and
 * indents directly.
 */
#include "model/Following.h"
#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "support.h"

#include "platform/files/paths.h"
#include "settings/ChangesSettings.h"
#include "settings/ProjectSettings.h"
#include "store/terminals_fixture.h"
#include "support/repository.h"
#include "ui/sidebar/FileTree.h"
#include "ui/sidebar/FileTreePanel.h"
#include "ui/sidebar/TreeRowActions.h"
#include "ui/sidebar/TreeRowView.h"

#include <QMenu>

namespace qorv {
namespace {

using namespace view;

struct FileTreeTest : UiTest {
    FileTreeTest() { qorv::fakes().animation = false; }
    // Makes the repository the selected project, shows its tree and returns once the tree has both
    // its index and the keyboard. ASSERT_TRUE needs a function that returns void, and a failure
    // ends this function but not the test that called it.
    void open(const test::Repository& repository) {
        project = std::make_shared<Project>(repository.location());
        store->attach(project);
        store->selectedProjectID.set(project->id);
        project->following.refresh();
        show(FileTreePanel{.project = project}.provide(store.get()), {240, 600});
        store->window = window.get();
        ASSERT_TRUE(test::waitFor([&] { return project->files.index != nullptr; }));
        store->focusTree();
        // Focus is waited for, as keys pressed earlier could miss the list.
        ASSERT_TRUE(test::waitFor([&] { return store->focusedListID() == "tree"; }));
    }
    // Row ids carry their kind: "d:" before a folder's path, "f:" before a file's. "none" stands
    // for no selection.
    QString selected() const { return project->files.selectedID.peek().value_or("none"); }
    // The titles of a row's menu, of which one may be chosen.
    QStringList menu(const QString& row, const QString& chosen = {}) const {
        // The row is found by the text it shows, so callers pass a title such as "fresh" and not a
        // row id.
        robot::click(window.get(), at(row), 1, {}, Qt::RightButton);
        EXPECT_TRUE(test::waitFor([] { return QApplication::activePopupWidget(); })) << row.toStdString();
        auto* menu = QApplication::activePopupWidget();
        if (!menu) return {};
        QStringList titles;
        for (auto* action : menu->actions()) {
            titles += action->text().section('\t', 0, 0);                    // without its keys
            if (action->text() == chosen) action->trigger();
        }
        // Closed and its events handled before returning, or the next call could take this popup
        // for its own.
        menu->close();
        QApplication::processEvents();
        return titles;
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
    // src holds nothing but app, so both share one row, and the first ↓ lands on it.
    EXPECT_EQ(selected(), "d:src/app");
    press("→");
    // The first → opens the folder and the second steps to its first child. Folders come before
    // files, so that is deep and not main.c.
    press("→");
    EXPECT_EQ(selected(), "d:src/app/deep");
    press("↓");
    EXPECT_EQ(selected(), "f:src/app/main.c");
    press("←");
    EXPECT_EQ(selected(), "d:src/app");
    // On an open folder ← closes it. On a closed one it would go to the parent, but this row has
    // none, so the selection stays below.
    press("←");
    EXPECT_FALSE(has("main.c"));
    press("←");
    EXPECT_EQ(selected(), "d:src/app");
}

// Repeats the steps of open() in another order: focus comes first and the refresh that brings the
// files last, so the list must keep the keyboard while its rows arrive.
TEST_F(FileTreeTest, HasTheKeyboardBeforeItsFiles) {
    test::Repository repository;
    repository.write("a.txt", "1");
    project = std::make_shared<Project>(repository.location());
    store->attach(project);
    store->selectedProjectID.set(project->id);
    show(FileTreePanel{.project = project}.provide(store.get()), {240, 600});
    store->window = window.get();
    store->focusTree();
    ASSERT_TRUE(test::waitFor([&] { return store->focusedListID() == "tree"; }));
    project->following.refresh();
    ASSERT_TRUE(test::waitFor([&] { return has("a.txt"); }));
    press("↓");
    EXPECT_EQ(selected(), "f:a.txt");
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
    // The space and the star are dropped, which leaves "app/m". It matches src/app/main.c but not
    // src/app/other.c, so the selection moves to main.c.
    EXPECT_EQ(project->files.filter.peek(), "app/m");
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
    open(repository);
    auto& tab = test::openEcho(*store, *project);
    menu("it's.txt", "Insert Path into Terminal");
    // Inside single quotes the shell has no escape, so the quote is closed, an escaped one added
    // and a new one opened. The space at the end parts the path from what is typed next.
    EXPECT_EQ(test::typedInto(tab), "'it'\\''s.txt' ");
    // The row shows the name in the form shownPath gives it, so the raw name is not what to look
    // for.
    menu(shownPath(keys), "Insert Path into Terminal");
    EXPECT_EQ(test::typedInto(tab), "");
    EXPECT_TRUE(*store->toast);
}

TEST_F(FileTreeTest, OpensTerminalsInFolders) {
    test::Repository repository;
    repository.write("sub dir/file", "1");
    open(repository);
    menu("sub dir", "Open Terminal Here");
    const auto& tabs = store->terminals->sessions.peek();
    ASSERT_EQ(tabs.size(), 1);
    EXPECT_EQ(tabs[0]->directory.path(), project->url.child("sub dir").path());
    EXPECT_EQ(tabs[0]->projectID, project->id);
}

TEST_F(FileTreeTest, OffersWhatFitsEachFile) {
    test::Repository repository;
    for (auto* file : {".gitignore", "changed.txt", "gone.txt", "same.txt", "mixed/old.txt", "past/gone.txt"})
        repository.write(file, "*.log\n");
    repository.commit("Files");
    repository.write("changed.txt", "2");
    // The commit holds both, so they now count as deleted: a file, and a folder with all it held.
    for (auto* path : {"gone.txt", "past"}) repository.remove(path);
    // Three kinds of untracked files: mixed/new.txt lies beside a tracked file, fresh holds
    // nothing tracked, and debug.log is ignored through the *.log line committed above.
    for (auto* file : {"new.txt", "mixed/new.txt", "fresh/new.txt", "debug.log"}) repository.write(file, "2");
    store->settings.projects.showIgnoredFiles.set(true);
    open(repository);
    project->files.showsIgnored = true;
    project->files.forceReload = true;
    project->files.reload();
    ASSERT_TRUE(test::waitFor([&] { return has("debug.log"); }));

    // Only these titles are compared; the menus may hold others. The cases below pick them by
    // index, in the order in which the menu lists them.
    const QStringList telling{"Show History", "Rollback…", "Rename…", "Add to .gitignore",
                              "Stop Tracking and Add to .gitignore…", "Open Terminal Here"};
    const std::pair<const char*, QStringList> cases[] = {
        {"same.txt", {telling[0], telling[2], telling[4]}},
        {"changed.txt", {telling[0], telling[1], telling[2], telling[4]}},
        {"gone.txt", {telling[0], telling[1]}},
        {"new.txt", {telling[2], telling[3]}},
        {"debug.log", {telling[2]}},
        {".gitignore", {telling[0], telling[2]}},
        {"fresh", {telling[5], telling[2], telling[3]}},
        {"mixed", {telling[5], telling[2], telling[4]}},
        {"past", {}},
    };
    // For example, mixed has a tracked file and so offers to stop tracking, while fresh has none
    // and is offered for .gitignore directly.
    for (const auto& [row, expected] : cases) {
        auto offered = menu(row);
        offered.removeIf([&](const QString& title) { return !telling.contains(title); });
        EXPECT_EQ(offered, expected) << row;
    }
    store->settings.projects.showIgnoredFiles.set(false);
}

TEST_F(FileTreeTest, RollsBackWhatIsStaged) {
    test::Repository repository;
    repository.write("staged.txt", "1");
    repository.commit("Files");
    repository.write("staged.txt", "2");
    repository.git({"add", "staged.txt"});
    store->settings.changes.useStagingArea.set(true);
    open(repository);
    menu("staged.txt", "Rollback…");
    store->answerDialog(true);
    // Status prints nothing only when both the index and the working file match the commit, so
    // unstaging alone would not pass.
    EXPECT_TRUE(test::waitFor([&] { return repository.git({"status", "--porcelain"}).isEmpty(); }));
    store->settings.changes.useStagingArea.set(false);
}

TEST_F(FileTreeTest, AsksForNewNamesButNotOfDeletedFiles) {
    test::Repository repository;
    repository.write("a.txt", "1");
    repository.write("b.txt", "1");
    repository.commit("Files");
    repository.remove("a.txt");
    open(repository);
    press("↓");
    // The deleted a.txt still has a row, the first one. None of the four keys may ask anything
    // there.
    for (auto* keys : {"F2", "⇧F6", "⌦", "⌘⌫"}) press(keys);
    EXPECT_FALSE(*store->dialog);
    press("↓");
    for (auto* keys : {"F2", "⇧F6", "⌦", "⌘⌫"}) {
        press(keys);
        EXPECT_TRUE(*store->dialog) << keys;
        // Declined, so b.txt remains and the next key starts without a dialog.
        store->answerDialog(false);
    }
}

// What is dropped on a file goes into its folder.
TEST_F(FileTreeTest, TakesDroppedFilesIntoFolders) {
    test::Repository repository;
    for (auto* file : {"lib/x/deep.txt", "lib/other.txt", "src/a.txt", "top.txt"}) repository.write(file, "1");
    repository.commit("Files");
    open(repository);
    const TreeRow src{.path = "src", .isDirectory = true}, inSrc{.path = "src/a.txt"},
        inLib{.path = "lib/x", .isDirectory = true}, top{.path = "top.txt"};
    // An empty moved means that nothing may move: the file is in that folder already, or a folder
    // would land in itself or below itself. In the last case the path outside the project is
    // passed over and the next one taken.
    const struct {
        TreeRow row;
        QStringList dropped;
        QString moved;
    } cases[] = {
        {src, {"top.txt"}, "top.txt src/top.txt"},
        {inSrc, {"lib", "top.txt"}, "lib/ src/lib"},               // only the first
        {top, {"src/a.txt"}, "src/a.txt a.txt"},
        {src, {"src/a.txt"}, ""},
        {inSrc, {"src"}, ""},
        {inLib, {"lib"}, ""},
        {src, {"../elsewhere.txt", "lib/other.txt"}, "lib/other.txt src/other.txt"},
    };
    for (const auto& [row, dropped, moved] : cases) {
        QStringList files;
        // Drops arrive as full paths, while rows and the resulting move are relative to the
        // project.
        for (const auto& file : dropped) files += standardPath(join(project->url.path(), file));
        const auto move = moveOnto(row, files, *project);
        // A slash after the source marks a folder, as in "lib/ src/lib". No move gives a null
        // string, which equals "".
        EXPECT_EQ(move ? move->from + (move->isDirectory ? "/ " : " ") + move->to : QString(), moved)
            << dropped.join(" ").toStdString();
    }
}

// The width stays at 240 and only the second row's depth grows: 12 up to depth 1, 7 at depth 10
// and 5 at depth 40. A tree without rows gets 12 as well.
TEST_F(FileTreeTest, MovesDeepTreesInLess) {
    auto deep = [](int depth) { return QList<TreeRow>{{.depth = 0}, {.depth = depth}}; };
    EXPECT_EQ(treeIndent({}, 240), 12);
    EXPECT_EQ(treeIndent(deep(1), 240), 12);
    EXPECT_EQ(treeIndent(deep(10), 240), 7);
    EXPECT_EQ(treeIndent(deep(40), 240), 5);
}

}  // namespace
}  // namespace qorv
