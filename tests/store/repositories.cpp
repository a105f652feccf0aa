#include "git/Git.h"
#include "model/Following.h"
#include "model/Project.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/prefs.h"
#include "platform/input/clipboard.h"
#include "platform/text/language.h"
#include "store/AddingProjects.h"
#include "store/NestedRepositories.h"
#include "store/RemovingProjects.h"
#include "store/Tabs.h"
#include "store/Viewing.h"
#include "store/store_fixture.h"
#include "store/terminals_fixture.h"

#include <gmock/gmock.h>

using namespace qorv;
using namespace qorv::test;
using testing::ElementsAre;

// Repositories come into the list, and leave it.
struct Repositories : StoreTest {
    const Folder place;

    Repositories() { setUsesChinese(false); }
    ~Repositories() { settle(); }

    Location make(const QString& name) const {
        place.write(name + "/file.txt", "");
        Git::run({"init"}, Location::folder(place.path(name)));
        return Location::folder(place.path(name));
    }
    void settle() const {
        EXPECT_TRUE(waitFor([&] {
            return backgroundCalls() == 0 && std::ranges::none_of(store->projects.peek(), [](const auto& project) {
                       return !project->hasLoaded.peek() && !project->isDormant && !project->url.isRemote();
                   });
        }));
    }
    void addAndSettle(const QStringList& names) const {
        QList<Location> places;
        for (const auto& name : names) places.append(Location::folder(place.path(name)));
        bool saved = false;
        const auto saving = store->projects.onWrite([&](const auto&) { saved = true; });
        store->toast.set({});
        AddingProjects::addFolders(*store, places);
        QCoreApplication::processEvents();
        settle();
    }
    QStringList names() const {
        QStringList names;
        for (const auto& key : keys()) names.append(key.startsWith(place.path()) ? key.mid(place.path().size() + 1) : key);
        return names;
    }
    QString selected() const { return store->selectedProject() ? store->selectedProject()->name.peek() : QString(); }
    QString toast() const { return store->toast.peek().value_or(""); }
};

TEST_F(Repositories, OfAFolderStandTogether) {
    for (auto name : {"g/two", "g/in/ten", "g/one"}) make(name);
    addAndSettle({"g"});
    EXPECT_THAT(names(), ElementsAre("g/in/ten", "g/one", "g/two"));
    EXPECT_EQ(store->projectGroups.peek(), QStringList{place.path("g")});
    EXPECT_EQ(selected(), "ten");

    Viewing::select(*store, *store->projects.peek().last());
    addAndSettle({"g"});                           // nothing new
    EXPECT_EQ(names().size(), 3);
    EXPECT_EQ(store->projectGroups.peek().size(), 1);
    EXPECT_EQ(selected(), "ten");

    make("g/three");
    NestedRepositories::refreshGroup(*store, place.path("g"));
    EXPECT_TRUE(waitFor([&] { return toast() == "Added 1 repository found in the folder"; }));
    EXPECT_EQ(names().last(), "g/three");
}

TEST_F(Repositories, AreFoundFromWhateverLiesInThem) {
    make("a");
    place.write("a/deep/down/x.txt", "");
    place.write("plain/x.txt", "");
    addAndSettle({"plain", "a/deep/down/x.txt", "gone"});
    EXPECT_THAT(names(), ElementsAre("a"));
    EXPECT_TRUE(store->projectGroups.peek().isEmpty());
    EXPECT_EQ(toast(), "");

    store->projects.peek().first()->isDerived.set(true);
    addAndSettle({"a/deep"});
    EXPECT_FALSE(store->projects.peek().first()->isDerived.peek());
    EXPECT_EQ(preferences().list("projects"), QJsonArray{place.path("a")});

    addAndSettle({"gone"});
    EXPECT_EQ(toast(), "");
    addAndSettle({"plain"});
    EXPECT_EQ(toast(), "No Git repository found there");
    make("plain/b");
    addAndSettle({"plain/x.txt"});                 // and not what lies beside it
    EXPECT_THAT(names(), ElementsAre("a"));
    EXPECT_EQ(toast(), "No Git repository found there");
    AddingProjects::reportNoRepository(*store, Location::folder(place.path("tpyo/a")));    // as typed in a terminal
    EXPECT_TRUE(test::waitFor([&] { return toast() == "“" + place.path("tpyo/a") + "” does not exist"; }));
}

