/*
 * Checks what loading a DiffRequest yields for a path in a real repository: two texts with hunks,
 * a pair of pictures, or a message saying why there is nothing to compare. Most tests bring a
 * fresh repository into some state with Git commands and file writes, load one path, and compare
 * titles, lines, hunks, notes or the reason for being read-only. The order of steps within a test
 * matters, since HEAD, the index and the working tree are often made to differ on purpose. Two
 * tests at the end need no load: one calls editableSide directly, the other compares requests.
 */
#include "git/comparing/DiffRequest.h"

#include "diff/LanguageSpec.h"
#include "git/comparing/SideText.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/hash.h"
#include "platform/text/language.h"
#include "support/disks.h"
#include "support/print.h"
#include "support/repository.h"

#include <gmock/gmock.h>

#include <sys/stat.h>
#include <unistd.h>

namespace qorv {
namespace {

using Kind = FileChange::Kind;
using test::Repository;

// Googletest builds a new fixture for each test, so no test sees the files or commits of another.
class Loading : public testing::Test {
   protected:
    // Builds a new request each time, so a test can change the repository between two calls and
    // see the difference. Without a source it opens the file alone, with nothing to compare it to.
    std::shared_ptr<DiffDocument> load(const QString& path, DiffRequest::Source source = DiffRequest::File{},
                                       std::optional<Kind> kind = {}, std::optional<QString> oldPath = {}) {
        return DiffRequest{.root = repo.location(), .path = path, .oldPath = oldPath, .kind = kind, .source = source}.load();
    }
    // Joins title and detail of a message as "Binary file: 100 KB". It returns an empty string for
    // a document that is no message, so expecting "" means that the file is shown as text or as a
    // picture.
    QString title(const QString& path, DiffRequest::Source source = DiffRequest::File{}, std::optional<Kind> kind = {}) {
        auto document = load(path, source, kind);
        auto message = std::get_if<DiffDocument::Message>(&document->content);
        return message ? message->title + ": " + message->detail : QString();
    }

