/*
 * Words what the viewer says about a submodule by asking Git which commits it stands at, then
 * cutting their hashes to seven characters. A conflict is described first, by the commit of each
 * side that is a submodule. If that gives nothing, the diff of the path tells of the old and new
 * commit and of changes inside. A path that is no submodule ends as none, since what Git prints
 * for it lacks the mode 160000 or the "Subproject commit" lines.
 */
#include "git/comparing/ShownSubmodule.h"

#include "git/Git.h"
#include "git/comparing/ComparedVersions.h"
#include "git/conflicts/Conflicts.h"
#include "git/status/Submodules.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"

namespace qorv {

// The commit to which `git submodule update` takes it.
static std::optional<QString> stagedCommit(const DiffRequest& request) {
    const QString entry =
        quietly([&] { return Git::run({Git::literalPathspecs, "ls-files", "--stage", "--", request.path}, request.root); });
    // "160000 422c2b7a… 0\tlib"
    return entry.startsWith("160000 ") ? std::optional(entry.section(' ', 1, 1)) : std::nullopt;
}

std::optional<QString> submoduleAlone(const DiffRequest& request) {
    return stagedCommit(request).transform([](const QString& commit) { return commit.left(7); });
}

// Only a comparison of a local change can be behind. In other comparisons no staged commit is
// looked up, so the answer is no.
static bool isBehind(const DiffRequest& request) {
    const auto staged = request.comparesLocalChange() ? stagedCommit(request) : std::nullopt;
    return staged && Git::isSubmoduleBehind(request.path, *staged, request.root);
}

// Both commits, with their subjects if the submodule has fetched them.
static std::optional<QString> conflict(const DiffRequest& request) {
    const Git::ConflictSides sides = quietly([&] { return Git::conflictSides(request.path, request.root); });
    const auto described = [&](const QString& title, const std::optional<QString>& side) -> QString {
        // A side reads "160000,422c2b7…". One that is missing or is an ordinary file adds no line,
        // and if neither side adds one, submoduleChange goes on to ownChange.
        if (!side || !side->startsWith("160000,")) return {};
        const QString hash = side->section(',', 1);
        const QString subject = quietly([&] {
            return Git::run({"log", "-1", "--format=%s", hash, "--"}, request.root.child(request.path)).trimmed();
        });
        return title + ": " + hash.left(7) + ' ' + subject + '\n';
    };
    const QString text = described("HEAD", sides.ours) + described(say("Incoming", "传入的版本"), sides.theirs);
    return text.isEmpty() ? std::nullopt : std::optional(text.trimmed());
}

// The commit it stands at has changed, or something inside.
static std::optional<QString> ownChange(const DiffRequest& request) {
    QString output;
    try {
        const QStringList diff{Git::literalPathspecs, "diff", "--no-color", "--no-ext-diff",
                               "--submodule=short", "--ignore-submodules=none"};
        output = Git::run(diff + diffArguments(request) + QStringList{"--", request.path}, request.root);
    } catch (const Error&) {
        return {};
    }
    QStringList commits;
    bool isDirty = false;
    for (const QString& line : output.split('\n')) {
        // The first character is the plus or minus of the diff. From "+Subproject commit
        // 422c2b7…-dirty" the third word is taken, and its first seven characters leave the
        // "-dirty" behind.
        if (!line.mid(1).startsWith("Subproject commit ")) continue;
        isDirty |= line.endsWith("-dirty");
        commits.append(line.section(' ', 2).left(7));
    }
    if (commits.isEmpty()) return {};
    // When only the contents have changed, both lines name the same commit. One hash then remains,
    // and the note on uncommitted changes tells the rest.
    commits.removeDuplicates();
    if (commits.size() == 2 && isBehind(request))
        return commits.join(" → ") + say(" · not at the recorded commit yet: “git submodule update” takes it there",
                                         " · 还没有切换到所记录的提交：运行“git submodule update”即可");
    return commits.join(" → ") + (isDirty ? say(" · with uncommitted changes", " · 其中有未提交的修改") : QString());
}

std::optional<QString> submoduleChange(const DiffRequest& request) {
    const auto both = request.showsConflict() ? conflict(request) : std::nullopt;
    return both ? both : ownChange(request);
}

}  // namespace qorv
