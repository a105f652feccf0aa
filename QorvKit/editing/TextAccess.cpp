/*
 * Lets assistive tools read and steer a text editor through Qt's accessibility. Such tools know a
 * text as one string with offsets, the editor knows rows and columns; `offsetOf` and `placeOf`
 * translate between them, and the rest is built on these two. `TextInterface` answers what a tool
 * asks, while `tellCaret` and `tellEdit` report changes on their own. The factory must be
 * installed before a tool can get at a `TextInterface`.
 */
#include "editing/TextAccess.h"

#include "editing/CaretSteps.h"
#include "editing/TextEditor.h"
#include "editing/WordRange.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <QAccessible>
#include <QAccessibleWidget>
#include <QWidget>

#include <algorithm>

namespace qorv {

namespace {

// Offsets count all lines with one line break after each. The text is never joined as a whole: a reader
// asks for a line at a time.
int offsetOf(const QStringList& lines, TextPosition at) {
    // With the lines "ab" and "cde", row 1 column 2 is 2 + 3 = 5: the first line counts its break
    // too.
    int offset = at.column;
    for (int row = 0; row < at.row && row < lines.size(); ++row) offset += int(lines[row].size()) + 1;
    return offset;
}

// The way back: 5 is more than the 2 of "ab", so 3 are taken off and row 1 column 2 remains.
// Offset 2 is still the end of row 0, in front of the break. Negative offsets become the start,
// those past the end become the end.
TextPosition placeOf(const QStringList& lines, int offset) {
    for (int row = 0; row < lines.size(); ++row) {
        if (offset <= lines[row].size()) return {row, std::max(offset, 0)};
        offset -= int(lines[row].size()) + 1;
    }
    return CaretSteps::endOfText(lines);
}

class TextInterface : public QAccessibleWidget, public QAccessibleTextInterface {
   public:
    TextInterface(QWidget& widget, TextEditor& editor) : QAccessibleWidget(&widget, QAccessible::EditableText), editor(editor) {}

    void* interface_cast(QAccessible::InterfaceType type) override {
        // The cast is needed because the text interface is the second base and lies at another
        // address than the object.
        return type == QAccessible::TextInterface ? static_cast<QAccessibleTextInterface*>(this)
                                                  : QAccessibleWidget::interface_cast(type);
    }
    QAccessible::State state() const override {
        auto state = QAccessibleWidget::state();
        state.multiLine = state.selectableText = true;
        // A text that is only being read just now still counts as editable; only without a session
        // is it read-only.
        state.editable = editor.editor != nullptr;
        state.readOnly = !state.editable;
        return state;
    }
    QString text(QAccessible::Text kind) const override {
        const QString own = QAccessibleWidget::text(kind);
        // A name that the widget has been given wins.
        return own.isEmpty() && kind == QAccessible::Name ? say("Text", "文本") : own;
    }

    QString text(int from, int to) const override {
        const TextPosition start = placeOf(lines(), from), end = placeOf(lines(), to);
        return EditableText::textBetween(lines(), {start.row, start.column}, {end.row, end.column});
    }
    // The last line has no break to count: "ab" and "cde" make 6.
    int characterCount() const override { return offsetOf(lines(), CaretSteps::endOfText(lines())); }
    int cursorPosition() const override {
        const auto selection = editor.editorSelection();
        return selection ? offsetOf(lines(), selection->head) : 0;
    }
    void setCursorPosition(int offset) override {
        const TextPosition at = placeOf(lines(), offset);
        editor.placeCaret(at.row, at.column);
        // `placeCaret` does not scroll, so the caret is brought into view here.
        editor.revealCaret();
    }

    QString textAtOffset(int offset, QAccessible::TextBoundaryType boundary, int* from, int* to) const override {
        const TextPosition at = placeOf(lines(), offset);
        const QString& line = lines()[at.row];
        // Every boundary but character and word is answered with the whole line.
        const auto [start, end] = partAt(line, at.column, boundary);
        const int lineStart = offsetOf(lines(), {at.row, 0});
        // A whole line includes its break, unless it is the last. For "ab" and "cde", offset 1
        // gives "ab" with a break, from 0 to 3; offset 4 gives "cde", from 3 to 6.
        const bool hasBreak = end == line.size() && isWhole(boundary) && at.row + 1 < lines().size();
        *from = lineStart + start;
        *to = lineStart + end + hasBreak;
        return line.mid(start, end - start) + (hasBreak ? u"\n"_qs : QString());
    }
    QString textBeforeOffset(int offset, QAccessible::TextBoundaryType boundary, int* from, int* to) const override {
        textAtOffset(offset, boundary, from, to);
        // The place just before this part lies in the part before it: from offset 4 in "cde" it is
        // 2, which belongs to "ab". At the very start `from` and `to` stay those of the part
        // itself.
        return *from > 0 ? textAtOffset(*from - 1, boundary, from, to) : QString();
    }
    QString textAfterOffset(int offset, QAccessible::TextBoundaryType boundary, int* from, int* to) const override {
        textAtOffset(offset, boundary, from, to);
        // `to` is the first offset behind this part, so it leads into the next one.
        return *to < characterCount() ? textAtOffset(*to, boundary, from, to) : QString();
    }

