// Carries out changes of files and of the index, and keeps the list of all that can be undone.

#pragma once

#include "platform/files/location.h"
#include "platform/tasks/task.h"
#include "platform/tasks/taskrun.h"
#include "store/UndoItem.h"
#include "store/UndoableChange.h"

#include <QList>
#include <QString>
#include <QUuid>

namespace qorv {

class AppStore;
class Project;

namespace Undo {

void change(AppStore&, UndoableChange);            // starts when no other change of these repositories is under way
void pushUndo(AppStore&, UndoItem);                // the oldest of more than 20 is forgotten
void tellUndoable(AppStore&, UndoItem);            // pushes it, and says so with a button; see also `store/sync/WayBack.h`
const UndoItem* nextUndo(const AppStore&);         // what the key takes back now; none: nothing
bool isBehindCommit(const AppStore&);              // nothing was done since: the key tells what undoes it
QString summaryWithPlace(const AppStore&, const UndoItem&);          // names the repository where that is not the one shown
void offerNext(AppStore&);                         // tells what Ctrl+Z would undo now, with a button for it
void undo(AppStore&);
QString undoKeys(AppStore&);                       // "Ctrl+Z", for texts that say how something can be undone
// Older steps stay behind the commit until the user has read what comes next. Those that would restore the index that has been
// committed by now are forgotten.
void commitWasMade(AppStore&, const Project&);
void edit(AppStore&, MakeTask);  // runs a task that changes files or the index. An undo that is asked for later waits for it
// True: Git is busy there for a while, and the user was told so.
bool isInLongWork(AppStore&, const QList<Location>& repositories);
Task<bool> apply(AppStore&, UndoableChange);
void undo(AppStore&, const QUuid& item);

}  // namespace Undo
}  // namespace qorv
