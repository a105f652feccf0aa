// How the viewer shows texts. Each choice is kept in the preferences and holds for every file.

#include "canvas/CodeScrollContainer.h"
#include "model/Find.h"
#include "model/MarkdownPanes.h"
#include "model/ViewerModel.h"
#include "settings/ViewerSettings.h"

#include <algorithm>

namespace qorv {

namespace {

constexpr double smallestFont = 9, largestFont = 28;
constexpr int mostFoldContext = 20;
constexpr int leastColumns = 80;                   // of both sides, their numbers and what lies between them

}  // namespace

double ViewerModel::leastComparison() const {
    return leastColumns * CodeFont(settings.viewer.codeFontFamily, settings.viewer.fontSize).charWidth;
}

bool ViewerModel::isUnified() const { return settings.viewer.unified || isNarrow; }

void ViewerModel::toggleUnified() { settings.viewer.unified.set(!settings.viewer.unified.peek()); }
void ViewerModel::toggleIgnoreWhitespace() { settings.viewer.ignoreWhitespace.set(!settings.viewer.ignoreWhitespace.peek()); }
void ViewerModel::toggleFoldUnchanged() { settings.viewer.foldUnchanged.set(!settings.viewer.foldUnchanged.peek()); }
void ViewerModel::toggleWrapLines() { settings.viewer.wrapLines.set(!settings.viewer.wrapLines.peek()); }

void ViewerModel::adjustFontSize(double step) {
    settings.viewer.fontSize.set(std::clamp(settings.viewer.fontSize.peek() + step, smallestFont, largestFont));
}

void ViewerModel::adjustFoldContext(int step) {
    settings.viewer.foldContext.set(std::clamp(settings.viewer.foldContext.peek() + step, 0, mostFoldContext));
}

// ---------------------------------------------------------------------------------------------------- Following them

void ViewerModel::followWidth() {
    if (container) isNarrow.set(container->width() < leastComparison());
}

void ViewerModel::followRowOptions() {
    followWidth();
    struct Wanted {
        CodeFont font;
        CanvasMode mode;
        bool wraps, folds;
        int context;
    };
    const auto wanted = rowOptions.track([this] {
        return Wanted{.font = CodeFont(settings.viewer.codeFontFamily, settings.viewer.fontSize),
                      .mode = canvasMode(*markdown->mode),
                      .wraps = settings.viewer.wrapLines,
                      .folds = settings.viewer.foldUnchanged,
                      .context = settings.viewer.foldContext};
    });
    if (!container) return;
    const auto rowOfFocus = [this] { return container->canvas->hunkRows.value(*focusedHunk.peek()); };
    const bool isOther = container->canvas->requestedMode != wanted.mode;
    const bool seesFocus = isOther && focusedHunk.peek() && container->isRowVisible(rowOfFocus(), 0, 0);
    keepLineInPlace([&](CodeCanvasView& canvas) {
        canvas.setCodeFont(wanted.font);
        canvas.setMode(wanted.mode);
        canvas.setWrapsLines(wanted.wraps);
        canvas.setFoldContext(wanted.context);
        canvas.setFoldsUnchanged(wanted.folds);
    });
    if (seesFocus && !container->isRowVisible(rowOfFocus(), 0, 1)) container->scrollToRow(rowOfFocus(), false, 0.25);
    if (isOther) find->searchAgain();
}

void ViewerModel::followFrameOptions() {
    struct Wanted {
        double split;
        bool prominent, leadsOn;
    };
    const auto wanted = frameOptions.track([this] {
        return Wanted{.split = (*settings.viewer.diffSplit).value_or(0.5),
                      .prominent = settings.viewer.prominentScrollbars,
                      .leadsOn = settings.viewer.scrollIntoNextFile};
    });
    if (!container) return;
    container->canvas->setSplitFraction(wanted.split);
    container->canvas->setProminentScrollbar(wanted.prominent);
    setLeadsOn(*container, wanted.leadsOn);
}

void ViewerModel::setLeadsOn(ScrollPane& pane, bool leadsOn) {
    pane.overscroll.forget();
    pane.onOverscroll = {};
    if (leadsOn) pane.onOverscroll = weakly(shared_from_this(), [this](int direction) { stepToNeighbourFile(direction); });
    pane.neighbourFile = [viewer = weak_from_this()](int direction) -> std::optional<QString> {
        const auto kept = viewer.lock();
        return kept && kept->onPeekFile ? kept->onPeekFile(direction) : std::nullopt;
    };
}

void ViewerModel::followWhitespaceOption() {
    const bool ignores = whitespaceOption.track([this] { return settings.viewer.ignoreWhitespace.get(); });
    if (!request.peek() || request.peek()->ignoreWhitespace == ignores) return;
    DiffRequest next = *request.peek();
    next.ignoreWhitespace = ignores;
    open(next, {}, true);
}

// The line at the caret, else the first one in sight, stays at its height.
void ViewerModel::keepLineInPlace(const std::function<void(CodeCanvasView&)>& change) {
    CodeCanvasView& canvas = *container->canvas;
    const auto [line, y] = canvas.isText() ? canvas.lineLookedAt() : std::pair(0, 0.0);
    change(canvas);
    container->syncContentSize();
    canvas.showLineAt(line, y);
}

}  // namespace qorv
