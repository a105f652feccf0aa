/*
 * Takes announced files out of the index in the constructor, keeps their entries, and writes back
 * in the destructor those that still fit.
 */
#include "git/committing/AnnouncedFiles.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/Repositories.h"
#include "git/branches/UnknownFiles.h"
#include "git/status/RepoOperation.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"

namespace qorv::Git {

AnnouncedAside::AnnouncedAside(const Location& repo) : repo(repo) {
    // Between index and disk only an announced file counts as added: other new files are not in
    // the index at all.
    const QStringList paths = namesIn(runData({"diff-files", "--name-only", "--diff-filter=A", "-z"}, repo));
    if (paths.isEmpty()) return;
    announced = WorkingTree::indexState(paths, repo);
    WorkingTree::IndexEntryMap none;
    // An empty entry takes the path out of the index; the file itself stays.
    for (const QString& path : paths) none.insert(path, {});
    WorkingTree::writeIndexEntries(none, repo);
}

AnnouncedAside::~AnnouncedAside() {
    if (announced.isEmpty()) return;
    const Shield shield;
    quietly([&] {                                  // the files are there, whether Git knows of them or not
        const auto directory = gitDirectory(repo);
        if (!directory || currentOperation(*directory)) return;
        WorkingTree::IndexEntryMap again;
        // Leaves out files that are gone or tracked by now. If "notes" has become a folder, Git
        // may name "notes/a.txt", which was never announced.
        for (const QString& path : unknownAmong(announced.keys(), repo))
            if (announced.contains(path)) again.insert(path, announced[path]);
        WorkingTree::writeIndexEntries(again, repo);
    });
}

}  // namespace qorv::Git
