/*
 * Checks quick open from typed text to opened file or comparison. A test opens it with a scope,
 * sets a query on the model, and then reads the items or activates one. Files, branches and
 * stashes are read in the background, so a query or Return may come before its results, and
 * results may come after the scope has changed. Opening it again with the same scope closes it,
 * which the tests use to end one round and begin the next.
 */
#include "model/Project.h"
#include "model/ProjectFiles.h"
#include "model/ViewerModel.h"
#include "settings/ProjectSettings.h"
#include "store/Stepping.h"
#include "store/Viewing.h"
#include "store/search/RecentFile.h"
#include "store/search/Search.h"
#include "store/store_fixture.h"

#include <gmock/gmock.h>

using namespace qorv;
using namespace qorv::test;
using testing::ElementsAre;

using Scope = QuickOpenModel::Scope;

struct QuickOpen : StoreTest {
    Repository repository;
    QuickOpenModel& model = *store->quickOpen;

    // Turns each kind of item into one text. Revisions get "? " and local changes "+", so a
    // revision typed as "v" is not taken for a branch "v".
    QStringList shown() const {
        struct {
            QString operator()(const QuickOpenModel::File& file) const { return file.path; }
            QString operator()(const AppCommand& command) const { return command.title; }
            QString operator()(const QuickOpenModel::Ref& ref) const { return ref.ref.shortName; }
            QString operator()(const QuickOpenModel::Revision& revision) const { return "? " + revision.text; }
            QString operator()(const QuickOpenModel::Stash& stash) const { return stash.entry.shortMessage(); }
            QString operator()(const QuickOpenModel::LocalChanges& changes) const { return "+" + QString::number(changes.count); }
        } name;
        QStringList names;
        for (const auto& item : model.items.peek()) names.append(std::visit(name, item));
        return names;
    }
    bool shows(const QStringList& names) const {
        return waitFor([&] { return shown() == names; });
    }
    // Empty when the viewer shows nothing, so "nothing opened" can be compared like a path.
    QString opened() const {
        const auto& request = store->viewer->request.peek();
        return request ? request->path : QString();
    }
};

TEST_F(QuickOpen, ReadsLineNumbers) {
    const std::pair<const char*, QuickOpenModel::Query> cases[] = {
        {" main.c:42 ", {"main.c", LineNumber(42)}},
        {"x:12:3", {"x", LineNumber(12)}},
        {":7", {"", LineNumber(7)}},
        {"a:b", {"a:b"}},
        {"main.c:0", {"main.c:0"}},
        {"main.c:-3", {"main.c:-3"}},
        {"main.c:", {"main.c:"}},
        {"main.c: 42", {"main.c: 42"}},
    };
    for (const auto& [typed, query] : cases) EXPECT_EQ(QuickOpenModel::parse(typed), query) << typed;
}

// However fast it comes, Return opens what was typed, not what an earlier text has found.
TEST_F(QuickOpen, ReturnWaitsForWhatWasTyped) {
    repository.commit("all", "src/main.c", "1\n2\n3\n");
    repository.commit("more", "readme.md", "text\n");
    open(repository);
    Search::toggleQuickOpen(*store, Scope::files);
    model.setQuery("main:2");
    EXPECT_TRUE(shows({"src/main.c"}));

    model.setQuery("read");
    model.activateSelected();
    model.setQuery("rea");                         // typed on: that Return is forgotten
    EXPECT_TRUE(shows({"readme.md"}));
    // The file was found, but the forgotten Return must neither open it nor close the popup.
    EXPECT_EQ(store->popup.peek(), Popup::quickOpen);
    EXPECT_EQ(opened(), "");

    model.setQuery("main:2");
    // At this moment the list may still hold what "rea" found. Opening that would give readme.md
    // instead of src/main.c.
    model.activateSelected();
    EXPECT_TRUE(waitFor([&] { return opened() == "src/main.c"; }));
    EXPECT_FALSE(store->popup.peek());
}

TEST_F(QuickOpen, GoesBackToTheFileBefore) {
    repository.commit("all", "a.txt", "a\n");
    repository.write("changed.txt", "b\n");
    Project& project = open(repository);
    Viewing::openFile(*store, "a.txt", project);
    Viewing::openFile(*store, "changed.txt", project);
    Search::toggleQuickOpen(*store, Scope::recent);
    EXPECT_THAT(shown(), ElementsAre("changed.txt", "a.txt"));         // each once
    // The first entry is the file in sight, so the second is selected, and Return goes back to it.
    EXPECT_EQ(model.selected.peek(), 1);
    model.moveSelection(1);
    EXPECT_EQ(model.selected.peek(), 0);
    // The selection wraps around: from 0, eleven steps back among two entries end at 1.
    model.moveSelection(-11);
    EXPECT_EQ(model.selected.peek(), 1);
}

