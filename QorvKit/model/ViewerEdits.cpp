// Taking back a change and settling a conflict, done in the edited text: ordinary edits that can be undone, saved at once.

#include "canvas/CodeScrollContainer.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/desktop/desktop.h"
#include "platform/text/language.h"

namespace qorv {

namespace {

// Puts other lines in the place of some. A text always keeps one line, be it an empty one, so at its ends the line breaks
// come and go on the other side.
EditorSession::Edit replacingLines(const QStringList& text, int start, int count, const QStringList& lines,
                                   bool isEmptyFile = false) {
    const auto endOf = [&](int line) { return TextPosition{line, int(text[line].size())}; };
    const int end = start + count, lineCount = int(text.size());
    const QString joined = lines.join(u'\n');
    if (count == 0) {
        // An empty file is one empty line. The new lines fill it without a further break, or an
        // empty line would be left below them.
        if (isEmptyFile) return {{0, 0}, {0, 0}, joined};
        if (start < lineCount) return {{start, 0}, {start, 0}, joined + u'\n'};
        return {endOf(lineCount - 1), endOf(lineCount - 1), u'\n' + joined};
    }
    // The break behind the last replaced line stays. When all lines go and nothing replaces them,
    // this leaves the one empty line that a text must keep.
    if (!lines.isEmpty() || count == lineCount) return {{start, 0}, endOf(end - 1), joined};
    if (end < lineCount) return {{start, 0}, {end, 0}, {}};
    // At the end of the text there is no break behind, so the one before goes. Removing "b" from
    // "a", "b" cuts from the end of "a" to the end of "b". Since not all lines are removed, start
    // is at least 1 here.
    return {endOf(start - 1), endOf(end - 1), {}};
}

// Whether each line ends with CR LF.
QList<bool> endingsOf(const EditableText& text) {
    return text.crlf ? *text.crlf : QList<bool>(text.lines.size(), text.format.newline == QLatin1String("\r\n"));
}

}  // namespace

// There is no open composition.
void ViewerModel::applyEdit(const EditorSession::Edit& edit) {
    const EditorSession::Selection start{edit.from, edit.from};
    // Closing the group keeps this edit from joining what was typed before, so it is undone by
    // itself.
    editor->groupOpen = false;
    editor->change(edit.from.row, [&] {
        const auto outcome = editor->edit(edit, EditorSession::Kind::other, editor->selection.value_or(start));
        editor->selection = start;
        return QList{outcome};
    });
    container->canvas->goalX.reset();
    container->canvas->revealCaret();
}

bool ViewerModel::revertHunkInText(int index) {
    if (!editor || !container || index < 0 || index >= document->hunks.size()) return false;
    finishComposition();
    // Ending the composition may change the text and with it the hunks, so the index is checked a
    // second time.
    if (index >= document->hunks.size()) return false;
    // A copy, because the edit below may change the document's hunks while the positions are still
    // needed for the line endings.
    const Hunk hunk = document->hunks[index];
    const QStringList& left = document->left->lines;
    const auto base = editor->base ? EditableText::decode(*editor->base) : std::nullopt;
    // Worked out before the edit, which changes the number of lines.
    const bool reachesEnd = hunk.rightEnd() >= editor->lines().size() || hunk.leftEnd() >= left.size();
    // A file holding a single line break also has one empty line, but it has a final newline and
    // is not empty.
    const bool isEmptyFile = editor->lines() == QStringList(QString()) && !editor->format.finalNewline;
    const QStringList before = left.mid(hunk.leftStart, hunk.leftCount);
    applyEdit(replacingLines(editor->lines(), hunk.rightStart, hunk.rightCount, before, isEmptyFile));
    if (base) {
        const QList<bool> endings = endingsOf(*base).mid(hunk.leftStart, hunk.leftCount);
        // Endings are set line by line only if one of the texts mixes them or the two use
        // different ones.
        const bool areUsual = !editor->crlf && !base->crlf && base->format.newline == editor->format.newline;
        if (!areUsual) editor->setEndings(hunk.rightStart, endings);
    }
    // Only a change at the end of either side can touch the final newline. If the base cannot be
    // decoded, its last byte decides.
    if (reachesEnd && editor->base) editor->setFinalNewline(base ? base->format.finalNewline : editor->base->endsWith('\n'));
    typed->save();
    return true;
}

void ViewerModel::applyConflictChoice(int block, ConflictChoice choice) {
    if (!editor || !container) return toast(readOnlyReason.get().value_or(say("This file cannot be edited here", "这个文件无法在这里编辑")));
    finishComposition();
    // Parsed afresh from the editor's lines after the composition has ended, so that the block's
    // line numbers fit the text being edited.
    const QList<ConflictBlock> blocks = ConflictBlock::parse(editor->lines(), conflict.peek().texts);
    if (block < 0 || block >= blocks.size()) return;
    const auto [start, base, middle, end] = blocks[block];
    applyEdit(replacingLines(editor->lines(), start, end - start + 1, blocks[block].linesFor(choice, editor->lines())));
    typed->save();
}

std::optional<int> ViewerModel::conflictAt(int line) const {
    if (!editor || !container || !showsConflicts()) return {};
    const QList<ConflictBlock> blocks = ConflictBlock::parse(editor->lines(), conflict.peek().texts);
    const auto isThere = [line](const ConflictBlock& block) { return block.start <= line && line <= block.end; };
    const auto found = std::ranges::find_if(blocks, isThere);
    // The index counts the same parsed blocks as applyConflictChoice does, so it can be passed on
    // there while the text stays unchanged.
    return found == blocks.end() ? std::nullopt : std::optional(int(found - blocks.begin()));
}

void ViewerModel::refreshConflicts() {
    const bool hasText = showsConflicts() && *document && document->isText();
    // This parses the document's right side, not the editor's lines, so it works without an
    // editor. With nothing to show, the empty list clears the count and the canvas.
    const QList<ConflictBlock> blocks = hasText ? ConflictBlock::parse(document->right->lines, conflict.peek().texts)
                                                : QList<ConflictBlock>();
    conflictCount.set(int(blocks.size()));
    if (container) container->canvas->setConflicts(blocks);
}

bool ViewerModel::showsConflicts() const { return *shown && shown->showsConflict(); }

void ViewerModel::undoLastEdit() {
    if (!container || !editor) return;
    // Text still being composed is settled first, so that the undo stack is looked at in its final
    // state.
    finishComposition();
    if (editor->undoStack.isEmpty())
        beep();
    else
        container->canvas->undo();
    typed->save();
    focus();
}

bool ViewerModel::editsMatchBase() const {
    // Compares encoded bytes, so a difference in line endings or in the final newline counts as
    // well. Unsaved or half-composed text never matches.
    return editor && editor->base && !editor->isDirty() && !editor->marked &&
           EditableText::encode(editor->lines(), editor->format, editor->crlf) == editor->base;
}

}  // namespace qorv