// A repository of another user, as Git sees it.
TEST_F(Repositories, ThatGitRefusesSayHowToTrustThem) {
    fakes().clipboard = std::make_shared<QMimeData>();
    make("it's");
    setenv("GIT_TEST_ASSUME_DIFFERENT_OWNER", "1", 1);
    addAndSettle({"it's"});
    unsetenv("GIT_TEST_ASSUME_DIFFERENT_OWNER");
    EXPECT_EQ(toast(), "Git won't open this repository: it belongs to another user");
    ASSERT_TRUE(store->toastAction.peek());
    store->takeToastAction();
    EXPECT_EQ(pastedText(), "git config --global --add safe.directory '" + place.path("it'\\''s") + "'");
    EXPECT_EQ(toast(), "Copied");
}

TEST_F(Repositories, InsideOthersFollowThem) {
    make("a");
    make("b");
    addAndSettle({"a", "b"});
    make("a/dep");
    NestedRepositories::refreshProject(*store, *store->projects.peek().first());
    EXPECT_TRUE(waitFor([&] { return toast() == "Added 1 repository found inside"; }));
    EXPECT_THAT(names(), ElementsAre("a", "a/dep", "b"));
    make("a/more/x");
    make("a/more/y");
    NestedRepositories::refreshProject(*store, *store->projects.peek().first());
    EXPECT_TRUE(waitFor([&] { return toast() == "Added 2 repositories found inside"; }));
    EXPECT_THAT(names(), ElementsAre("a", "a/dep", "a/more/x", "a/more/y", "b"));
    settle();

    // The window of a folder looks by itself.
    const Location folder = Location::folder(place.path("a"));
    store = AppStore::make(SingleRepository{.folder = folder, .roots = {folder}});
    store->start();
    EXPECT_TRUE(waitFor([&] { return names().size() == 4; }));
}

// ---------------------------------------------------------------------------------------------------- Worktrees

struct Worktrees : Repositories {
    const Repository repository;

    Worktrees() { repository.commit("First", "a.txt", "a\n"); }

    // As in a shell; the window hears of it by itself.
    void addWorktree(const QString& name) const { repository.git({"worktree", "add", place.path(name)}); }
    bool listsSoon(const QStringList& expected) const {
        return waitFor([&] { return names().mid(1) == expected; });
    }
};

