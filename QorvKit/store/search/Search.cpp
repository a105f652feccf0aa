#include "store/search/Search.h"

#include "canvas/CodeCanvasView.h"
#include "model/ViewerModel.h"
#include "store/AppStore.h"
#include "store/search/FindInPathModel.h"

namespace qorv {

void Search::toggleQuickOpen(AppStore& store, QuickOpenModel::Scope scope) {
    if (!store.selectedProject() && scope != QuickOpenModel::Scope::actions) return store.chooseProjectsToAdd();
    if (store.popup.peek() == Popup::quickOpen && store.quickOpen->scope.peek() == scope) return store.closePopup(true);
    store.quickOpen->open(scope);
    store.showPopup(Popup::quickOpen);
}

void Search::findInFiles(AppStore& store) {
    if (!store.selectedProject()) return;
    auto* canvas = store.viewer->canvas();
    auto text = canvas ? canvas->selectedText() : std::nullopt;
    if (text && (text->isEmpty() || text->contains('\n'))) text.reset();
    store.finder->open(text);
    store.showPopup(Popup::findInPath);
}

}  // namespace qorv
