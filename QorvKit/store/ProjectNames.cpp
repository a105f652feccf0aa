/*
 * Builds the names by which projects and groups are told apart in what the user reads. A project
 * whose name is unique keeps it bare; otherwise `namesakes` supplies the others, and the host and
 * a differing folder are added as needed. `whichProject` turns the same result into a paragraph.
 * Nothing is kept between calls, so a name can change when another project comes or goes.
 */
#include "store/ProjectNames.h"

#include "model/Project.h"
#include "platform/files/paths.h"
#include "remote/SSHLocation.h"
#include "store/AppStore.h"

#include <algorithm>

namespace qorv {

namespace {

QList<const Project*> namesakes(const Project& project, const AppStore& store) {
    QList<const Project*> found;
    for (const auto& other : *store.projects) {
        if (other.get() != &project && *other->name == *project.name) found.append(other.get());
    }
    return found;
}

// The nearest folder above it that none of the others stands in.
QString differingFolder(const Project& project, const QList<const Project*>& others) {
    const auto foldersOf = [](const Project& one) { return one.url.path().split('/', Qt::SkipEmptyParts); };
    const QStringList own = foldersOf(project);
    // Counts from the end of the path, and starts at 2 because 1 is the project's own folder. For
    // /a/work/app beside /b/work/app, "work" is shared at 2, so "a" is returned at 3.
    for (qsizetype above = 2; above <= own.size(); above++) {
        const QString& folder = own[own.size() - above];
        const bool isShared = std::ranges::any_of(others, [&](const Project* other) {
            const QStringList theirs = foldersOf(*other);
            return theirs.size() >= above && theirs[theirs.size() - above] == folder;
        });
        if (!isShared) return folder;
    }
    // Reached when each folder above is shared or there is none, as for /app beside /x/app.
    return project.url.path();
}

}  // namespace

QString shownName(const Project& project, const AppStore& store) {
    auto others = namesakes(project, store);
    if (others.isEmpty()) return *project.name;
    const auto host = project.url.sshTarget();
    QStringList parts{*project.name};
    if (host) parts.append(host->host);
    // Namesakes on another host are already told apart by the host. A local "app" whose only
    // namesake is remote therefore stays plain "app".
    others.removeIf([&](const Project* other) { return other->url.sshTarget() != host; });
    if (!others.isEmpty()) parts.append(differingFolder(project, others));
    return parts.join(" · ");
}

QString whichProject(const Project& project, const AppStore& store) {
    return namesakes(project, store).isEmpty() ? QString() : shownName(project, store) + "\n\n";
}

QString groupName(const QString& folder) { return shownPath(Location::fromProjectKey(folder).name()); }

QString groupPlace(const QString& folder) { return shownPath(displayLocation(Location::fromProjectKey(folder))); }

}  // namespace qorv
