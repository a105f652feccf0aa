/*
 * Runs remote file access on real files, partly through a test::Host that shares this computer's
 * file system. A test lays out its files directly, reaches the same paths through a Location, and
 * then reads the outcome directly again. EveryMachine runs a test once without a host and once for
 * each shell in hostShells, so both ways must give equal results; EveryHost uses only the hosts.
 * The test of LostAnswers needs neither files nor a host, just a Location and bytes.
 */
#include "remote/HostFiles.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/tasks.h"
#include "platform/text/hash.h"
#include "platform/text/text.h"
#include "remote/LostAnswers.h"
#include "remote/SSHSession.h"
#include "remote/Scratch.h"
#include "remote/SeenThere.h"
#include "support/application.h"
#include "support/disks.h"
#include "support/repository.h"
#include "support/sshd.h"

#include <gmock/gmock.h>

#include <optional>

#include <thread>

#include <sys/stat.h>
#include <unistd.h>

namespace qorv {
namespace {

using HostFiles::Expected, HostFiles::WriteOutcome;
using Kind = WriteOutcome::Kind;

class EveryHost : public testing::TestWithParam<const char*> {};
INSTANTIATE_TEST_SUITE_P(, EveryHost, testing::ValuesIn(test::hostShells));

// These promises hold for the files of this computer too.
class EveryMachine : public testing::TestWithParam<const char*> {
   protected:
    // An empty parameter leaves host unset, and at() then gives plain local folders. A host lives
    // as long as its fixture, which is built anew for each test.
    EveryMachine() {
        if (*GetParam()) host.emplace(test::HostOptions{.shell = GetParam()});
    }
    Location at(const QString& path) const { return host ? host->location(path) : Location::folder(path); }
    Location at(const test::Folder& folder, const QString& name) const { return at(folder.path(name)); }

