/*
 * Checks how the list of projects is saved, read again and kept free of doubles. A test puts
 * values into a store or straight into the preferences, then makes a second store that starts from
 * them and compares the two. Keys are the paths as they were added, while `url` holds the real
 * place, and several tests use symbolic links to drive the two apart. The last test covers a
 * window for given folders, which must leave the saved list alone.
 */
#include "model/Following.h"
#include "model/Project.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/files/prefs.h"
#include "platform/files/realplaces.h"
#include "store/AddingProjects.h"
#include "store/SavedProjects.h"
#include "store/SidebarTree.h"
#include "store/Viewing.h"
#include "store/store_fixture.h"

#include <filesystem>

using namespace qorv;
using namespace qorv::test;

struct ProjectList : StoreTest {
    // Plays the next run of the program: a new store that reads what has been saved, while the old
    // one lives on beside it.
    std::shared_ptr<AppStore> restart() const {
        auto next = AppStore::make();
        next->start();
        return next;
    }
    static QStringList listed(const AppStore& store) {
        QStringList keys;
        for (const auto& project : store.projects.peek()) keys.append(project->key);
        return keys;
    }
};

TEST_F(ProjectList, ComesBackAsItWas) {
    const Folder place;
    for (auto name : {"g/a/x", "g/ab/x", "c/x", "wt/x"}) place.write(name, "");
    const QString group = place.path("g"), a = place.path("g/a"), ab = place.path("g/ab"), c = place.path("c");
    addAll({a, "ssh://me@host:2222/repo", ab, c, place.path("wt")});
    // A derived project, here a worktree, is not saved in the list, so the next store comes up
    // with four projects and not five.
    store->projects.peek().last()->isDerived.set(true);
    // The second is g/ab/c, a folder below a project that holds none. The third is itself a
    // project and no group.
    store->projectGroups.set({group, a + "b/c", place.path("g/a")});  // only the first holds a project
    store->collapsedProjects.set({group, "/gone"});
    store->setAsideProjects.set({c, "/gone"});
    store->selectedProjectID.set(store->projects.peek()[2]->id);
    SidebarTree::toggleSetAsideFolded(*store);
    EXPECT_EQ(store->projectGroups.peek(), QStringList{group});
    // Unlike the groups, the collapsed keys still hold what is gone. That is sorted out at the
    // next start.
    EXPECT_TRUE(store->collapsedProjects.peek().contains("/gone"));

    auto next = restart();
    EXPECT_EQ(listed(*next), (QStringList{a, "ssh://me@host:2222/repo", ab, c}));
    EXPECT_EQ(next->selectedProject()->key, ab);
    EXPECT_EQ(next->projectGroups.peek(), QStringList{group});
    EXPECT_EQ(next->collapsedProjects.peek(), QSet<QString>{group});
    EXPECT_EQ(next->setAsideProjects.peek(), QStringList{c});
    EXPECT_TRUE(next->setAsideFolded.peek());

    // A selected worktree is found again by the first refresh.
    store->selectedProjectID.set(store->projects.peek().last()->id);
    SavedProjects::saveProjects(*store);
    next = restart();
    // Until that refresh the first project is selected, and `awaitedSelection` remembers the
    // folder to go to.
    EXPECT_EQ(next->selectedProject()->key, a);
    EXPECT_EQ(next->awaitedSelection->folder, place.path("wt"));
}

// A disk that is not there today brings its repositories back tomorrow.
TEST_F(ProjectList, KeepsWhatIsMissingAndDropsWhatMeansNothing) {
    const Folder here;
    preferences().set("projects", QJsonArray{"/gone/for/good", "ssh://", "ssh://host/repo", here.path()});
    auto next = restart();
    EXPECT_EQ(listed(*next), QStringList({"/gone/for/good", "ssh://host/repo", here.path()}));
    next->selectedProject()->following.refresh();
    EXPECT_TRUE(waitFor([&] { return next->selectedProject()->errorMessage.peek().has_value(); }));

    // A saved value of the wrong type must read as an empty list, with nothing selected.
    preferences().set("projects", "/not/a/list");
    next = restart();
    EXPECT_EQ(listed(*next), QStringList());
    EXPECT_FALSE(next->selectedProjectID.peek());
}

