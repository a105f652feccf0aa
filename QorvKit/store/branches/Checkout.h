// Moving the working tree to another branch or commit. Local changes come along; where they are in the way, the user is offered
// to put them aside meanwhile.

#pragma once

#include "git/branches/GitRef.h"
#include "git/branches/Shortfall.h"

#include <functional>

namespace qorv {

class AppStore;
class Project;

namespace Checkout {

void checkOut(AppStore&, Project&, const GitRef&);           // a remote branch becomes the local one that follows it
void confirmDetached(AppStore&, Project&, const QString& revision, const QString& name);      // without a branch

struct NewBranch {
    QString from = {};                             // named in the title; empty: the current branch
    std::optional<QString> tracking = {};          // "origin/feature": it begins there, and follows it
    std::optional<QString> start = {};             // a revision; none: HEAD
};
void askNewBranch(AppStore&, Project&, const NewBranch& = {});

// The frame of all checkouts. The engine function may run twice: once refused, once after the changes are put aside.
using Step = std::function<std::optional<Git::Shortfall>(const Location& repo)>;
void run(AppStore&, Project&, const QString& name, Step);

// What has worked is told as such, with the words of a hook that failed behind a button.
void tellDone(AppStore&, const QString& message, const std::optional<Git::Shortfall>&);

}  // namespace Checkout
}  // namespace qorv
