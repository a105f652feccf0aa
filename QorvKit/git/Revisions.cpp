#include "git/Revisions.h"

#include "git/Git.h"
#include "git/history/Log.h"
#include "platform/text/text.h"

namespace qorv::Git {

namespace {

std::optional<QByteArray> answer(const QStringList& arguments, const Location& repo) {
    try {
        return runData(arguments, repo);
    } catch (const Failure&) {
        return {};
    }
}

std::optional<QString> fullHash(const std::optional<QByteArray>& output) {
    const QByteArray hash = output.value_or(QByteArray()).trimmed();
    const bool isFull = (hash.size() == 40 || hash.size() == 64) && isObjectName(hash);
    return isFull ? std::optional(QString::fromLatin1(hash)) : std::nullopt;
}

}  // namespace

std::optional<QString> resolveCommit(const QString& revision, const Location& repo) {
    const QString name = trimBlanks(revision).toString();
    if (!isRevision(name)) return {};
    return fullHash(answer({"rev-parse", "--verify", "--quiet", name + "^{commit}"}, repo));
}

std::optional<Commit> commit(const QString& revision, const Location& repo) {
    if (!isRevision(revision)) return {};
    const auto output = answer(QStringList{"log", "-1"} + recordFormat() + QStringList{revision, "--"}, repo);
    const QList<Commit> found = parseLog(output.value_or(QByteArray()));
    return found.isEmpty() ? std::nullopt : std::optional(found.first());
}

std::optional<QString> mergeBase(const QString& a, const QString& b, const Location& repo) {
    if (!isRevision(a) || !isRevision(b)) return {};
    return fullHash(answer({"merge-base", a, b}, repo));
}

}  // namespace qorv::Git
