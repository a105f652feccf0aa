// For tests that change a repository: in the end Git must find nothing wrong with it.

#pragma once

#include "git/status/FileChange.h"
#include "git/status/RepoStatus.h"
#include "halves.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"
#include "support/repository.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>

namespace qorv::test {

class SoundRepository : public Repository {
   public:
    using Repository::Repository;
    ~SoundRepository() { EXPECT_EQ(git({"fsck", "--strict", "--no-dangling", "--no-progress"}), ""); }

    // " M file", one change a line.
    QString changes() const { return git({"-c", "core.quotePath=false", "status", "--porcelain", "--untracked-files=all"}); }

    // All that an undo must bring back: the index with its conflicts, and each file with its bytes and mode.
    QString state() const {
        QString text = git({"-c", "core.quotePath=false", "ls-files", "--stage"}) + '\n' + changes();
        addFiles("", text);
        return text;
    }

    // What the program's own lists would hand to an operation. A change that is not there fails the test.
    FileChange change(const QString& path) const { return find(Git::status({}, false, location()).changes, path); }
    FileChange staged(const QString& path) const { return find(test::staged(Git::status({}, true, location())), path); }
    FileChange unstaged(const QString& path) const { return find(test::unstaged(Git::status({}, true, location())), path); }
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
    void addFiles(const QString& folder, QString& text) const {
        auto entries = files::list(path(folder)).value();
        std::ranges::sort(entries, {}, &files::Entry::name);
        for (const files::Entry& entry : entries) {
            const QString name = folder + entry.name;
            if (name == ".git" || name.endsWith("/.git")) continue;
            if (entry.kind == files::Kind::Folder) {
                addFiles(name + '/', text);
                continue;
            }
            const auto link = files::linkTarget(path(name));
            const QString mode = link ? "link" : QString::number(files::info(path(name))->mode & 0777, 8);
            text += fill("\n%1 %2: %3", mode, name, link ? *link : pathFromBytes(read(name)));
        }
    }

    static FileChange find(const QList<FileChange>& changes, const QString& path) {
        for (const FileChange& change : changes)
            if (change.path == path) return change;
        ADD_FAILURE() << "no change of " << qPrintable(path);
        return {};
    }
};

}  // namespace qorv::test
