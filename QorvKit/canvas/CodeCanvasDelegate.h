// What the canvas cannot decide by itself goes to its owner. Main thread.

#pragma once

#include "diff/EditableText.h"
#include "git/conflicts/ConflictBlock.h"
#include "platform/windows/menu.h"

#include <QPointF>

#include <optional>

namespace qorv {

class CodeCanvasView;
struct LineAnnotation;

class CodeCanvasDelegate {
   public:
    // The canvas has noted what lies below the pointer: `contextHunk` and `contextEditorLocation`.
    virtual std::optional<Menu> contextMenu() = 0;

    virtual void setSplitFraction(double fraction, bool reset) = 0;        // after a drag of the divider; `reset`: to the middle
    // The line whose label lies below the pointer, and where beside it a card may stand, in the canvas. None: no longer.
    virtual void hoverAnnotation(const LineAnnotation*, QPointF anchor) = 0;
    virtual void openAnnotation(const LineAnnotation&) = 0;
    virtual void focusChangeForRevert(CodeCanvasView& canvas, int hunk) = 0;
    virtual void toggleCommitHunk(int hunk) = 0;
    virtual void applyConflictChoice(int block, ConflictChoice choice) = 0;
    virtual void cancelOperation() = 0;            // Escape
    virtual void magnify(double delta) = 0;        // a pinch, or the wheel with Command: 0.1 is a tenth larger

   protected:
    ~CodeCanvasDelegate() = default;
};

}  // namespace qorv
