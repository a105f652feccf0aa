// Selected text on its way to another place or program, and text that comes in so.

#include "editing/TextEditor.h"
#include "platform/testing/fakes.h"

#include <QDrag>
#include <QMimeData>

namespace qorv {

namespace {

// One for the process: a drop may come to another view of the same text.
struct Dragged {
    std::weak_ptr<EditorSession> session;
    EditorSession::Selection what;
};
std::optional<Dragged> dragged;

// Where a place is once the text between two others has gone.
TextPosition without(TextPosition from, TextPosition to, TextPosition at) {
    if (at < to) return std::min(at, from);
    return at.row == to.row ? TextPosition{from.row, from.column + at.column - to.column} : TextPosition{at.row - (to.row - from.row), at.column};
}

}  // namespace

void TextEditor::dragSelection() {
    const auto text = selectedText();
    if (!text) return;
    if (const auto selected = editorSelection()) dragged = Dragged{editor, *selected};
    auto* drag = new QDrag(widget);                // Qt deletes it after `exec`
    auto* data = new QMimeData;
    data->setText(*text);
    drag->setMimeData(data);
    if (const auto carry = fakes().dragOut) {
        carry(data);
        delete drag;
    } else {
        drag->exec(Qt::CopyAction);                // no other program may take it away
    }
    dragged.reset();
}

void TextEditor::dropText(const QString& text, TextPosition at, bool copies) {
    const bool moves = !copies && dragged && dragged->session.lock() == editor;
    const TextPosition from = moves ? std::min(dragged->what.anchor, dragged->what.head) : at;
    const TextPosition to = moves ? std::max(dragged->what.anchor, dragged->what.head) : at;
    if (!editor || text.isEmpty() || (moves && from <= at && at <= to)) return;
    commitMarkedText();
    beginEditing();
    editor->groupOpen = false;
    const int before = editor->version;
    if (moves) {
        select(Selected{from, to});
        if (deleteTo(to)) at = without(from, to, at);
    }
    const bool isGone = editor->version != before;
    select(Selected{at, at});
    if (!bringIn(text)) edit({at, at, fitting(text)}, EditorSession::Kind::other);
    if (isGone) editor->uniteLastSteps();
}

}  // namespace qorv
