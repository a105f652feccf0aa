#include "git/history/CombinedChanges.h"

#include "git/Git.h"
#include "git/history/Changes.h"

#include <QHash>

#include <algorithm>

namespace qorv::Git {

namespace {

std::optional<QString> firstParent(const Commit& commit) {
    return commit.parents.isEmpty() ? std::nullopt : std::optional(commit.parents.first());
}

// Each commit's first parent is the next one in the list.
bool isChain(const QList<Commit>& commits) {
    for (qsizetype i = 1; i < commits.size(); i++)
        if (firstParent(commits[i - 1]) != commits[i].hash) return false;
    return true;
}

// The commits between which a file is compared.
struct Range {
    std::optional<QString> before;
    QString after;
    bool operator==(const Range&) const = default;
};

// One file on its way through the commits.
struct Span {
    QString first, last;  // its names before and after all of them
    Range range;
};

QList<Span> spansOf(const QList<Commit>& commits, const Location& repo) {
    QList<Span> spans;
    QHash<QString, qsizetype> byLastName;
    for (auto commit = commits.rbegin(); commit != commits.rend(); ++commit) {
        for (const FileChange& change : changesOf(*commit, repo)) {
            const QString name = change.oldPath.value_or(change.path);
            const qsizetype at = byLastName.contains(name) ? byLastName.take(name) : spans.size();
            if (at == spans.size()) spans.append({.first = name, .range = {.before = firstParent(*commit)}});
            spans[at].last = change.path;
            spans[at].range.after = commit->hash;
            byLastName.insert(change.path, at);
        }
    }
    return spans;
}

struct Group {
    Range range;
    QList<QStringList> names;  // of each file one name or, after a rename, two
};

QList<Group> groupsOf(const QList<Span>& spans) {
    QList<Group> groups;
    for (const Span& span : spans) {
        auto group = std::ranges::find(groups, span.range, &Group::range);
        if (group == groups.end()) group = groups.insert(groups.end(), {.range = span.range});
        group->names.append(span.first == span.last ? QStringList(span.first) : QStringList{span.first, span.last});
    }
    return groups;
}

QList<FileChange> changesOf(const Group& group, const Location& repo) {
    constexpr qsizetype batch = 200;  // keeps command lines short, and both names of a file in the same one
    const QString before = group.range.before.value_or(emptyTree(group.range.after));
    QList<FileChange> changes;
    for (qsizetype start = 0; start < group.names.size(); start += batch) {
        QStringList paths;
        for (const QStringList& names : group.names.mid(start, batch)) paths += names;
        changes += diffChanges({before, group.range.after}, paths, repo);
    }
    return changes;
}

}  // namespace

QList<CombinedFile> combinedChanges(const QList<Commit>& commits, const Location& repo) {
    if (commits.isEmpty()) return {};
    QList<CombinedFile> files;
    if (isChain(commits)) {
        const Range range{firstParent(commits.last()), commits.first().hash};
        for (const FileChange& change : changesSince(range.before.value_or(emptyTree(range.after)), range.after, repo))
            files.append({change, range.after, range.before});
        return files;
    }

    QList<FileChange> changes;
    QHash<QString, Range> ranges;
    for (const Group& group : groupsOf(spansOf(commits, repo))) {
        for (const FileChange& change : changesOf(group, repo)) {
            if (ranges.contains(change.path)) continue;
            ranges.insert(change.path, group.range);
            changes.append(change);
        }
    }
    sortByPath(changes);
    for (const FileChange& change : changes) {
        const Range& range = ranges[change.path];
        files.append({change, range.after, range.before});
    }
    return files;
}

}  // namespace qorv::Git
