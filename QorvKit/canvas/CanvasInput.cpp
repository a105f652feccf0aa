// Keys and input methods. Text can be read, not yet edited.

#include "canvas/CodeCanvasView.h"

namespace qorv {

bool CodeCanvasView::claims(const Chord&) const { return false; }
bool CodeCanvasView::canPerform(StandardEdit) const { return false; }
void CodeCanvasView::perform(StandardEdit) {}
bool CodeCanvasView::handleEditingKey(const InputEvent&) { return false; }
void CodeCanvasView::commitMarkedText() {}

void CodeCanvasView::insertText(QString, std::optional<TextRange>) {}
void CodeCanvasView::setComposition(QString, int, std::optional<TextRange>) {}
bool CodeCanvasView::doCommand(Edit, bool) { return false; }
QString CodeCanvasView::line() const { return {}; }
TextRange CodeCanvasView::selectionInLine() const { return {}; }
QRectF CodeCanvasView::caretRect() const { return {}; }

}  // namespace qorv