TEST_F(ProjectList, HasARepositoryOnceWhateverItsPaths) {
    const Repository one, two;
    const Folder place;
    // The link points at the parent folder, so code/<name> and the repository's own path lead to
    // the same place.
    std::filesystem::create_symlink(parentPath(one.path()).toStdString(), place.path("code").toStdString());
    const QString linked = place.path("code/" + lastName(one.path()));
    // The first entry wins, and the third, which is the same repository, is folded into it. The
    // selection saved under the other path follows, and the two messages are joined with a blank
    // line between them.
    preferences().set("projects", QJsonArray{linked, two.path(), one.path()});
    preferences().set("selectedProject", one.path());
    preferences().set("commitMessages", QJsonObject{{linked, "Half"}, {one.path(), "a sentence"}});
    auto next = restart();
    EXPECT_EQ(listed(*next), (QStringList{linked, two.path()}));
    EXPECT_EQ(next->selectedProject()->key, linked);
    EXPECT_EQ(next->selectedProject()->url, one.location());
    EXPECT_EQ(next->selectedProject()->commitMessage.peek(), "Half\n\na sentence");
    EXPECT_EQ(AddingProjects::listedProject(*next, one.location()).get(), next->selectedProject());
    EXPECT_EQ(AddingProjects::listedProject(*next, Location::folder(linked)).get(), next->selectedProject());
    // Joining happens once. A second start must not append the same sentence again.
    next = restart();
    EXPECT_EQ(next->selectedProject()->commitMessage.peek(), "Half\n\na sentence");
}

TEST_F(ProjectList, KnowsARepositoryAgainWhoseDiskWasSlowAtTheStart) {
    const Repository one;
    const Folder place;
    const QString linked = place.path("one");
    std::filesystem::create_symlink(one.path().toStdString(), linked.toStdString());
    const auto project = AddingProjects::addProject(*store, Location::folder(linked));
    // The project was added by its link. Once the real place is looked up, it must be found by
    // either path.
    lookForRealPlace(linked);
    EXPECT_EQ(AddingProjects::listedProject(*store, project->url), project);
    EXPECT_EQ(AddingProjects::listedProject(*store, one.location()), project);
}

TEST_F(ProjectList, FollowsALinkThatIsPointedElsewhere) {
    const Repository one, two, other;
    const Folder place;
    const QString linked = place.path("current");
    const auto point = [&](const Repository& to) {
        std::filesystem::remove(linked.toStdString());
        std::filesystem::create_symlink(to.path().toStdString(), linked.toStdString());
    };
    point(one);
    preferences().set("projects", QJsonArray{linked, other.path()});
    auto next = restart();
    EXPECT_EQ(next->selectedProject()->url, one.location());
    // The link now leads to another repository while the program runs. The key stays the link, and
    // only `url` moves.
    point(two);
    SavedProjects::refreshProjects(*next);
    EXPECT_TRUE(waitFor([&] { return next->selectedProject()->url == two.location(); }));
    EXPECT_EQ(listed(*next), (QStringList{linked, other.path()}));
}

TEST_F(ProjectList, OfAFolderWindowIsItsOwn) {
    const Repository one, two;
    add("/some/where");
    SavedProjects::saveProjects(*store);
    const auto before = preferences().list("projects");
    auto window = AppStore::make(SingleRepository{.folder = one.location(), .roots = {one.location(), two.location()}});
    window->start();
    EXPECT_EQ(listed(*window), (QStringList{one.path(), two.path()}));
    EXPECT_EQ(window->selectedProject()->key, one.path());
    // Selecting here must not write over the list that the ordinary window has saved.
    Viewing::select(*window, *window->projects.peek()[1]);
    EXPECT_EQ(preferences().list("projects"), before);
    EXPECT_TRUE(waitFor([&] { return window->projects.peek()[1]->hasLoaded.peek(); }));
    window->windowWillClose();
}
