/*
 * Compares the two ends of the selection to tell whether anything is selected, and hands out its
 * text when both share a row.
 */
#include "canvas/SelectedText.h"

#include "canvas/CodeCanvasView.h"

namespace qorv {

bool selectsText(const CodeCanvasView& canvas) { return canvas.selection && canvas.selection->anchor != canvas.selection->head; }

std::optional<QString> selectedWords(const CodeCanvasView& canvas) {
    const bool isInOneLine = selectsText(canvas) && canvas.selection->anchor.row == canvas.selection->head.row;
    return isInOneLine ? canvas.selectedText() : std::nullopt;
}

}  // namespace qorv
