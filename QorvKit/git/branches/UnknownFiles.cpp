#include "git/branches/UnknownFiles.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/WorkingTree.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv::Git {

UnknownFiles unknownFilesInPlaceOf(const std::optional<QString>& revision, const Location& repo) {
    QSet<QString> missing, foldersAbove, tops;
    QStringList arguments = {"diff", "--name-only", "--no-renames", "--diff-filter=D", "-z"};
    if (revision) arguments << *revision;
    const QByteArray output = runData(arguments << "--", repo);
    for (const QByteArrayView record : records(output)) {
        const QString path = pathFromBytes(record);
        missing.insert(path);
        for (const QString& folder : ancestorPaths(path)) foldersAbove.insert(folder);
        tops.insert(path.section('/', 0, 0));
    }

    UnknownFiles found;
    for (const QStringList& batch : batches(tops.values())) {
        const QByteArray others = runData(QStringList{literalPathspecs, "ls-files", "--others", "-z", "--"} + batch, repo);
        for (const QByteArrayView record : records(others)) {
            const QString path = pathFromBytes(record);
            const bool isRepository = path.endsWith('/');
            const QString name = isRepository ? path.chopped(1) : path;
            const bool isSame = missing.contains(name);
            const bool isOther = foldersAbove.contains(name) || std::ranges::any_of(ancestorPaths(name), [&](const QString& folder) {
                                     return missing.contains(folder);
                                 });
            if (isRepository && (isSame || isOther))
                throw WorkingTree::Failure{{fill(say("The repository “%1” is in the way.", "仓库“%1”挡住了操作。"), shownPath(name))}};
            if (isSame) found.sameKind.append(name);
            if (isOther) found.otherKind.append(name);
        }
    }
    return found;
}

void refuseWhatAStashForgets(const Location& repo) {
    for (const std::optional<QString>& revision : {std::optional<QString>("HEAD"), std::optional<QString>()}) {
        const QStringList files = unknownFilesInPlaceOf(revision, repo).otherKind;
        if (files.isEmpty()) continue;
        throw WorkingTree::Failure{{fill(say("“%1” would be lost: Git still has something of another kind in its place. Stage it first.",
                                             "“%1”会丢失：Git 在它的位置上仍记录着另一种内容。请先暂存它。"),
                                         shownPath(files.first()))}};
    }
}

}  // namespace qorv::Git
