/*
 * Turns flat lists of paths into the rows of a file tree and checks their order, joined folders,
 * change counts and marks. The rows are written out as lines of text, so that one expectation
 * covers depth, name and marks together. Ignored folders come without their content: the index
 * tells which open ones are still unread, their listing from disk is added, and then the rows are
 * asked for.
 */
#include "model/FileTreeIndex.h"
#include "support/folder.h"

#include <gmock/gmock.h>

#include <unistd.h>

namespace qorv {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// "  src/ 2" is an open or closed folder one level deep with two changes below, "#" marks what is ignored, "*" a changed file.
QStringList shown(const QList<TreeRow>& rows) {
    QStringList lines;
    for (const TreeRow& row : rows) {
        QString line = QString(row.depth * 2, ' ') + row.name;
        if (row.isDirectory) line += '/';
        // A count of zero is left out, so a folder without changes shows just its name.
        if (row.changedBelow) line += ' ' + QString::number(row.changedBelow);
        if (row.change) line += " *";
        if (row.isIgnored) line += " #";
        lines += line;
    }
    return lines;
}

QStringList shown(const QStringList& paths, const QSet<QString>& expanded = {}, const QList<FileChange>& changes = {}) {
    return shown(FileTreeIndex(paths, {}).rows(expanded, changes));
}

TEST(FileTree, SortsFoldersBeforeFiles) {
    EXPECT_THAT(shown({"b.txt", "a/z.txt", "a/B.txt"}), ElementsAre("a/", "b.txt"));
    EXPECT_THAT(shown({"b.txt", "a/z.txt", "a/B.txt"}, {"a"}), ElementsAre("a/", "  B.txt", "  z.txt", "b.txt"));
    // Numbers compare by value and case does not count: 2, 9, 10. Letter by letter, file10 would
    // stand before file9.
    EXPECT_THAT(shown({"file10.txt", "file9.txt", "File2.txt"}), ElementsAre("File2.txt", "file9.txt", "file10.txt"));
}

TEST(FileTree, JoinsChainsOfFolders) {
    FileTreeIndex index({"src/main/res/logo.png", "README"}, {});
    EXPECT_THAT(shown(index.rows({}, {})), ElementsAre("src/main/res/", "README"));
    // A joined row goes by the path of its last folder, and that same path opens it.
    EXPECT_EQ(index.rows({}, {}).first().id, "d:src/main/res");
    EXPECT_THAT(shown(index.rows({"src/main/res"}, {})), ElementsAre("src/main/res/", "  logo.png", "README"));
    // A folder with a file of its own is not joined with the one below: "a" holds x.txt and stays
    // alone, while b and c become one row.
    EXPECT_THAT(shown({"a/x.txt", "a/b/c/y.txt"}, {"a"}), ElementsAre("a/", "  b/c/", "  x.txt"));
}

TEST(FileTree, CountsChangesBelowFolders) {
    const QList<FileChange> changes = {{.path = "a/b/c.txt"}, {.path = "a/d.txt", .oldPath = "x/d.txt"}, {.path = "top"}};
    // Folder "a" counts c.txt and d.txt, also the one deeper down. The move out of x counts at its
    // new place, so "x/" has no number.
    EXPECT_THAT(shown({"a/b/c.txt", "a/d.txt", "top", "x/y"}, {"a"}, changes),
                ElementsAre("a/ 2", "  b/ 1", "  d.txt *", "x/", "top *"));
}

// As a project does it.
QStringList shownWithIgnored(FileTreeIndex& index, const QSet<QString>& expanded, const Location& repo) {
    // One round is not enough for nested folders: build/out becomes known when build is listed,
    // and is read in the next round. The loop ends because what has been added is not unread any
    // more.
    for (QStringList next; !(next = index.unread(expanded)).isEmpty();) index.add(HostFiles::list(next, repo));
    return shown(index.rows(expanded, {}));
}

TEST(FileTree, TakesIgnoredFoldersFromDisk) {
    const test::Folder root;
    const Location repo = root.location();
    root.write("build/out/a.o", "");
    root.write("build/late.txt", "");
    // Must not show up among the rows, although it lies in an ignored folder.
    root.write("build/.git/config", "");
    // A link to nothing is shown as a file, the next one, to a folder, as a folder.
    symlink("gone", root.path("build/broken").toUtf8());
    symlink("out", root.path("build/link").toUtf8());
    // late.txt is listed as a normal path although its folder is ignored, so it gets no mark. In
    // logs only the file is ignored, so there the folder has none.
    FileTreeIndex index({"main.c", "build/late.txt"}, {"build/", "logs/x.log"});
    EXPECT_THAT(shownWithIgnored(index, {}, repo), ElementsAre("build/ #", "logs/", "main.c"));
    // As long as no ignored folder is open, nothing is read from disk.
    EXPECT_THAT(index.onDisk, IsEmpty());

    EXPECT_THAT(shownWithIgnored(index, {"build", "build/out", "logs"}, repo),
                ElementsAre("build/ #", "  link/ #", "  out/ #", "    a.o #", "  broken #", "  late.txt",
                            "logs/", "  x.log #", "main.c"));
    EXPECT_THAT(index.ignoredFiles, testing::UnorderedElementsAre("logs/x.log", "build/broken", "build/out/a.o"));
    // What was read is kept, so that listing the same folders again and comparing shows whether
    // anything in them has changed.
    EXPECT_EQ(HostFiles::list(index.onDisk.keys(), repo), index.onDisk);
    root.remove("build/out/a.o");
    EXPECT_NE(HostFiles::list(index.onDisk.keys(), repo), index.onDisk);
}

TEST(FileTree, ShowsAnotherRepositoryAsAFolder) {
    FileTreeIndex index({"nested/", "y"}, {});
    index.add({{"nested", {{"x", false}}}});
    // Once its content is known, the entry "nested/" gives way to the files in it.
    EXPECT_THAT(index.paths, ElementsAre("y", "nested/x"));
    EXPECT_THAT(shown(index.rows({"nested"}, QList<FileChange>{{.path = "nested/"}})), ElementsAre("nested/ 1 #", "  x #", "y"));
}

TEST(FileTree, ListsMatchesInTheirOrder) {
    // Two changes for one path: the row takes the first, here the deletion.
    const QList<FileChange> changes = {{.path = "a/z", .kind = FileChange::Kind::deleted},
                                       {.path = "a/z", .kind = FileChange::Kind::untracked}};
    const auto rows = FileTreeIndex::matchRows({{.path = "a/z", .positions = {2}}, {.path = "b"}}, changes, {"b"});
    EXPECT_THAT(shown(rows), ElementsAre("z *", "b #"));
    EXPECT_EQ(rows[0].change->kind, FileChange::Kind::deleted);
    EXPECT_THAT(rows[0].positions, ElementsAre(2));
}

TEST(FileTree, FindsTheFoldersAroundARow) {
    const auto rows = FileTreeIndex({"lib/x", "src/b", "src/app/a", "src/app/b"}, {}).rows({"lib", "src", "src/app"}, {});
    ASSERT_THAT(shown(rows), ElementsAre("lib/", "  x", "src/", "  app/", "    a", "    b", "  b"));
    // Row 5 is the "b" in src/app, so both folders are around it; row 6 is the "b" directly in
    // src. Rows 0 and 2 stand at the top, and -1 and 7 are no rows, so these have none.
    EXPECT_THAT(shown(ancestorRows(5, rows)), ElementsAre("src/", "  app/"));
    EXPECT_THAT(shown(ancestorRows(6, rows)), ElementsAre("src/"));
    for (int outside : {-1, 0, 2, 7}) EXPECT_THAT(ancestorRows(outside, rows), IsEmpty());
}

}  // namespace
}  // namespace qorv
