/*
 * Turns the viewer from a file's plain text to its diff once the list has a change of that path:
 * the overload that gets only the store looks the change up, the other one builds the request and
 * opens it.
 */
#include "store/ComparingShown.h"

#include "model/Project.h"
#include "model/ViewerModel.h"
#include "settings/ViewerSettings.h"
#include "store/AppStore.h"

#include <algorithm>

namespace qorv {

void compareShown(const FileChange& change, const Project& project, AppStore& store) {
    const auto& shown = store.viewer->request.peek();
    if (!shown || shown->path != change.path || shown->root != project.url) return;
    const DiffRequest wanted = project.diffRequest(change, store.settings.viewer.ignoreWhitespace.peek());
    // An equal request is left alone, so a diff that is already shown is not opened again.
    if (*shown != wanted) store.viewer->open(wanted, {}, true);
}

void compareShown(AppStore& store) {
    const auto& shown = store.viewer->request.peek();
    const auto* project = store.selectedProject();
    if (!project || !shown || !std::holds_alternative<DiffRequest::File>(shown->source)) return;
    const auto changes = project->allChanges();
    const auto change = std::ranges::find(changes, shown->path, &FileChange::path);
    if (change != changes.end()) compareShown(*change, *project, store);
}

}  // namespace qorv
