#include "git/branches/LocalChanges.h"

#include "git/Said.h"
#include "platform/text/text.h"

namespace qorv::Git {

bool isBlockedByLocalChanges(const QString& message) { return says(message, Said::localChangesInTheWay); }

bool areUnknownFilesInTheWay(const QString& message) { return says(message, Said::unknownFilesInTheWay); }

// Each list begins after a line with these words, and its files stand behind tabs.
QStringList overwrittenFiles(const QString& message) {
    QStringList files;
    bool inList = false;
    for (const QStringView line : lines(message, Breaks::Lf)) {
        if (line.contains(u"would be overwritten by"))
            inList = true;
        else if (inList && line.startsWith(u'\t'))
            files.append(line.sliced(1).toString());
        else if (!files.isEmpty())
            inList = false;
    }
    return files;
}

}  // namespace qorv::Git
