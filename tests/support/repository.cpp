/*
 * Drives the real Git in a temporary folder. All calls go through one function that sets the
 * environment and a date taken from the number of commits so far; on top of it, one method expects
 * success and returns the output, another returns the exit status, and the commit helpers combine
 * them.
 */
#include "support/repository.h"

#include "platform/files/paths.h"
#include "platform/processes/process.h"
#include "platform/text/text.h"

#include <gtest/gtest.h>

#include <cstdlib>

namespace qorv::test {

namespace {

// What the program itself runs in a test must not read the user's configuration either.
[[maybe_unused]] const bool isolated = [] {
    // Runs while statics are initialised, before main, so it is in place before a test starts Git.
    setenv("GIT_CONFIG_GLOBAL", QORV_SOURCE_FOLDER "/tests/support/gitconfig", 1);
    setenv("GIT_CONFIG_NOSYSTEM", "1", 1);
    return true;
}();

// `arguments` must not be empty: the first one decides whether the fixed date applies.
process::Output runGit(const QString& folder, const QStringList& arguments, const QByteArray& input, int minute) {
    Environment environment = processEnvironment();
    const QString date = QString("%1 +0000").arg(1'700'000'000 + 60 * minute);
    // A stash counts as one of a script only for half a minute.
    if (arguments.first() != "stash") environment["GIT_AUTHOR_DATE"] = environment["GIT_COMMITTER_DATE"] = date;
    return process::run({.program = findExecutable("git", environment).value(),
                         .args = arguments,
                         .folder = folder,
                         .environment = environment,
                         .input = input});
}

}  // namespace

Repository::Repository(const QStringList& options) { git(QStringList("init") + options + QStringList("--quiet")); }

QString Repository::git(const QStringList& arguments, const QByteArray& input) const {
    const process::Output output = runGit(place, arguments, input, commits);
    // A failure is recorded with Git's own message, but the test goes on and gets the output.
    EXPECT_EQ(output.exit, process::Exit()) << "git " << qPrintable(arguments.join(' ')) << ": " << output.err.constData();
    return dropLineEnd(pathFromBytes(output.out));
}

int Repository::status(const QStringList& arguments) const { return runGit(place, arguments, {}, commits).exit.status; }

QString Repository::commit(const QString& message) const {
    // Counted before Git runs, so the first commit is dated 1'700'000'060. Other calls keep the
    // date of the last commit.
    commits++;
    git({"add", "--all"});
    git({"commit", "--quiet", "--allow-empty", "--allow-empty-message", "--message=" + message});
    return head();
}

QString Repository::commit(const QString& message, const QString& name, const QByteArray& bytes) const {
    write(name, bytes);
    return commit(message);
}

// Both branches change the same single line of a common base, which Git cannot merge by itself;
// `git merge` then exits with 1 and leaves the conflict in the working tree.
void Repository::makeConflict(const QString& name) const {
    commit("base", name, "base\n");
    git({"checkout", "--quiet", "-b", "side"});
    commit("theirs", name, "theirs\n");
    git({"checkout", "--quiet", "main"});
    commit("ours", name, "ours\n");
    EXPECT_EQ(status({"merge", "side"}), 1);
}

}  // namespace qorv::test