    Repository repo;
    const DiffRequest::Source worktree = DiffRequest::Worktree{"HEAD"}, staged = DiffRequest::Staged{"HEAD"};
};

TEST_F(Loading, ComparesEveryKindOfChange) {
    // The byte E9 followed by a line break is no valid UTF-8, so this name survives only if paths
    // are carried as bytes all the way to Git and back.
    const QString odd = pathFromBytes("a \xe9\nb");
    repo.write(odd, "1\n2\n3\n");
    repo.write("old", "kept\nthe same\nfor long\n");
    const QString first = repo.commit("first");
    repo.write(odd, "1\nzwei\n3\n");
    repo.git({"mv", "old", "new"});
    repo.write("fresh", "x\ny\n");
    repo.write("empty", "");

    // Hunks are given as left start, left count, right start, right count, with lines counted from
    // zero. Changing the second of three lines is {1, 1, 1, 1}; a new file of two lines is {0, 0,
    // 0, 2}; deleting three lines is {0, 3, 0, 0}.
    struct Case {
        QString path;
        DiffRequest::Source source;
        std::optional<Kind> kind;
        std::optional<QString> oldPath;
        QList<Hunk> hunks;
        QString titles;
        std::optional<QString> note;
    };
    // The first commit has no parent to compare with, so its left side is empty and each line of
    // the file counts as added.
    const DiffRequest::Source root = DiffRequest::Commit{first, {}};
    // ":0" names the staged version. The odd file was changed on disk only, so the index still has
    // the committed text and gives the same hunk as HEAD does. The pure rename has no hunk, which
    // is why it needs a note.
    const Case cases[] = {
        {odd, worktree, Kind::modified, {}, {{1, 1, 1, 1}}, "HEAD | Working Tree", {}},
        {"fresh", worktree, Kind::untracked, {}, {{0, 0, 0, 2}}, "HEAD | Working Tree", {}},
        {"empty", worktree, Kind::added, {}, {}, "HEAD | Working Tree", {}},
        {"new", staged, Kind::renamed, "old", {}, "HEAD | Staged", "Contents are identical"},
        {"old", staged, Kind::deleted, {}, {{0, 3, 0, 0}}, "HEAD | Staged", {}},
        {odd, DiffRequest::Worktree{":0"}, {}, {}, {{1, 1, 1, 1}}, "Staged | Working Tree", {}},
        {odd, DiffRequest::Worktree{first}, Kind::modified, {}, {{1, 1, 1, 1}}, first.first(7) + " | Working Tree", {}},
        {odd, root, Kind::added, {}, {{0, 0, 0, 3}}, "Empty | " + first.first(7), {}},
    };
    for (const Case& each : cases) {
        SCOPED_TRACE((each.path + ": " + each.titles).toStdString());
        auto document = load(each.path, each.source, each.kind, each.oldPath);
        ASSERT_TRUE(document->isText());
        QList<Hunk> hunks = document->hunks;
        // The marks within a line are cleared so that the comparison with the table rests on the
        // line ranges alone.
        for (Hunk& hunk : hunks) hunk.leftInline = hunk.rightInline = {};
        EXPECT_EQ(hunks, each.hunks);
        EXPECT_EQ(document->leftTitle + " | " + document->rightTitle, each.titles);
        EXPECT_EQ(document->note, each.note);
        // Of the sources in this table only the working tree can be written to; a staged or
        // committed version offers no editing.
        EXPECT_EQ(document->editing.has_value(), std::holds_alternative<DiffRequest::Worktree>(each.source));
    }
}

TEST_F(Loading, TellsWhyAFileWithTheSameTextIsListed) {
    repo.write("run", "x\n");
    const QString before = repo.commit("Begin");
    // Only the mode changes after the commit, so the texts stay equal and the note has to name the
    // reason for the listing.
    chmod(repo.path("run").toUtf8(), 0755);
    EXPECT_EQ(load("run", worktree, Kind::modified)->note, "Now executable · Contents are identical");
    const QString after = repo.commit("Let it run");
    // The first commit named is the right side and the second its base. Here the older commit is
    // shown against the newer one, so the executable bit appears to go away.
    EXPECT_EQ(load("run", DiffRequest::Commit{before, after}, Kind::modified)->note,
              "No longer executable · Contents are identical");
}

TEST_F(Loading, ShowsBothSidesOfAConflictAndItsBase) {
    repo.makeConflict("file");
    // In a conflict the index holds several stages of one path: 1 is the common ancestor and 3 the
    // side being merged in. Each of them, like HEAD, must differ from the file with the conflict
    // markers.
    for (auto [base, title] : {std::pair(":1", "Base (common ancestor)"), {":3", "Incoming"}, {"HEAD", "HEAD"}}) {
        auto document = load("file", DiffRequest::Worktree{base}, Kind::conflicted);
        EXPECT_EQ(document->leftTitle, title);
        EXPECT_EQ(document->rightTitle, "Result (Working Tree)");
        EXPECT_FALSE(document->hunks.isEmpty());
    }
}

TEST_F(Loading, SaysWhatCannotBeShown) {
    // The zero byte is the last of the first 8000 bytes here and the first one after them in
    // "text". Only the former makes a file binary, so the two files pin down the limit from both
    // sides.
    repo.write("binary", QByteArray(7999, 'x') + '\0');
    repo.write("text", QByteArray(8000, 'x') + '\0');
    repo.write("paper.pdf", "%PDF-1.4");
    repo.write("picture.PNG", "old");
    // One byte more than 12 MiB, that is 12,582,913 bytes, shown as 12.6 MB because sizes are
    // given in powers of ten.
    repo.write("large", QByteArray((12 << 20) + 1, '\n'));
    repo.write("gone", "x");
    repo.commit("first");
    repo.write("binary", QByteArray(100'000, '\0'));
    repo.write("picture.PNG", "new");
    // The size stays the same and only the bytes differ.
    repo.write("large", QByteArray((12 << 20) + 1, ' '));
    // Takes the file out of the index and the working tree while HEAD keeps it. Compared with ":0"
    // below, it is therefore absent on both sides.
    repo.git({"rm", "--quiet", "gone"});

    EXPECT_EQ(title("missing"), "File not found: missing");
    EXPECT_EQ(title("binary"), "Binary file: 100 KB");
    // These eight bytes contain no zero, so the search for one is not the only way a file is found
    // to be binary.
    EXPECT_EQ(title("paper.pdf"), "Binary file: 8 bytes");
    EXPECT_EQ(title("text"), "");
    EXPECT_EQ(title("large"), "File too large to display: 12.6 MB");
    EXPECT_EQ(title("binary", worktree, Kind::modified), "Binary file changed: 8 KB → 100 KB");
    EXPECT_EQ(title("large", worktree, Kind::modified), "File too large to diff: 12.6 MB");
    // Git lists an untracked repository as a folder with a slash at the end, hence the path
    // "inner/".
    repo.git({"init", "--quiet", "inner"});
    EXPECT_TRUE(title("inner/", worktree, Kind::untracked).startsWith("A repository of its own: "));
    const QString nothing = "Nothing to show: The file does not exist on either side.";
    EXPECT_EQ(title("gone", DiffRequest::Worktree{":0"}), nothing);
    // The language holds for the whole program, so it has to be set back before the next check.
    setUsesChinese(true);
    EXPECT_EQ(title("large"), "文件过大，无法显示: 12.6 MB");
    setUsesChinese(false);

    // The contents are no real picture and the ending is in capitals: the file is taken for a
    // picture by its name, and its bytes are handed on as they are.
    auto pictures = std::get<DiffDocument::Image>(load("picture.PNG", worktree, Kind::modified)->content);
    EXPECT_EQ(pictures.oldImage, "old");
    EXPECT_EQ(pictures.newImage, "new");
    EXPECT_TRUE(load("picture.PNG")->isPlainFile);
}

TEST_F(Loading, TellsWhereASubmoduleStands) {
    // Writes the entry straight into the index, so no submodule has to be cloned. What is shown
    // must then come from the recorded hashes alone.
    const auto stageAt = [&](const QString& commit) {
        repo.git({"update-index", "--add", "--cacheinfo", "160000," + commit + ",submodule"});
    };
    const QString first = repo.commit("first", "file", "x");
    stageAt(first);
    EXPECT_EQ(title("submodule", staged, Kind::added), "Submodule: " + first.first(7));
    // Commits the index as it stands, so the entry is recorded though no folder exists for it.
    repo.git({"commit", "--quiet", "--message", "second"});
    const QString second = repo.head();
    stageAt(second);
    EXPECT_EQ(title("submodule", staged, Kind::modified), "Submodule: " + first.first(7) + " → " + second.first(7));
    repo.git({"commit", "--quiet", "--message", "third"});
    EXPECT_EQ(title("submodule"), "Submodule: " + second.first(7));    // as the file tree opens it
    // The second commit recorded the submodule at "first" and the third at "second", so the third
    // against the second shows just that step.
    EXPECT_EQ(title("submodule", DiffRequest::Commit{repo.head(), second}, Kind::modified),
              "Submodule: " + first.first(7) + " → " + second.first(7));
}

// It stands where the index has it, though HEAD has moved away from there.
TEST_F(Loading, TellsNobodyToUpdateASubmoduleWhoseCommitWasTakenBack) {
    const test::Repository inner;
    const QString one = inner.commit("One"), two = inner.commit("Two");
    repo.git({"clone", "--quiet", inner.path(), "submodule"});
    // Each round records another commit of the submodule, so the last two commits here point to
    // "one" and "two".
    for (const QString& commit : {one, two}) {
        repo.git({"-C", "submodule", "checkout", "--quiet", commit});
        repo.commit(commit);
    }
    // Moves HEAD back but leaves index and checkout alone: HEAD then records "one" while the other
    // two stand at "two".
    repo.git({"reset", "--quiet", "--soft", "HEAD^"});
    // An untracked file inside the submodule is enough to count as an uncommitted change.
    repo.write("submodule/new", "x");
    EXPECT_EQ(title("submodule", worktree, Kind::modified),
              "Submodule: " + one.first(7) + " → " + two.first(7) + " · with uncommitted changes");
}

TEST_F(Loading, TellsBothCommitsOfASubmoduleInConflict) {
    const test::Repository inner;
    const QString one = inner.commit("One"), two = inner.commit("Two");
    repo.git({"clone", "--quiet", inner.path(), "submodule"});
    // The form that --index-info reads: mode, hash, stage, a tab and the path. Stage 2 is our side
    // and stage 3 the incoming one; without stage 0 the path counts as unmerged.
    const QString entry = "160000 %1 %2\tsubmodule\n";
    repo.git({"update-index", "--index-info"}, (entry.arg(one).arg(2) + entry.arg(two).arg(3)).toUtf8());
    // The commits exist only in the clone, not in the outer repository, so their subjects have to
    // be read from inside the submodule.
    EXPECT_EQ(title("submodule", worktree, Kind::conflicted),
              "Submodule: HEAD: " + one.first(7) + " One\nIncoming: " + two.first(7) + " Two");
}

TEST_F(Loading, TellsWhereALinkLeadsThatShowsNoFile) {
    repo.write("folder/file", "x");
    // One link leads to a folder and the other to nothing. Neither gives a text to show, so the
    // target itself is told.
    for (const char* target : {"folder", "nowhere"}) {
        ASSERT_EQ(symlink(target, qPrintable(repo.path(QString("to ") + target))), 0);
        EXPECT_EQ(title(QString("to ") + target), QString("Symbolic link: ") + target);
    }
}

// A repository of a stranger may hold links to anything, and a log may have any size.
TEST_F(Loading, NeverWaitsForAFile) {
    // Opening a pipe to read normally blocks until somebody writes to it, and reading /dev/zero
    // has no end. Both have to be recognised before they are read, also when a link leads there.
    ASSERT_EQ(mkfifo(pathToBytes(repo.path("pipe")).constData(), 0600), 0);
    ASSERT_EQ(symlink("/dev/zero", pathToBytes(repo.path("zero")).constData()), 0);
    ASSERT_EQ(symlink("pipe", pathToBytes(repo.path("to-pipe")).constData()), 0);
    repo.write("log", "");
    // Makes a sparse file that takes hardly any room: 20 * 2^30 bytes are 21,474,836,480, shown as
    // 21.47 GB. The cast comes before the shift because the number does not fit into an int.
    ASSERT_EQ(truncate(pathToBytes(repo.path("log")).constData(), qint64(20) << 30), 0);
    // A single line of 5 MiB is still shown as text, alone as well as in a comparison.
    repo.write("line", QByteArray(5 << 20, 'x'));
    EXPECT_EQ(title("pipe"), "File not found: pipe");
    EXPECT_EQ(title("zero"), "Symbolic link: /dev/zero");
    EXPECT_EQ(title("to-pipe"), "Symbolic link: pipe");
    EXPECT_EQ(title("log"), "Binary file: 21.47 GB");
    EXPECT_EQ(title("line"), "");
    EXPECT_EQ(title("line", worktree, Kind::untracked), "");
}

TEST_F(Loading, ComparesALinkByItsPath) {
    repo.write("target", "contents");
    ASSERT_EQ(symlink("target", pathToBytes(repo.path("link")).constData()), 0);
    repo.commit("first");
    // symlink() fails if the name is taken, so the old link has to go first.
    repo.remove("link");
    ASSERT_EQ(symlink("other", pathToBytes(repo.path("link")).constData()), 0);
    auto document = load("link", worktree, Kind::modified);
    // Git stores a link as a text holding its target. Both sides show that text, not the contents
    // of the file behind it, and "other" need not even exist.
    EXPECT_EQ(document->left->lines, QStringList("target"));
    EXPECT_EQ(document->right->lines, QStringList("other"));
    EXPECT_EQ(document->editing->readOnlyReason, "A symbolic link · read-only");
}

// What a filter strips on the way into Git is no change, and nobody may be offered to delete it.
TEST_F(Loading, ComparesWithWhatGitWouldStore) {
    repo.write(".gitattributes", "*.book filter=strip\n");
    // grep ends with an error when no line is left, which Git would take for a failed filter; "||
    // true" prevents that.
    repo.git({"config", "filter.strip.clean", "grep -v ^output || true"});
    repo.commit("first", "a.book", "1\noutput 1\n2\n");
    repo.write("a.book", "1\noutput 2\nzwei\n");
    auto document = load("a.book", worktree, Kind::modified);
    // The output line differs on disk too, but the filter removes it from both sides, leaving "2"
    // to "zwei" as the only hunk. The right side is thus not the whole file, and writing it back
    // would lose the output line, hence read-only.
    EXPECT_EQ(document->right->lines, QStringList({"1", "zwei"}));
    EXPECT_EQ(document->hunks.size(), 1);
    EXPECT_EQ(document->form, DiffDocument::Form::stripped);
    EXPECT_TRUE(document->editing->readOnlyReason);
}

TEST_F(Loading, ShowsFilesThatAreNotCheckedOut) {
    repo.write("a", "1\n");
    const QString first = repo.commit("first");
    repo.commit("second", "a", "2\n");
    repo.git({"update-index", "--skip-worktree", "a"});
    // Moves only HEAD, so the index keeps "2" while HEAD has "1". With the file missing from disk
    // and marked skip-worktree, the right side has to come from the index rather than count as
    // deleted.
    repo.git({"reset", "--quiet", "--soft", first});
    repo.remove("a");
    EXPECT_EQ(load("a", worktree, Kind::modified)->right->lines, QStringList("2"));
}

// Else the whole file would count as one new change, and reverting that would empty it.
TEST_F(Loading, DoesNotTakeAFailureForAnAbsentSide) {
    repo.commit("first", "a", "text");
    repo.write("a", "other");
    // The left side cannot be found because the name leads nowhere; below it cannot be read
    // because its object is gone. Both must be told apart from a file that is simply not in the
    // commit.
    EXPECT_EQ(title("a", DiffRequest::Worktree{"no-such-branch"}, Kind::modified), "Could not compute diff: a");
    const QString hash = repo.git({"rev-parse", "HEAD:a"});
    // A loose object lies in a folder named by the first two digits of its hash. The hash has to
    // be asked for before, while the object still exists.
    repo.remove(".git/objects/" + hash.first(2) + '/' + hash.sliced(2));
    EXPECT_EQ(title("a", worktree, Kind::modified), "Could not compute diff: a");
    repo.remove("a");
    EXPECT_EQ(title("a", worktree, Kind::deleted), "Could not compute diff: a");
}

TEST_F(Loading, ReadsWhatGitConvertsAsGitDoes) {
    // With eol=crlf Git stores plain line feeds and writes CR LF to disk; with ident it stores
    // "$Id$" whatever stands between the dollar signs on disk. Neither difference may appear as a
    // change.
    repo.write(".gitattributes", "*.bat eol=crlf\n*.id ident\n");
    repo.write("a.bat", "1\r\n2\r\n3\r\n");
    repo.write("a.id", "$Id$\n1\n2\n");
    repo.write("plain", "1\n2\n");
    repo.commit("first");
    repo.write("a.id", "$Id: 0123 $\n1\nzwei\n");
    ASSERT_EQ(load("a.id", worktree, Kind::modified)->hunks.size(), 1);
    repo.write("a.bat", "1\r\nzwei\r\n3\r\n");
    // This file has no attribute, so its new line endings are a real change and both lines count.
    repo.write("plain", "1\r\n2\r\n");
    auto document = load("a.bat", worktree, Kind::modified);
    ASSERT_EQ(document->hunks.size(), 1);
    EXPECT_EQ(document->hunks[0].leftCount, 1);
    // The base has the line endings of the file on disk, not those Git stores, so text taken from
    // it fits the file being edited.
    EXPECT_EQ(document->editing->base, "1\r\n2\r\n3\r\n");
    EXPECT_EQ(load("plain", worktree, Kind::modified)->hunks[0].leftCount, 2);

    repo.commit("dos", "dos", "1\r\n2\r\n");
    repo.write("dos", "");
    // An emptied file has no line ending left to go by, so the one of the committed version is
    // used for what is typed next.
    EXPECT_EQ(load("dos", worktree, Kind::modified)->editing->format.newline, "\r\n");
}

// Some lines are the same in every encoding. A file that was stored before its encoding was told is kept as it is.
TEST_F(Loading, ReadsTextsInTheirOwnEncoding) {
    // Four lines in GB18030, of which "end" has the same bytes in UTF-8 as well. The result is
    // dereferenced unchecked, so the lines must be encodable.
    const auto text = [](const QString& line) {
        return *EditableText::encode({u"第一行"_qs, u"end"_qs, line, u"第四行"_qs},
                                     {.encoding = Encoding::Gb18030, .finalNewline = true}, {});
    };
    repo.write("stored.txt", text(u"第三行"_qs));
    repo.commit("first");
    repo.write(".gitattributes", "*.txt text working-tree-encoding=GBK\n");
    repo.write("told.txt", text(u"第三行"_qs));
    // Adds just these two. "stored.txt" keeps the bytes it was committed with before the attribute
    // existed, whereas "told.txt" is stored as UTF-8.
    repo.git({"add", "told.txt", ".gitattributes"});
    repo.git({"commit", "--quiet", "--message=second"});
    for (const char* name : {"stored.txt", "told.txt"}) {
        repo.write(name, text(u"改动"_qs));
        const auto document = load(name, worktree, Kind::modified);
        // Only the third line was changed, so a larger hunk would mean that the two sides were
        // read in different encodings.
        ASSERT_EQ(document->hunks.size(), 1) << name;
        EXPECT_EQ(document->hunks[0].leftCount, 1) << name;
        EXPECT_EQ(document->left->lines[2], u"第三行"_qs) << name;
    }
}

// Else the change would be the whole file, and reverting it would write what only Git is to see.
TEST_F(Loading, ReadsWhatFiltersKeepAsItStandsOnDisk) {
    // Git stores capitals and writes small letters to disk. Against the working tree the left side
    // must pass through smudge to read "two"; a committed version, as the last check shows, stays
    // "TWO" as stored.
    repo.git({"config", "filter.up.clean", "tr a-z A-Z"});
    repo.git({"config", "filter.up.smudge", "tr A-Z a-z"});
    repo.write(".gitattributes", "*.up filter=up\n");
    repo.write("a.up", "one\ntwo\n");
    repo.commit("first");
    repo.write("a.up", "one\n2\n");
    const auto document = load("a.up", worktree, Kind::modified);
    ASSERT_EQ(document->hunks.size(), 1);
    EXPECT_EQ(document->hunks[0].leftStart, 1);
    EXPECT_EQ(document->left->lines[1], "two");
    EXPECT_EQ(load("a.up", DiffRequest::Commit{"HEAD", {}})->right->lines[1], "TWO");
}

// As git-lfs keeps them, also when its filter gives the pointer only.
TEST_F(Loading, ShowsTheContentsOfLargeFiles) {
    const QByteArray contents = "1\n2\n3\n";
    // git-lfs sorts its objects into two levels of folders, named by the first and the second pair
    // of digits of the hash.
    const QString hash = sha256(contents), object = ".git/lfs/objects/" + hash.first(2) + '/' + hash.sliced(2, 2) + '/' + hash;
    const QByteArray pointer = "version https://git-lfs.github.com/spec/v1\noid sha256:" + hash.toUtf8() + "\nsize 6\n";
    const QString first = repo.commit("first", "data.csv", pointer);
    const DiffRequest::Source commit = DiffRequest::Commit{first, {}};
    EXPECT_EQ(load("data.csv", worktree, Kind::modified)->right->lineCount(), 3);  // not checked out: only the pointer
    repo.write("data.csv", "1\ntwo\n3\n");
    // The working file now has real contents but the committed side is only a pointer, and its
    // object is not in the local store. The size comes from the pointer.
    EXPECT_EQ(title("data.csv", worktree, Kind::modified), "Lies on the server only: 6 bytes");
    EXPECT_EQ(title("data.csv", commit, Kind::added), "Lies on the server only: 6 bytes");

    repo.write(object, contents);
    const auto change = load("data.csv", worktree, Kind::modified);
    EXPECT_EQ(change->left->lines, QStringList({"1", "2", "3"}));
    EXPECT_EQ(change->hunks.size(), 1);
    EXPECT_EQ(load("data.csv", commit, Kind::added)->right->lines, QStringList({"1", "2", "3"}));
    // Moves the store elsewhere, where the object does not lie, so the same commit can no longer
    // be shown.
    repo.git({"config", "lfs.storage", "elsewhere"});
    EXPECT_EQ(title("data.csv", commit, Kind::added), "Lies on the server only: 6 bytes");
}

TEST_F(Loading, TellsWhatHasChangedInEqualLines) {
    // The last case changes its line endings too but gets no note, because a line really differs.
    // The mark and the "a" are separate literals, as the hexadecimal escape would otherwise take
    // the letter as another digit.
    const std::tuple<QByteArray, QByteArray, const char*> cases[] = {
        {"a\r\nb\r\n", "a\nb\n", "Line endings: CR LF → LF"},
        {"a\nb", "a\nb\n", "Line feed added at the end"},
        {"a\n", "\xEF\xBB\xBF" "a", "Byte-order mark added · No line feed at the end any more"},
        {"a\r\nb\r\n", "a\nc\n", ""},
    };
    for (const auto& [before, after, note] : cases) {
        repo.commit("before", "a.txt", before);
        repo.write("a.txt", after);
        EXPECT_EQ(load("a.txt", worktree, Kind::modified)->note.value_or(""), QString(note));
    }
}

TEST_F(Loading, TellsWhichSideEndsWithoutALineFeed) {
    // A side is named only when it alone lacks the line feed. If both lack it or both have it,
    // there is no difference to tell.
    const std::tuple<QByteArray, QByteArray, std::optional<Side>> cases[] = {
        {"a\nb", "a\nc\n", Side::left}, {"a\n", "b", Side::right}, {"a", "b", std::nullopt}, {"a\n", "b\n", std::nullopt}};
    for (const auto& [before, after, side] : cases) {
        repo.commit("before", "a.txt", before);
        repo.write("a.txt", after);
        EXPECT_EQ(load("a.txt", worktree, Kind::modified)->sideWithoutEnd, side);
    }
}

TEST_F(Loading, TellsWhyAFileCannotBeEdited) {
    // The files come in pairs around each limit: 6000 characters in a line and 4 MiB in all may
    // still be edited, one more of either may not.
    repo.write("fine", QByteArray(6000, 'x'));
    repo.write("long", QByteArray(6001, 'x'));
    repo.write("edge", QByteArray(4 << 20, '\n'));
    repo.write("large", QByteArray((4 << 20) + 1, '\n'));
    repo.write("odd", "a\rb");
    auto reason = [this](const QString& path) { return load(path)->editing->readOnlyReason; };
    EXPECT_EQ(reason("fine"), std::nullopt);
    EXPECT_EQ(reason("edge"), std::nullopt);
    EXPECT_EQ(reason("long"), "Has lines too long to edit · read-only");
    EXPECT_EQ(reason("large"), "Larger than 4 MB · read-only");
    EXPECT_EQ(reason("odd"), "Its encoding cannot be written back exactly · read-only");

    // GTEST_SKIP leaves the test at once, so the part that needs a mount has to stay last.
    if (!test::canMount()) GTEST_SKIP();
    const test::ReadOnlyView view(repo.path());
    const DiffRequest request{.root = Location::folder(view.path()), .path = "large", .source = DiffRequest::File{}};
    // The same file was too large above; on a read-only mount the missing permission is the reason
    // that is told.
    EXPECT_EQ(request.load()->editing->readOnlyReason, "No permission to write it · read-only");
}

// Many programs take a file away before they write it anew.
TEST_F(Loading, ForbidsNobodyToEditAFileThatHasGoneSinceItWasRead) {
    // Passes in the bytes as if they had been read from a file that does not exist. Going through
    // load would find the file missing from the start and never reach this state.
    const auto [text, editing] = editableSide({.bytes = "a\n"}, LanguageSpec::text(), repo.location().child("gone"), {}, {});
    EXPECT_EQ(editing.readOnlyReason, std::nullopt);
    EXPECT_EQ(text->lines.first(), "a");
}

TEST(DiffRequest, DiffersWithTheStagedVersion) {
    // The two requests differ only in indexVersion. If it were left out of the comparison, a
    // request made after staging something else would pass for the old one.
    DiffRequest a{.path = "a", .source = DiffRequest::Staged{"HEAD"}, .indexVersion = "1"}, b = a;
    EXPECT_EQ(a, b);
    b.indexVersion = "2";
    EXPECT_NE(a, b);
}

}  // namespace
}  // namespace qorv
