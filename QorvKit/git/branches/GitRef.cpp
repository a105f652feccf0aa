/*
 * Reads branches and tags from Git, along with their upstreams and what the reflog and the history
 * tell about them. `refs` asks for one line per ref with fields parted by 0x1f, and `parseRefs`
 * turns them into objects, then goes over them again to find upstreams that are gone. The short
 * names made here are cut from the full ones and link a branch to its upstream. Recent checkouts
 * and unpushed commits are extras: when Git fails, they come back empty.
 */
#include "git/branches/GitRef.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/text.h"

namespace qorv {

namespace {

using Kind = GitRef::Kind;

// No folder lies within another, so the first match is the only one.
constexpr std::pair<const char*, Kind> folders[] = {
    {"refs/heads/", Kind::local}, {"refs/remotes/", Kind::remote}, {"refs/tags/", Kind::tag}};

std::optional<Kind> kindOf(const QString& fullName) {
    for (const auto& [folder, kind] : folders)
        if (fullName.startsWith(QLatin1String(folder))) return kind;
    return {};
}

// "ahead 3, behind 2", "gone", or nothing.
Git::UpstreamDistance parseTrack(QByteArrayView track) {
    Git::UpstreamDistance distance;
    for (const QByteArrayView part : Git::records(track, ',')) {
        const auto words = Git::records(part, ' ');
        // "gone" is a single word and is skipped, which leaves the distance as it started.
        if (words.size() != 2) continue;
        if (words[0] == "ahead") distance.ahead = words[1].toInt();
        if (words[0] == "behind") distance.behind = words[1].toInt();
    }
    return distance;
}

std::optional<GitRef> readRef(QByteArrayView line) {
    const auto parts = Git::fields(line, 0x1f);
    // The fields are numbered as in the format in `refs`: name, object, peeled object, upstream,
    // HEAD mark, date, target of a symbolic ref.
    if (parts.size() != 7 || !parts[6].isEmpty()) return {};  // a symbolic ref, as "origin/HEAD", is no branch
    const QString name = pathFromBytes(parts[0]);
    const auto kind = kindOf(name);
    if (!kind) return {};

    GitRef ref{.name = name, .shortName = shortRefName(name), .kind = *kind};
    // An annotated tag is an object of its own; the peeled field then names what it points to. For
    // branches and plain tags that field is empty, and the object itself is the target.
    ref.target = QString::fromLatin1(parts[2].isEmpty() ? parts[1] : parts[2]);
    if (!parts[3].isEmpty()) ref.upstream = shortRefName(pathFromBytes(parts[3]));
    ref.isHead = parts[4] == "*";
    // Without a date the field reads as 0, which gives the start of 1970.
    ref.date = QDateTime::fromSecsSinceEpoch(parts[5].toLongLong(), Qt::UTC);
    return ref;
}

QStringList linesOrNone(const QStringList& arguments, const Location& repo) {
    // A new repository has no commit at HEAD, and Git fails on it; an empty list is the right
    // answer there.
    return quietly([&] { return Git::namesIn(Git::runData(arguments, repo), '\n'); });
}

}  // namespace

QString shortRefName(const QString& fullName) {
    for (const auto& [folder, kind] : folders)
        if (fullName.startsWith(QLatin1String(folder))) return fullName.sliced(qstrlen(folder));
    return fullName;
}

namespace Git {

// Git's own short names won't do: beside a tag "v1" it calls the branch "heads/v1", and no command for branches takes that.
QList<GitRef> refs(const Location& repo) {
    return parseRefs(runData({"for-each-ref", "--sort=-creatordate",
                              "--format=%(refname)%1f%(objectname)%1f%(*objectname)%1f%(upstream)%1f%(HEAD)"
                              "%1f%(creatordate:unix)%1f%(symref)",
                              "refs/heads", "refs/remotes", "refs/tags"},
                             repo));
}

QList<GitRef> parseRefs(QByteArrayView output) {
    QList<GitRef> refs;
    for (const QByteArrayView line : records(output, '\n'))
        if (auto ref = readRef(line)) refs.append(std::move(*ref));

    // Needs a pass of its own, as an upstream may be listed after the branch that follows it. Tags
    // stay out, or a tag "origin/main" would pass for the branch. Local branches count, since one
    // may follow another.
    QSet<QString> branches;
    for (const GitRef& ref : refs)
        if (ref.kind != Kind::tag) branches.insert(ref.shortName);
    for (GitRef& ref : refs) ref.upstreamGone = ref.upstream && !branches.contains(*ref.upstream);
    return refs;
}

QStringList existing(const QStringList& fullNames, const Location& repo) {
    // Git takes each name as a pattern that also matches what lies below: "refs/heads/a" finds
    // "refs/heads/a/b". Hence the comparison with the exact names. The result keeps the caller's
    // order.
    const QStringList there = namesIn(runData(QStringList{"for-each-ref", "--format=%(refname)", "--"} + fullNames, repo), '\n');
    QStringList all = fullNames;
    all.removeIf([&](const QString& name) { return !there.contains(name); });
    return all;
}

QHash<QString, UpstreamDistance> upstreamDistances(const QStringList& branches, const Location& repo) {
    QHash<QString, UpstreamDistance> distances;
    // Without patterns Git would list all refs.
    if (branches.isEmpty()) return distances;
    const QByteArray output =
        runData(QStringList{"for-each-ref", "--format=%(refname)%1f%(upstream:track,nobracket)", "--"} + branches, repo);
    for (const QByteArrayView line : records(output, '\n')) {
        const auto parts = fields(line, 0x1f);
        const UpstreamDistance distance = parts.size() == 2 ? parseTrack(parts[1]) : UpstreamDistance();
        // Branches that are level with their upstream, have none or have lost it are left out, so
        // a missing entry does not tell which.
        if (distance != UpstreamDistance()) distances.insert(pathFromBytes(parts[0]), distance);
    }
    return distances;
}

// The reflog starts with the newest entry, so a name keeps its latest place. `limit` counts reflog
// entries, not names, and the result may be much shorter. It may hold hashes and branches deleted
// since.
QStringList recentCheckouts(int limit, const Location& repo) {
    QStringList names;
    QSet<QString> known;
    for (const QString& line :
         linesOrNone({"reflog", "show", "HEAD", "-n", QString::number(limit), "--format=%gs", "--"}, repo)) {
        // In "checkout: moving from main to topic", " to " is found at 26, and the name starts at
        // 30.
        const qsizetype to = line.lastIndexOf(" to ");
        if (!line.startsWith("checkout: moving from ") || to < 0) continue;
        QString name = line.sliced(to + 4);
        if (name.startsWith("refs/heads/")) name = shortRefName(name);
        if (name.isEmpty() || known.contains(name)) continue;
        known.insert(name);
        names.append(name);
    }
    return names;
}

QSet<QString> unpushedCommits(const QMap<QString, QString>& remotes, const Location& repo) {
    // Without a remote, all commits would count as unpushed. The names in `remotes` are not used
    // otherwise.
    if (remotes.isEmpty()) return {};
    // `--not` turns round only what follows it: commits of HEAD and local branches, less those on
    // any remote-tracking branch. Beyond 10,000, unpushed commits are missing from the set.
    const QStringList hashes =
        linesOrNone({"rev-list", "--max-count=10000", "HEAD", "--branches", "--not", "--remotes", "--"}, repo);
    return {hashes.begin(), hashes.end()};
}

}  // namespace Git
}  // namespace qorv
