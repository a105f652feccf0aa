// New paths for files, and what is no path for one.

#include "git/files/Moving.h"

#include "git/files/Undoing.h"
#include "refusal.h"
#include "sound_repository.h"
#include "support/sshd.h"

namespace qorv {
namespace {

// Each refused move is tried here and over SSH, with the same messages. As nothing may change, the
// second round finds the files as the first one did.
TEST(Moving, NeverReplacesAnything) {
    const test::Host host;
    const test::SoundRepository repo;
    repo.write("readme", "small");
    // Two files whose names differ only in case. A move from one to the other must not pass for a
    // mere change of case.
    repo.write("README", "large");
    repo.write("folder/x", "x");
    const test::Folder outside;
    ASSERT_EQ(symlink(qPrintable(outside.path()), qPrintable(repo.path("link"))), 0);
    repo.commit("base");
    repo.write("new", "x");
    for (const Location& location : {repo.location(), host.location(repo.path())}) {
        EXPECT_EQ(refusal([&] { WorkingTree::move("readme", "README", location); }), "“README” already exists.");
        EXPECT_EQ(refusal([&] { WorkingTree::move("new", "folder", location); }), "“folder” already exists.");
        EXPECT_EQ(refusal([&] { WorkingTree::move("gone", "x", location); }), "“gone” is no longer there.");
        EXPECT_EQ(refusal([&] { WorkingTree::move("new", "readme/new", location); }),
                  "“readme” is not a folder in this repository.");
        // The link leads out of the repository, so a path through it is refused although it ends
        // in a real folder.
        EXPECT_EQ(refusal([&] { WorkingTree::move("readme", "link/readme", location); }),
                  "“link” is not a folder in this repository.");
        // "new" is still untracked in its old place, and no other file was touched by the
        // refusals.
        EXPECT_EQ(repo.changes(), "?? new");
    }
}

TEST(Moving, LeavesOutWhatIsNotCheckedOut) {
    const test::SoundRepository repo;
    repo.write("folder/deep/x", "x");
    repo.commit("base", "folder/y", "y");
    repo.git({"sparse-checkout", "set", "--cone", "folder"});
    // From here on "folder/deep/x" is in the index but not on disk, and only "folder/y" is checked
    // out.
    repo.git({"sparse-checkout", "set", "--no-cone", "/folder/y"});
    const auto done = WorkingTree::move("folder", "moved", repo.location());
    // "S" marks an entry that is left out of the folder. It has to keep that mark under its new
    // path, or Git would report the file as deleted. Undoing must bring the mark back too.
    EXPECT_EQ(repo.git({"ls-files", "-t"}), "S moved/deep/x\nH moved/y");
    EXPECT_FALSE(WorkingTree::undo(done).rest);
    EXPECT_EQ(repo.git({"ls-files", "-t"}), "S folder/deep/x\nH folder/y");
    EXPECT_EQ(repo.changes(), "");
}

TEST(Moving, ChecksWhatIsTyped) {
    // "taken" is the only path that exists for the check, and "src" is the one being renamed
    // unless a case says otherwise.
    const auto problem = [](const QString& text, const QString& current = "src") {
        return WorkingTree::validateName(text, current, [](const QString& path) { return path == "taken"; }).value_or("");
    };
    const QString outside = "Use a path inside the project, like src/Main.kt";
    // Blanks around the text, "./" in front and a slash at the end are dropped first, so "
    // ././src/ " is just the current name and no problem. ".GIT" is refused in any case, but
    // ".gitignore" only begins alike. "SRC" may be typed, as nothing of that name exists.
    const std::pair<const char*, QString> cases[] = {
        {" \t", "Type a name"},       {"./", "Type a name"},  {".", outside},
        {"/etc", outside},            {"a//b", outside},      {"a/../b", outside},
        {"a/.GIT/x", "Nothing can go into .git"},             {".gitignore", ""},
        {"src/lib", "A folder cannot go inside itself"},      {" ././src/ ", ""},
        {"SRC", ""},                  {"./taken/", "“taken” already exists"},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(problem(text), expected) << text;
    EXPECT_EQ(problem("taken", "Taken"), "“taken” already exists");        // another file, where case counts
}

}  // namespace
}  // namespace qorv
