// What a push would send, for its dialog and in the log.

#pragma once

#include "git/remotes/PushPlan.h"
#include "store/DialogRequest.h"

namespace qorv {

class AppStore;
class Project;

namespace Outgoing {

// The commits, then the files that they change, each under a heading.
DialogRequest::FileItems summary(const Git::PushPlan&, const QList<FileChange>& files);
QList<DialogRequest::Item> commitItems(const QList<Commit>&, const QString& symbol = "smallcircle.filled.circle");

void showInLog(AppStore&, Project&, const Git::PushPlan&);   // until they are pushed

}  // namespace Outgoing
}  // namespace qorv
