// Hunks and lines of the viewer's file, for the next commit.

#pragma once

#include "diff/EditableText.h"
#include "platform/windows/menu.h"

#include <QList>

namespace qorv {

class AppStore;
class Project;

namespace PickingLines {

bool addInclusionItems(AppStore&, Menu&, Project&);                      // for selected lines or the clicked change; false: none
void toggleHunkInclusion(AppStore&, int hunk);
void updateViewerExclusions(AppStore&);            // shows what is left out
void viewerLinesReplaced(AppStore&, const QList<LineEdit>&);             // and stay left out while they are edited

}  // namespace PickingLines
}  // namespace qorv
