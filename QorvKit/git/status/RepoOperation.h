// What a repository is in the middle of, usually because of conflicts.

#pragma once

#include "platform/files/location.h"

#include <QByteArrayView>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv {

enum class RepoOperation { merge, rebase, cherryPick, revert };

QString gitCommand(RepoOperation);                 // "cherry-pick"
QString operationName(RepoOperation);              // the same for sentences: "Abort the cherry-pick?"
QString progressTitle(RepoOperation);              // "Cherry-picking"

namespace Git {

struct Underway {
    std::optional<RepoOperation> operation = {};
    // A rebase lets the user work here, as at an "edit" or a "break", or several picks or reverts stand between two commits. Else
    // it is in the middle of a commit, as at conflicts, and so is a merge.
    bool isPaused = false;
    bool isInCommit() const { return operation && !isPaused; }
    bool operator==(const Underway&) const = default;
};
Underway underway(const Location& gitDirectory);                              // never fails
std::optional<RepoOperation> currentOperation(const Location& gitDirectory);
// The same on a host, as part of a script that has gone to the Git directory there.
QString scriptForUnderway();
Underway underwayOfScript(QByteArrayView output);
std::optional<QString> mergeMessage(const Location& gitDirectory);            // that Git has prepared, without its comments

QStringList unmergedFiles(const Location& repo);
bool bringsNothingNew(const Location& repo);       // what is staged is what HEAD has: the stopped commit would be empty

// These throw when Git stops once more, at the next conflict.
void continueOperation(RepoOperation, const Location& repo);
// Both keep what was corrected in files that were resolved already, in the list of stashes.
void skip(RepoOperation, const Location& repo);    // leaves out the commit at which it has stopped
void checkSkip(const Location& repo);              // throws what keeps `skip` from beginning
void abortOperation(RepoOperation, const Location& repo);

}  // namespace Git
}  // namespace qorv
