// A repository in a window, the one that it shares with a colleague, and that colleague's clone.

#pragma once

#include "git/branches/GitRef.h"
#include "store/changes_fixture.h"

namespace qorv::test {

struct SyncingTest : ChangesTest {
    Repository shared{{"--bare"}}, theirs;

    // On "main", which follows "origin/main", with one commit that both have.
    void openPushed(const QMap<QString, QByteArray>& changed = {}, bool staging = false) {
        repository.commit("First", "a", "1\n");
        for (const auto* clone : {&repository, &theirs}) clone->git({"remote", "add", "origin", shared.path()});
        repository.git({"push", "--quiet", "--set-upstream", "origin", "main"});
        theirs.git({"pull", "--quiet", "origin", "main"});
        open({}, changed, staging);
    }
    QString theyPush(const QString& name, const QByteArray& bytes = "theirs\n", const QString& branch = "main") const {
        const QString hash = theirs.commit("Their " + name, name, bytes);
        theirs.git({"push", "--quiet", "origin", "HEAD:refs/heads/" + branch});
        return hash;
    }
    QString onServer(const QString& ref) const { return shared.git({"rev-parse", ref}); }
    GitRef ref(const QString& name) const {
        for (const GitRef& ref : Git::refs(repository.location()))
            if (ref.shortName == name) return ref;
        ADD_FAILURE() << "no " << name.toStdString();
        return {};
    }
    QString message() const { return store->dialog.peek() ? store->dialog.peek()->message : QString(); }

    // Lets what was changed by hand be seen, then waits for the action.
    template <class F, class... A>
    void run(F action, const A&... arguments) const {
        refresh(*project);
        action(*store, *project, arguments...);
        settle();
    }
    void confirm(const QString& text = {}) const {
        answer([&] { store->answerDialog(true, text.isNull() ? std::nullopt : std::optional(text)); });
    }
    void takeAlternate() const { answer([&] { store->takeDialogAlternate(); }); }

   private:
    template <class F>
    void answer(F give) const {
        ASSERT_TRUE(store->dialog.peek()) << "no dialog, but: " << toast().toStdString();
        give();
        settle();
    }
};

}  // namespace qorv::test
