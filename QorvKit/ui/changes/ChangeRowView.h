// One row of a list of changed files. It answers clicks on its triangle and its tick; all others belong to the list.

#pragma once

#include "git/status/Inclusion.h"
#include "model/ChangeTree.h"
#include "view/view.h"

namespace qorv {

struct ChangeRowView : Component {
    ChangeRow row;
    bool showDirectory = false;                    // a file also shows its folder, as in a list without folders
    std::optional<Inclusion> inclusion = {};       // none: there is no tick
    bool staging = false;                          // the tick shows what is staged
    Action onToggleInclusion = {};
    Action onToggle = {};                          // of a folder or section: opens or closes it

    View body();

   private:
    View chevron() const;
    View tick() const;
    View content(const ChangeRow::Repository&) const;
    View content(const ChangeRow::Group&) const;
    View content(const ChangeRow::Directory&) const;
    View content(const FileChange&, bool showsNumbers = true) const;
    std::optional<FileChange::IndexShare> shownShare() const;
    QString help() const;
};

// Says of a ticked file that it is staged, too.
struct IndexShareDot : Component {
    FileChange::IndexShare share;

    View body();
};

}  // namespace qorv
