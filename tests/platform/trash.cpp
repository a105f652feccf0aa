/*
 * Moves files, folders and links into the trash and back, in a home folder made for the test. An
 * entry has two parts, the item under Trash/files and a note under Trash/info that says where it
 * came from. putInTrash returns the place of the item, which takeBack needs to bring it back.
 * Copies kept for undoing get there by another way, when the temporary folder that holds them is
 * cleared. Items on another disk stay on that disk.
 */
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/thrownaway.h"
#include "platform/files/trash.h"

#include "support/disks.h"

#include <gtest/gtest.h>

#include <sys/stat.h>
#include <unistd.h>

namespace qorv {
namespace {

class TrashTest : public testing::Test {
   protected:
    // The folders are members, so they exist before this body runs and are removed after the
    // destructor has unset the variable.
    TrashTest() { setenv("XDG_DATA_HOME", pathToBytes(home.path("share")).constData(), 1); }
    ~TrashTest() { unsetenv("XDG_DATA_HOME"); }

    test::Folder home, folder;
};

TEST_F(TrashTest, TakesAnythingAndGivesItBack) {
    // The byte E9 alone is not valid UTF-8, and a percent sign is what the note escapes with, so
    // this name tests both conversions.
    const QString latin = pathFromBytes("caf\xE9 50%");
    folder.write(latin, "x");
    folder.write("tree/inner", "y");
    // The link leads nowhere, so it can be moved only as a link, without following it.
    ASSERT_EQ(symlink("nowhere", pathToBytes(folder.path("dangling")).constData()), 0);
    for (const QString& name : {latin, QString("tree"), QString("dangling")}) {
        const QString landed = putInTrash(folder.path(name));
        EXPECT_EQ(landed, home.path("share/Trash/files/" + name));
        EXPECT_FALSE(folder.has(name));
        const QByteArray note = home.read("share/Trash/info/" + name + ".trashinfo");
        // Compared up to the slash, as the name behind it may be escaped.
        EXPECT_TRUE(note.startsWith("[Trash Info]\nPath=" + pathToBytes(folder.path()) + '/')) << note.constData();
        takeBack(landed, folder.path(name));
        EXPECT_TRUE(folder.has(name));
    }
    // Taking an item back removes its note as well.
    EXPECT_TRUE(files::isEmptyFolder(home.path("share/Trash/info")));
    EXPECT_EQ(folder.read(latin), "x");
}

// What was thrown away can be undone for a while. Then the trash has it, as one entry that says where it comes from.
TEST_F(TrashTest, TakesCopiesThatNobodyHasBroughtBack) {
    setenv("XDG_CACHE_HOME", pathToBytes(home.path("cache")).constData(), 1);
    const QString labelled = newFolderForCopies(), plain = newFolderForCopies();
    for (const QString& copies : {labelled, plain}) {
        files::makeFolders(join(copies, "1"));
        files::createFile(join(copies, "1/main.c"), "an hour of work");
    }
    // Pairs the place of a copy with the name it gets in the trash, so 1/main.c arrives as
    // source/main.c. No file 1/undone was made here: a label may name copies that aren't there.
    // The plain folder gets no label and is deleted without reaching the trash.
    labelCopies(labelled, folder.path("Rolled back 2 files"), {{"1/main.c", "source/main.c"}, {"1/undone", "undone"}});
    const QString processes = parentPath(processTemporaryFolder());
    removeProcessTemporaryFolder();
    EXPECT_EQ(home.read("share/Trash/files/Rolled back 2 files/source/main.c"), "an hour of work");
    EXPECT_TRUE(home.read("share/Trash/info/Rolled back 2 files.trashinfo").contains("/Rolled%20back%202%20files\n"));
    EXPECT_EQ(files::list(home.path("share/Trash/files"))->size(), 1u);
    EXPECT_FALSE(files::exists(plain));

    // The number is above the highest process id that Linux gives out, 4194304, so no running
    // process can have it.
    const QString crashed = join(processes, "999999999-dead/copies/one");
    files::makeFolders(join(crashed, "1"));
    files::createFile(join(crashed, "1/a"), "x");
    labelCopies(crashed, folder.path("Rolled back a"), {{"1/a", "a"}});
    sweepTemporaryFolders();
    EXPECT_EQ(home.read("share/Trash/files/Rolled back a/a"), "x");
    unsetenv("XDG_CACHE_HOME");
}

TEST_F(TrashTest, KeepsItemsOfOneNameApart) {
    QStringList landed;
    for (const char* text : {"1", "2", "3"}) {
        folder.write("a.txt", text);
        landed += putInTrash(folder.path("a.txt"));
    }
    folder.write("a.txt", "now");
    // An item never replaces what has taken its place meanwhile. The refusal also leaves it in the
    // trash, since the second try below succeeds.
    EXPECT_THROW(takeBack(landed[1], folder.path("a.txt")), Error);
    EXPECT_EQ(folder.read("a.txt"), "now");
    folder.remove("a.txt");
    takeBack(landed[1], folder.path("a.txt"));
    EXPECT_EQ(folder.read("a.txt"), "2");
    // A file name may have 255 bytes. These 250 and the 10 of ".trashinfo" make 260, so the note
    // can't simply be named after the item.
    const QString longName(250, 'x');
    folder.write(longName, "x");
    takeBack(putInTrash(folder.path(longName)), folder.path(longName));
    EXPECT_TRUE(folder.has(longName));
    EXPECT_THROW(putInTrash(folder.path("none")), Error);
}

TEST_F(TrashTest, StaysOnTheDiskOfTheItem) {
    if (!test::canMount()) GTEST_SKIP() << "no right to mount";
    const test::SmallDisk disk(256 * 1024);
    disk.write("a/file", "x");
    const QString user = QString::number(getuid());
    // The item goes to a trash at the top of its own disk, and its note gives the path relative to
    // that top: a/file.
    const QString landed = putInTrash(disk.path("a/file"));
    EXPECT_EQ(landed, disk.path(".Trash-" + user + "/files/file"));
    EXPECT_TRUE(disk.read(".Trash-" + user + "/info/file.trashinfo").contains("\nPath=a/file\n"));
    takeBack(landed, disk.path("a/file"));

    ASSERT_EQ(mkdir(pathToBytes(disk.path(".Trash")).constData(), 0777), 0);
    EXPECT_EQ(putInTrash(disk.path("a/file")), landed);                // without the sticky bit anybody could take it away
    takeBack(landed, disk.path("a/file"));
    // Unlike the mode given to mkdir, that of chmod is not cut down by the umask. With the sticky
    // bit the shared folder is used, with one folder in it per user.
    ASSERT_EQ(chmod(pathToBytes(disk.path(".Trash")).constData(), 01777), 0);
    EXPECT_EQ(putInTrash(disk.path("a/file")), disk.path(".Trash/" + user + "/files/file"));
}

TEST_F(TrashTest, RefusesWhatCannotLeaveItsPlace) {
    if (!test::canMount()) GTEST_SKIP() << "no right to mount";
    folder.write("file", "x");
    const test::ReadOnlyView view(folder.path());
    EXPECT_THROW(putInTrash(view.path("file")), Error);
    EXPECT_EQ(folder.read("file"), "x");
    // A failed move must leave neither an item nor a note behind.
    EXPECT_TRUE(files::isEmptyFolder(home.path("share/Trash/files")));
    EXPECT_TRUE(files::isEmptyFolder(home.path("share/Trash/info")));
}

}  // namespace
}  // namespace qorv