// Nobody has picked them: the first change after a start, and after a commit that has taken all the others.
TEST_F(QuickOpen, GoesBackToAFileThatShowedByItself) {
    store->settings.projects.followFile.set(true);
    for (auto name : {"a.txt", "b.txt"}) repository.write(name, "1\n");
    repository.commit("All");
    repository.write("a.txt", "2\n");
    Project& project = open(repository);
    EXPECT_EQ(project.files.selectedID.peek(), "f:a.txt");
    Viewing::openFile(*store, "b.txt", project);
    Search::toggleQuickOpen(*store, Scope::recent);
    EXPECT_THAT(shown(), ElementsAre("b.txt", "a.txt"));
    EXPECT_EQ(model.selected.peek(), 1);
    Search::toggleQuickOpen(*store, Scope::recent);

    Stepping::closeViewer(*store);
    Search::toggleQuickOpen(*store, Scope::recent);
    EXPECT_EQ(model.selected.peek(), 0);           // the last one is not in sight any more
    Search::toggleQuickOpen(*store, Scope::recent);

    project.selectedChangeID.set("f:a.txt");
    Viewing::followSelectedChange(*store, project);
    // This commits the last change, so the viewer that follows the changes has nothing left to
    // show and empties itself.
    repository.git({"commit", "-qam", "Two"});
    ASSERT_TRUE(waitFor([&] { return project.allChanges().isEmpty() && !store->viewer->request.peek(); }));
    // The new change shows by itself and must enter the recent files without being picked.
    repository.write("b.txt", "2\n");
    ASSERT_TRUE(waitFor([&] { return store->viewer->request.peek().has_value(); }));
    EXPECT_EQ(store->recent.first().path, "b.txt");
    EXPECT_EQ(project.files.selectedID.peek(), "f:b.txt");
}

TEST_F(QuickOpen, ChangesItsScopeWhileOpen) {
    add("/some/where");
    store->selectedProjectID.set(store->projects.peek().first()->id);
    Search::toggleQuickOpen(*store, Scope::actions);
    model.setQuery("FIND");
    EXPECT_TRUE(shown().contains("Find Action…"));
    EXPECT_FALSE(shown().contains("Go to Line…"));
    model.cycleScope(1);
    EXPECT_EQ(model.scope.peek(), Scope::all);
    // With another scope than the present one the popup stays and switches. The same scope once
    // more closes it.
    Search::toggleQuickOpen(*store, Scope::files);
    EXPECT_EQ(store->popup.peek(), Popup::quickOpen);
    EXPECT_EQ(model.scope.peek(), Scope::files);
    Search::toggleQuickOpen(*store, Scope::files);
    EXPECT_FALSE(store->popup.peek());

    Search::toggleQuickOpen(*store, Scope::files);
    EXPECT_EQ(model.query.peek(), "FIND");         // the last search for a file, but not that for a branch
    Search::toggleQuickOpen(*store, Scope::branches);
    model.setQuery("main");
    Search::toggleQuickOpen(*store, Scope::files);
    EXPECT_EQ(model.query.peek(), "");
}

TEST_F(QuickOpen, ComparesWithBranchesTagsAndCommits) {
    repository.commit("first", "a.txt", "a\n");
    repository.git({"branch", "old"});
    repository.git({"tag", "v1"});
    repository.commit("second", "a.txt", "b\n");
    Project& project = open(repository);
    Search::toggleQuickOpen(*store, Scope::branches);
    model.setQuery("v");                           // while they are still being read
    // The second item is the typed text itself, offered as a revision. It is missing below where
    // the text is empty or is exactly a branch's name.
    EXPECT_TRUE(shows({"v1", "? v"}));
    model.setQuery("");
    EXPECT_THAT(shown(), ElementsAre("main", "old", "v1"));
    model.setQuery("old");
    EXPECT_THAT(shown(), ElementsAre("old"));
    // Git would take a text with leading dashes for an option, so it is not offered as a revision.
    model.setQuery("--all");
    EXPECT_THAT(shown(), ElementsAre());

    // No branch or tag has this name, so activating it takes the text as a revision.
    model.setQuery("HEAD~1");
    model.activateSelected();
    EXPECT_TRUE(waitFor([&] { return project.comparison.peek().has_value(); }));
    EXPECT_EQ(project.comparison.peek()->target, "HEAD~1");
    EXPECT_FALSE(store->popup.peek());
}

TEST_F(QuickOpen, TellsEqualStashesApart) {
    repository.commit("first", "a.txt", "a\n");
    for (const char* text : {"one\n", "two\n"}) {
        repository.write("a.txt", text);
        repository.git({"stash", "push", "--message", "same"});
    }
    Project& project = open(repository);
    Search::toggleQuickOpen(*store, Scope::branches);
    // The branches that arrive late must not end up in the list of stashes.
    Search::toggleQuickOpen(*store, Scope::stashes);       // while the branches are still being read
    EXPECT_TRUE(shows({"same", "same"}));
    // Neither message has "main" in it. The word matches the branch on which the stashes were
    // made.
    model.setQuery("same main");
    EXPECT_THAT(shown(), ElementsAre("same", "same"));
    // Message and branch are the same for both, so the index alone tells which was meant. 1 is the
    // older stash, with "one" in it.
    model.activate(1);
    ASSERT_TRUE(project.comparison.peek() && project.comparison.peek()->stash);
    EXPECT_EQ(project.comparison.peek()->stash->index, 1);
}

// An empty list would say that there are none.
TEST_F(QuickOpen, TellsWhyAListCouldNotBeRead) {
    repository.commit("first", "a.txt", "a\n");
    repository.write("a.txt", "b\n");
    repository.git({"stash"});
    open(repository);
    // Without HEAD, Git no longer takes the folder for a repository, so each of the three lists
    // fails to load.
    repository.remove(".git/HEAD");
    for (const auto scope : {Scope::branches, Scope::stashes, Scope::files}) {
        Search::toggleQuickOpen(*store, scope);
        if (scope == Scope::files) model.setQuery("a");
        EXPECT_TRUE(waitFor([&] { return model.problem->contains("not a git repository"); })) << int(scope);
    }
    // Actions do not come from Git, so the problem of the scope before must be gone.
    Search::toggleQuickOpen(*store, Scope::actions);
    EXPECT_EQ(model.problem.peek(), "");
}
