/*
 * Turns a request into the two versions to read, with their titles, and into the matching
 * arguments for `git diff`. The source of the request decides the revisions, where an empty one on
 * the right stands for the working tree and ":0" for the index; the kind of change decides which
 * sides exist and which must be found. `ComparedVersion::read` follows these flags later, so
 * nothing is read while the versions are chosen.
 */
#include "git/comparing/ComparedVersions.h"

#include "git/Git.h"
#include "git/comparing/FileFormat.h"
#include "platform/text/language.h"

namespace qorv {

namespace {

using Kind = FileChange::Kind;

bool isEmptyTree(const QString& revision) { return revision == Git::emptyTree(revision); }

QString emptyTitle() { return say("Empty", "空"); }

QString baseTitle(const QString& base) {
    if (isEmptyTree(base)) return emptyTitle();
    if (base == ":0") return say("Staged", "暂存区");
    if (base == ":1") return say("Base (common ancestor)", "共同祖先");
    if (base == ":3") return say("Incoming", "传入的版本");
    // Only whole SHA-1 or SHA-256 names are cut to 7 characters; "HEAD" or a branch name stays
    // readable in full.
    bool isFullHash = (base.size() == 40 || base.size() == 64) && Git::isObjectName(base.toUtf8());
    return isFullHash ? base.first(7) : base;
}

// A renamed file is looked up under its old path. For a conflicted file `mustExist` stays false,
// as one side of a conflict may lack it.
ComparedVersion leftVersion(const DiffRequest& request, const QString& revision) {
    bool hadFile = request.kind == Kind::modified || request.kind == Kind::renamed || request.kind == Kind::deleted;
    bool isNew = request.kind == Kind::added || request.kind == Kind::untracked;
    return {.revision = revision,
            .path = request.oldPath.value_or(request.path),
            .exists = !revision.isEmpty() && !isEmptyTree(revision) && !isNew,
            .mustExist = hadFile};
}

ComparedVersion rightVersion(const DiffRequest& request, const QString& revision) {
    // A file of the working tree may have gone since; then it is shown as deleted, which it is.
    bool hasFile = request.kind == Kind::modified || request.kind == Kind::renamed || request.kind == Kind::added;
    return {.revision = revision,
            .path = request.path,
            .exists = request.kind != Kind::deleted,
            .mustExist = hasFile && !revision.isEmpty()};
}

}  // namespace

SideBytes ComparedVersion::read(const Location& root) const {
    // Has to come first: the left side of a commit without a parent has an empty revision too, and
    // would otherwise be read from the working tree.
    if (!exists) return {};
    if (revision.isEmpty()) return readWorkingFile(root.child(path), LinkContents::Path, mostShownBytes(path));
    return readBlob(revision, path, root, mostShownBytes(path));
}

std::optional<ComparedVersions> ComparedVersions::of(const DiffRequest& request) {
    if (const auto* worktree = std::get_if<DiffRequest::Worktree>(&request.source)) {
        return ComparedVersions{leftVersion(request, worktree->base), rightVersion(request, {}), baseTitle(worktree->base),
                                request.kind == Kind::conflicted ? say("Result (Working Tree)", "合并结果（工作区）")
                                                                 : say("Working Tree", "工作区")};
    }
    if (const auto* staged = std::get_if<DiffRequest::Staged>(&request.source)) {
        return ComparedVersions{leftVersion(request, staged->base), rightVersion(request, ":0"),
                                isEmptyTree(staged->base) ? emptyTitle() : staged->base, say("Staged", "暂存区")};
    }
    if (const auto* commit = std::get_if<DiffRequest::Commit>(&request.source)) {
        return ComparedVersions{leftVersion(request, commit->parent.value_or(QString())), rightVersion(request, commit->hash),
                                commit->parent ? commit->parent->left(7) : emptyTitle(), commit->hash.left(7)};
    }
    return {};
}

QStringList diffArguments(const DiffRequest& request) {
    // With a base in the index, such as ":0", there is nothing to name: plain `git diff` compares
    // the index with the working tree. "HEAD" is passed on as it is.
    if (auto* worktree = std::get_if<DiffRequest::Worktree>(&request.source))
        return worktree->base.startsWith(':') ? QStringList() : QStringList{worktree->base};
    if (auto* staged = std::get_if<DiffRequest::Staged>(&request.source)) return {"--cached", staged->base};
    // Throws for any other source, so call this only for requests where `ComparedVersions::of` has
    // an answer.
    const auto& commit = std::get<DiffRequest::Commit>(request.source);
    // A first commit is compared with the empty tree, so that all its files appear as added.
    return {commit.parent.value_or(Git::emptyTree(commit.hash)), commit.hash};
}

}  // namespace qorv
