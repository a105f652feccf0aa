/*
 * Merges what several commits did into one list, with a path at most once. When the commits form
 * an unbroken line of first parents, one comparison from before the oldest to the newest is
 * enough. Otherwise the files are traced through the commits into spans, spans over the same range
 * share their diffs, and a change made by a single commit is reused as it was read. The commits
 * have to stand newest first, or the ranges come out backwards.
 */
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
    // A single commit never enters the loop and counts as a chain. A root commit before the end
    // breaks it, since a missing parent equals no hash.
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
    std::optional<FileChange> only;  // what has changed, when a single commit did it
};

QList<Span> spansOf(const QList<Commit>& commits, const Location& repo) {
    QList<Span> spans;
    QHash<QString, qsizetype> byLastName;
    const QList<QList<FileChange>> changes = changesOfEach(commits, repo);
    // Oldest first, so that `first` and `before` come from the earliest commit while later ones
    // overwrite `last` and `after`.
    for (qsizetype i = commits.size() - 1; i >= 0; i--) {
        const Commit& commit = commits[i];
        for (const FileChange& change : changes[i]) {
            const QString name = change.committedPath();
            // Taking the entry out frees the old name: if a becomes b and a later commit adds a
            // new a, that file gets a span of its own.
            const qsizetype at = byLastName.contains(name) ? byLastName.take(name) : spans.size();
            const bool isNew = at == spans.size();
            if (isNew) spans.append({.first = name, .range = {.before = firstParent(commit)}});
            spans[at].last = change.path;
            spans[at].range.after = commit.hash;
            // A second commit clears it, since the counts of one commit don't cover the whole
            // range.
            spans[at].only = isNew ? std::optional(change) : std::nullopt;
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
        if (span.only) continue;
        auto group = std::ranges::find(groups, span.range, &Group::range);
        if (group == groups.end()) group = groups.insert(groups.end(), {.range = span.range});
        group->names.append(span.first == span.last ? QStringList(span.first) : QStringList{span.first, span.last});
    }
    return groups;
}

QList<FileChange> changesOf(const Group& group, const Location& repo) {
    constexpr qsizetype batch = 200;  // keeps command lines short, and both names of a file in the same one
    // Nothing comes before a root commit, so the empty tree stands in and its files appear as
    // added.
    const QString before = group.range.before.value_or(emptyTree(group.range.after));
    QList<FileChange> changes;
    for (qsizetype start = 0; start < group.names.size(); start += batch) {
        QStringList paths;
        for (const QStringList& names : group.names.mid(start, batch)) paths += names;
        // A file that was changed and then changed back is missing from this diff.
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
    const auto add = [&](const FileChange& change, const Range& range) {
        // The first change to arrive keeps the path. Groups are added before single commits, so a
        // diff over several commits wins.
        if (ranges.contains(change.path)) return;
        ranges.insert(change.path, range);
        changes.append(change);
    };
    const QList<Span> spans = spansOf(commits, repo);
    for (const Group& group : groupsOf(spans)) {
        for (const FileChange& change : changesOf(group, repo)) add(change, group.range);
    }
    for (const Span& span : spans) {
        if (span.only) add(*span.only, span.range);
    }
    sortByPath(changes);
    for (const FileChange& change : changes) {
        const Range& range = ranges[change.path];
        files.append({change, range.after, range.before});
    }
    return files;
}

}  // namespace qorv::Git
