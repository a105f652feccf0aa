// A commit message that somebody begins before the list shows the first change: the text that was just typed is
// still on its way to the disk, or Git's answer on its way here. What is typed meanwhile belongs into the
// message, not into the list or text that has the keyboard.

#pragma once

namespace qorv {

class AppStore;
class Project;

// Looks whether there are changes. The message gets the keyboard, and those keys, or the user hears that
// there is nothing to commit.
void beginMessageAhead(AppStore&, Project&);

}  // namespace qorv
