// What all lists of a project's changed files do with the rows that hold others: sections and folders.
//
//     FolderRows{project, project->commitFiles, &Project::selectedCommitFileID}.toggle(row);

#pragma once

#include "model/ChangeList.h"
#include "model/Project.h"
#include "platform/input/input.h"
#include "platform/windows/menu.h"

#include <memory>

namespace qorv {

struct FolderRows {
    std::shared_ptr<Project> project;
    ChangeList& list;                              // of the project
    Observed<std::optional<QString>> Project::* selection;

    void toggle(const ChangeRow&) const;           // opens or closes it; nothing for a file
    Menu items(const ChangeRow&) const;

    // Return opens and closes folders. Left closes them, or goes to the one around; Right opens them. False: another key, or
    // Return on a file.
    bool handleKey(const InputEvent&, const ChangeRow* current, const QList<ChangeRow>& rows) const;
};

}  // namespace qorv
