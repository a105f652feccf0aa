/*
 * Records, for a set of project keys, the groups that hold them and the set-aside lines that
 * concern them, and later appends to the store whichever of those it has lost.
 */
#include "store/SidebarPlaces.h"

#include "store/AppStore.h"

#include <algorithm>

namespace qorv {

SidebarPlaces::SidebarPlaces(const QStringList& projectKeys, const AppStore& store) {
    const auto holdsOne = [&](const QString& folder) {
        return std::ranges::any_of(projectKeys, [&](const QString& key) { return key.startsWith(folder + '/'); });
    };
    std::ranges::copy_if(store.projectGroups.peek(), std::back_inserter(groups), holdsOne);
    // Runs after groups is filled, since a set-aside line may be a group's folder instead of a
    // project key.
    std::ranges::copy_if(store.setAsideProjects.peek(), std::back_inserter(aside),
                         [&](const QString& line) { return projectKeys.contains(line) || groups.contains(line); });
}

static void addMissing(const QStringList& former, Observed<QStringList>& lines) {
    QStringList all = lines.peek();
    for (const QString& line : former)
        if (!all.contains(line)) all.append(line);
    lines.set(all);
}

void SidebarPlaces::restore(AppStore& store) const {
    addMissing(groups, store.projectGroups);
    addMissing(aside, store.setAsideProjects);
}

}  // namespace qorv
