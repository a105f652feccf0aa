// For tests that change a repository: in the end Git must find nothing wrong with it.

#pragma once

#include "git/FileChange.h"
#include "git/RepoStatus.h"
#include "support/repository.h"

#include <gtest/gtest.h>
#include <unistd.h>

namespace qorv::test {

class SoundRepository : public Repository {
   public:
    using Repository::Repository;
    ~SoundRepository() { EXPECT_EQ(git({"fsck", "--strict", "--no-dangling", "--no-progress"}), ""); }

    // " M file", one change a line.
    QString changes() const { return git({"-c", "core.quotePath=false", "status", "--porcelain", "--untracked-files=all"}); }

    // What the program's own lists would hand to an operation. A change that is not there fails the test.
    FileChange change(const QString& path) const { return find(Git::status({}, false, location()).changes, path); }
    FileChange staged(const QString& path) const { return find(Git::status({}, true, location()).staged, path); }
    FileChange unstaged(const QString& path) const { return find(Git::status({}, true, location()).unstaged, path); }
    QList<FileChange> allChanges() const { return Git::status({}, false, location()).changes; }

    // Commits some files and puts a folder in the place of one, a file in that of a folder, and a link in that of another.
    void replaceFilesAndFolders() const {
        for (const char* name : {"file", "folder/x", "linked/x"}) write(name, name);
        commit("base");
        for (const char* name : {"file", "folder", "linked"}) remove(name);
        write("file/in", "x");
        write("folder", "x");
        write("elsewhere/x", "same name");
        EXPECT_EQ(symlink("elsewhere", qPrintable(path("linked"))), 0);
    }

   private:
    static FileChange find(const QList<FileChange>& changes, const QString& path) {
        for (const FileChange& change : changes)
            if (change.path == path) return change;
        ADD_FAILURE() << "no change of " << qPrintable(path);
        return {};
    }
};

}  // namespace qorv::test
