/*
 * Keeps a table, shared by all threads under one mutex, from the key of a path to the place it
 * really is.
 */
#include "platform/files/realplaces.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"

#include <mutex>

namespace qorv {

namespace {

struct Known {
    std::mutex mutex;
    QHash<QString, Location> real;                 // by the key of the other path
};

Known& known() {
    static Known all;
    return all;
}

}  // namespace

Location realPlace(const Location& location) {
    std::lock_guard lock(known().mutex);
    return known().real.value(location.projectKey(), location);
}

void lookForRealPlace(const QString& localPath) {
    // The disk is asked before the mutex is taken, so a slow one holds up no lookup.
    if (files::exists(localPath)) rememberRealPlace(Location::folder(localPath), Location::folder(realPath(localPath)));
}

void rememberRealPlace(const Location& named, const Location& real) {
    std::lock_guard lock(known().mutex);
    // A place that is its own target needs no entry: realPlace() falls back to its argument.
    if (named.projectKey() == real.projectKey()) known().real.remove(named.projectKey());
    else known().real.insert(named.projectKey(), real);
}

}  // namespace qorv
