// Single lines: found again after edits, put together to a file, staged, unstaged and committed.

#include "git/committing/PickedLines.h"

#include "diff/EditableText.h"
#include "git/Git.h"
#include "git/committing/Committing.h"
#include "git/committing/Staging.h"
#include "git/comparing/LineDiff.h"
#include "git/leaving_out.h"
#include "refusal.h"
#include "sound_repository.h"
#include "support/random_text.h"
#include "support/sshd.h"

#include <gmock/gmock.h>
#include <sys/stat.h>
#include <unistd.h>

namespace qorv {
namespace {

using namespace WorkingTree;

// Checks what is done with single changed lines. remap finds picked lines again after an edit,
// compose makes a file of two sides without the excluded lines, and stageLines and commitPartial
// bring such a file into the index or a commit. The first two are tested on plain values, partly
// random ones; the others in repositories, where PickedLinesOf repeats the main cases for each
// Form of endings and encoding. stageLines is given the lines to move, but commitPartial those
// that stay behind.
Sides sidesOf(const QByteArray& before, const QByteArray& after) {
    auto lines = [](const QByteArray& bytes) { return EditableText::decodeLines(bytes); };
    return {before, after, lines(before), lines(after), Git::diff(before, after, false).value()};
}

// Lines count from 0, in the new text if added and in the old one if removed. The text goes along,
// so that a line that has moved can be recognized.
ChangeLine added(int line, const QString& text) { return {false, line, text}; }
ChangeLine removed(int line, const QString& text) { return {true, line, text}; }

// Names the lines that the commit leaves out, not those it takes.
PartialFile without(const QSet<ChangeLine>& lines, const FileChange& change, const Location& repo) {
    return {change, test::leavingOut(lines, change, repo)};
}

TEST(PickedLines, AreFoundAgain) {
    const QStringList before = {"a", "b"}, after = {"x", "new", "y", "same", "z", "same", "a"};
    const QList<Hunk> hunks = {{0, 0, 0, 6}, {1, 1, 7, 0}};
    const struct {
        QSet<ChangeLine> picked, carried;
        int lost;
    } cases[] = {
        {{}, {}, 0},
        {{added(0, "x"), removed(1, "b")}, {added(0, "x"), removed(1, "b")}, 0},
        {{added(3, "new")}, {added(1, "new")}, 0},
        {{added(4, "same")}, {added(3, "same")}, 0},                               // as near to both: the upper one
        {{added(3, "same"), added(4, "same")}, {added(3, "same"), added(5, "same")}, 0},
        {{added(0, "same"), added(1, "same"), added(2, "same")}, {added(3, "same"), added(5, "same")}, 1},
        {{removed(0, "a")}, {}, 0},                                                // no longer changed
        {{removed(0, "b"), removed(7, "b"), added(6, "a"), added(-1, "gone")}, {}, 4},
    };
    for (const auto& [picked, expected, missing] : cases) {
        const auto [carried, lost] = remap(picked, before, after, hunks);
        EXPECT_EQ(carried, expected);
        EXPECT_EQ(lost, missing);
    }
}

TEST(PickedLines, MakeAFile) {
    // In the first case "a" and "b" stay and "c" is taken. It lands between them, as the first
    // added line belongs to the first removed one. In the second, "last" has no ending and gets
    // one, since "new" now follows it. Nothing is made if an excluded line isn't in the change, or
    // if the file is UTF-16.
    const struct {
        QByteArray before, after;
        QSet<ChangeLine> excluded;
        std::optional<QByteArray> made;
    } cases[] = {
        {"a\nb\n", "c\nd\n", {removed(0, "a"), removed(1, "b"), added(1, "d")}, "a\nc\nb\n"},
        {"a\r\nlast", "a\r\nnew", {removed(1, "last")}, "a\r\nlast\r\nnew"},
        {"a", "b\n", {removed(0, "a"), added(0, "b")}, "a"},
        {"a\n", "b\n", {removed(0, "other")}, {}},
        {"\xff\xfe" "a\n", "b\n", {}, {}},
    };
    for (const auto& [before, after, excluded, made] : cases) EXPECT_EQ(compose(sidesOf(before, after), excluded), made);
    // The hunk claims two old lines where there is one, so it must be turned down and not read
    // past the end.
    EXPECT_EQ(compose({"a\n", "b\n", {"a"}, {"b"}, {{0, 2, 0, 1}}}, {}), std::nullopt);

    // A fixed seed, so that a failure comes again.
    test::Random random(1);
    for (int i = 0; i < 60; i++) {
        const TextFormat format = test::randomFormat(random);
        const QByteArray before = test::randomFile(test::randomLines(12, random), format, random);
        const QByteArray after = test::randomFile(test::randomLines(12, random), format, random);
        // compose makes nothing of UTF-16, as above, and value() would throw.
        if (isUTF16(before)) continue;
        const Sides sides = sidesOf(before, after);
        // The two ends of the range: with nothing excluded the new file comes out byte for byte,
        // with all changes excluded the old text, compared by lines and not by bytes.
        EXPECT_EQ(compose(sides, {}), after);
        const auto undone = compose(sides, changeLines(sides));
        EXPECT_EQ(EditableText::decodeLines(undone.value()), sides.oldText);
    }
}

// Every way in which Git and the disk may keep the same text.
struct Form {
    const char* name;
    // The first goes into .git/info/attributes, the second into core.autocrlf.
    QByteArray attributes, autocrlf;
    QByteArray ending;                             // on disk
    // In the committed blob. Where it differs from `ending`, Git converts between the two, and
    // staged lines must be converted likewise.
    QByteArray storedEnding;
    QByteArray word = "w";                         // in each line
    // If false, the last line has no ending, on disk and in Git.
    bool finalEnding = true;
};

// In the last two, the file was committed with CR LF before the rule was there. Git then leaves
// its endings as they are, so CR LF is expected in the index too. The bytes of "GB18030" aren't
// valid UTF-8, and must still come out unchanged.
const Form forms[] = {
    {"plain", "", "false", "\n", "\n"},
    {"no final newline", "", "false", "\n", "\n", "w", false},
    {"CR LF", "", "false", "\r\n", "\r\n"},
    {"GB18030", "", "false", "\n", "\n", "\xc4\xe3"},
    {"converted by attribute", "* text=auto eol=crlf", "false", "\r\n", "\n"},
    {"converted by setting", "", "true", "\r\n", "\n"},
    {"stored before the attribute", "* text=auto", "false", "\r\n", "\r\n"},
    {"stored before the setting", "", "input", "\r\n", "\r\n"},
};

class PickedLinesOf : public testing::TestWithParam<Form> {
   protected:
    // Makes a line of each letter: "ab" with the word "w" and "\n" gives "aw\nbw\n", or "aw\nbw"
    // without the final ending.
    QByteArray text(const QByteArray& letters, const QByteArray& ending) const {
        QByteArray text;
        for (const char letter : letters) text += letter + GetParam().word + ending;
        if (!GetParam().finalEnding) text.chop(ending.size());
        return text;
    }
    QByteArray onDisk(const QByteArray& letters) const { return text(letters, GetParam().ending); }
    QByteArray stored(const QByteArray& letters) const { return text(letters, GetParam().storedEnding); }
    // The raw bytes, without conversion and with the last newline, which repo.git() would drop.
    // ":0" is the index, "HEAD" the last commit.
    QByteArray blob(const QString& revision) const { return Git::runData({"cat-file", "blob", revision + ":file"}, here); }
    // Decoded like the files themselves, as the word need not be UTF-8.
    ChangeLine line(bool isRemoved, int at, char letter) const {
        return {isRemoved, at, EditableText::decodeString(letter + GetParam().word)};
    }

