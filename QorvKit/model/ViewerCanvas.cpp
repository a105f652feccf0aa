// Hooks the viewer up with its canvas and answers what that reports.

#include "canvas/CodeScrollContainer.h"
#include "git/history/LineAnnotations.h"
#include "model/AnnotationHover.h"
#include "model/BlameColumn.h"
#include "model/Find.h"
#include "model/MarkdownPanes.h"
#include "model/ViewerModel.h"
#include "settings/ViewerSettings.h"

#include <cmath>

namespace qorv {

namespace {

// Connects a CodeScrollContainer to the viewer and turns what the canvas reports into settings,
// callbacks and model changes. attach comes first: it stores the container, sets the delegate and
// shows the current document, after which the delegate methods can be called. Most of these pass
// the event on to a callback if one is set; magnify alone gathers state from call to call.
constexpr double pinchOfOneStep = 0.18;

}  // namespace

CodeCanvasView* ViewerModel::canvas() const { return container ? container->canvas : nullptr; }

void ViewerModel::attach(CodeScrollContainer& next) {
    container = &next;
    CodeCanvasView& canvas = *next.canvas;
    canvas.delegate = this;
    followRowOptions();
    followFrameOptions();

    // The callbacks are tied weakly to the viewer, so the container does not keep it alive.
    next.onResized = weakly(shared_from_this(), [this] { followWidth(); });
    next.onUserScroll = weakly(shared_from_this(), [this] { noteLookedElsewhere(); });
    next.onDividerPlaced = weakly(shared_from_this(), [this](std::optional<double> x) { dividerX.set(x); });

    // The document is shown before the editor, the conflicts and the landing place are set, since
    // these refer to its lines.
    next.show(*document, canvasMode(*markdown->mode), false);
    updateRevertButtons();
    if (editor)
        canvas.setEditor(editor);
    else if (*document && !isLoading)
        beginEditing();                            // it was loaded while there was no canvas
    refreshConflicts();
    if (*document) landWhenLaidOut();
    documentChanged();                             // for this canvas it has
}

// ---------------------------------------------------------------------------------------------------- What the canvas reports

std::optional<Menu> ViewerModel::contextMenu() { return contextMenuProvider ? contextMenuProvider() : std::nullopt; }

void ViewerModel::setSplitFraction(double fraction, bool reset) {
    // A reset stores no value at all, and the fraction passed along is ignored.
    settings.viewer.diffSplit.set(reset ? std::nullopt : std::optional(fraction));
}

void ViewerModel::hoverAnnotation(const LineAnnotation* line, QPointF anchor) {
    blame->hover.set(line ? std::make_shared<AnnotationHover>(*line, anchor) : nullptr);
}

void ViewerModel::openAnnotation(const LineAnnotation& line) {
    // Copied before the hover is cleared, because line may refer into the AnnotationHover that is
    // let go there.
    const QString commit = line.hash;
    blame->hover.set({});
    if (blame->onOpenCommit) blame->onOpenCommit(commit);
}

void ViewerModel::focusChangeForRevert(CodeCanvasView&, int hunk) {
    if (!canRevertChanges()) return;
    setFocusedHunk(hunk);
    if (onRevertHunk) onRevertHunk(hunk);
}

void ViewerModel::toggleCommitHunk(int hunk) {
    if (onToggleCommitHunk) onToggleCommitHunk(hunk);
}

void ViewerModel::cancelOperation() {
    // One call undoes one layer: an open find bar is closed first, and only the next call leaves
    // the viewer.
    if (find->isVisible)
        find->close();
    else if (onExit)
        onExit();
}

void ViewerModel::magnify(double delta) {
    magnification += delta;
    // Small movements add up until they pass the threshold. Two deltas of 0.1 make 0.2, which is
    // one step up; the sum then starts again at 0, so even a large delta gives a single step.
    if (std::abs(magnification) <= pinchOfOneStep) return;
    adjustFontSize(magnification > 0 ? 1 : -1);
    magnification = 0;
}

}  // namespace qorv
