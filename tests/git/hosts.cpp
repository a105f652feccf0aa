// A repository answers over SSH as it does here.

#include "git/Files.h"
#include "git/Git.h"
#include "git/Grep.h"
#include "git/Repositories.h"
#include "git/branches/GitRef.h"
#include "git/branches/History.h"
#include "git/comparing/DiffRequest.h"
#include "git/comparing/SideBytes.h"
#include "git/history/Blame.h"
#include "git/history/Changes.h"
#include "git/history/CommitStream.h"
#include "git/history/FileHistory.h"
#include "git/history/LogAuthor.h"
#include "git/status/LineCounts.h"
#include "git/status/RepoStatus.h"
#include "platform/files/paths.h"
#include "remote/SSHSession.h"
#include "support/repository.h"
#include "support/sshd.h"

#include <gmock/gmock.h>

#include <unistd.h>

namespace qorv {
namespace {

// Every question is put twice, to the folder on this computer and to the same folder through the
// host, and the answers are compared. Where both could be wrong in the same way, a fixed value is
// checked as well.
TEST(Hosts, AnswerAsThisComputerDoes) {
    const test::Host host;
    const test::Repository repo;
    // A quote, a blank, a line break and a byte that is no valid UTF-8: the name has to survive
    // the quoting for a remote shell as well as the reading of Git's output.
    const QString odd = pathFromBytes("it's \xe9\n");
    repo.commit("first", odd, "a\n");
    repo.commit("second", "before", "1\n2\n3\n");
    repo.makeConflict("fight");
    repo.git({"mv", "before", "after"});
    // The rename is staged and this edit is not, so one file differs both between HEAD and index
    // and between index and folder.
    repo.write("after", "1\na\nb\nc\n");
    repo.write("new", "1\n2\n");
    repo.write("binary", QByteArray("\0", 1));
    repo.write("gone", "x");
    repo.write(odd, "a\nb\n");
    // Staged and then deleted, "gone" exists in the index only.
    repo.git({"add", "gone"});
    repo.remove("gone");

    const Location here = repo.location(), there = host.location(repo.path());
    // The local question starts inside ".git", the distant one at the top of the repository. Both
    // must describe the same working tree.
    RepoStatus status = Git::status({}, true, there), same = Git::status(here.child(".git"), true, here);
    EXPECT_EQ(status, same);
    // The counts are filled into a status that already exists, so the comparison is repeated
    // afterwards to cover them too.
    Git::countLines(status, {}, there);
    Git::countLines(same, {}, here);
    EXPECT_EQ(status, same);
    EXPECT_EQ(status.operation, RepoOperation::merge);
    // The six are "fight" in conflict, "before" renamed to "after", the untracked "new" and
    // "binary", "gone", and the file with the odd name.
    EXPECT_EQ(status.changes.size(), 6);

    const QList<Commit> log = Git::log({"--all"}, 10, there);
    EXPECT_EQ(log, Git::log({"--all"}, 10, here));
    // Read one commit at a time, the stream must add up to what the log gives in one go, with
    // nothing lost or repeated between pages.
    Git::CommitStream pages({"--all", "--"}, Git::CommitStream::Kind::dense, there);
    QList<Commit> read;
    while (!pages.isOver()) read += pages.next(1);
    EXPECT_EQ(read, log);
    const auto matching = [](const QString& text, const Location& repo) {
        Git::CommitStream found = Git::CommitStream::matching(text, {"--all", "--"}, repo);
        QList<Commit> all;
        while (!found.isOver()) all += found.next(1);
        return all;
    };
    // A commit that matches by author and by message must still come out once, or the list would
    // be longer than the log.
    EXPECT_EQ(matching("ada", there), log);        // by author, and some by their messages too
    for (const char* text : {"F", "first", "nothing"}) EXPECT_EQ(matching(text, there), matching(text, here)) << text;
    EXPECT_EQ(Git::CommitStream::ofFile("fight", {}, there).next(10), Git::CommitStream::ofFile("fight", {}, here).next(10));
    // The last commit of the log is the oldest and has no parent, so its changes cannot come from
    // a comparison with one.
    EXPECT_EQ(Git::changesOf(log.last(), there), Git::changesOf(log.last(), here));
    EXPECT_EQ(Git::treePaths(there), Git::treePaths(here));
    EXPECT_EQ(Git::blob("HEAD", odd, there), "a\n");
    // "new" is in the folder but not in HEAD. That is an ordinary answer here and no failure.
    EXPECT_EQ(Git::blobOrNone("HEAD", "new", there), std::nullopt);
    const QStringList hash = {"hash-object", "--stdin"};
    // The hash depends on the input, so it is equal only if the bytes reach the standard input of
    // the distant Git.
    EXPECT_EQ(Git::run(hash, there, {.input = "x"}), Git::run(hash, here, {.input = "x"}));

    QList<GrepHit> hits;
    Git::grep("2", {}, there, 10, [&](const QList<GrepHit>& found) { hits += found; });
    EXPECT_THAT(hits, testing::ElementsAre(GrepHit{"new", LineNumber(2), 0, "2"}));
    // An unclosed group is an error only in a regular expression. Git's complaint has to come back
    // from the host as the same exception as here.
    EXPECT_THROW(Git::grep("(", {.regex = true}, there, 10, [](const auto&) {}), Git::Failure);
    // Nobody waits for all of what is everywhere.
    repo.write("long", QByteArray("many\n").repeated(1'000'000));
    // The callback appends to the list, so hits of the earlier search would be counted against the
    // limit of ten.
    hits.clear();
    Git::grep("many", {}, there, 10, [&](const QList<GrepHit>& found) { hits += found; });
    EXPECT_EQ(hits.size(), 10);
}

TEST(Hosts, TellTheSameHistory) {
    const test::Host host;
    const test::Repository repo;
    const QString odd = pathFromBytes("it's \xe9\n");
    // The branch name ends in a byte that is no valid UTF-8, which the list of refs has to carry
    // unchanged from the host.
    repo.git({"branch", "-m", pathFromBytes("caf\xe9")});
    repo.commit("first", odd, "a\n");
    // A shell would run "$(x)" and stumble over the lone quote. The same text serves as the search
    // text for the file's history below, so it crosses to the host as an argument too.
    repo.commit("second $(x) '", odd, "a\nb\n");
    // The third line is in no commit, so blame and the changes since HEAD~1 have to deal with
    // uncommitted work as well.
    repo.write(odd, "a\nb\nc\n");
    repo.write("new", "1\n2\n");

    const Location here = repo.location(), there = host.location(repo.path());
    EXPECT_EQ(Git::refs(there), Git::refs(here));
    // Two empty lists would be equal too, so the number shows that the branch was really read.
    EXPECT_EQ(Git::refs(there).size(), 1);
    EXPECT_EQ(Git::blame(odd, {}, there), Git::blame(odd, {}, here));
    EXPECT_EQ(Git::fileHistory(odd, 0, 10, "$(x) '", {}, there), Git::fileHistory(odd, 0, 10, "$(x) '", {}, here));
    EXPECT_EQ(Git::changesSince("HEAD~1", {}, there), Git::changesSince("HEAD~1", {}, here));
    EXPECT_EQ(Git::identity(there), Git::identity(here));
}

TEST(Hosts, ShowFilesForEditing) {
    const test::Host host;
    const test::Repository repo;
    repo.commit("first", "it's", "a\n");
    repo.write("it's", "a\nb\n");
    const Location there = host.location(repo.path());
    const auto load = [&](const QString& path, const DiffRequest::Source& source) {
        return DiffRequest{.root = there, .path = path, .source = source}.load();
    };
    auto changed = load("it's", DiffRequest::Worktree{"HEAD"});
    EXPECT_EQ(changed->hunks.size(), 1);
    // The lines below look into this value, so the test has to stop here if it is missing.
    ASSERT_TRUE(changed->editing);
    EXPECT_EQ(changed->editing->readOnlyReason, std::nullopt);
    EXPECT_EQ(changed->editing->file.bytes, "a\nb\n");

    EXPECT_TRUE(symlink("it's", repo.path("link").toUtf8()) == 0);
    // Compared with HEAD, a link is the text of its target, which is what Git stores for it.
    // Opened as a plain file, it shows the lines of the file it leads to, and these cannot be
    // edited through the link.
    EXPECT_EQ(load("link", DiffRequest::Worktree{"HEAD"})->right->lines, QStringList{"it's"});
    EXPECT_EQ(load("link", DiffRequest::File())->right->lines, QStringList({"a", "b"}));
    EXPECT_TRUE(load("link", DiffRequest::File())->editing->readOnlyReason);
    EXPECT_FALSE(load("absent", DiffRequest::File())->isText());

    const Location file = there.child("it's");
    // The file has four bytes, "a\nb\n", one more than the limit of three.
    EXPECT_EQ(readWorkingFile(file, LinkContents::Target, 3).state, SideBytes::State::tooLarge);
    // When links are not to be followed or read, a link counts as no file at all.
    EXPECT_EQ(readWorkingFile(there.child("link"), LinkContents::None, 100).state, SideBytes::State::absent);
    host.refuseLogins();
    host.cutConnections();
    // A host out of reach must give "failed" and not "absent", or a file would pass for deleted
    // because the connection broke.
    EXPECT_EQ(readWorkingFile(file, LinkContents::Target, 100).state, SideBytes::State::failed);
}

// A way to a distant host and back takes as long as a hundred local runs of Git.
TEST(Hosts, AreAskedOnceForWhatBelongsTogether) {
    // The login shell copies each script it receives to ~/requests while `sh` carries it out, so
    // that file is a record of what was asked.
    const test::Host host({.shell = "tee -a ~/requests | sh"});
    const test::Repository repo;
    repo.commit("first", "a.txt", "a\n");
    repo.commit("second", "a.txt", "b\n");
    repo.write("a.txt", "c\n");
    const Location there = host.location(repo.path());
    int asks = 0;
    // The script looks for itself in the record: its own text holds "time 1,", then "time 2," and
    // so on, and it waits until an end mark follows that place. The comma keeps 1 from matching
    // 12. Only then does it count the end marks, its own included.
    const auto requests = [&] {                    // `tee` may write them a moment after they were carried out
        const QString all = fill("until sed -n '/time %1,/,$p' ~/requests | grep -q '; __qv_end$'; do sleep 0.01; done; "
                                 "grep -c '; __qv_end$' ~/requests",
                                 ++asks);
        return SSHSession::run(all, host.target()).output.toInt();
    };
    // The second count contains its own request, which is taken off again. If the record holds 5
    // requests before and the work sends one, the next count is 7, and 7 - 5 - 1 = 1.
    const auto asked = [&](const auto& work) {
        const int before = requests();
        work();
        return requests() - before - 1;
    };
    // The hunk is checked along with the number of requests, so that a request saved at the cost
    // of the comparison would be noticed.
    const auto load = [&](const DiffRequest::Source& source) {
        const auto document = DiffRequest{.root = there, .path = "a.txt", .source = source}.load();
        EXPECT_EQ(document->hunks.size(), 1);
    };
    EXPECT_EQ(asked([&] { load(DiffRequest::Worktree{"HEAD"}); }), 1);
    EXPECT_EQ(asked([&] { load(DiffRequest::Commit{"HEAD", "HEAD~"}); }), 1);
    EXPECT_EQ(asked([&] { Git::treePaths(there); }), 1);

    // The status is fetched outside of `asked`, so only the counting of lines is measured. `clean`
    // stays without changes, for which nothing may be sent.
    RepoStatus changed = Git::status({}, false, there), clean;
    EXPECT_EQ(asked([&] { Git::countLines(changed, {}, there); }), 1);
    EXPECT_EQ(changed.changes.first().additions, 1);
    EXPECT_EQ(asked([&] { Git::countLines(clean, {}, there); }), 0);
}

TEST(Hosts, HaveRepositoriesOfTheirOwn) {
    const test::Host host;
    const test::Folder folder;
    const test::Repository repo;
    repo.write("src/file", "x");
    const Location there = host.location(repo.path());
    // Asked from a subfolder, the answer is the top folder as a location on the host, not the
    // local path of the same name.
    EXPECT_EQ(Git::topLevel(there.child("src")), there);
    EXPECT_THAT(Git::discoverRepositories(there.child("src"), 2), testing::ElementsAre(there));
    EXPECT_TRUE(Git::discoverRepositories(host.location(folder.path()), 2).isEmpty());
    // A folder without a repository is a failure of Git and must arrive as one, although it went
    // through SSH.
    EXPECT_THROW(Git::run({"status"}, host.location(folder.path())), Git::Failure);
}

}  // namespace
}  // namespace qorv
