// A list of changed files in their sections and folders, with a filter once it is long: the local changes, or those between two
// revisions. Selection, closed folders and filter belong to the project, so they are there again when the list comes back.

#pragma once

#include "git/status/Inclusion.h"
#include "model/ChangeList.h"
#include "ui/changes/FolderRows.h"
#include "view/view.h"

namespace qorv {

class AppStore;

struct ChangedFiles : Component {
    std::shared_ptr<Project> project;
    ChangeList* list;                              // one of its own
    Observed<std::optional<QString>> Project::* selection;
    View whenEmpty;                                // without any change
    Action onSelect;                               // the selection has moved, by the user or the program
    Binding<QSet<QString>> multiSelection = {};    // unbound: one row at a time
    // With ticks, both are given.
    std::function<Inclusion(const ChangeRow&)> inclusion = {};
    std::function<void(const ChangeRow&)> onToggleInclusion = {};
    std::function<bool(const InputEvent&)> onKey = {};             // keys that only this list has
    std::function<Menu(const ChangeRow&)> actions = {};            // the same for menus, with the separators around them
    std::function<QStringList(const ChangeRow&)> dragURLs = {};
    Provided<AppStore> store = {};

    View body();

   private:
    FolderRows folders() const;
    View rows(const QList<ChangeRow>&);
    std::function<View(const ChangeRow&)> rowContent() const;
    bool handleKey(const InputEvent&, const ChangeRow* current, const QList<ChangeRow>& rows) const;
    void open(const ChangeRow&) const;
    Menu menu(const ChangeRow&) const;
};

}  // namespace qorv
