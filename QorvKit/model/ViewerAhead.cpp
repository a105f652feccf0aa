// What somebody types for a file that is still being loaded. Every letter gets into it, also when he has gone on meanwhile.

#include "canvas/CodeScrollContainer.h"
#include "markdown/editor/MarkdownView.h"
#include "model/MarkdownPanes.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/files/paths.h"
#include "platform/tasks/tasks.h"
#include "platform/tasks/until.h"
#include "platform/text/language.h"
#include "platform/windows/focus.h"

#include <algorithm>

namespace qorv {

QWidget* ViewerModel::writtenView() const {
    if (!container || container->height() <= 1 || (isAwaited() && !editor)) return nullptr;
    const auto mode = markdown->mode.peek();
    const bool isInLiveHalf = mode == MarkdownMode::split && markdown->view && focusInside(markdown->view);
    const bool isLive = mode == MarkdownMode::rendered || isInLiveHalf;
    if (!isLive) return container->canvas;
    return markdown->view ? markdown->view->text : nullptr;
}

void ViewerModel::passKeysOn() {
    auto* view = writtenView();
    if (!view || (isKeyboardInViewer() && !focusInside(view))) return;       // the keyboard is on its way to the view
    // A text that can't be edited would pass the letters on to the views around it, where they are commands.
    editor || isKeyboardInViewer() ? keysAhead.passOn(*view) : keysAhead.drop();
}

void ViewerModel::takeKeys(KeysAhead& typedBefore) {
    keysAhead.takeFrom(typedBefore);
    passKeysOn();
}

void ViewerModel::keepKeys() {
    if (!writtenView() && isKeyboardInViewer()) keysAhead.keepFrom(*container->window()->focusWidget());
}

bool ViewerModel::awaitsOther() const {
    return *isLoading && !(*shown && shown->root == request->root && shown->path == request->path);
}

bool ViewerModel::awaitsTyped(const QList<Location>& repositories) const {
    const auto isMeant = [&](const ViewerModel& one) {         // nobody waits for a host that is away
        const bool isThere = repositories.isEmpty() || (one.request.peek() && repositories.contains(one.request.peek()->root));
        return isThere && !one.isCut;
    };
    return (!keysAhead.isEmpty() && isMeant(*this)) ||
           std::ranges::any_of(unseen, [&](const auto& viewer) { return isMeant(*viewer); });
}

QList<DiffRequest> ViewerModel::awaitedFiles() const {
    QList<DiffRequest> files;
    if (!keysAhead.isEmpty() && request.peek()) files.append(**request);
    for (const auto& viewer : unseen) files += viewer->awaitedFiles();
    return files;
}

// Finishes what was typed for the file that is left. If its text is not there yet, a viewer that nobody sees waits for it.
void ViewerModel::leaveKeys() {
    if (editor && container && !keysAhead.isEmpty()) {     // the text is there, but not yet the live view
        placeCaretInSight();
        keysAhead.passOn(*container->canvas);
    }
    if (keysAhead.isEmpty() || !isAwaited()) return keysAhead.drop();
    const auto viewer = std::make_shared<ViewerModel>(settings);
    const auto code = std::make_shared<CodeScrollContainer>();
    code->resize(900, 600);
    viewer->onToast = onToast;
    viewer->onWarning = onWarning;
    viewer->typed->onFileWritten = typed->onFileWritten;
    viewer->attach(*code);
    viewer->open(**request, pendingPlace);
    viewer->wantsToEdit = wantsToEdit;
    viewer->keysAhead.takeFrom(keysAhead);
    unseen.append(viewer);
    spawn(weak_from_this(), [this, viewer, code]() -> Task<> {
        co_await viewer->finishUnseen();
        typed->takeOver(*viewer->typed);
        unseen.removeOne(viewer);
    });
}

Task<> ViewerModel::finishUnseen() {
    co_await until([this] { return !*isLoading && !isCut; });
    const auto live = std::make_unique<MarkdownView>();    // in a live view Return goes on with a list, and the like
    live->resize(container->size());
    if (!markdown->showsSource()) markdown->attach(*live);
    passKeysOn();
    if (wantsToEdit && *request && !editor)
        toast(fill(say("What you typed for %1 is lost: it can't be edited", "为“%1”输入的内容没有保留：它不能编辑"),
                   shownPath(lastName(request->path))));
    typed->saveUnasked();                          // not over a file whose changes a script has stashed for a moment
    co_await until([this] { return !typed->isOnItsWay(); });
    close();
}

// When the user comes back before the file is there, this viewer takes over again.
void ViewerModel::takeKeysBack() {
    const auto isIt = [this](const auto& viewer) {
        const auto& other = viewer->request.peek();
        return viewer->isAwaited() && other && other->root == request->root && other->path == request->path;
    };
    const auto found = std::ranges::find_if(unseen, isIt);
    if (found == unseen.end()) return;
    wantsToEdit = (*found)->wantsToEdit;
    keysAhead.takeFrom((*found)->keysAhead);
    (*found)->close();
}

}  // namespace qorv
