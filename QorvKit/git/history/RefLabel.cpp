/*
 * Makes labels from the decorations that Git prints beside a commit. Their beginnings tell the
 * kind; remote branches are set aside until all others are read, and then join the local branch of
 * their name or get a label of their own. A last sort brings the labels into drawing order.
 */
#include "git/history/RefLabel.h"

#include "git/branches/GitRef.h"

#include <algorithm>

namespace qorv {

namespace {

using Kind = RefLabel::Kind;

RefLabel label(const QString& ref, Kind kind) { return {.ref = ref, .name = shortRefName(ref), .kind = kind}; }

RefLabel read(const QString& decoration) {
    // "HEAD -> refs/heads/main" becomes a head whose ref is "refs/heads/main"; what precedes the
    // ref is cut off.
    for (const auto& [start, kind] : {std::pair(QString("HEAD -> "), Kind::head), {"tag: ", Kind::tag}})
        if (decoration.startsWith(start)) return label(decoration.sliced(start.size()), kind);
    if (decoration == "HEAD") return label(decoration, Kind::head);
    if (decoration.startsWith("refs/remotes/")) return label(decoration, Kind::remote);
    return label(decoration, decoration.startsWith("refs/heads/") ? Kind::local : Kind::other);
}

int rank(const RefLabel& label) { return label.kind == Kind::remote ? 2 : label.kind == Kind::tag ? 1 : 0; }

}  // namespace

QList<RefLabel> RefLabel::labels(const QStringList& decorations) {
    QList<RefLabel> all, remoteBranches;
    for (const QString& decoration : decorations) {
        // Such a ref only points to the default branch of a remote, so it gets no label.
        if (decoration.startsWith("refs/remotes/") && decoration.endsWith("/HEAD")) continue;
        const RefLabel one = read(decoration);
        (one.kind == Kind::remote ? remoteBranches : all).append(one);
    }
    for (const RefLabel& branch : remoteBranches) {
        // The first slash divides: "origin/topic/one" is the branch "topic/one" of "origin".
        const qsizetype slash = branch.name.indexOf('/');
        const auto isSameBranch = [&](const RefLabel& other) {
            return (other.kind == Kind::head || other.kind == Kind::local) && other.name == branch.name.sliced(slash + 1);
        };
        const auto local = slash < 0 ? all.end() : std::ranges::find_if(all, isSameBranch);
        if (local == all.end())
            all.append(branch);
        else
            local->remotes.append(branch.name.first(slash));
    }
    // Tags follow branches and other refs, remote branches come last, and equal ranks keep their
    // order.
    std::ranges::stable_sort(all, {}, rank);
    return all;
}

}  // namespace qorv
