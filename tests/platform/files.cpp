/*
 * Checks the file operations on real folders, and on small or read-only disks where mounting is
 * allowed. Failures are thrown as Error with the system's code, which errorCode catches, while
 * writeInPlace reports through its result instead. After most operations the folder is listed or
 * read again, so leftovers and half-made copies are noticed as well as wrong contents. The last
 * tests follow the records that an interrupted write leaves behind: they lie in a folder named
 * after the process, and a later start finishes the write from them or sweeps old folders away.
 * Those tests redirect XDG_CACHE_HOME for the whole process, so they must unset it at the end.
 */
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/stop.h"
#include "platform/text/hash.h"

#include "support/disks.h"

#include <gtest/gtest.h>

#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <fstream>
#include <thread>
#include <vector>

namespace qorv {
namespace {

using namespace files;
using test::Folder;

// Names that break programs: Latin-1 bytes, a line feed, quotes and a star, an option.
const QString oddNames[] = {pathFromBytes("caf\xE9"), "line\nfeed", "it's *.txt", "-n", u"中文 ü"_qs};

// System calls need the very bytes of a name. A lone E9 is not valid UTF-8, so an ordinary
// conversion would name a different file.
QByteArray raw(const QString& path) { return pathToBytes(path); }

QStringList namesIn(const QString& folder) {
    QStringList names;
    const auto entries = list(folder);
    for (const Entry& entry : entries.value()) names += entry.name;
    // Folders are listed in no fixed order, so the names are sorted before they are compared.
    names.sort();
    return names;
}

// Gives the code of the Error thrown, or 0 when nothing was. Each such error must also have a text
// to show, and an exception of another type passes through and fails the test.
template <class Action>
int errorCode(Action action) {
    try {
        action();
    } catch (const Error& problem) {
        EXPECT_FALSE(problem.text.isEmpty());
        return problem.code;
    }
    return 0;
}

TEST(Files, WithOddNamesAreListedReadCopiedMovedAndRemoved) {
    const Folder folder;
    for (const QString& name : oddNames) {
        folder.write(name, raw(name));
        // The folder must hold just this one name, so both copies are removed at the end of each
        // round.
        EXPECT_EQ(namesIn(folder.path()), QStringList{name});
        moveItem(folder.path(name), folder.path("moved"));
        copyItem(folder.path("moved"), folder.path(name));
        EXPECT_EQ(folder.read(name), raw(name));
        removeItem(folder.path("moved"));
        removeItem(folder.path(name));
    }
    EXPECT_TRUE(isEmptyFolder(folder.path()));
}

TEST(Reading, AnswersAtOnceWhateverTheNameHides) {
    const Folder folder;
    ASSERT_EQ(mkfifo(raw(folder.path("fifo")).constData(), 0600), 0);
    ASSERT_EQ(symlink("/dev/zero", raw(folder.path("zero")).constData()), 0);
    ASSERT_EQ(symlink("text", raw(folder.path("link")).constData()), 0);
    folder.write("text", "12345");
    // Opening a fifo would wait for a writer, and /dev/zero never ends, so anything that is not a
    // regular file is turned away. The limit is inclusive: 5 bytes pass with 5 and are too large
    // with 4. A path that leads through a file, like text/x, counts as absent.
    const struct {
        const char* name;
        qint64 limit;
        Links links;
        ReadState state;
    } cases[] = {
        {"fifo", 10, Links::Follow, ReadState::NotRegular}, {"zero", 10, Links::Follow, ReadState::NotRegular},
        {".", 10, Links::Follow, ReadState::NotRegular},    {"none", 10, Links::Follow, ReadState::Absent},
        {"text/x", 10, Links::Follow, ReadState::Absent},   {"text", 4, Links::Follow, ReadState::TooLarge},
        {"text", 5, Links::Refuse, ReadState::Read},        {"link", 10, Links::Follow, ReadState::Read},
        {"link", 10, Links::Refuse, ReadState::NotRegular},
    };
    for (const auto& [name, limit, links, state] : cases) {
        const Contents contents = read(folder.path(name), limit, links);
        EXPECT_EQ(contents.state, state) << name;
        EXPECT_EQ(contents.bytes, state == ReadState::Read ? "12345" : "") << name;
    }
    EXPECT_EQ(readHead(folder.path("text"), 3), "123");
    EXPECT_EQ(readHead(folder.path("zero"), 3), "");
    EXPECT_GT(read("/proc/self/status", 1 << 20).bytes.size(), 100);   // says that it is empty
}

TEST(WritingAtomically, KeepsModeAndLinks) {
    const Folder folder;
    folder.write("script", "old");
    ASSERT_EQ(chmod(raw(folder.path("script")).constData(), 0751), 0);
    ASSERT_EQ(symlink("script", raw(folder.path("link")).constData()), 0);
    ASSERT_EQ(symlink("later", raw(folder.path("dangling")).constData()), 0);
    // Writing through a link changes the file it points to and leaves the link alone. A dangling
    // link gets its target made.
    writeAtomic(folder.path("link"), "new");
    writeAtomic(folder.path("dangling"), "made");
    EXPECT_EQ(folder.read("script"), "new");
    EXPECT_EQ(folder.read("later"), "made");
    EXPECT_EQ(info(folder.path("script"))->mode, 0751u);
    EXPECT_EQ(linkTarget(folder.path("link")), "script");
    // The same link that was followed above is an error once links are refused.
    EXPECT_EQ(errorCode([&] { writeAtomic(folder.path("link"), "x", 0644, Links::Refuse); }), ELOOP);
    EXPECT_EQ(errorCode([&] { writeAtomic(folder.path(), "x"); }), EISDIR);
    EXPECT_EQ(errorCode([&] { createFile(folder.path("link"), "x"); }), EEXIST);
    // Nothing but the expected names: no temporary file may remain, not even after the failures.
    EXPECT_EQ(namesIn(folder.path()), (QStringList{"dangling", "later", "link", "script"}));
}

// Whoever shares a folder with a group has set it up in the shell.
TEST(WritingAtomically, LeavesTheRightsOfNewFilesToTheUser) {
    const test::Folder folder;
    for (const auto& [mask, mode] : {std::pair(0002u, 0664u), std::pair(0022u, 0644u), std::pair(0077u, 0600u)}) {
        // The mask belongs to the whole process, so it is put back before anything is checked. New
        // files get 0666 without the masked bits: with 0022 that leaves 0644.
        const auto before = umask(mask);
        const QString written = folder.path("written" + QString::number(mask));
        const QString made = folder.path("made" + QString::number(mask));
        writeAtomic(written, "x");
        createFile(made, "x");
        umask(before);
        for (const QString& path : {written, made}) EXPECT_EQ(info(path)->mode & 0777, mode) << qPrintable(path);
    }
}

TEST(WritingInPlace, KeepsTheFileItselfAndReportsSomebodyElsesChange) {
    const Folder folder;
    folder.write("a", "old text");
    // A second hard link shows whether the file itself was written. Had a new file been renamed
    // into place, b would still hold the old text.
    ASSERT_EQ(link(raw(folder.path("a")).constData(), raw(folder.path("b")).constData()), 0);
    const InPlaceResult written = writeInPlace(folder.path("a"), "new", sha256("old text"), 100);
    EXPECT_EQ(written.state, InPlace::Written);
    EXPECT_EQ(written.info.mtime, info(folder.path("a"))->mtime);
    EXPECT_EQ(folder.read("b"), "new");

    // The caller passes the hash of what it last saw. The file now holds something else, so
    // nothing is written and the present contents come back for comparison.
    const InPlaceResult changed = writeInPlace(folder.path("a"), "mine", sha256("old text"), 100);
    EXPECT_EQ(changed.state, InPlace::Changed);
    EXPECT_EQ(changed.onDisk, "new");
    // The hash is right, but the 3 bytes on disk exceed the limit of 2, which counts as a change
    // too.
    EXPECT_EQ(writeInPlace(folder.path("a"), "x", sha256("new"), 2).state, InPlace::Changed);
    EXPECT_EQ(writeInPlace(folder.path("none"), "x", sha256("new"), 2).state, InPlace::Gone);
    EXPECT_EQ(folder.read("a"), "new");
}

TEST(WritingInPlace, LetsOneOfTwoWritersThrough) {
    const Folder folder;
    // Three different lengths, so a mixture of two versions or a forgotten cut would be seen.
    const QByteArray old(200'000, 'o'), versions[] = {QByteArray(100'000, 'a'), QByteArray(300'000, 'b')};
    for (int round = 0; round < 20; ++round) {
        folder.write("file", old);
        std::atomic written = 0;
        {
            // The inner block ends the life of the threads, which joins them; only then is the
            // count final.
            std::vector<std::jthread> writers;
            for (const QByteArray& mine : versions)
                writers.emplace_back([&] {
                    // Both expect the old contents. Whoever comes second finds another hash, so
                    // exactly one may report success.
                    written += writeInPlace(folder.path("file"), mine, sha256(old), 1 << 20).state == InPlace::Written;
                });
        }
        EXPECT_EQ(written, 1);
        const QByteArray found = folder.read("file");
        EXPECT_TRUE(found == versions[0] || found == versions[1]);
    }
}

// As `git commit -a` in a terminal does, while somebody types.
TEST(WritingInPlace, NeverShowsZerosToWhoeverReadsMeanwhile) {
    const Folder folder;
    const QByteArray old = "old", now(16 << 20, 'n');
    for (int round = 0; round < 5; ++round) {
        folder.write("file", old);
        // The reader is asked to stop and joined at the end of each round, before the file is
        // written anew.
        std::jthread reader([&](const std::stop_token& stop) {
            while (!stop.stop_requested()) {
                std::ifstream file(raw(folder.path("file")).constData());
                // Looks at the last byte. If the file were made longer first and filled
                // afterwards, its end would read as zero in between. An empty file gives
                // end-of-file here, which is not zero.
                ASSERT_NE(file.seekg(-1, std::ios::end).get(), 0);
            }
        });
        EXPECT_EQ(writeInPlace(folder.path("file"), now, sha256(old), 100).state, InPlace::Written);
    }
}

TEST(FullDisk, LosesNothing) {
    if (!test::canMount()) GTEST_SKIP() << "no right to mount";
    const test::SmallDisk disk(256 * 1024);
    const QByteArray old(20'000, 'o'), large(200'000, 'n');
    disk.write("file", old);
    disk.write("folder/large", QByteArray(50'000, 'l'));
    disk.fill();
    // The new contents do not fit beside the old ones. The old file has to survive each of these
    // attempts, so room must be found before anything is given up.
    EXPECT_EQ(errorCode([&] { writeAtomic(disk.path("file"), large); }), ENOSPC);
    EXPECT_EQ(errorCode([&] { createFile(disk.path("new"), large); }), ENOSPC);
    EXPECT_EQ(errorCode([&] { copyItem(disk.path("folder"), disk.path("copy")); }), ENOSPC);
    EXPECT_EQ(errorCode([&] { replaceItem(disk.path("folder/large"), disk.path("file")); }), ENOSPC);
    const InPlaceResult result = writeInPlace(disk.path("file"), large, sha256(old), 1 << 20);
    // No exception here: the result carries the failure, its text and what is still on disk.
    EXPECT_EQ(result.state, InPlace::Failed);
    EXPECT_EQ(result.onDisk, old);
    EXPECT_FALSE(result.problem.isEmpty());
    EXPECT_EQ(disk.read("file"), old);
    // Neither the new file nor a part of the copied folder may stay behind; filler is what used up
    // the disk.
    EXPECT_EQ(namesIn(disk.path()), (QStringList{"file", "filler", "folder"}));
}

TEST(ReadOnlyDisk, IsReportedAsSuch) {
    if (!test::canMount()) GTEST_SKIP() << "no right to mount";
    const Folder folder;
    folder.write("file", "x");
    // The same folder seen through a read-only mount, so effects can be checked in the original.
    const test::ReadOnlyView view(folder.path());
    EXPECT_FALSE(isWritable(view.path("file")));
    EXPECT_EQ(errorCode([&] { writeAtomic(view.path("file"), "y"); }), EROFS);
    // The target is writable but the original cannot be taken away. The move has to fail as a
    // whole, without leaving a copy.
    EXPECT_EQ(errorCode([&] { moveItem(view.path("file"), folder.path("moved")); }), EROFS);
    EXPECT_FALSE(folder.has("moved"));
    EXPECT_EQ(writeInPlace(view.path("file"), "y", sha256("x"), 10).state, InPlace::Failed);
    EXPECT_EQ(folder.read("file"), "x");
}

TEST(Copying, TakesWholeFoldersAndNeverFollowsOrReplaces) {
    const Folder folder;
    folder.write("from/sub/file", "x");
    setTime(folder.path("from/sub/file"), 1'234'567'890'123'456'789);
    // A folder without the right to write must still get its contents, so the copy can take on
    // this mode only after it has been filled. Removing it below meets the same hurdle.
    ASSERT_EQ(chmod(raw(folder.path("from/sub")).constData(), 0500), 0);
    ASSERT_EQ(symlink("/etc", raw(folder.path("from/etc")).constData()), 0);
    copyItem(folder.path("from"), folder.path("to"));
    EXPECT_EQ(info(folder.path("to/sub/file"))->mtime, 1'234'567'890'123'456'789);
    EXPECT_EQ(info(folder.path("to/sub"))->mode, 0500u);
    EXPECT_EQ(linkTarget(folder.path("to/etc")), "/etc");
    EXPECT_EQ(errorCode([&] { copyItem(folder.path("from"), folder.path("to")); }), EEXIST);
    // A folder copied into itself would keep finding its own copy, so this is refused at the
    // start.
    EXPECT_EQ(errorCode([&] { copyItem(folder.path("from"), folder.path("from/sub/again")); }), EINVAL);
    removeItem(folder.path("to"));
    // The copy contained a link to /etc. Removing it must take the link and not follow it.
    EXPECT_TRUE(exists("/etc/passwd"));
    removeItem(folder.path("to"));                                     // gone already, which is fine
}

TEST(Copying, CleansUpWhenCalledOff) {
    const Folder folder;
    folder.write("from/file", "x");
    // The flag is already set, so copying is called off at its first look at it.
    const StopScope stop(std::make_shared<std::atomic<bool>>(true));
    EXPECT_THROW(copyItem(folder.path("from"), folder.path("to")), Cancelled);
    EXPECT_FALSE(folder.has("to"));
}

TEST(Moving, NeverReplacesNotEvenAnotherNameOfTheSameFile) {
    const Folder folder;
    folder.write("README", "x");
    folder.write("other", "y");
    ASSERT_EQ(link(raw(folder.path("README")).constData(), raw(folder.path("readme")).constData()), 0);
    // For two hard links to the same file, a plain rename reports success and does nothing. The
    // refusal therefore has to be made explicitly.
    EXPECT_EQ(errorCode([&] { moveItem(folder.path("README"), folder.path("readme")); }), EEXIST);
    EXPECT_EQ(errorCode([&] { moveItem(folder.path("README"), folder.path("other")); }), EEXIST);
    EXPECT_EQ(folder.read("README") + folder.read("readme") + folder.read("other"), "xxy");
}

TEST(Moving, CrossesDisks) {
    if (!test::canMount()) GTEST_SKIP() << "no right to mount";
    const Folder folder;
    const test::SmallDisk disk(256 * 1024);
    folder.write("from/a/b", "x");
    // A rename cannot cross file systems, so the folder is copied and the original removed
    // afterwards.
    moveItem(folder.path("from"), disk.path("to"));
    EXPECT_EQ(disk.read("to/a/b"), "x");
    EXPECT_FALSE(folder.has("from"));
    disk.write("taken", "y");
    folder.write("file", "x");
    EXPECT_EQ(errorCode([&] { moveItem(folder.path("file"), disk.path("taken")); }), EEXIST);
    // The refused move changed neither side: the target keeps y and the source keeps x.
    EXPECT_EQ(disk.read("taken") + folder.read("file"), "yx");
}

TEST(Replacing, PutsAnyKindInThePlaceOfAnyOther) {
    const Folder folder;
    folder.write("file", "x");
    folder.write("folder/inner", "y");
    folder.write("target", "old");
    // A rename cannot put a folder over a file, nor a file over a folder, so the target has to
    // make way first. The sources stay where they are, as the list of names at the end shows.
    replaceItem(folder.path("folder"), folder.path("target"));
    EXPECT_EQ(folder.read("target/inner"), "y");
    replaceItem(folder.path("file"), folder.path("target"));
    EXPECT_EQ(folder.read("target"), "x");
    EXPECT_EQ(namesIn(folder.path()), (QStringList{"file", "folder", "target"}));
}

TEST(Folders, AreMadeAndTakenBack) {
    const Folder folder;
    const QStringList made = makeFolders(folder.path("a/b/c"));
    // Deepest first, so that removal can go through the list in order and find each parent already
    // emptied. Here c and b go, while a stays because of the file in it.
    EXPECT_EQ(made, (QStringList{folder.path("a/b/c"), folder.path("a/b"), folder.path("a")}));
    folder.write("a/file", "");
    removeEmptyFolders(made);
    EXPECT_EQ(namesIn(folder.path("a")), QStringList{"file"});
    EXPECT_EQ(errorCode([&] { makeFolders(folder.path("a/file/x")); }), EEXIST);
}

TEST(Stamps, SeeASecondEditOfTheSameSize) {
    const Folder folder;
    folder.write("file", "a");
    // The two times are one nanosecond apart and the size stays the same, so a stamp that kept
    // only seconds would miss the edit.
    setTime(folder.path("file"), 1'000'000'000'000'000'001);
    const QString before = stamp(folder.path("file"));
    setTime(folder.path("file"), 1'000'000'000'000'000'002);
    EXPECT_NE(stamp(folder.path("file")), before);
    // A missing file has a stamp as well, so vanishing and appearing show up as changes.
    EXPECT_EQ(stamp(folder.path("none")), "absent");
}

TEST(TemporaryFolder, IsPrivateAndComesBack) {
    const Folder cache;
    setenv("XDG_CACHE_HOME", raw(cache.path()).constData(), 1);
    const QString folder = processTemporaryFolder();
    EXPECT_EQ(info(folder)->mode, 0700u);
    // Somebody may clear the cache while the program runs. The next request has to make the folder
    // again.
    removeItem(folder);
    EXPECT_NE(newLocalFolder(), newLocalFolder());
    const int file = unlinkedFile();
    EXPECT_EQ(write(file, "x", 1), 1);
    close(file);

    const QString work = parentPath(folder);
    // The number in front is a process id, and 999999999 is above what Linux hands out, so its
    // owner is surely gone. A folder is swept only if its process is dead and it is old: the first
    // name fails one condition, the last the other.
    for (const char* name : {"1-old", "999999999-old", "999999999-new"}) makeFolders(join(work, name));
    for (const char* name : {"1-old", "999999999-old"}) setTime(join(work, name), 0);
    sweepTemporaryFolders();
    EXPECT_TRUE(exists(join(work, "1-old")));                          // process 1 always lives
    EXPECT_FALSE(exists(join(work, "999999999-old")));
    EXPECT_TRUE(exists(join(work, "999999999-new")));
    removeProcessTemporaryFolder();
    EXPECT_FALSE(exists(folder));
    unsetenv("XDG_CACHE_HOME");
}

TEST(WritingInPlace, IsFinishedAtTheNextStart) {
    const Folder cache, folder;
    setenv("XDG_CACHE_HOME", raw(cache.path()).constData(), 1);
    const QString dead = join(parentPath(processTemporaryFolder()), "999999999-dead");
    makeFolders(dead);
    // A write is finished if the file looks like the start of the new text followed by the rest of
    // the old: bbbaaaaa is 3 new bytes and 5 old ones. In the fifth case all 4 new bytes are there
    // and only the cut is missing. Anything else is left as found.
    const struct { const char *old, *now, *found, *after; } cases[] = {
        {"old text", "new text", "newd text", "newd text"},            // somebody else's
        {"aaaaaaaa", "bbbbbbbb", "bbbaaaaa", "bbbbbbbb"},
        {"aaaa", "bbbbbbbb", "bbbbbb", "bbbbbbbb"},
        {"aaaa", "bbbbbbbb", "bb", "bb"},                              // shorter than either: somebody else's
        {"aaaaaaaa", "bbbb", "bbbbaaaa", "bbbb"},
        {"aaaaaaaa", "bbbb", "aaaaaaaa", "aaaaaaaa"},                  // not begun
        {"aaaaaaaa", "bbbb", "bbbb", "bbbb"},
    };
    for (const auto& [old, now, found, after] : cases) {
        folder.write("file", found);
        // The record holds the path, the length of the old text, then old and new in one piece.
        // The length tells where to split them, and a zero byte can part the fields because no
        // path contains one.
        createFile(join(dead, "saving-1"), raw(folder.path("file")) + '\0' + QByteArray::number(qstrlen(old)) + '\0' + old + now);
        finishInterruptedWrites();
        EXPECT_EQ(folder.read("file"), after) << found;
        // The record goes even when the file was left alone, or each later start would judge it
        // again.
        EXPECT_FALSE(exists(join(dead, "saving-1")));
    }
    EXPECT_EQ(writeInPlace(folder.path("file"), "x", sha256("bbbb"), 10).state, InPlace::Written);
    // A write that succeeded has removed its own record.
    EXPECT_TRUE(isEmptyFolder(processTemporaryFolder()));
    removeProcessTemporaryFolder();
    unsetenv("XDG_CACHE_HOME");
}

TEST(TemporaryFolder, LiesElsewhereWhereTheHomeFolderTakesNothing) {
    // No folder can be made under /proc, so this stands for a home folder that cannot be written.
    setenv("XDG_CACHE_HOME", "/proc/none", 1);
    const QString folder = newLocalFolder();
    EXPECT_TRUE(folder.startsWith("/tmp/qorvel-")) << folder.toStdString();

    // Somebody's archive may lie there under such a name, and want its files put elsewhere.
    const Folder place;
    const QString shared = parentPath(parentPath(folder));
    const QString theirs = join(shared, "qorvel-999999999-theirs"), ours = join(shared, "qorvel-999999999-ours");
    // The old text is 4 bytes long, so aaaa was to become bbbb, and the bbaa written below is that
    // change half done.
    const QByteArray saving = raw(place.path("file")) + '\0' + '4' + '\0' + "aaaabbbb";
    for (const QString& dead : {theirs, ours}) {
        makeFolders(dead, 0700);
        createFile(join(dead, "saving-1"), saving);
    }
    // Both names have the right form. What sets them apart is the .sign file: ours gets the one
    // from this process's own folder, theirs a different one.
    copyItem(join(parentPath(folder), ".sign"), join(ours, ".sign"));
    createFile(join(theirs, ".sign"), "");
    place.write("file", "bbaa");
    // With only their record present, an unchanged file proves that it was ignored. Had both been
    // there, nobody could tell which one was used.
    removeItem(join(ours, "saving-1"));
    finishInterruptedWrites();
    EXPECT_EQ(place.read("file"), "bbaa");
    createFile(join(ours, "saving-1"), saving);
    finishInterruptedWrites();
    EXPECT_EQ(place.read("file"), "bbbb");
    // Both are now old and belong to a dead process, so only the sign can save theirs from being
    // swept.
    for (const QString& dead : {theirs, ours}) setTime(dead, 0);
    sweepTemporaryFolders();
    EXPECT_TRUE(exists(theirs));
    EXPECT_FALSE(exists(ours));
    // This lies in the shared folder for temporary files, outside the test's own, so it has to be
    // removed by hand.
    removeItem(theirs);
    removeProcessTemporaryFolder();
    EXPECT_FALSE(exists(folder));
    unsetenv("XDG_CACHE_HOME");
}

}  // namespace
}  // namespace qorv
