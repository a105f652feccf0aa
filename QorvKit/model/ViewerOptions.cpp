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

void ViewerModel::toggleUnified() {
    settings.unified.set(!settings.unified);
    settings.save();
    const auto rowOfFocus = [this] { return container->canvas->hunkRows.value(**focusedHunk); };
    const bool seesFocus = container && *focusedHunk && container->isRowVisible(rowOfFocus(), 0, 0);
    keepLineInView([this](CodeCanvasView& canvas) { canvas.setMode(canvasMode()); });
    if (seesFocus) container->scrollToRow(rowOfFocus(), false, 0.25);
    searchAgain();
}

void ViewerModel::toggleIgnoreWhitespace() {
    settings.ignoreWhitespace.set(!settings.ignoreWhitespace);
    settings.save();
    if (!*request) return;
    DiffRequest next = **request;
    next.ignoreWhitespace = settings.ignoreWhitespace;
    open(next, {}, true);
}

void ViewerModel::toggleFoldUnchanged() {
    settings.foldUnchanged.set(!settings.foldUnchanged);
    settings.save();
    keepLineInView([this](CodeCanvasView& canvas) { canvas.setFoldsUnchanged(settings.foldUnchanged); });
}

void ViewerModel::toggleWrapLines() {
    settings.wrapLines.set(!settings.wrapLines);
    settings.save();
    keepLineInView([this](CodeCanvasView& canvas) { canvas.setWrapsLines(settings.wrapLines); });
}

// The line at the selection, else the one that the eye is on, is in sight before and after. Who has scrolled away from the
// selection goes on reading where he is.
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

void ViewerModel::adjustFontSize(double step) {
    const double size = std::clamp(settings.fontSize + step, smallestFont, largestFont);
    if (size == settings.fontSize) return;
    settings.fontSize.set(size);
    settings.save();
    applyCodeFont();
}

void ViewerModel::applyCodeFont() {
    if (container) container->canvas->setCodeFont(CodeFont(settings.codeFontFamily, settings.fontSize));
}

void ViewerModel::adjustFoldContext(int step) {
    const int lines = std::clamp(settings.foldContext + step, 0, mostFoldContext);
    if (lines == settings.foldContext) return;
    settings.foldContext.set(lines);
    settings.save();
    if (container) container->canvas->setFoldContext(lines);
}

void ViewerModel::setProminentScrollbars(bool on) {
    settings.prominentScrollbars.set(on);
    settings.save();
    if (container) container->canvas->setProminentScrollbar(on);
}

void ViewerModel::setScrollIntoNextFile(bool on) {
    if (on == settings.scrollIntoNextFile) return;
    settings.scrollIntoNextFile.set(on);           // the viewers of all windows follow: see `configureOverscroll`
    settings.save();
}

}  // namespace qorv
