#include "git/Configuration.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "platform/files/paths.h"

namespace qorv::Git {

static ConfigEntry entryIn(QByteArrayView record) {
    const auto halves = fields(record, '\n', 2);
    const QString key = pathFromBytes(halves[0]);
    const qsizetype first = key.indexOf('.'), last = key.lastIndexOf('.');
    ConfigEntry entry{
        .section = key.first(first), .subsection = key.sliced(first, last - first), .variable = key.sliced(last + 1)};
    if (first < last) entry.subsection = entry.subsection.sliced(1);
    if (halves.size() == 2) entry.value = pathFromBytes(halves[1]);
    return entry;
}

QList<ConfigEntry> configEntries(const QString& sections, const QString& scope, const Location& repo,
                                 const Environment& environment) {
    QStringList arguments = {"config", "-z", "--get-regexp", "^(" + sections + ")\\."};
    if (!scope.isEmpty()) arguments.insert(1, scope);
    const QByteArray output = runData(arguments, repo, {.okStatuses = {0, 1}, .environment = environment});
    QList<ConfigEntry> entries;
    for (const QByteArrayView record : records(output)) entries.append(entryIn(record));
    return entries;
}

QStringList questionAboutOwnEntries(const QString& sections) {
    return {"config", "-z", "--show-scope", "--get-regexp", "^(" + sections + ")\\."};
}

QList<ConfigEntry> ownEntries(QByteArrayView answer) {
    QList<ConfigEntry> entries;
    const auto all = records(answer);
    for (size_t i = 0; i + 1 < all.size(); i += 2) {
        if (all[i] == "local" || all[i] == "worktree") entries.append(entryIn(all[i + 1]));
    }
    return entries;
}

}  // namespace qorv::Git
