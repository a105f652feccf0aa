// What the next commit takes of a project's changes. With the staging area that is the index; without it files are ticked, and
// lines of them left out.
//
//     project.ticks.setIncluded(false, {change});

#pragma once

#include "canvas/CommitTicks.h"
#include "git/status/FileChange.h"
#include "git/status/Inclusion.h"
#include "model/CommitChoices.h"
#include "model/MessageBox.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/task.h"
#include "platform/tasks/taskslot.h"

#include <functional>
#include <memory>
#include <vector>

namespace qorv {

class KeptChoices;
class Project;
struct ChangesAsked;
struct PickableChange;
struct RepoStatus;

class Ticks {
   public:
    explicit Ticks(Project&);
    ~Ticks();

    QList<FileChange> includedChanges() const;
    bool isIncluded(const FileChange&) const;
    Inclusion inclusion(const FileChange&) const;
    void setIncluded(bool include, const QList<FileChange>&);          // ticks them, or stages them when the staging area is used
    // Ticks of thousands of files are still being carried out: until `Following::upToDate` ends, the list shows the old ones.
    bool isTicking() const;
    // Ticks that Git is still carrying out, by staging or adding files: until then no refresh forgets them.
    int onTheirWay = 0;

    // Lines are left out of the next commit one by one. Not while `Project::isStaging`.
    CommitTicks of(const PickableChange&) const;   // for the viewer
    QSet<ChangeLine> leftOutLines(const PickableChange&) const;        // all, when the file is not ticked
    void toggleHunk(int hunk, const PickableChange&);
    void includeLines(bool include, const QSet<ChangeLine>&, const PickableChange&);

    const CommitChoices& choices() const;          // with the latest ticks, which the list may not show yet
    void choose(const CommitChoices&);
    // Only for these files: brings back what was chosen before.
    void restoreChoices(const CommitChoices&, const QStringList& paths);
    void forgetChoices(const QList<FileChange>&);  // drops the ticks and left-out lines of these files
    Task<CommitChoices> choicesFor(const RepoStatus&) const;  // the choices, brought up to date with the files of this status

    // After a commit of these files. What it has left out of them is ticked for the next commit, but stays out if this one is
    // amended. `asked`: the list as it was when the commit began.
    void goOnAfterCommit(const QList<FileChange>&, const ChangesAsked& asked);
    // Until the commit is complete in all repositories of a group, what it has left out stays out.
    void goOnWithoutLeftOut();
    void goOnWithLeftOut();

    // What was asked for with `Project::lastCommit`, for when that is taken back.
    struct Committed {
        CommitChoices choices;
        QStringList files;
        std::optional<MessageBox::Purpose> amended;
    };
    Committed committed;

    // ---- Set by the store ----

    std::function<void()> onChanged;
    std::function<void(bool stage, const QList<FileChange>&)> onStage;
    std::function<void(bool track, const QList<FileChange>&)> onTrack; // adds new files to Git, or takes them out
    void track(bool include, const QList<FileChange>&) const;          // calls `onTrack`, unless there are none

   private:
    void leaveOut(const QSet<ChangeLine>&, const PickableChange&);     // leaves out these lines of the file, and no others
    void rememberLeftOut();  // notes the left-out lines while the change can still be read: it may be gone with the next refresh

    Project& project;
    const std::shared_ptr<KeptChoices> kept;
    std::vector<Listening> reactions;
    TaskSlot remembering;
};

}  // namespace qorv
