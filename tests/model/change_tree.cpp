/*
 * Turns lists of file changes into rows of a tree and row ids back into changes, and compares both
 * with short outlines. ChangeTree handles one repository, GroupChangeTree several, with a row for
 * each that has changes. Ids tie the two directions together: "g:" marks a section, "d:" a folder
 * with its section, "f:" a file and "r:" a repository, while other rows of a group have the
 * repository's id and a bar in front. The helpers flatten rows to strings, and the lists mixed and
 * split serve several tests.
 */
#include "model/GroupChangeTree.h"
#include "model/RowIds.h"

#include <gmock/gmock.h>

namespace qorv {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;
using testing::UnorderedElementsAre;
using Kind = FileChange::Kind;
using Stage = FileChange::Stage;

// Joins several lambdas into one callable. The using line makes their call operators visible side
// by side, so that std::visit picks one by the kind of row, and a kind without a lambda doesn't
// compile.
template <class... T>
struct Overloaded : T... {
    using T::operator()...;
};

// "  a/b/ 2" is a folder one level deep with two changes, "Changes (3)" a section, "api@main: 4" a repository.
QStringList shown(const QList<ChangeRow>& rows) {
    QStringList lines;
    for (const ChangeRow& row : rows) {
        const Overloaded text = {
            [](const ChangeRow::Repository& it) {
                // A repository without a branch ends in a bare "@", as in "web@: 2".
                return it.title + '@' + it.branch.value_or("") + ": " + QString::number(it.count);
            },
            [](const ChangeRow::Group& it) { return it.title + " (" + QString::number(it.count) + ')'; },
            [](const ChangeRow::Directory& it) { return it.name + "/ " + QString::number(it.count); },
            [](const FileChange& it) { return it.path; },
        };
        lines += QString(row.depth * 2, ' ') + std::visit(text, row.kind);
    }
    return lines;
}

QStringList ids(const QList<ChangeRow>& rows) {
    QStringList found;
    for (const ChangeRow& row : rows) found += row.id;
    return found;
}

QStringList paths(const QList<FileChange>& changes) {
    QStringList found;
    for (const FileChange& change : changes) found += change.path;
    return found;
}

// "srcfile" begins like the folder "src" but lies outside it, which catches code that compares
// paths without the slash.
const QList<FileChange> mixed = {
    {.path = "src/b.c"}, {.path = "src/a/new.c", .kind = Kind::untracked}, {.path = "top"}, {.path = "srcfile"}};
// One path is here twice, staged and unstaged, so a path alone can't tell these two rows apart.
const QList<FileChange> split = {{.path = "src/b.c", .stage = Stage::staged},
                                 {.path = "src/b.c", .stage = Stage::unstaged},
                                 {.path = "n", .kind = Kind::untracked, .stage = Stage::unstaged}};

TEST(ChangeTree, ShowsSections) {
    // The arguments after the changes are: a flat list instead of folders, the ids of closed rows,
    // the filter, and whether there are sections.
    const auto rows = ChangeTree::rows(mixed, false, {}, "", true);
    EXPECT_THAT(shown(rows), ElementsAre("Changes (3)", "  src/ 1", "    src/b.c", "  srcfile", "  top", "Unversioned Files (1)",
                                         "  src/a/ 1", "    src/a/new.c"));
    EXPECT_EQ(rows[6].id, "d:unversioned:src/a");
    // Closed rows stay and keep their counts. Only what lies below them is left out.
    EXPECT_THAT(shown(ChangeTree::rows(mixed, false, {"g:changes", "d:unversioned:src/a"}, "", true)),
                ElementsAre("Changes (3)", "Unversioned Files (1)", "  src/a/ 1"));
    // The order goes by the file name and not the whole path: b.c, new.c, srcfile, top.
    EXPECT_THAT(shown(ChangeTree::rows(mixed, true, {}, "", false)), ElementsAre("src/b.c", "src/a/new.c", "srcfile", "top"));

    // The staged row has a \1 before its path, which keeps its id different from that of the
    // unstaged row of the same file.
    EXPECT_THAT(ids(ChangeTree::rows(split, true, {}, "", true)),
                ElementsAre("g:staged", "f:\1src/b.c", "g:changes", "f:src/b.c", "g:unversioned", "f:n"));
    EXPECT_EQ(RowIds::filePath("f:\1src/b.c"), "src/b.c");

    const QList<FileChange> merge = {{.path = "a"}, {.path = "z", .kind = Kind::conflicted}};
    EXPECT_THAT(shown(ChangeTree::rows(merge, true, {}, "", true)), ElementsAre("Conflicts (1)", "  z", "Changes (1)", "  a"));
    EXPECT_THAT(paths(ChangeTree::changesForRows({"g:conflicts"}, merge)), ElementsAre("z"));
    const GroupChangeTree::Member member{.id = QUuid::createUuid(), .title = "app", .branch = "main", .changes = merge};
    // In a group the ordinary changes get no heading and stand directly below the repository,
    // while conflicts keep theirs.
    EXPECT_THAT(shown(GroupChangeTree::rows({member}, true, {}, "")),
                ElementsAre("app@main: 2", "  Conflicts (1)", "    z", "  a"));
}

TEST(ChangeTree, KeepsOnlyWhatTheFilterFinds) {
    const QList<FileChange> changes = {{.path = "src/a.c"}, {.path = "lib/Resrc.txt"}, {.path = "x", .oldPath = "src/x"}};
    // The filter is trimmed and ignores case. It looks at the present path, so "x" is left out
    // although its old path contains "src".
    EXPECT_THAT(paths(ChangeTree::filtered(changes, " SRC\t")), ElementsAre("src/a.c", "lib/Resrc.txt"));
    EXPECT_EQ(ChangeTree::filtered(changes, "  ").size(), 3);
    EXPECT_THAT(ChangeTree::rows(changes, false, {}, "nothing", true), IsEmpty());
    // No path of the other sections contains an "n", and a section without files goes too.
    EXPECT_THAT(shown(ChangeTree::rows(split, true, {}, "n", true)), ElementsAre("Unversioned Files (1)", "  n"));
}

TEST(ChangeTree, JoinsChainsOfFolders) {
    QList<FileChange> changes = {{.path = "a/b/c/y.txt"}, {.path = "a/b/c/x.txt"}};
    // Takes the changes by reference, so the second call sees the file appended in between.
    const auto tree = [&] { return ChangeTree::fileRows(changes, "changes", 0, false, {}); };
    EXPECT_THAT(shown(tree()), ElementsAre("a/b/c/ 2", "  a/b/c/x.txt", "  a/b/c/y.txt"));
    changes.append({.path = "a/z.txt"});
    // The chain a/b/c was one row while nothing else lay in "a". The new file splits it there, and
    // "b/c" stays joined.
    EXPECT_THAT(shown(tree()), ElementsAre("a/ 3", "  b/c/ 2", "    a/b/c/x.txt", "    a/b/c/y.txt", "  a/z.txt"));
    // The id keeps the full path even where the row shows just "b/c", so it doesn't depend on how
    // folders are joined.
    EXPECT_EQ(tree()[1].id, "d:changes:a/b/c");
}

TEST(ChangeTree, SortsByFileName) {
    const auto sorted = [](const QStringList& given) {
        QList<FileChange> changes;
        for (const QString& path : given) changes.append({.path = path});
        return shown(ChangeTree::fileRows(changes, "c", 0, true, {}));
    };
    // Numbers count by value, which puts 2 before 10, and case makes no difference.
    EXPECT_THAT(sorted({"file10.txt", "File2.txt", "file1.txt"}), ElementsAre("file1.txt", "File2.txt", "file10.txt"));
    // Files of the same name keep the order they were given in, so y/readme stays before x/readme.
    EXPECT_THAT(sorted({"b/z.txt", "y/readme", "x/readme", "a/a.txt", "m/"}),
                ElementsAre("a/a.txt", "m/", "y/readme", "x/readme", "b/z.txt"));
}

TEST(ChangeTree, KnowsWhatRowsStandFor) {
    const auto covered = [](const QSet<QString>& ids) { return paths(ChangeTree::changesForRows(ids, mixed)); };
    // With "c" as its section a folder covers changed and unversioned files alike, with "changes"
    // just the first.
    EXPECT_THAT(covered({"d:c:src"}), ElementsAre("src/b.c", "src/a/new.c"));
    // The file is named twice, by its folder and by itself, and still comes once.
    EXPECT_THAT(covered({"d:changes:src", "f:src/b.c"}), ElementsAre("src/b.c"));
    EXPECT_THAT(covered({"g:unversioned", "f:top"}), ElementsAre("src/a/new.c", "top"));
    // These match nothing: a folder id without a path, an unknown prefix, a staged mark on a
    // change that is not staged, and an empty id.
    EXPECT_THAT(covered({"d:changes", "x:c:src", "f:\1top", ""}), IsEmpty());
    EXPECT_THAT(ChangeTree::changesForRows({"f:\1src/b.c"}, split), ElementsAre(split[0]));

    // Only what encloses the file can hide it. "d:c:sr" is merely the beginning of a name, and the
    // file's own row hides nothing.
    EXPECT_THAT(ChangeTree::idsHiding("src/app/main.c", {"g:staged", "d:changes:src", "d:c:src/app", "d:changes:lib", "d:c:sr",
                                                         "f:src/app/main.c"}),
                UnorderedElementsAre("g:staged", "d:changes:src", "d:c:src/app"));
}

TEST(ChangeTree, KnowsTheTicksOfFolders) {
    const QList<std::pair<FileChange, Inclusion>> ticks = {
        {{.path = "a/x/1"}, Inclusion::on},  {{.path = "a/x/2"}, Inclusion::on},
        {{.path = "a/y/1"}, Inclusion::off}, {{.path = "a/x/3"}, Inclusion::off},
        {{.path = "b/1"}, Inclusion::off},   {{.path = "b/2"}, Inclusion::off},
        {{.path = "c/1"}, Inclusion::mixed}, {{.path = "a/x/new", .kind = Kind::untracked}, Inclusion::off}};
    QList<FileChange> changes;
    for (const auto& [change, tick] : ticks) changes.append(change);
    const auto found = ChangeTree::inclusions(changes, [&](const FileChange& asked) {
        // The result of find is used unchecked, which relies on being asked only about changes
        // from the table.
        return std::ranges::find(ticks, asked, &std::pair<FileChange, Inclusion>::first)->second;
    });
    // "a/x" has ticks both on and off, while "c" holds a single file that is itself mixed. Either
    // is enough.
    for (const char* id : {"g:changes", "d:changes:a", "d:changes:a/x", "d:changes:c"})
        EXPECT_EQ(found.value(id), Inclusion::mixed) << id;
    // The default is the opposite of what is expected, so a missing id fails as well.
    for (const char* id : {"d:changes:a/y", "d:changes:b", "g:unversioned", "d:unversioned:a"})
        EXPECT_EQ(found.value(id, Inclusion::on), Inclusion::off) << id;
    // Two sections, five folders among the changes (a, a/x, a/y, b, c) and two among the
    // unversioned files (a, a/x).
    EXPECT_EQ(found.size(), 2 + 5 + 2);
}

TEST(GroupChangeTree, ListsRepositories) {
    const QUuid api = QUuid::createUuid(), web = QUuid::createUuid(), clean = QUuid::createUuid();
    const auto id = [](const QUuid& member) { return member.toString(QUuid::WithoutBraces); };
    // The first member lists "g:changes" as closed, which hides nothing because a group has no
    // such row. The second has no changes and gets no row.
    const QList<GroupChangeTree::Member> members = {
        {api, "api", "main", mixed, {"g:changes", "d:changes:src"}}, {clean, "clean", {}, {}, {}}, {web, "web", {}, split, {}}};

    EXPECT_THAT(shown(GroupChangeTree::rows(members, false, {}, "")),
                ElementsAre("api@main: 4", "  src/ 1", "  srcfile", "  top", "  Unversioned Files (1)", "    src/a/ 1",
                            "      src/a/new.c", "web@: 2", "  Staged (1)", "    src/ 1", "      src/b.c", "  Unstaged (1)",
                            "    src/ 1", "      src/b.c", "  Unversioned Files (1)", "    n"));
    // The closed repository keeps its own row under the filter, but not the file that matches.
    EXPECT_THAT(ids(GroupChangeTree::rows(members, true, {"r:" + id(web)}, "B.C")),
                ElementsAre("r:" + id(api), id(api) + "|f:src/b.c", "r:" + id(web)));

    const auto covered = [&](const QSet<QString>& rows, const QString& filter) {
        return GroupChangeTree::changesForRows(rows, members, filter);
    };
    // The whole first repository is chosen, yet of its files only src/a/new.c contains an "n". Ids
    // without a usable repository or row add nothing.
    EXPECT_THAT(covered({"r:" + id(api), id(api) + "|f:top", id(web) + "|g:unversioned", id(clean) + "|", "r:x"}, "n"),
                ElementsAre(GroupChangeTree::MemberChanges{api, {mixed[1]}}, GroupChangeTree::MemberChanges{web, {split[2]}}));
}

TEST(GroupChangeTree, ReadsRowIds) {
    const QUuid id = QUuid::createUuid();
    const QString text = id.toString(QUuid::WithoutBraces);
    EXPECT_EQ(GroupChangeTree::parse("r:" + text), (GroupChangeTree::RowID{id, {}}));
    // The first bar ends the repository's id. Later ones belong to the row, since a file name may
    // contain a bar.
    EXPECT_EQ(GroupChangeTree::parse(text + "|f:a|b"), (GroupChangeTree::RowID{id, "f:a|b"}));
    EXPECT_EQ(GroupChangeTree::parse(text + "|"), (GroupChangeTree::RowID{id, ""}));
    for (const QString& wrong : {QString("r:x"), text, QString("x|f:a"), QString()}) EXPECT_FALSE(GroupChangeTree::parse(wrong));
}

}  // namespace
}  // namespace qorv
