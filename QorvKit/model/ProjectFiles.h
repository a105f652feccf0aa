// The files of a project, and the tree that shows them. Listing them costs time in a large repository, so it is done only when
// the status tells of files that came or went, or when somebody says so.

#pragma once

#include "model/Fuzzy.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/tasks.h"
#include "platform/tasks/timers.h"

#include <QSet>
#include <QStringList>

#include <memory>
#include <optional>

namespace qorv {

class FileTreeIndex;
class Project;
struct TreeRow;

class ProjectFiles {
   public:
    explicit ProjectFiles(Project&);

    Observed<std::optional<QString>> selectedID;
    Observed<QSet<QString>> expanded;              // paths of folders
    Observed<QString> filter;
    Observed<QList<Fuzzy::Ranked>> matches;
    Observed<bool> isFiltering = false;            // `matches` are still those of the filter before
    Observed<int> version = 0;                     // grows whenever the index changes
    Observed<bool> isLoading = false;              // the first index is being made
    Observed<int> revealToken = 0;                 // grows to ask the panel to scroll to the selected row
    Observed<std::optional<QString>> flashID;
    std::shared_ptr<FileTreeIndex> index;
    bool forceReload = false;                      // list the files again even if the status is the same
    bool showsIgnored = false;                     // copied from the preferences by the store
    std::optional<QStringList> lastListed;         // all files, as last listed
    QString problem;                               // why they could not be listed since
    bool isStale = true;
    void markStale() { isStale = forceReload = true; }     // some may have come or gone that the status does not tell of
    void reload();                                 // may be called freely: does nothing when nothing has changed
    Task<std::shared_ptr<const Fuzzy::Candidates>> searchableFiles();    // those known before when they cannot be listed
    QList<TreeRow> rows() const;
    void applyFilter();
    bool reveal(const QString& path, bool flash);  // false: there is no such file
    void readOpenFolders();

   private:
    bool needsFileList() const;
    bool isOutdated() const;
    Task<> reloadOnce();
    Task<> rebuild(QStringList files, QStringList ignored);
    Task<std::optional<QStringList>> listFiles();
    Task<std::shared_ptr<const Fuzzy::Candidates>> searchable(QStringList paths);

    Project& project;
    TaskSlot reloading;
    TaskSlot filtering;
    TaskSlot readingFolders;
    bool reloadQueued = false;
    std::optional<size_t> stamp;                   // of the status that the index was made for
    QStringList indexedFiles;                      // what the index was made of
    QStringList indexedIgnored;
    std::optional<Shared<std::optional<QStringList>>> lastListing;
    struct Searchable {
        QStringList paths;                         // what it was made of
        Shared<std::shared_ptr<const Fuzzy::Candidates>> made;
    };
    std::optional<Searchable> lastSearchable;
    Timer flashing;
};

}  // namespace qorv
