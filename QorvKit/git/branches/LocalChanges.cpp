#include "git/branches/LocalChanges.h"

#include "platform/text/text.h"

#include <algorithm>

namespace qorv::Git {

bool isBlockedByLocalChanges(const QString& message) {
    static const char* const complaints[] = {
        "would be overwritten by",
        "commit your changes or stash them",
        "Please commit or stash them",
        "cannot rebase: You have unstaged changes",
        "cannot rebase: Your index contains uncommitted changes",
        "not uptodate. Cannot merge",              // a file that was only announced
    };
    return std::ranges::any_of(complaints, [&](const char* text) { return message.contains(text); });
}

bool areUnknownFilesInTheWay(const QString& message) { return message.contains("untracked working tree files"); }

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
