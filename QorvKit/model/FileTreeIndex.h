// All files of a repository as a tree. It is made on a worker from Git's flat lists, which costs little: a folder is sorted when
// it is first shown, and one that Git ignores is read from disk when it is first opened. From then on the main thread alone
// uses it. When the lists change a new index takes its place.

#pragma once

#include "model/Fuzzy.h"
#include "model/TreeRow.h"
#include "platform/files.h"

#include <QHash>
#include <QSet>
#include <QStringList>

#include <deque>
#include <vector>

namespace qorv {

class FileTreeIndex {
   public:
    // An entry that ends in "/" is a whole folder: ignored, or another repository. Without a root folder, as on a
    // host, such folders stay empty.
    FileTreeIndex(const QStringList& paths, const QStringList& ignoredListing, const std::optional<QString>& rootFolder);
    FileTreeIndex(const FileTreeIndex&) = delete;
    FileTreeIndex& operator=(const FileTreeIndex&) = delete;

    QStringList paths;                             // of all known files, the ignored ones last
    QSet<QString> ignoredFiles;

    // The visible rows, each folder's folders before its files. May read ignored folders from disk.
    QList<TreeRow> rows(const QSet<QString>& expanded, const QList<FileChange>& changes);
    // Whether an ignored folder that was read holds other names by now.
    bool listedFoldersChanged() const;

    // What the filter found, in its order.
    static QList<TreeRow> matchRows(const QList<Fuzzy::Ranked>& matches, const QList<FileChange>& changes,
                                    const QSet<QString>& ignored);

   private:
    struct Folder {
        QString path;                              // empty for the root
        std::vector<Folder*> folders = {};
        std::vector<int> files = {};               // places in `paths`
        std::vector<TreeRow> fileRows = {};        // made when they are first shown, without what may change
        bool isSorted = false;
        bool isIgnored = false;                    // as a whole
        bool needsListing = false;                 // its contents are still to be read from disk
    };
    struct Listing;

    Folder& folderAt(QStringView path);
    Folder& addFolder(Folder& parent, const QString& path);
    void addIgnoredFile(Folder&, const QString& path);
    QSet<QString> knownNames(const Folder&) const;
    std::vector<files::Entry> entriesOnDisk(const Folder&) const;
    void readFromDisk(Folder&);
    void sort(Folder&);
    void appendRows(Folder&, int depth, Listing&);

    std::optional<QString> rootFolder;
    qsizetype ignoredFrom = 0;                        // from here on `paths` are ignored
    std::deque<Folder> all;                        // the root first; they never move
    QHash<QStringView, Folder*> byPath;
    std::vector<Folder*> listedFolders;            // those read from disk
    qsizetype rowCount = 0;                        // when they were last asked for
};

}  // namespace qorv
