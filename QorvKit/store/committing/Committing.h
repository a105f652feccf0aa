// Commits of projects, and taking the last one back. A commit is no item of the undo stack: only its own
// button and command take it back.

#pragma once

#include "git/committing/CommitResult.h"
#include "git/committing/Committing.h"
#include "git/rewriting/HeadMove.h"
#include "model/Project.h"
#include "platform/tasks/task.h"
#include "store/ToastAction.h"
#include "store/assistant/MessageGeneration.h"

#include <QSet>

#include <functional>

namespace qorv {

class AppStore;

namespace Committing {

// Commits the ticked files of the selected project, or concludes its merge. While a group is shown, commits the ticked files of
// all of its projects. `then` runs once the commit is there, but not for a group.
void commit(AppStore&, std::function<void(Project&)> then = {});
void undoLast(AppStore&);                          // the one made last in the selected project
bool canUndoLast(const AppStore&);
bool isLast(const Project&);                       // its commit made here last can still be taken back, as far as is known
void wasPushed(const QString& commit);             // so it can't

// What the next commit takes. `unseen`: files that the user hasn't seen in the list yet, see `listTyped`; they stay out.
struct Included {
    QList<FileChange> all, whole;
    QList<WorkingTree::PartialFile> inPart;
};
Included included(const Project&, const QSet<QString>& unseen = {});

// Whatever is seen of the project goes to the disk, once changes are back that a script has stashed for a moment. False: refused.
Task<bool> saveTyped(AppStore&, Project&);         // throws `Stopped`

// A typed text that could not be saved would be missing in a commit of its file. True if there is one; the user is told.
bool lacksTypedText(AppStore&, Project&);

// What was typed and saved a moment ago belongs to the commit, so this waits until the list has those files. Answers with files
// that other programs have changed meanwhile: the user had not seen them when asking for the commit, so they wait for the next
// one.
Task<QSet<QString>> listTyped(AppStore&, std::shared_ptr<Project>);
Task<> listed(Project&);                           // waits until the list shows all that was done; throws `Stopped`

struct Stopped : Error {};                         // the user has stopped it, and there is no commit
Stopped stopped();

// `make` is what `commit` does for each project, `takeBack` what `undoLast` does. They report nothing, and throw what went wrong.
// Call them inside `RepositoryWork::enter`, after a look at CommitProblems.h.
struct Made {
    WorkingTree::CommitResult commit;
    int inPart = 0;                                // files of which lines were left out
    std::optional<HeadMove> merge = {};            // the merge that the commit has concluded
};
Task<Made> make(AppStore&, std::shared_ptr<Project>, QString message, std::optional<MessageBox::Purpose> amended = {},
                QSet<QString> unseen = {});
// Returns the message, with what hooks have added to it.
Task<QString> takeBack(std::shared_ptr<Project>, WorkingTree::CommitResult);

ToastAction undoButton(AppStore&, std::shared_ptr<Project>, const WorkingTree::CommitResult&);     // "Undo Commit"

// Stops the AI tool that writes a message: it describes what is committed by now.
void expectNoMessage(AppStore&, const MessageGeneration::Target&);

QString filesText(int count);                      // "3 files"

void revealChanges(AppStore&);                     // and puts the keyboard into the commit message

}  // namespace Committing
}  // namespace qorv
