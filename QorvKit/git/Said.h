// The words by which one refusal of Git is told from another, since all share a few statuses. It speaks English to
// us. These are the words of versions 2.39 to 2.47; a test looks whether the installed one still has them. Where
// another says it otherwise, its words are added here.

#pragma once

#include "platform/tasks/error.h"
#include "remote/WhoSaid.h"

#include <QString>

#include <algorithm>
#include <iterator>
#include <optional>
#include <utility>

namespace qorv::Git {

enum class Said {
    noRepository,
    conflict,
    localChangesInTheWay,
    unknownFilesInTheWay,
    otherKindInTheWay,                             // a folder in the place of a file, a link in that of a folder, …
    fileNotWritten,                                // in the middle of a checkout
    indexNotWritten,
    noIdentity,
    notSigned,
    nothingToCommit,
    noCommonCommit,
    branchNotMerged,
    alreadyExists,
    holdsSubmodules,
    missingContents,                               // which only the server has
    refMissingThere,
    refInTheWay,                                   // "topic" where "topic/one" comes
    tagKept,
    pushRejected,
    remoteHasMore,
    remoteHasMoved,                                // since it was last seen
    submodulesNotPushed,
};

inline constexpr std::pair<Said, const char*> phrases[] = {
    {Said::noRepository, "not a git repository"},
    {Said::conflict, "CONFLICT"},
    {Said::localChangesInTheWay, "would be overwritten by"},
    {Said::localChangesInTheWay, "commit your changes or stash them"},
    {Said::localChangesInTheWay, "Please commit or stash them"},
    {Said::localChangesInTheWay, "You have unstaged changes"},
    {Said::localChangesInTheWay, "Your index contains uncommitted changes"},
    {Said::localChangesInTheWay, "You have uncommitted changes in your working tree"},       // of a commit that was taken back
    {Said::localChangesInTheWay, "not uptodate. Cannot merge"},          // a file that was only announced
    {Said::unknownFilesInTheWay, "untracked working tree files"},
    {Said::otherKindInTheWay, "beyond a symbolic link"},
    {Said::otherKindInTheWay, "both a file and as a directory"},
    {Said::otherKindInTheWay, "is a directory"},
    {Said::fileNotWritten, "smudge filter"},
    {Said::fileNotWritten, "unable to create file"},
    {Said::fileNotWritten, "unable to write file"},
    {Said::fileNotWritten, "unable to unlink old"},
    {Said::indexNotWritten, "could not write index"},
    {Said::noIdentity, "Please tell me who you are"},
    {Said::notSigned, "gpg failed to sign"},
    {Said::nothingToCommit, "nothing to commit"},
    {Said::nothingToCommit, "nothing added to commit"},
    {Said::nothingToCommit, "no changes added to commit"},
    {Said::noCommonCommit, "refusing to merge unrelated histories"},
    {Said::branchNotMerged, "not fully merged"},
    {Said::alreadyExists, "already exists"},
    {Said::holdsSubmodules, "containing submodules"},
    {Said::missingContents, "from promisor remote"},
    {Said::refMissingThere, "find remote ref"},
    {Said::refInTheWay, "git remote prune"},
    {Said::tagKept, "would clobber existing tag"},
    {Said::pushRejected, "[rejected]"},
    {Said::remoteHasMore, "non-fast-forward"},
    {Said::remoteHasMore, "fetch first"},
    {Said::remoteHasMoved, "stale info"},
    {Said::submodulesNotPushed, "failed to push all needed submodules"},
};

inline bool says(const QString& message, Said what) {
    return std::ranges::any_of(phrases, [&, said = withoutServer(message)](const auto& phrase) {
        return phrase.first == what && said.contains(QLatin1StringView(phrase.second));
    });
}

// The text of such a failure has the words of a hook that has failed: nobody may look there for those of Git. Its `code` tells
// which hook it was.
inline constexpr const char* refusingHooks[] = {"pre-commit", "prepare-commit-msg", "commit-msg",
                                                "pre-push",   "pre-merge-commit",   "reference-transaction",
                                                "pre-rebase", "applypatch-msg",     "pre-applypatch",
                                                "post-checkout"};
inline constexpr int firstHook = -100;
inline std::optional<QString> refusingHook(const Error& error) {
    const int hook = firstHook - error.code;
    return hook >= 0 && hook < int(std::size(refusingHooks)) ? std::optional(QString(refusingHooks[hook])) : std::nullopt;
}

// The `code` where the disk was full. The text tells which one in our words, and has none of Git.
inline constexpr int diskIsFull = -4;

inline bool says(const Error& error, Said what) {
    if (error.code == diskIsFull) return what == Said::fileNotWritten;
    return !refusingHook(error) && says(error.text, what);
}

}  // namespace qorv::Git