    void SetUp() override {
        repo.write("file", stored("abcdef"));
        chmod(qPrintable(repo.path("file")), 0755);
        repo.commit("base");
        repo.write(".git/info/attributes", GetParam().attributes);
        repo.git({"config", "core.autocrlf", GetParam().autocrlf});
        repo.write("file", onDisk("aBcdXef"));
    }

    const test::SoundRepository repo;
    const Location here = repo.location();
};

TEST_P(PickedLinesOf, AreStagedAndUnstagedAlone) {
    // "X" alone: the index keeps "b", so the result is neither the old file nor the one on disk.
    const IndexSnapshot step = stageLines({line(false, 4, 'X')}, repo.unstaged("file"), here);
    EXPECT_EQ(blob(":0"), stored("abcdXef"));
    // The first six characters are the mode, which must stay that of a program.
    EXPECT_EQ(repo.git({"ls-files", "--stage"}).first(6), "100755");
    // The snapshot has to match the index as it is after the step.
    EXPECT_EQ(step.after, indexEntries({"file"}, here));

    stageLines({line(true, 1, 'b'), line(false, 1, 'B')}, repo.unstaged("file"), here);
    EXPECT_EQ(repo.changes(), "M  file");
    // The same function unstages when it is given the staged change: "X" leaves the index and "B"
    // stays.
    stageLines({line(false, 4, 'X')}, repo.staged("file"), here);
    EXPECT_EQ(blob(":0"), stored("aBcdef"));
    stageLines({line(true, 1, 'b'), line(false, 1, 'B')}, repo.staged("file"), here);
    EXPECT_EQ(repo.changes(), " M file");
    EXPECT_EQ(repo.read("file"), onDisk("aBcdXef"));
}

TEST_P(PickedLinesOf, StayOutOfACommit) {
    const CommitResult result =
        commitPartial({}, {without({line(false, 4, 'X')}, repo.change("file"), here)}, "Part", false, here);
    // "X" is left out of the commit but stays on disk, and as nothing is staged afterwards, it
    // shows as an unstaged edit.
    EXPECT_EQ(blob("HEAD"), stored("aBcdef"));
    EXPECT_EQ(result.fileCount, 1);
    EXPECT_EQ(repo.changes(), " M file");
    EXPECT_EQ(repo.read("file"), onDisk("aBcdXef"));
}

// GoogleTest takes only letters, digits and underscores in these names, so the spaces go.
INSTANTIATE_TEST_SUITE_P(EveryForm, PickedLinesOf, testing::ValuesIn(forms),
                         [](const auto& info) { return QString(info.param.name).remove(' ').toStdString(); });

// Someone has pasted a line from elsewhere into a file whose endings Git converts.
TEST(PickedLines, OfFilesWithBothEndingsStayInOrder) {
    const test::SoundRepository repo;
    repo.write(".git/info/attributes", "* text=auto\n");
    repo.commit("base", "file", "a\nb\nc\nd");
    // "X" has CR LF and its neighbours LF. In the index it must have LF like them.
    repo.write("file", "a\nB\nX\r\nc\nd");
    stageLines({added(2, "X")}, repo.unstaged("file"), repo.location());
    EXPECT_EQ(repo.git({"show", ":file"}), "a\nb\nX\nc\nd");
    // With the other change staged too, the index must be what Git itself would store for the
    // file, or it would still show as edited.
    stageLines({removed(1, "b"), added(1, "B")}, repo.unstaged("file"), repo.location());
    EXPECT_EQ(repo.changes(), "M  file");
}

TEST(PickedLines, OfNewAndDeletedFilesAreStaged) {
    const test::SoundRepository repo;
    const Location here = repo.location();
    repo.commit("base", "gone", "1\n2\n3\n");
    repo.remove("gone");
    repo.write("new", "1\n2\n");
    chmod(qPrintable(repo.path("new")), 0755);

    // A new file has no entry yet, so the mode has to come from the disk.
    stageLines({added(1, "2")}, repo.unstaged("new"), here);
    EXPECT_EQ(repo.git({"show", ":new"}), "2");
    EXPECT_EQ(repo.git({"ls-files", "--stage", "new"}).first(6), "100755");
    // The index keeps a file with the other two lines, although there is none on disk.
    stageLines({removed(0, "1")}, repo.unstaged("gone"), here);
    EXPECT_EQ(repo.git({"show", ":gone"}), "2\n3");
    // The whole deletion is staged first, so that taking back the removal of "3" has to make the
    // entry again, with that line alone.
    stage({repo.unstaged("gone")}, here);
    stageLines({removed(2, "3")}, repo.staged("gone"), here);
    EXPECT_EQ(repo.git({"show", ":gone"}), "3");

    // Leaving out the removal of "2" keeps that line in "gone", and leaving out the added "1"
    // gives "new" only its second line.
    commitPartial({}, {without({removed(1, "2")}, repo.change("gone"), here), without({added(0, "1")}, repo.change("new"), here)},
                  "Parts", false, here);
    EXPECT_EQ(repo.git({"show", "HEAD:gone"}), "2");
    EXPECT_EQ(repo.git({"show", "HEAD:new"}), "2");
    EXPECT_EQ(repo.changes(), " D gone\n M new");
}

TEST(PickedLines, OfFilesOnHostsAreStagedAndCommitted) {
    const test::Host host;
    const test::SoundRepository repo;
    const Location there = host.location(repo.path());
    // The quote in the name would end a quoted word in the host's shell if it weren't escaped.
    repo.commit("base", "it's", "1\r\n2\r\n");
    // Set after the commit, so the blob already has CR LF, and keeps it in what follows.
    repo.git({"config", "core.autocrlf", "input"});
    repo.write("it's", "0\r\n1\r\n2\r\n3\r\n");
    stageLines({added(0, "0")}, repo.unstaged("it's"), there);
    EXPECT_EQ(Git::runData({"cat-file", "blob", ":it's"}, there), "0\r\n1\r\n2\r\n");
    // "0" was staged above, yet it is left out: the choice counts, not the index.
    commitPartial({}, {without({added(0, "0")}, repo.change("it's"), there)}, "Part", false, there);
    EXPECT_EQ(Git::runData({"cat-file", "blob", "HEAD:it's"}, there), "1\r\n2\r\n3\r\n");
    EXPECT_EQ(repo.changes(), " M it's");
}

// Its mode is what its owner may do, whoever else may run it.
TEST(PickedLines, OfProgramsLeaveThemPrograms) {
    const test::Host host;
    const test::SoundRepository repo;
    repo.commit("base", "file", "1\n2\n");
    const Location here = repo.location();
    for (const Location& location : {here, host.location(repo.path())}) {
        // In 0744 the owner may run the file, so Git has 100755. In 0645 only others may, which
        // gives 100644.
        for (const auto& [mode, stored] : {std::pair(0744, "100755"), {0645, "100644"}}) {
            repo.write("file", repo.read("file") + "3\n4\n");
            chmod(qPrintable(repo.path("file")), mode);
            // Two lines are added in each round, and each has its newline, so the last index is
            // the count less one: 3 for the four lines of the first round.
            const int last = int(repo.read("file").count('\n')) - 1;
            // One line is left out so that the file isn't committed whole.
            commitPartial({}, {without({added(last, "4")}, repo.change("file"), here)}, "Part", false, location);
            EXPECT_EQ(repo.git({"ls-tree", "HEAD", "file"}).first(6), stored);
        }
    }
}

TEST(PickedLines, AreRefusedWhereTheyMakeNoSense) {
    const test::SoundRepository repo;
    const Location here = repo.location();
    for (const char* name : {"edited", "wide", "recoded", "pointer"}) repo.write(name, "1\n2\n");
    // Here the bytes on disk aren't those that Git stores, so lines of the one can't be put into
    // the other.
    repo.write(".git/info/attributes", "recoded working-tree-encoding=GB18030\npointer filter=lfs\n");
    ASSERT_EQ(symlink("nowhere", qPrintable(repo.path("link"))), 0);
    repo.commit("base");
    repo.write("edited", "1\nchanged again\n3\n");
    repo.write("wide", "\xff\xfe" "1\n");
    repo.write("recoded", "1\n\xc4\xe3\n");
    repo.write("pointer", "1\nchanged\n");
    repo.remove("link");
    ASSERT_EQ(symlink("elsewhere", qPrintable(repo.path("link"))), 0);

    // A refusal must leave everything as it was, which is checked after all the cases.
    const QString before = repo.changes();
    const struct {
        QString name, toStage, toCommit;
    } cases[] = {
        {"wide", "“wide” can only be staged whole.", "“wide” can only be committed whole."},
        {"recoded", "“recoded” can only be staged whole.", "“recoded” can only be committed whole."},
        {"pointer", "“pointer” can only be staged whole.", "“pointer” can only be committed whole."},
        {"link", "“link” can only be staged whole.", "“link” can only be committed whole."},
    };
    EXPECT_EQ(refusal([&] { stageLines({added(1, "changed")}, repo.unstaged("edited"), here); }),
              "“edited” changed. Look at it again.");
    for (const auto& [name, toStage, toCommit] : cases) {
        const QSet<ChangeLine> picked = {added(1, "changed")};
        EXPECT_EQ(refusal([&] { stageLines(picked, repo.unstaged(name), here); }), toStage);
        EXPECT_EQ(refusal([&] { commitPartial({}, {{repo.change(name), {}}}, "x", false, here); }), toCommit);
    }
    EXPECT_EQ(repo.changes(), before);
    // Unstaging is refused like staging, and with the same words.
    repo.git({"add", "pointer"});
    EXPECT_EQ(refusal([&] { stageLines({added(1, "changed")}, repo.staged("pointer"), here); }),
              "“pointer” can only be staged whole.");
}

}  // namespace
}  // namespace qorv
