#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/trash.h"

#include "support/disks.h"

#include <gtest/gtest.h>

#include <sys/stat.h>
#include <unistd.h>

namespace qorv {
namespace {

class TrashTest : public testing::Test {
   protected:
    TrashTest() { setenv("XDG_DATA_HOME", pathToBytes(home.path("share")).constData(), 1); }
    ~TrashTest() { unsetenv("XDG_DATA_HOME"); }

    test::Folder home, folder;
};

TEST_F(TrashTest, TakesAnythingAndGivesItBack) {
    const QString latin = pathFromBytes("caf\xE9 50%");
    folder.write(latin, "x");
    folder.write("tree/inner", "y");
    ASSERT_EQ(symlink("nowhere", pathToBytes(folder.path("dangling")).constData()), 0);
    for (const QString& name : {latin, QString("tree"), QString("dangling")}) {
        const QString landed = putInTrash(folder.path(name));
        EXPECT_EQ(landed, home.path("share/Trash/files/" + name));
        EXPECT_FALSE(folder.has(name));
        const QByteArray note = home.read("share/Trash/info/" + name + ".trashinfo");
        EXPECT_TRUE(note.startsWith("[Trash Info]\nPath=" + pathToBytes(folder.path()) + '/')) << note.constData();
        takeBack(landed, folder.path(name));
        EXPECT_TRUE(folder.has(name));
    }
    EXPECT_TRUE(files::isEmptyFolder(home.path("share/Trash/info")));
    EXPECT_EQ(folder.read(latin), "x");
}

TEST_F(TrashTest, KeepsItemsOfOneNameApart) {
    QStringList landed;
    for (const char* text : {"1", "2", "3"}) {
        folder.write("a.txt", text);
        landed += putInTrash(folder.path("a.txt"));
    }
    folder.write("a.txt", "now");
    EXPECT_THROW(takeBack(landed[1], folder.path("a.txt")), Error);
    EXPECT_EQ(folder.read("a.txt"), "now");
    folder.remove("a.txt");
    takeBack(landed[1], folder.path("a.txt"));
    EXPECT_EQ(folder.read("a.txt"), "2");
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
    const QString landed = putInTrash(disk.path("a/file"));
    EXPECT_EQ(landed, disk.path(".Trash-" + user + "/files/file"));
    EXPECT_TRUE(disk.read(".Trash-" + user + "/info/file.trashinfo").contains("\nPath=a/file\n"));
    takeBack(landed, disk.path("a/file"));

    ASSERT_EQ(mkdir(pathToBytes(disk.path(".Trash")).constData(), 0777), 0);
    EXPECT_EQ(putInTrash(disk.path("a/file")), landed);                // without the sticky bit anybody could take it away
    takeBack(landed, disk.path("a/file"));
    ASSERT_EQ(chmod(pathToBytes(disk.path(".Trash")).constData(), 01777), 0);
    EXPECT_EQ(putInTrash(disk.path("a/file")), disk.path(".Trash/" + user + "/files/file"));
}

TEST_F(TrashTest, RefusesWhatCannotLeaveItsPlace) {
    if (!test::canMount()) GTEST_SKIP() << "no right to mount";
    folder.write("file", "x");
    const test::ReadOnlyView view(folder.path());
    EXPECT_THROW(putInTrash(view.path("file")), Error);
    EXPECT_EQ(folder.read("file"), "x");
    EXPECT_TRUE(files::isEmptyFolder(home.path("share/Trash/files")));
    EXPECT_TRUE(files::isEmptyFolder(home.path("share/Trash/info")));
}

}  // namespace
}  // namespace qorv
