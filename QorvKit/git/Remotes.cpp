#include "git/Remotes.h"

#include "platform/text.h"

namespace qorv::Git {

QMap<QString, QString> parseRemoteList(const QString& output) {
    static const QString end = " (fetch)";
    QMap<QString, QString> addresses;
    for (const QStringView line : lines(output, Breaks::Lf)) {
        const qsizetype tab = line.indexOf(u'\t');
        if (tab <= 0 || !line.endsWith(end)) continue;
        addresses[line.first(tab).toString()] = trimBlanks(line.sliced(tab).chopped(end.size())).toString();
    }
    return addresses;
}

}  // namespace qorv::Git
