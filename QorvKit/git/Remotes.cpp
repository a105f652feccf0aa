/*
 * Reads the remotes from Git's output, and picks the one to use when the user has not named any.
 */
#include "git/Remotes.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "platform/paths.h"
#include "platform/quietly.h"
#include "platform/text.h"

namespace qorv::Git {

QMap<QString, QString> parseRemoteList(const QString& output) {
    QMap<QString, QString> addresses;
    for (const QStringView line : lines(output, Breaks::Lf)) {
        const qsizetype tab = line.indexOf(u'\t');
        const qsizetype end = line.lastIndexOf(u" (fetch)");       // " [blob:none]" follows in a partial clone
        // Push lines have no " (fetch)" and drop out. In "origin<tab>/srv/a.git (fetch)" the tab
        // is at 6 and the end at 17; the slice still begins with the tab, which trimBlanks
        // removes.
        if (tab > 0 && end > tab) addresses[line.first(tab).toString()] = trimBlanks(line.sliced(tab, end - tab)).toString();
    }
    return addresses;
}

QStringList remoteNames(const Location& repo) {
    const QByteArray output = quietly([&] { return runData({"remote"}, repo); });
    QStringList names;
    for (const QByteArrayView name : records(output, '\n')) names.append(pathFromBytes(name));
    return names;
}

std::optional<QString> defaultRemote(const QStringList& names) {
    // A single remote wins whatever its name; two without an "origin" give none.
    if (names.size() == 1) return names.first();
    return names.contains("origin") ? std::optional<QString>("origin") : std::nullopt;
}

}  // namespace qorv::Git
