// How the viewer shows texts. Each choice is kept in the preferences and holds for every file.

#include "canvas/CodeScrollContainer.h"
#include "model/ViewerModel.h"
#include "settings/Settings.h"

#include <algorithm>

namespace qorv {

namespace {

constexpr double smallestFont = 9, largestFont = 28;
constexpr int mostFoldContext = 20;

}  // namespace

void ViewerModel::toggleUnified() { settings.unified.set(!settings.unified.peek()); }
void ViewerModel::toggleIgnoreWhitespace() { settings.ignoreWhitespace.set(!settings.ignoreWhitespace.peek()); }
void ViewerModel::toggleFoldUnchanged() { settings.foldUnchanged.set(!settings.foldUnchanged.peek()); }
void ViewerModel::toggleWrapLines() { settings.wrapLines.set(!settings.wrapLines.peek()); }

void ViewerModel::adjustFontSize(double step) {
    settings.fontSize.set(std::clamp(settings.fontSize.peek() + step, smallestFont, largestFont));
}

void ViewerModel::adjustFoldContext(int step) {
    settings.foldContext.set(std::clamp(settings.foldContext.peek() + step, 0, mostFoldContext));
}

// ---------------------------------------------------------------------------------------------------- Following them

void ViewerModel::followRowOptions() {
    struct Wanted {
        CodeFont font;
        CanvasMode mode;
        bool wraps, folds;
        int context;
    };
    const auto wanted = rowOptions.track([this] {
        return Wanted{.font = CodeFont(settings.codeFontFamily, settings.fontSize),
                      .mode = canvasMode(),
                      .wraps = settings.wrapLines,
                      .folds = settings.foldUnchanged,
                      .context = settings.foldContext};
    });
    if (!container) return;
    const auto rowOfFocus = [this] { return container->canvas->hunkRows.value(*focusedHunk.peek()); };
    const bool isOther = container->canvas->requestedMode != wanted.mode;
    const bool seesFocus = isOther && focusedHunk.peek() && container->isRowVisible(rowOfFocus(), 0, 0);
    keepLineInView([&](CodeCanvasView& canvas) {
        canvas.setCodeFont(wanted.font);
        canvas.setMode(wanted.mode);
        canvas.setWrapsLines(wanted.wraps);
        canvas.setFoldContext(wanted.context);
        canvas.setFoldsUnchanged(wanted.folds);
    });
    if (seesFocus) container->scrollToRow(rowOfFocus(), false, 0.25);
    if (isOther) searchAgain();
}

void ViewerModel::followFrameOptions() {
    struct Wanted {
        double split;
        bool prominent, leadsOn;
    };
    const auto wanted = frameOptions.track([this] {
        return Wanted{.split = (*settings.diffSplit).value_or(0.5),
                      .prominent = settings.prominentScrollbars,
                      .leadsOn = settings.scrollIntoNextFile};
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
    const bool ignores = whitespaceOption.track([this] { return settings.ignoreWhitespace.get(); });
    if (!request.peek() || request.peek()->ignoreWhitespace == ignores) return;
    DiffRequest next = *request.peek();
    next.ignoreWhitespace = ignores;
    open(next, {}, true);
}

// The line at the selection, else the one that the eye is on, is in sight before and after. Whoever has scrolled away from
// the selection goes on reading there.
void ViewerModel::keepLineInView(const std::function<void(CodeCanvasView&)>& change) {
    if (!container) return;
    CodeCanvasView& canvas = *container->canvas;
    const int anchor = canvas.anchorLine() - 1;
    const bool seesAnchor = container->isRowVisible(canvas.rowOfLine(anchor, Side::right), 0, 0);
    const int line = seesAnchor ? anchor : canvas.topVisibleLine().first;
    change(canvas);
    container->syncContentSize();
    container->scrollToRow(canvas.rowOfLine(line, Side::right), false, seesAnchor ? 0.3 : 0);
}

}  // namespace qorv
