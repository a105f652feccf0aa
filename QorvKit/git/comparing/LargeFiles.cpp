/*
 * Replaces a git-lfs pointer by the file it names, if that lies in the local store. withLargeFile
 * takes hash and size from the pointer, asks Git through storeOf where the store is and reads the
 * object there. A pointer without a usable hash is kept as it is, and for an object that is not
 * found the size still comes from the pointer.
 */
#include "git/comparing/LargeFiles.h"

#include "git/Git.h"
#include "git/Repositories.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"

namespace qorv {

namespace {

constexpr qsizetype longestPointer = 1024;

// "oid sha256:4d7a…"
QString fieldOf(const QByteArray& pointer, const char* name) {
    for (const QByteArray& line : pointer.split('\n'))
        if (line.startsWith(name)) return QString::fromLatin1(line.sliced(qstrlen(name))).trimmed();
    return {};
}

std::optional<Location> storeOf(const Location& repo) {
    const auto answers =
        Git::runTogether({{"config", "--path", "--get", "lfs.storage"}, {"rev-parse", "--git-common-dir"}}, repo);
    const auto pathIn = [](const process::Output& answer) { return dropLineEnd(pathFromBytes(answer.out)); };
    const QString common = pathIn(answers[1]);
    if (common.isEmpty()) return {};
    // A relative path builds on the folder before it: ".git" and no chosen store give .git/lfs in
    // the repository. An absolute one stays on the host of the repository.
    const auto in = [host = repo.sshTarget()](const Location& folder, const QString& path) {
        if (!path.startsWith('/')) return folder.child(path);
        return host ? host->location(path) : Location::folder(path);
    };
    const QString chosen = pathIn(answers[0]);
    return in(in(repo, common), chosen.isEmpty() ? QStringLiteral("lfs") : chosen);
}

}  // namespace

bool isPointer(const SideBytes& kept) {
    return kept.state == SideBytes::State::read && kept.bytes.size() < longestPointer &&
           kept.bytes.startsWith("version https://git-lfs.github.com/spec/");
}

SideBytes withLargeFile(const SideBytes& kept, const Location& repo, qint64 limit) {
    if (!isPointer(kept)) return kept;
    const QString hash = fieldOf(kept.bytes, "oid sha256:");
    const qint64 size = fieldOf(kept.bytes, "size ").toLongLong();
    // The hash becomes part of a path below, so its form is checked first.
    if (hash.size() != 64 || !Git::isObjectName(hash.toLatin1())) return kept;
    const SideBytes elsewhere{.state = SideBytes::State::elsewhere, .size = size};
    try {
        const auto store = storeOf(repo);
        if (!store) return elsewhere;
        // Objects are spread over folders by their first two pairs of digits: 4d7a… lies in
        // objects/4d/7a.
        SideBytes found = readWorkingFile(store->child("objects/" + hash.first(2) + '/' + hash.sliced(2, 2) + '/' + hash),
                                          LinkContents::Target, limit);
        return found.exists() ? found : elsewhere;
    } catch (const Error&) {
        return elsewhere;
    }
}

}  // namespace qorv
