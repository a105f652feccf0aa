// Changes of files and of the index, and the ways back from all that can be undone.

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

void change(AppStore&, UndoableChange);            // as soon as no other change is under way
void pushUndo(AppStore&, UndoItem);                // the oldest of more than 20 is forgotten
void tellUndoable(AppStore&, UndoItem);            // pushes it, and says so with a button; see also `store/sync/WayBack.h`
const UndoItem* nextUndo(const AppStore&);         // what the key takes back now; none: nothing
QString summaryWithPlace(const AppStore&, const UndoItem&);          // names the repository where that is not the one shown
void offerNext(AppStore&);                         // says what the key would take back now, with a button
void undo(AppStore&);
QString undoKeys(AppStore&);                       // for texts that say how something can be taken back
void dropStagingUndo(AppStore&, const Project&);   // once the index has been committed
void edit(AppStore&, MakeTask);                    // changes files or the index, when it is its turn; an undo comes after it
bool isInLongWork(AppStore&, const QList<Location>& repositories);       // says so: nobody would wait for it in silence
Task<bool> apply(AppStore&, UndoableChange);
void undo(AppStore&, const QUuid& item);

}  // namespace Undo
}  // namespace qorv
