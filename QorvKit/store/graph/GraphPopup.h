// Opening and closing the commit graph, and leaving it for the Log.

#pragma once

#include "git/status/FileChange.h"

#include <QPointF>

#include <optional>

namespace qorv {

class AppStore;
class Project;

namespace GraphPopup {

void show(AppStore&, Project&, const std::optional<QPointF>& anchor);      // its upper left corner, in the window
void toggle(AppStore&);                            // for the selected project, below its branch in the sidebar
void toggle(AppStore&, Project&, QPointF anchor);
void close(AppStore&);                             // also the one that a dialog covers, which then does not come back

// With the same branches and the same search. `file`: of those that the commit changed.
void showInLog(AppStore&, const QString& hash, const std::optional<FileChange>& file = {});

}  // namespace GraphPopup
}  // namespace qorv