    std::optional<test::Host> host;
};
INSTANTIATE_TEST_SUITE_P(Here, EveryMachine, testing::Values(""));
INSTANTIATE_TEST_SUITE_P(There, EveryMachine, testing::ValuesIn(test::hostShells));

Expected holding(const QByteArray& bytes) { return Expected::checksum(posixChecksum(bytes)); }

TEST_P(EveryMachine, WritesOnlyOverWhatIsExpected) {
    const test::Folder folder;
    folder.write("it's", "old and long");
    // The mode and the second name show that the file itself is rewritten: a new file put in its
    // place would leave "twin" with the old text.
    chmod(folder.path("it's").toUtf8(), 0751);
    ASSERT_EQ(link(folder.path("it's").toUtf8(), folder.path("twin").toUtf8()), 0);
    ASSERT_EQ(symlink("nowhere", folder.path("dangling").toUtf8()), 0);

    // Each row is a write that must not happen. A file other than the expected one gives `changed`
    // with the bytes found. A missing file and a link to nowhere give `gone` even for the checksum
    // of no bytes, since no file is not the same as an empty one.
    const struct {
        const char* name;
        Expected expected;
        WriteOutcome outcome;
    } refused[] = {
        {"it's", holding("other"), {.kind = Kind::changed, .bytes = "old and long"}},
        {"it's", Expected::absent(), {.kind = Kind::changed, .bytes = "old and long"}},
        {"missing", holding(""), {.kind = Kind::gone}},
        {"dangling", holding(""), {.kind = Kind::gone}},
        {".", Expected::any(), {.kind = Kind::failed, .message = "It is a folder."}},
        {"it's/below", Expected::any(), {.kind = Kind::failed}},
    };
    for (const auto& [name, expected, outcome] : refused) {
        WriteOutcome found = HostFiles::writeInPlace("new", at(folder, name), expected);
        // A row without a message accepts whatever wording comes, so the found one is blanked
        // before the outcomes are compared as a whole.
        if (outcome.message.isEmpty()) found.message.clear();
        EXPECT_EQ(found, outcome) << name;
    }
    EXPECT_EQ(folder.read("it's"), "old and long");

    constexpr Kind written = Kind::written;
    // Three bytes go over twelve. Unless the file is cut as well, it would read "new and long".
    EXPECT_EQ(HostFiles::writeInPlace("new", at(folder, "it's"), holding("old and long")).kind, written);
    EXPECT_EQ(folder.read("twin"), "new");
    EXPECT_EQ(files::info(folder.path("twin"))->mode, 0751);
    EXPECT_EQ(HostFiles::writeInPlace("new and longer", at(folder, "it's"), Expected::any()).kind, written);
    EXPECT_EQ(folder.read("twin"), "new and longer");
    EXPECT_EQ(HostFiles::writeInPlace("", at(folder, "twin"), Expected::any()).kind, written);
    EXPECT_EQ(folder.read("it's"), "");
    // Neither "a" nor "a/b c" exists yet, so the write has to make the folders on the way.
    EXPECT_EQ(HostFiles::writeInPlace("x", at(folder, "a/b c/d"), Expected::absent()).kind, written);
    EXPECT_EQ(folder.read("a/b c/d"), "x");
}

// As Git does for a stash, in the midst of a write.
TEST(HostFiles, LeaveAFileAloneThatTakesThePlaceOfTheirs) {
    const test::Folder folder;
    // Puts a wrapper for %1 into ~/bin, ahead of the real program in PATH. It runs the real one
    // and then, if called without arguments or with ones that begin with -c, moves %2 over %3, the
    // file being written.
    const QString shell = R"(mkdir -p ~/bin; cd ~/bin; echo '/usr/bin/%1 "$@"; case $* in ""|-c*) mv %2 %3;; esac' >%1; )"
                          R"(chmod +x *; export SHELL=/bin/false PATH=~/bin:$PATH; cd; exec sh)";
    for (const char* program : {"tail", "cat"}) {
        SCOPED_TRACE(program);
        const test::Host host({.shell = fill(shell, program, folder.path("theirs"), folder.path("file"))});
        // In the round before, the move used up "theirs" and replaced "file", so both are laid out
        // anew.
        folder.write("file", "old");
        folder.write("theirs", "a");
        const WriteOutcome outcome = HostFiles::writeInPlace("new text", host.location(folder.path("file")), holding("old"));
        EXPECT_EQ(outcome.kind, Kind::written);
        EXPECT_TRUE(outcome.isInDoubt);
        EXPECT_EQ(folder.read("file"), "a");
    }
}

TEST_P(EveryMachine, KeepsTheOldTextWhenTheDiskIsFull) {
    if (!test::canMount()) GTEST_SKIP();
    // The old text takes 200,000 bytes of the disk and fill() takes the rest. The 300,000 new
    // bytes can use the room of the old ones but still lack 100,000, so a write that simply began
    // at the front would destroy the old text before it failed.
    const test::SmallDisk disk(400'000);
    const QByteArray old(200'000, 'o');
    disk.write("file", old);
    disk.fill();
    const WriteOutcome outcome = HostFiles::writeInPlace(QByteArray(300'000, 'n'), at(disk, "file"), holding(old));
    EXPECT_EQ(outcome.kind, Kind::failed);
    EXPECT_TRUE(outcome.message.contains("disk is full")) << outcome.message.toStdString();
    EXPECT_TRUE(disk.read("file") == old);
    // There is no old text to keep here, so the failed write must not leave even a partial file.
    EXPECT_EQ(HostFiles::writeInPlace(QByteArray(50'000, 'n'), at(disk, "new"), Expected::absent()).kind, Kind::failed);
    EXPECT_FALSE(disk.has("new"));
}

TEST_P(EveryMachine, ReadsFilesButNoDevices) {
    const test::Folder folder;
    // The length is given because a C string would end at the zero in front.
    const QByteArray bytes("\0\n\r\xFF.\n-\n", 8);
    folder.write(pathFromBytes("-n \xFF'"), bytes);
    ASSERT_EQ(symlink("-n \xFF'", folder.path("link").toUtf8()), 0);
    ASSERT_EQ(symlink("/dev/zero", folder.path("endless").toUtf8()), 0);
    ASSERT_EQ(mkfifo(folder.path("pipe").toUtf8(), 0600), 0);

    // The second value is for read(), which follows links, the third for readRegularFile(), which
    // does not. The kind of a file must be known before it is read: /dev/zero never ends, and
    // opening a pipe waits for somebody to write into it.
    const std::tuple<QString, std::optional<QByteArray>, std::optional<QByteArray>> cases[] = {
        {pathFromBytes("-n \xFF'"), bytes, bytes},
        {"link", bytes, {}},
        {"endless", {}, {}},
        {"pipe", {}, {}},
        {"missing", {}, {}},
        {".", {}, {}},
    };
    for (const auto& [name, throughLinks, itself] : cases) {
        EXPECT_EQ(HostFiles::read(at(folder, name)), throughLinks) << qPrintable(shownPath(name));
        EXPECT_EQ(HostFiles::readRegularFile(at(folder, name)), itself) << qPrintable(shownPath(name));
    }
}

TEST_P(EveryMachine, ListsFolders) {
    const test::Folder folder;
    // This name comes back whole as a key only if names are neither split at line breaks nor
    // expanded by a shell.
    const QString odd = pathFromBytes("-n \xFF'\n*");
    for (const QString& name : {odd + "/..x", odd + "/.y/z", odd + "/a b", odd + "/.git/config", QString("*/a")})
        folder.write(name, "");
    ASSERT_EQ(symlink("gone", folder.path("*/broken").toUtf8()), 0);
    ASSERT_EQ(symlink("..", folder.path("*/link").toUtf8()), 0);
    // The flag says whether a name leads to a folder, with links followed: "link" points to ".."
    // and has true, "broken" points nowhere and has false. ".git" is left out, though other names
    // with a leading dot stay. A missing folder still gets an entry, without names.
    const QMap<QString, HostFiles::Names> expected = {{odd, {{"..x", false}, {".y", true}, {"a b", false}}},
                                                      {"*", {{"a", false}, {"broken", false}, {"link", true}}},
                                                      {"missing", {}}};
    EXPECT_EQ(HostFiles::list({"*", "missing", odd}, at(folder.path())), expected);
}

TEST_P(EveryMachine, TellsWhatAFileIs) {
    const test::Folder folder;
    folder.write("program", "12345");
    chmod(folder.path("program").toUtf8(), 0755);
    // setTime takes nanoseconds, while attributes() gives seconds. The conversion to qint64 comes
    // first because the product would overflow an int.
    files::setTime(folder.path("program"), qint64(1'700'000'000) * 1'000'000'000);
    ASSERT_EQ(symlink(".", folder.path("link").toUtf8()), 0);
    EXPECT_EQ(HostFiles::attributes(at(folder, "program")),
              (HostFiles::Attributes{files::Kind::File, true, true, 5, 1'700'000'000}));
    EXPECT_EQ(HostFiles::attributes(at(folder, "link"))->kind, files::Kind::Link);
    EXPECT_EQ(HostFiles::attributes(at(folder, "."))->kind, files::Kind::Folder);
    EXPECT_EQ(HostFiles::attributes(at("/dev/null"))->kind, files::Kind::Other);
    EXPECT_FALSE(HostFiles::attributes(at(folder, "missing")));
}

TEST_P(EveryMachine, LendsAFolderForAWhile) {
    const test::Folder folder;
    folder.write("index", "index");
    const Scratch scratch = Scratch::create(at(folder.path()));
    // 15 bytes repeated 10,000 times are 150,000, more than the 131,072 that Linux commonly allows
    // in one argument of a command.
    const QByteArray message = QByteArray("it's a message\n").repeated(10'000);
    const Location written = scratch.write("it's", message);
    EXPECT_EQ(written.isRemote(), host.has_value());
    EXPECT_TRUE(HostFiles::read(written) == message);
    EXPECT_EQ(HostFiles::read(scratch.copy(at(folder, "index"), "copy").value()), "index");
    EXPECT_FALSE(scratch.copy(at(folder, "missing"), "other"));
    scratch.remove();
    // The folder may outlast the call of remove(), so the test waits for it to go.
    EXPECT_TRUE(test::waitFor([&] { return !files::exists(scratch.url.path()); }));
}

TEST_P(EveryHost, SurveysFilesAndRemembersTheirStamps) {
    const test::Host host({.shell = GetParam()});
    const test::Folder folder;
    // The third value counts lines, a last one without a newline included: "a\nb" has 2, "a\n" has
    // 1. There is no count for bytes with a zero among them, nor for more than 524,288 bytes. The
    // names resemble an assignment or an option, or hold a quote or a line break, and must come
    // back unchanged as keys.
    const std::tuple<const char*, QByteArray, std::optional<int>> cases[] = {
        {"x=1.txt", "a\nb", 2},
        {"-n", "a\n", 1},
        {"it's", "", 0},
        {"binary", QByteArray("a\0\n", 3), {}},
        {"large", QByteArray(524'289, '\n'), {}},
        {"of two\nlines", QByteArray(524'288, '\n'), 524'288},
    };
    // These two are asked for but get no entry, as the comparison of the sizes below shows.
    QStringList names = {"missing", "link"};
    for (const auto& [name, bytes, lines] : cases) {
        folder.write(name, bytes);
        files::setTime(folder.path(name), qint64(1'700'000'000) * 1'000'000'000);
        names.append(name);
    }
    ASSERT_EQ(symlink("x=1.txt", folder.path("link").toUtf8()), 0);

    const Location repo = host.location(folder.path());
    const auto survey = HostFiles::survey(names, repo);
    EXPECT_EQ(survey.size(), std::size(cases));
    for (const auto& [name, bytes, lines] : cases) {
        EXPECT_EQ(survey[name].size, bytes.size()) << name;
        EXPECT_EQ(survey[name].lines, lines) << name;
    }
    EXPECT_TRUE(HostFiles::survey(names, folder.location()).isEmpty());
}

// Whoever unpacks or copies a file may take size and time over.
TEST_P(EveryHost, HaveAnotherStampForOtherContents) {
    const test::Host host({.shell = GetParam()});
    const test::Folder folder;
    const Location repo = host.location(folder.path());
    // "one" and "two" have the same size and get the same time. The rename puts another file at
    // "a", so a stamp must draw on more than these two values to notice it.
    const auto put = [&](const QByteArray& bytes) {
        folder.write("new", bytes);
        files::setTime(folder.path("new"), qint64(1'700'000'000) * 1'000'000'000);
        ASSERT_EQ(rename(folder.path("new").toUtf8(), folder.path("a").toUtf8()), 0);
    };
    const auto stamp = [&](const Location& place) {
        HostFiles::remember(HostFiles::survey({"a"}, repo), repo);
        return HostFiles::stamp("a", place);
    };
    // Nothing is remembered for this file yet, so the stamp is a fixed word. This check must come
    // before the first call of the lambda above.
    EXPECT_EQ(HostFiles::stamp("a", repo), "remote");
    HostFiles::attributes(repo);                   // the first one logs in
    put("one");
    const QString here = stamp(folder.location()), there = stamp(repo);
    EXPECT_NE(stamp(repo), there);                 // its clock counts seconds: more may happen in this one
    // After more than three seconds the change is old enough for the host's stamp to stay equal
    // from one survey to the next.
    std::this_thread::sleep_for(std::chrono::milliseconds(3100));
    const QString settled = stamp(repo);
    EXPECT_EQ(stamp(repo), settled);
    EXPECT_EQ(stamp(folder.location()), here);
    put("two");
    EXPECT_NE(stamp(repo), settled);
    EXPECT_NE(stamp(folder.location()), here);
}

TEST_P(EveryHost, TellsWhatAFileHoldsAndWhoseItIs) {
    const test::Host host({.shell = GetParam()});
    const test::Repository repo;
    const Location there = host.location(repo.path());
    const QByteArray committed("a\0\nb", 4);
    repo.commit("first", "it's", committed);
    repo.write("it's", "mine\n");
    ASSERT_EQ(symlink("it's", repo.path("link").toUtf8()), 0);
    // The last argument limits the size: the 1001 bytes written at the end of the test are
    // refused.
    const auto look = [&](const QString& path, const QByteArray& known) { return SeenThere::look(path, there, known, 1000); };
    using State = SeenThere::State;
    EXPECT_EQ(look("it's", "mine\n").bytes, "mine\n");
    EXPECT_TRUE(look("it's", "").stashes.isEmpty());
    // The stash puts the committed bytes back into the file and keeps "mine" in a commit, whose
    // hash must then be among the stashes found.
    repo.git({"stash"});
    for (const QByteArray& known : {committed, QByteArray()}) {
        const SeenThere seen = look("it's", known);
        EXPECT_EQ(seen.state, State::Text);
        EXPECT_EQ(seen.bytes, committed);
        EXPECT_TRUE(seen.stashes.contains(repo.git({"rev-parse", "stash"}).trimmed().toLatin1()));
        EXPECT_FALSE(seen.log);
        EXPECT_FALSE(seen.git);
        EXPECT_GE(seen.now, seen.changed);
        EXPECT_LT(seen.now - seen.changed, 60);
    }
    // With a single worktree the log was left out. With a second one it is given, and holds the
    // entry made when the stash reset the folder.
    repo.git({"worktree", "add", "--quiet", repo.path("other")});
    EXPECT_TRUE(look("it's", "").log.value_or(QByteArray()).contains("reset: moving to HEAD"));
    EXPECT_EQ(look("missing", "").state, State::Gone);
    EXPECT_EQ(look("link", "").state, State::Refused);
    repo.write("it's", QByteArray(1001, 'x'));
    EXPECT_EQ(look("it's", "").state, State::Refused);
}

// A host may stop at any moment of a write, and what is there then is nobody else's.
TEST(LostAnswers, ExplainWhatAnyPartOfAWriteLeaves) {
    // A longer text first has its tail appended, then its front overwritten: "1 2 3" has 5 bytes,
    // so what follows the first 5 of "one 2 3 4" is added, giving "1 2 3 3 4", and then "on" makes
    // it "on2 3 3 4". Hence "one 2 3", a new front without the whole tail, is not ours. A shorter
    // text overwrites the front and cuts the file last: "shng text", "shorttext", "short". A file
    // that did not exist appears whole, so "se" is not ours either.
    const struct {
        std::optional<QByteArray> before;
        QByteArray sent;
        QList<QByteArray> ours, theirs;
    } cases[] = {
        {"1 2 3",
         "one 2 3 4",
         {"1 2 3", "1 2 3 3", "1 2 3 3 4", "on2 3 3 4", "one 2 3 4"},
         {"", "1 2", "1 2 4", "one 2 3", "two 3 3 4"}},
        {"long text", "short", {"long text", "shng text", "shorttext", "short"}, {"", "shor", "long", "shirt"}},
        {"", "new", {"", "n", "new"}, {"o"}},
        {{}, "sent", {"sent"}, {"", "se"}},
    };
    const Location file = Location::fromProjectKey("ssh://host/file");
    for (const auto& [before, sent, ours, theirs] : cases) {
        LostAnswers::add(file, before, sent);
        for (const QByteArray& found : ours) EXPECT_TRUE(LostAnswers::whatExplains(file, found)) << found.constData();
        for (const QByteArray& found : theirs) EXPECT_FALSE(LostAnswers::whatExplains(file, found)) << found.constData();
        LostAnswers::settle(file);
    }
}

TEST(HostFiles, SayThatAHostCannotBeReached) {
    const test::Host host;
    host.refuseLogins();
    // A failed login comes back in the outcome here, whereas Scratch::create() throws.
    const WriteOutcome outcome = HostFiles::writeInPlace("x", host.location("/tmp/x"), Expected::any());
    EXPECT_EQ(outcome.kind, Kind::failed);
    EXPECT_TRUE(outcome.message.startsWith("Could not log in to 127.0.0.1")) << qPrintable(outcome.message);
    EXPECT_THROW(Scratch::create(host.location("/tmp")), SSHError);
}

}  // namespace
}  // namespace qorv
