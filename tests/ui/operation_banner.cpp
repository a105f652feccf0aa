// Above the changed files stands why a rebase or the like has stopped.

#include "ui/changes/OperationBanner.h"

#include "model/Following.h"
#include "model/Project.h"
#include "store/Viewing.h"
#include "support.h"
#include "support/repository.h"

#include <sys/stat.h>

namespace qorv {
namespace {

// Two commits on "main" that are to go on top of "side".
struct Stopped : test::Repository {
    // "side" branches off at "base", so it lacks both commits of main. "first" changes a line that
    // is there already, "second" brings a new file, and so each can be made to fail in its own
    // way.
    Stopped() {
        commit("base", "a", "1\n");
        git({"branch", "side"});
        commit("first", "a", "2\n");
        commit("second", "b", "far\n");
    }
    void commitOnSide(const char* file) const {
        git({"switch", "--quiet", "side"});
        commit("on the side", file, "3\n");
        git({"switch", "--quiet", "main"});
    }
    // Both sides now turn the 1 in "a" into something else, 2 on main and 3 on side, so "first"
    // cannot be replayed without a conflict.
    void clash() const { commitOnSide("a"); }
    // Once "first" has been replayed, the hook leaves an untracked "b" behind. "second" would have
    // to overwrite it, so git stops although no file is in conflict. Git skips a hook that is not
    // executable, hence the chmod.
    void saveMeanwhile() const {
        commitOnSide("c");
        write(".git/hooks/post-commit", "#!/bin/sh\necho mine >b\n");
        chmod(qPrintable(path(".git/hooks/post-commit")), 0755);
    }
    void breakFilter() const {
        // The commit on side has to come before the filter: switching back to main checks out "b",
        // which would then fail here already. It also makes the branches diverge, as otherwise the
        // rebase would have nothing to do.
        commitOnSide("c");
        write(".git/info/attributes", "b filter=far\n");
        git({"config", "filter.far.clean", "cat"});
        git({"config", "filter.far.smudge", "false"});
        git({"config", "filter.far.required", "true"});
    }
    void resolve() const {
        write("a", "both\n");
        git({"add", "a"});
    }
};

struct OperationBanners : UiTest {
    // Waits for the text of the banner.
    bool says(const QString& text, const Stopped& repository) {
        const auto project = std::make_shared<Project>(repository.location());
        store->attach(project);
        Viewing::select(*store, *project);
        // False can mean two things: the project's status never told of an operation, or the
        // banner came up without the text.
        if (!test::waitFor([&] { return project->status.peek().operation.has_value(); })) return false;
        const OperationBanner banner{.project = project, .operation = *project->status.peek().operation};
        show(view::View(banner).provide(store.get()), {700, 100});
        const bool isFound = test::waitFor([&] { return has(text); });
        window.reset();
        return isFound;
    }
};

TEST_F(OperationBanners, SayWhyItHasStopped) {
    // Git calls this editor with its list of steps, and sed rewrites that list in place: "1abreak"
    // adds a line "break" behind the first pick, "1s/^pick/edit/" turns the first pick into an
    // edit.
    const auto plan = [](const char* change) {
        return QStringList{"-c", fill("sequence.editor=sed -i '%1'", change), "rebase", "--interactive", "side"};
    };
    struct Case {
        void (Stopped::*prepare)() const;
        QStringList command;
        void (Stopped::*then)() const;
        const char* text;
    };
    const Case cases[] = {
        {&Stopped::saveMeanwhile, {"rebase", "side"}, {}, "Could not apply “second” · continue to try again"},
        {&Stopped::breakFilter, {"rebase", "side"}, {}, "Could not apply “second” · continue to try again"},
        {&Stopped::breakFilter, {"rebase", "--apply", "side"}, {}, "Could not apply “second” · continue to try again"},
        {{}, plan("1aexec false"), {}, "“false” has failed · continue behind it"},
        {{}, plan("1abreak"), {}, "Stopped without conflicts · continue"},
        {{}, plan("1s/^pick/edit/"), {}, "Stands at “first”, to be edited · continue"},
        {{}, {"cherry-pick", "main~1"}, {}, "This commit brings in nothing new · skip it"},
        {&Stopped::clash, {"rebase", "side"}, {}, "1 file in conflict · open it to pick a side"},
        {&Stopped::clash, {"rebase", "side"}, &Stopped::resolve, "All resolved · continue"},
        {&Stopped::clash, {"merge", "side"}, &Stopped::resolve, "All resolved · commit to finish the merge"},
    };
    for (const auto& [prepare, command, then, text] : cases) {
        const Stopped repository;
        if (prepare) (repository.*prepare)();
        // The commands are meant to stop halfway, so their result is not checked. Each leaves its
        // operation open, which is why every case gets a repository of its own.
        repository.status(command);
        if (then) (repository.*then)();
        EXPECT_TRUE(says(text, repository)) << text << " after " << qPrintable(command.join(' '));
    }
}

}  // namespace
}  // namespace qorv
