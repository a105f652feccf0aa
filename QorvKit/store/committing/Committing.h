// Commits of projects, and taking the last one back. A commit is no item of the undo stack: only its own
// button and command take it back.

#pragma once

#include "git/branches/HeadMove.h"
#include "git/committing/CommitResult.h"
#include "git/committing/Committing.h"
#include "model/Project.h"
#include "platform/tasks/task.h"
#include "store/ToastAction.h"
#include "store/assistant/MessageGeneration.h"

#include <QSet>

#include <functional>

namespace qorv {

class AppStore;

namespace Committing {

// What the selected project includes, or the merge that it is in; for a group that is shown, what all of its projects include.
// `then` runs once the commit is there, but not for a group.
void commit(AppStore&, std::function<void(Project&)> then = {});
void undoLast(AppStore&);                          // the one made last in the selected project

// What the next commit takes, as it is now, without the files that nobody has seen in the list (`listTyped`).
struct Included {
    QList<FileChange> all, whole;
    QList<WorkingTree::PartialFile> inPart;
};
Included included(const Project&, const QSet<QString>& unseen = {});

// What was typed into a file that could not be saved comes back when the file is opened. A commit of that
// file would go without it. True: the user has been told.
bool lacksTypedText(AppStore&, Project&);

// Waits until the list has the files that were typed in and saved a moment ago: they belong to the commit. Answers with those
// that other programs have brought into the list meanwhile. Whoever asked for the commit has not seen them, so they wait for the
// next.
Task<QSet<QString>> listTyped(AppStore&, std::shared_ptr<Project>);

struct Stopped : Error {};                         // by the user: there is no commit

// The steps of `commit` (`make`) and `undoLast` (`takeBack`), for one project of any number. They tell nobody and throw what went
// wrong; the caller has looked whether something is in the way (CommitProblems.h), and has the repository to itself.
struct Made {
    WorkingTree::CommitResult commit;
    int inPart = 0;                                // files of which lines were left out
    std::optional<HeadMove> merge = {};            // that it has brought to its end
};
Task<Made> make(AppStore&, std::shared_ptr<Project>, QString message, std::optional<MessageBox::Purpose> amended = {},
                QSet<QString> unseen = {});
Task<QString> takeBack(std::shared_ptr<Project>, WorkingTree::CommitResult);     // the message as hooks have left it

ToastAction undoButton(AppStore&, std::shared_ptr<Project>, const WorkingTree::CommitResult&);     // "Undo Commit"

// A message that the AI tool is still writing would describe what has been committed by then.
void expectNoMessage(AppStore&, const MessageGeneration::Target&);

QString filesText(int count);                      // "3 files"

void revealChanges(AppStore&);                     // with the keyboard in the commit message

}  // namespace Committing
}  // namespace qorv
