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
        // What goes from there may take marks along, or leave some; what lies between the drop and the other end stays.
        const int place = editor->lineOffset(at.row) + at.column, behind = editor->endOffset() - place;
        select(Selected{from, to});
        deleteTo(to);
        at = editor->positionAtOffset(at < from ? place : editor->endOffset() - behind);
    }
    const bool isGone = editor->version != before;
    select(Selected{at, at});
    if (!bringIn(text)) edit({at, at, fitting(text)}, EditorSession::Kind::other);
    if (isGone) editor->uniteLastSteps();
}

}  // namespace qorv
