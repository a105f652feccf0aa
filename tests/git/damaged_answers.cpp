// A host whose `git` is a script around it that prints lines of its own, an old version or a broken disk: whatever it answers may
// be wrong, but must not end the program, nor keep it busy without end.

#include "git/Files.h"
#include "git/Git.h"
#include "git/Grep.h"
#include "git/Repositories.h"
#include "git/Revisions.h"
#include "git/branches/ContainingBranches.h"
#include "git/branches/GitRef.h"
#include "git/branches/History.h"
#include "git/branches/Submodules.h"
#include "git/branches/Worktrees.h"
#include "git/committing/IndexEntries.h"
#include "git/comparing/DiffRequest.h"
#include "git/conflicts/Conflicts.h"
#include "git/history/Blame.h"
#include "git/history/Changes.h"
#include "git/history/CombinedChanges.h"
#include "git/history/CommitStream.h"
#include "git/history/FileHistory.h"
#include "git/history/LastCommit.h"
#include "git/history/LogAuthor.h"
#include "git/remotes/NetworkPrograms.h"
#include "git/remotes/PushPlan.h"
#include "git/remotes/Remotes.h"
#include "git/remotes/Upstream.h"
#include "git/rewriting/MergeWork.h"
#include "git/stashes/Stash.h"
#include "git/status/LineCounts.h"
#include "git/status/RepoStatus.h"
#include "platform/files/files.h"
#include "platform/tasks/quietly.h"
#include "support/repository.h"
#include "support/sshd.h"

#include <gtest/gtest.h>

#include <functional>

#include <sys/stat.h>