    void selection(int, int* from, int* to) const override {
        // There is at most one selection, so its index is ignored. The anchor may lie behind the
        // head, but tools get the lower offset first.
        const auto selection = editor.editorSelection();
        *from = selection ? offsetOf(lines(), std::min(selection->anchor, selection->head)) : 0;
        *to = selection ? offsetOf(lines(), std::max(selection->anchor, selection->head)) : 0;
    }
    int selectionCount() const override {
        const auto selection = editor.editorSelection();
        // A bare caret is no selection; the answer is 0 or 1.
        return selection && selection->anchor != selection->head;
    }
    // Replaces what was selected, as there is room for one selection only.
    void addSelection(int from, int to) override { setSelection(0, from, to); }
    // Leaves the caret at the head.
    void removeSelection(int) override { setCursorPosition(cursorPosition()); }
    void setSelection(int, int from, int to) override { editor.select({placeOf(lines(), from), placeOf(lines(), to)}); }

    QRect characterRect(int offset) const override {
        const QRect frame = editor.frameOf(placeOf(lines(), offset)).toRect();
        // Tools want places on the screen, the editor gives them within the widget.
        return {widget()->mapToGlobal(frame.topLeft()), frame.size()};
    }
    // Finding text by a point is not offered.
    int offsetAtPoint(const QPoint&) const override { return -1; }
    // Scrolls by placing the caret, so what was selected no longer is.
    void scrollToSubstring(int from, int) override { setCursorPosition(from); }
    // No formatting is reported, so one stretch without attributes covers the whole text.
    QString attributes(int, int* from, int* to) const override {
        *from = 0;
        *to = characterCount();
        return {};
    }

   private:
    const QStringList& lines() const { return editor.allLines(); }

    static bool isWhole(QAccessible::TextBoundaryType boundary) {
        return boundary != QAccessible::CharBoundary && boundary != QAccessible::WordBoundary;
    }
    static std::pair<int, int> partAt(const QString& line, int column, QAccessible::TextBoundaryType boundary) {
        if (isWhole(boundary)) return {0, int(line.size())};
        // At the end of a line there is no word or character to look up, so the part is empty.
        if (column >= line.size()) return {int(line.size()), int(line.size())};
        if (boundary == QAccessible::WordBoundary) return wordRange(line, column);
        return {int(characterStart(line, column)), int(characterEnd(line, column))};
    }

    TextEditor& editor;
};

bool isHeard(const QWidget& widget) { return QAccessible::isActive() && widget.hasFocus(); }

}  // namespace

void offerTextsToAssistiveTools() {
    // Each `TextEditor` calls this when it is made, but the factory must go in only once; the
    // static makes sure of that.
    static const bool once = [] {
        QAccessible::installFactory([](const QString&, QObject* object) -> QAccessibleInterface* {
            auto* widget = qobject_cast<QWidget*>(object);
            // A `TextEditor` need not be a `QObject`. The dynamic cast finds it beside the widget
            // in the same object, and for others the null lets Qt ask its other factories.
            auto* editor = dynamic_cast<TextEditor*>(object);
            return widget && editor ? new TextInterface(*widget, *editor) : nullptr;
        });
        return true;
    }();
    (void)once;
}

void tellCaret(QWidget& widget, const TextEditor& editor) {
    // Asked first, because counting offsets walks over all lines above the caret.
    const auto selection = isHeard(widget) ? editor.editorSelection() : std::nullopt;
    if (!selection) return;
    const int anchor = offsetOf(editor.allLines(), selection->anchor), head = offsetOf(editor.allLines(), selection->head);
    QAccessibleTextCursorEvent caret(&widget, head);
    QAccessible::updateAccessibility(&caret);
    // For a bare caret the first event says it all.
    if (anchor == head) return;
    QAccessibleTextSelectionEvent selected(&widget, std::min(anchor, head), std::max(anchor, head));
    QAccessible::updateAccessibility(&selected);
}

// Several replacements at once need no more than the caret.
void tellEdit(QWidget& widget, const TextEditor& editor, const QList<EditorSession::Outcome>& outcomes) {
    // Composed text is not in the history yet, so there is no change to report until it is
    // committed.
    if (!isHeard(widget) || outcomes.size() != 1 || editor.editor->marked || editor.editor->undoStack.isEmpty()) return;
    const auto& change = editor.editor->undoStack.last().changes.last();
    // Another end means that the newest step in the history is not what has just happened, as
    // after an undo.
    if (change.insertedEnd != outcomes.first().end) return;
    // The text before `from` is unchanged, so the new lines give the same offset as the old ones
    // would.
    const int offset = offsetOf(editor.allLines(), change.from);
    // A replacement is told as a removal and then an insertion at the same offset.
    if (!change.removed.isEmpty()) {
        QAccessibleTextRemoveEvent removed(&widget, offset, change.removed);
        QAccessible::updateAccessibility(&removed);
    }
    if (!change.inserted.isEmpty()) {
        QAccessibleTextInsertEvent inserted(&widget, offset, change.inserted);
        QAccessible::updateAccessibility(&inserted);
    }
}

}  // namespace qorv
