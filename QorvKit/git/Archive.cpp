/*
 * Streams the output of git archive into a file, and derives the format and the top folder from
 * that file's name.
 */
#include "git/Archive.h"

#include "git/Git.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"

namespace qorv::Git {

void archive(const QString& revision, const QString& outputFile, const Location& repo) {
    checkRevisions({revision});
    const QString name = lastName(outputFile);
    const QStringList arguments = {"archive", "--format=" + archiveFormat(name), "--prefix=" + archivePrefix(name) + '/',
                                   revision};
    files::writeAtomic(outputFile, [&](const files::Write& write) {
        const process::Output ended = stream(arguments, repo, [&](QByteArrayView bytes) {
            write(bytes);
            return true;
        });
        // Throwing inside the callback makes writeAtomic give up, so a half-written archive does
        // not replace the old file.
        if (ended.exit != process::Exit()) throw failure(ended);
    });
}

QString archiveFormat(const QString& fileName) {
    const QString name = lower(fileName);
    // A plain ".gz" gets a packed tar as well.
    if (name.endsWith(".gz") || name.endsWith(".tgz")) return "tar.gz";
    return name.endsWith(".tar") ? "tar" : "zip";
}

QString archivePrefix(const QString& fileName) {
    QString name = fileName;
    // The first match ends the loop, so ".tar.gz" must come before ".gz": otherwise "a.tar.gz"
    // would give "a.tar".
    for (const char* ending : {".tar.gz", ".gz", ".tgz", ".tar", ".zip"}) {
        if (!name.endsWith(QLatin1String(ending), Qt::CaseInsensitive)) continue;
        name.chop(qstrlen(ending));
        break;
    }
    // Nobody wants to unpack into the root of the disk or the folder above.
    return name.isEmpty() || name == "." || name == ".." ? "archive" : name;
}

}  // namespace qorv::Git
