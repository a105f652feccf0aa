/*
 * Readies the model behind a search popup, then shows the popup. Without a selected project only
 * the actions scope opens: other scopes ask for projects to add, and findInFiles does nothing.
 */
#include "store/search/Search.h"

#include "canvas/SelectedText.h"
#include "model/ViewerModel.h"
#include "store/AddingProjects.h"
#include "store/AppStore.h"
#include "store/search/FindInPathModel.h"

namespace qorv {

void Search::toggleQuickOpen(AppStore& store, QuickOpenModel::Scope scope) {
    if (!store.selectedProject() && scope != QuickOpenModel::Scope::actions) return AddingProjects::chooseProjectsToAdd(store);
    // Another scope goes on to open there, even while the popup is up.
    if (store.popup.peek() == Popup::quickOpen && store.quickOpen->scope.peek() == scope) return store.closePopup(true);
    store.quickOpen->open(scope);
    store.showPopup(Popup::quickOpen);
}

void Search::findInFiles(AppStore& store) {
    if (!store.selectedProject()) return;
    auto* canvas = store.viewer->canvas();
    store.finder->open(canvas ? selectedWords(*canvas) : std::nullopt);
    store.showPopup(Popup::findInPath);
}

}  // namespace qorv
