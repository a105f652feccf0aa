// How an action tells what Git has done, and how to take that back: by the button of the message and, as long as nothing newer
// is on the window's list of ways back, by Ctrl+Z.
//
//     Activity::tellUndoable(store, *kept, fill(say("Deleted the tag %1", "已删除标签 %1"), tag), {
//         .run = [=](const Location& repo) { Git::restoreTag(tag, object, repo); },
//         .done = fill(say("Restored the tag %1", "已恢复标签 %1"), tag),
//     });
//
// It may come hours later: `run` looks whether it still fits. What is no single engine function goes to `Undo::tellUndoable`.

#pragma once

#include "platform/files/location.h"
#include "view/view.h"

#include <QString>

#include <functional>

namespace qorv {

class AppStore;
class Project;

namespace Activity {

struct WayBack {
    std::function<void(const Location&)> run;      // blocks; throws when it does not fit any more
    QString done;                                  // "Restored the tag 1.0"
    QString failure = {};                          // "Could not restore the tag 1.0"
    bool changesFiles = false;                     // or the index, or HEAD
    bool isOnServer = false;                       // then it goes with its message: no key pressed an hour later may push
    Action then = {};                              // after it is done
};

void tellUndoable(AppStore&, Project&, const QString& message, const WayBack&);

}  // namespace Activity
}  // namespace qorv