// An unpacked archive may name any program as a filter, and is listed with the project that it lies in.
TEST_F(Repositories, InsideOthersRunNoFiltersUntilTheyAreChosen) {
    const auto makeWithFilter = [&](const QString& name) {
        const Location repo = make(name);
        Git::run({"add", "file.txt"}, repo);
        Git::run({"commit", "--quiet", "--message=First"}, repo);
        place.write(name + "/.git/info/attributes", "* filter=own\n");
        Git::run({"config", "filter.own.clean", "touch " + place.path("ran-" + lastName(name)) + "; cat"}, repo);
        files::setTime(place.path(name + "/file.txt"), 1'000'000'000);
        return repo;
    };
    makeWithFilter("g/own");
    makeWithFilter("g/own/unpacked");
    Git::run({"worktree", "add", "--quiet", "linked"}, Location::folder(place.path("g/own")));
    addAndSettle({"g"});
    EXPECT_TRUE(place.has("ran-own"));
    const auto listed = [&](const QString& name) {
        return AddingProjects::listedProject(*store, Location::folder(place.path(name)));
    };
    ASSERT_TRUE(waitFor([&] { return listed("g/own/unpacked") && listed("g/own/linked"); }));
    const auto unpacked = listed("g/own/unpacked"), linked = listed("g/own/linked");
    unpacked->following.refresh();
    settle();
    EXPECT_FALSE(place.has("ran-unpacked"));
    EXPECT_TRUE(unpacked->errorMessage.peek());
    EXPECT_FALSE(linked->errorMessage.peek());

    Viewing::select(*store, *unpacked);
    EXPECT_TRUE(waitFor([&] { return !unpacked->errorMessage.peek(); }));
    EXPECT_TRUE(place.has("ran-unpacked"));
    EXPECT_TRUE(preferences().list("chosenInside")->contains(unpacked->key)) << "the next start does not ask again";
}

TEST_F(Worktrees, ComeAndGoWithGit) {
    Project& main = open(repository);
    addWorktree("one");
    EXPECT_TRUE(listsSoon({"one"}));
    const auto one = store->projects.peek().last();
    EXPECT_TRUE(one->isDerived.peek());
    EXPECT_EQ(one->worktreeOf.peek(), main.id);
    EXPECT_EQ(preferences().list("projects"), QJsonArray{repository.path()});

    Viewing::select(*store, *one);
    repository.git({"worktree", "remove", place.path("one")});
    EXPECT_TRUE(listsSoon({}));
    EXPECT_EQ(store->selectedProject(), &main);

    store->awaitedSelection = {place.path("two"), Errand()};
    addWorktree("two");
    EXPECT_TRUE(listsSoon({"two"}));
    EXPECT_EQ(selected(), "two");
    place.remove("two");                           // without telling Git
    main.following.refresh();
    EXPECT_TRUE(listsSoon({}));
}

// Each start waits for the worktree that was selected last.
TEST_F(Worktrees, LeaveTheSelectionToWhoeverHasChosenSince) {
    make("b");
    addAndSettle({"b"});
    open(repository);
    store->awaitedSelection = {place.path("one"), Errand()};
    Viewing::select(*store, *store->projects.peek().first());
    addWorktree("one");
    EXPECT_TRUE(waitFor([&] { return store->projects.peek().size() == 3; }));
    EXPECT_EQ(selected(), "b");
}

TEST_F(Worktrees, LeaveWithTheirRepositoryUnlessTheUserAddedThem) {
    addWorktree("own");
    addAndSettle({"own"});
    Project& main = open(repository);
    addWorktree("derived");
    EXPECT_TRUE(waitFor([&] { return store->projects.peek().size() == 3; }));
    const auto own = store->projects.peek().first();
    EXPECT_EQ(own->worktreeOf.peek(), main.id);
    EXPECT_FALSE(own->isDerived.peek());
    settle();

    RemovingProjects::remove(*store, main);
    EXPECT_THAT(names(), ElementsAre("own"));
    EXPECT_FALSE(own->worktreeOf.peek());
    EXPECT_EQ(store->selectedProject(), own.get());
    RemovingProjects::remove(*store, *own);
    EXPECT_FALSE(store->selectedProjectID.peek());
    EXPECT_TRUE(place.has("own/a.txt"));
}

using RemovedGroup = StoreTest;

TEST_F(RemovedGroup, TakesAllThatStandsInIt) {
    setUsesChinese(false);
    addAll({"/g/a", "/b"});
    for (int i = 1; i <= 10; i++) add("/g/a/" + QString::number(i));
    store->projectGroups.set({"/g"});
    RemovingProjects::confirmRemoveGroup(*store, "/g", {store->projects.peek().first().get()});
    EXPECT_EQ(store->dialog.peek()->title, "Remove “g” and its 11 projects from Qorvel?");
    EXPECT_EQ(store->dialog.peek()->items.size(), 8);
    EXPECT_EQ(store->dialog.peek()->hiddenCount, 3);
    store->answerDialog(false);
    EXPECT_EQ(keys().size(), 12);
    RemovingProjects::confirmRemoveGroup(*store, "/g", {store->projects.peek().first().get()});
    store->answerDialog(true);
    EXPECT_THAT(keys(), ElementsAre("/b"));
    EXPECT_TRUE(store->projectGroups.peek().isEmpty());
}

// Whichever way a project leaves, its terminals end with it.
TEST_F(RemovedGroup, AsksBeforeItEndsPrograms) {
    setUsesChinese(false);
    addAll({"/g/a", "/g/a/nested", "/b", "/worktree"});
    const auto all = store->projects.peek();
    all[3]->worktreeOf.set(all[2]->id);
    all[3]->isDerived.set(true);
    store->projectGroups.set({"/g"});
    for (int i : {1, 3}) openBusyShell(*store, *all[i]);
    const auto asks = [&] { return store->dialog.peek() && store->dialog.peek()->title == "Close this terminal?"; };
    RemovingProjects::confirmRemove(*store, *all[2]);                 // its worktree leaves, too
    ASSERT_TRUE(asks());
    store->answerDialog(false);
    EXPECT_EQ(keys().size(), 4);
    Tabs::removeTab(*store, "/b");
    ASSERT_TRUE(asks());
    store->answerDialog(true);
    EXPECT_THAT(keys(), ElementsAre("/g/a", "/g/a/nested"));

    Tabs::removeTab(*store, "/g");
    store->answerDialog(true);
    ASSERT_TRUE(asks());
    store->answerDialog(true);
    EXPECT_THAT(keys(), ElementsAre());
}

TEST_F(Repositories, ThatGitRefusesAreNamedInsteadOfTheirSubmodules) {
    make("outer");
    make("outer/theme");
    place.write("outer/.git/config", "nonsense [");
    addAndSettle({"outer"});
    EXPECT_TRUE(names().isEmpty());
    EXPECT_TRUE(toast().startsWith("Git can't open this folder: ")) << toast().toStdString();
}

TEST_F(Repositories, DeeperThanFoldersAreSearchedAreMentioned) {
    make("g/one");
    make("g/a/b/two");
    addAndSettle({"g"});
    EXPECT_THAT(names(), ElementsAre("g/one"));
    EXPECT_TRUE(waitFor([&] { return toast() == "There are more repositories in deeper folders"; }));
}
