// All files of a repository as a tree. It is made on a worker from Git's flat lists, which costs little: a folder is sorted when
// it is first shown. From then on the main thread alone uses it. When the lists change a new index takes its place.
//
// Git does not look into folders that it ignores as a whole. They stay empty until somebody reads them from disk, on a worker,
// since one may hold a hundred thousand files or lie on a disk that does not answer:
//
//     for (QStringList next; !(next = index->unread(expanded)).isEmpty();) index->add(HostFiles::list(next, repo));

#pragma once

#include "model/Fuzzy.h"
#include "model/TreeRow.h"
#include "remote/HostFiles.h"

#include <QHash>
#include <QMap>
#include <QSet>
#include <QStringList>

#include <deque>
#include <vector>

namespace qorv {

// Changed files as the rows of a tree ask for them. Thousands are sorted into it on a worker.
struct TreeChanges {
    TreeChanges() = default;
    TreeChanges(const QList<FileChange>&);

    QList<FileChange> all;
    QHash<QStringView, const FileChange*> files;   // by path
    QHash<QStringView, int> below;                 // how many, by folder
};

class FileTreeIndex {
   public:
    // An entry that ends in "/" is a whole folder: ignored, or another repository.
    FileTreeIndex(const QStringList& paths, const QStringList& ignoredListing);
    FileTreeIndex(const FileTreeIndex&) = delete;
    FileTreeIndex& operator=(const FileTreeIndex&) = delete;

    QStringList paths;                             // of all known files, the ignored ones last
    QSet<QString> ignoredFiles;
    bool hasFolder(const QString& path) const;     // with a file in it

    // The visible rows, each folder's folders before its files.
    QList<TreeRow> rows(const QSet<QString>& expanded, const TreeChanges&);

    using FoldersOnDisk = QMap<QString, HostFiles::Names>;
    QStringList unread(const QSet<QString>& expanded) const;             // the next ones; there may be more inside them
    void add(const FoldersOnDisk&);
    FoldersOnDisk onDisk;                          // all that was added

    // What the filter found, in its order.
    static QList<TreeRow> matchRows(const QList<Fuzzy::Ranked>& matches, const TreeChanges&, const QSet<QString>& ignored);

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
    void addNames(const HostFiles::Names&, Folder&);
    void sort(Folder&);
    void appendRows(Folder&, int depth, Listing&);

    qsizetype ignoredFrom = 0;                        // from here on `paths` are ignored
    std::deque<Folder> all;                        // the root first; they never move
    QHash<QStringView, Folder*> byPath;
    qsizetype rowCount = 0;                        // when they were last asked for
};

}  // namespace qorv
