/*
 * Chooses by the root, remote or not, which kind of place handles a file, and holds what both
 * share: the values from `begin` and questions to Git, during which `isAskingGit` is set.
 */
#include "model/FilePlace.h"

#include "git/stashes/Stash.h"
#include "git/status/CheckedOut.h"
#include "model/FileHere.h"
#include "model/FileThere.h"

namespace qorv {

std::unique_ptr<FilePlace> FilePlace::of(const Location& root, const QString& path) {
    if (root.isRemote()) return std::make_unique<FileThere>(root, path);
    return std::make_unique<FileHere>(root, path);
}

// `FileHere` calls this from its own override. It has to come before a write there, which calls
// `expect`.
void FilePlace::begin(const Encounter&, qint64 own, const std::function<void(const QByteArray&)>& toExpect) {
    ownStashes = own;
    expect = toExpect;
}

StashedChange FilePlace::lookInto(const QString& stash) {
    isAskingGit = true;
    const auto [before, stashed] = Git::fileInStash(stash, path, root);
    isAskingGit = false;
    return {stash, before, stashed};
}

qint64 FilePlace::lastCheckout(const Found& found, const QByteArray& last) {
    isAskingGit = true;
    const qint64 time = Git::lastCheckout(found.time, last, path, root);
    isAskingGit = false;
    return time;
}

bool FilePlace::isStagedSince(const QString& stash) {
    isAskingGit = true;
    const bool isToBeCommitted = Git::isStagedSince(stash, path, root);
    isAskingGit = false;
    return isToBeCommitted;
}

}  // namespace qorv
