/*
 * Derives the format and the top folder of an archive from its file name, then has Git write
 * archives of a branch. The same calls run on a local repository and through an SSH host. A
 * failure must leave the target folder as it was, whether the revision or the space on the disk is
 * missing.
 */
#include "git/Archive.h"

#include "git/Git.h"
#include "platform/files/files.h"
#include "sound_repository.h"
#include "support/disks.h"
#include "support/sshd.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

// What stands before the ending names the folder. If that is empty or only dots, as in “...zip”,
// which leaves “..”, the folder is called “archive”.
TEST(Archive, IsNamedAfterItsFile) {
    struct Case {
        QString file, format, folder;
    };
    const Case cases[] = {
        {"project-main.zip", "zip", "project-main"}, {"Project-1.2.TAR.GZ", "tar.gz", "Project-1.2"},
        {"release.tgz", "tar.gz", "release"},        {"snapshot.tar", "tar", "snapshot"},
        {"notes.gz", "tar.gz", "notes"},              {".zip", "zip", "archive"},
        {"...zip", "zip", "archive"},
    };
    for (const Case& each : cases) {
        EXPECT_EQ(Git::archiveFormat(each.file), each.format) << qPrintable(each.file);
        EXPECT_EQ(Git::archivePrefix(each.file), each.folder) << qPrintable(each.file);
    }
}

TEST(Archive, ArrivesHereOrNotAtAll) {
    const test::SoundRepository repo;
    const test::Folder folder;
    const test::Host host;
    repo.commit("first", "é file", "1\n");
    const QString name = "my é files.tar", place = folder.path(name);
    for (const Location& location : {repo.location(), host.location(repo.path())}) {
        Git::archive("main", place, location);
        // The second round writes over the archive of the first. The failing call must then keep
        // these bytes and leave no partial file beside them.
        const QByteArray before = folder.read(name);
        EXPECT_TRUE(before.contains("my é files/é file"));
        EXPECT_THROW(Git::archive("nowhere", place, location), Git::Failure);
        EXPECT_EQ(folder.read(name), before);
        EXPECT_EQ(files::list(folder.path())->size(), 1);
    }
    Git::archive("main", folder.path("x.zip"), repo.location());
    EXPECT_TRUE(folder.read("x.zip").startsWith("PK"));
    Git::archive("main", folder.path("x.tgz"), repo.location());
    EXPECT_TRUE(folder.read("x.tgz").startsWith("\x1f\x8b"));
}

TEST(Archive, LeavesNothingOnAFullDisk) {
    if (!test::canMount()) GTEST_SKIP();
    const test::SoundRepository repo;
    // A tar does not compress, so three million bytes can't fit on this disk. As a zip, the
    // repeated letter would.
    repo.commit("first", "file", QByteArray(3'000'000, 'x'));
    const test::SmallDisk disk(1'000'000);
    EXPECT_THROW(Git::archive("main", disk.path("x.tar"), repo.location()), Error);
    EXPECT_TRUE(files::list(disk.path())->empty());
}

}  // namespace
}  // namespace qorv