namespace qorv {
namespace {

// The same damage for the same question and seed.
const char damagingGit[] = R"perl(#!/usr/bin/perl
use strict;
my $folder = $0; $folder =~ s{/[^/]*$}{};
open(my $kept, '<', "$folder/seed") or die; my $seed = <$kept>; close $kept;
my $sum = $seed; $sum = ($sum * 31 + ord) % 2147483647 for split //, join("\n", grep { !m{/tmp/} } @ARGV);
srand($sum);
if (rand() < 0.3) { exec '/usr/bin/git', @ARGV; }
open(my $git, '-|', '/usr/bin/git', @ARGV) or die;
binmode $git; binmode STDOUT; local $/; my $text = <$git> // ''; close $git; my $status = $? >> 8;
my @odd = ("\0", "\0\0", "\n", " ", "-1", "99999999999999999999", "\x1f\x1f", "\x1e", "\t", ":", "@@ -1 +1 @@\n", "Loading git\n",
           "../../../etc/passwd\0", "2147483647", "\xff", "-", "1 ", "u ", "2 ");
for (1 .. (1, 1, 2, 5, 30)[rand 5]) {
    my $at = int rand(length($text) + 1);
    my $kind = int rand 7;
    if ($kind == 0) { substr($text, $at, (1, 2, 40, 400)[rand 4]) = ''; }
    elsif ($kind == 1) { substr($text, $at, 0) = $odd[rand @odd]; }
    elsif ($kind == 2) { substr($text, $at, 0) = substr($text, $at, (5, 50)[rand 2]); }
    elsif ($kind == 3) { my $other = ("", "\0\0", "\n")[rand 3]; $text =~ s/\0/$other/g; }
    elsif ($kind == 4) { substr($text, $at, 1) = $odd[rand @odd]; }
    elsif ($kind == 5) { $text = substr($text, 0, $at); }
    else { $text = $odd[rand @odd] . $text; }
}
print $text;
exit(rand() < 0.05 ? (0, 1, 128)[rand 3] : $status);
)perl";

// What the program looks at without changing anything.
std::vector<std::function<void(const Location&)>> questions(const QStringList& commits) {
    // Expects at least two hashes, the older commit first. The questions outlive this call, so
    // those that need a hash or a helper capture it by copy; a reference would dangle once the
    // list is returned.
    const QString first = commits[0], last = commits[1];
    // Stands in the list as a question of its own and also feeds the one about the changes of each
    // commit, so that one starts from commits read out of a damaged log.
    const auto asked = [=](const Location& repo) { return Git::log({"--all"}, 20, repo); };
    // Leaves kind and oldPath unset, so loading gets no hint about what happened to the file.
    const auto request = [](const Location& repo, const char* path, DiffRequest::Source source) {
        return DiffRequest{.root = repo, .path = path, .source = std::move(source)};
    };
    // Results are thrown away on purpose: nothing here can be compared, since any answer may be
    // wrong. A question passes by coming back at all. Where one answer is passed on to the next
    // call, that call also meets names and hashes that Git never gave out.
    return {
        [](const Location& repo) {
        // The status just read from damaged output goes straight into the line count, which
        // therefore may be asked about paths that do not exist.
        for (const bool split : {false, true}) {
            RepoStatus status = Git::status(Git::gitDirectory(repo), split, repo);
            Git::countLines(status, {}, repo);
        }
    },
        [](const Location& repo) { Git::treePaths(repo); },
        [](const Location& repo) { Git::ignoredPaths(repo); },
        [](const Location& repo) { Git::discoverRepositories(repo, 2); },
        asked,
        [](const Location& repo) { Git::beginning({"HEAD"}, 2, repo); },
        [=](const Location& repo) { Git::onNoBranch(last, repo); },
        [](const Location& repo) {
        // Only isOver() ends this loop. A stream that does not count a cut or senseless answer as
        // its end would keep the test running forever, which is the second thing this test guards
        // against.
        Git::CommitStream stream({"--all", "--"}, Git::CommitStream::Kind::dense, repo);
        while (!stream.isOver()) stream.next(3);
    },
        [](const Location& repo) {
        Git::CommitStream stream = Git::CommitStream::ofFile("after", {"HEAD"}, repo);
        while (!stream.isOver()) stream.next(3);
    },
        [](const Location& repo) {
        Git::CommitStream stream = Git::CommitStream::matching("second", {"--all", "--"}, repo);
        while (!stream.isOver()) stream.next(3);
    },
        [](const Location& repo) {
        // The history found by the first call is the input of the second, which thus has to cope
        // with made-up commits and paths besides its own damaged answers.
        const auto followed = Git::fileHistory("after", 0, 20, "", {}, repo);
        Git::acrossMoves(followed, "after", {"HEAD"}, repo);
    },
        [=](const Location& repo) {
        const auto commits = asked(repo);
        Git::changesOfEach(commits, repo);
        Git::combinedChanges(commits, repo);
        for (const Commit& commit : commits) Git::contentsOf(commit, repo);
    },
        [=](const Location& repo) { Git::changesSince(first, {}, repo); },
        [=](const Location& repo) { Git::renamesBetween(first, "HEAD", repo); },
        [](const Location& repo) { Git::lastCommit(repo); },
        [](const Location& repo) { Git::authors({}, repo), Git::identity(repo); },
        [](const Location& repo) { Git::blame("after", {}, repo), Git::blame("after", "HEAD", repo); },
        [](const Location& repo) {
        // The names come from a damaged list of refs, so both calls below may get names that are
        // empty, cut off or hold control characters. The list may also be empty.
        QStringList names;
        for (const GitRef& ref : Git::refs(repo)) names.append(ref.shortName);
        Git::upstreamDistances(names, repo);
        Git::existing(names, repo);
    },
        [](const Location& repo) { Git::recentCheckouts(5, repo); },
        [](const Location& repo) { Git::unpushedCommits({{"origin", "x"}}, repo); },
        [](const Location& repo) { Git::refsContaining("HEAD", repo), Git::remoteBranchesContaining("HEAD", repo); },
        [](const Location& repo) {
        // Each entry was itself read from a damaged answer. With no entries the inner question is
        // not asked.
        for (const auto& entry : Git::stashes(repo)) Git::stashChanges(entry, repo);
    },
        [](const Location& repo) { Git::worktrees(repo); },
        [](const Location& repo) { Git::submodulesWithLooseCommits(repo), Git::networkPrograms(repo); },
        [](const Location& repo) {
        Git::remotes(repo);
        Git::upstream("main", repo);
        Git::trackingRef("main", repo);
        Git::pushPlan("main", {}, repo);
    },
        [](const Location& repo) { Git::mergeWork("side", repo); },
        [=](const Location& repo) {
        // One path with an entry in the index and one without: the test stages "after" through a
        // rename and leaves "new" untracked.
        WorkingTree::indexState({"after", "new"}, repo);
        WorkingTree::indexEntries({"after", "new"}, repo);
        WorkingTree::stagedChanges("HEAD", repo);
        WorkingTree::unstagedChanges(repo);
        WorkingTree::changesBetween(first, "HEAD", repo);
    },
        [](const Location& repo) {
        // "fight" is the file that the test leaves in conflict.
        Git::conflict("fight", repo);
        Git::countWithMarkers({"fight"}, repo);
        Git::unmergedFiles(repo);
    },
        [](const Location& repo) { Git::grep("a", {}, repo, 100, [](const QList<GrepHit>&) {}); },
        [=](const Location& repo) {
        // A renamed and edited file, one in conflict, an untracked one and a submodule entry
        // without a folder, each loaded from three sources: twelve documents. The commit source
        // shows the last commit against the first.
        for (const char* path : {"after", "fight", "new", "sub"}) {
            request(repo, path, DiffRequest::Worktree{"HEAD"}).load();
            request(repo, path, DiffRequest::Staged{"HEAD"}).load();
            request(repo, path, DiffRequest::Commit{last, first}).load();
        }
    },
    };
}

// The repository is filled with the real git first; the damaging script comes into play only
// through the host's profile below. So the state being asked about is sound, and only the answers
// are not.
TEST(DamagedAnswers, EndNothing) {
    const test::Repository repo;
    const QString first = repo.commit("first", "before", "1\n2\n3\n");
    // A quote, a space and a letter beyond ASCII in one name, which Git may print quoted and a
    // shell has to be given escaped.
    repo.write("it's \xc3\xa9", "a\n");
    const QString last = repo.commit("second");
    repo.git({"tag", "-m", "x", "v1"});
    // The repository is its own remote, so fetching needs no network. The fetch has to come before
    // the upstream is set, because it creates origin/main.
    repo.git({"remote", "add", "origin", repo.path()});
    repo.git({"fetch", "--quiet", "origin"});
    repo.git({"branch", "--quiet", "--set-upstream-to=origin/main"});
    // A stash needs a change in a tracked file. Stashing also takes this change back, so "before"
    // has its three lines again when it is renamed below.
    repo.write("before", "1\n");
    repo.git({"stash", "--quiet"});
    // Mode 160000 marks a submodule. The entry is written into the index directly, without a clone
    // behind it.
    repo.git({"update-index", "--add", "--cacheinfo", "160000," + first + ",sub"});
    repo.makeConflict("fight");
    // The rename is staged, while the edit after it stays in the working tree only, so "after"
    // differs both between HEAD and index and between index and disk.
    repo.git({"mv", "before", "after"});
    repo.write("after", "1\na\nb\nc\n");
    repo.write("new", "1\n2\n");

    const test::Folder tools;
    tools.write("git", damagingGit);
    // Without the executable bit the search through PATH would pass over the script and find the
    // real git.
    chmod(tools.path("git").toUtf8().constData(), 0700);
    const test::Host host;
    // The folder goes in front of PATH so that the script is found first. The script calls
    // /usr/bin/git by its full path and so does not start itself.
    files::writeAtomic(host.home() + "/.profile", "export PATH=" + tools.path().toUtf8() + ":$PATH\n");
    // The script folds the characters of its arguments into the seed, so each round damages the
    // same question differently: a first character "l" (108) gives 1 * 31 + 108 = 139 with seed 1
    // and 170 with seed 2. Arguments containing /tmp/ are left out, so a failure can be repeated
    // although the folders differ.
    for (int seed = 1; seed <= 3; seed++) {
        // The script reads this file anew at each start, so rewriting it is enough to change the
        // damage.
        tools.write("seed", QByteArray::number(seed));
        for (const auto& ask : questions({first, last})) quietly([&] { ask(host.location(repo.path())); });
    }
}

}  // namespace
}  // namespace qorv
