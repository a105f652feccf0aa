// What keys do in the live view beyond what they do in any text: lists and quotes go on, and words stay in their marks.
// Where the caret goes stands in MarkdownMoves.cpp.

#include "editing/CaretSteps.h"
#include "markdown/MarkdownMarkers.h"
#include "markdown/MarkdownTables.h"
#include "markdown/editor/Emphasis.h"
#include "markdown/editor/LineCommands.h"
#include "markdown/editor/LineStarts.h"
#include "markdown/editor/MarkPairs.h"
#include "markdown/editor/MarkdownView.h"
#include "markdown/editor/TableCells.h"

#include <algorithm>
#include <limits>

namespace qorv {

namespace {

using Kind = EditorSession::Kind;
using LineKind = MarkdownDocument::Kind;

// A scroll target beyond the end of any text, used for End and Command-Down so that no height has
// to be worked out here.
constexpr double everywhere = std::numeric_limits<double>::max();

// Makes of the text after a deletion what stands around a letter that takes the place of what was deleted.
MarkdownStep roomForLetter(const MarkdownDocument& document, const QString& text, const Range& gone,
                           const MarkdownStep& deletion) {
    const MarkedText marked(document, text, gone, gone);
    bool hasMarks = false;
    for (int at = gone.from; at < gone.to; ++at) hasMarks |= marked.isMark(at);
    const MarkdownStep typed = hasMarks ? Deletion::replaceWords(document, text, gone, u"x"_qs)
                                        : MarkdownStep::replacing(gone, u"x"_qs);
    // The caret stands behind the x, so the letter is one before it. If "**a**" lost its marks
    // along with the a, typing gives "**x**" with the letter at 2; without the x the step turns
    // the empty text into "****" with the caret at 2.
    const int letter = typed.selection.from - 1;
    return MarkdownStep::between(deletion.appliedTo(text), typed.appliedTo(text).remove(letter, 1), {letter, letter});
}

}  // namespace

// ---------------------------------------------------------------------------------------------------- Edits

void MarkdownTextView::apply(const MarkdownStep& step, Kind kind) {
    // A step without pieces just moves the selection. Closing the open group makes typing after
    // the move an undo step of its own.
    if (step.pieces.empty()) {
        editor->groupOpen = false;
        select(Selected{positionOf(step.selection.from), positionOf(step.selection.to)});
        return revealCaret();
    }
    // Where the selection stands in the text that is to come.
    const QString after = step.appliedTo(page.text());
    QList<EditorSession::Edit> edits;
    // The positions are those of the old text. Going from the last piece to the first keeps an
    // edit from shifting the places of those still to come.
    for (auto piece = step.pieces.rbegin(); piece != step.pieces.rend(); ++piece)
        edits.append({positionOf(piece->range.from), positionOf(piece->range.to), piece->text});
    // In "ab\ncd" the offset 4 has one line break before it and a line start at 3, so it becomes
    // row 1, column 1. In the first row lastIndexOf gives -1 and the start is 0.
    const auto place = [&](int offset) {
        const QStringView before = QStringView(after).first(offset);
        const qsizetype start = before.lastIndexOf(u'\n') + 1;
        return TextPosition{int(before.count(u'\n')), int(offset - start)};
    };
    const Selected selection{place(step.selection.from), place(step.selection.to)};
    // Only this form passes kind on. Steps with several pieces, or with a selection afterwards, go
    // in without it, which is why replaceText unites steps itself.
    if (edits.size() == 1 && step.selection.isEmpty()) return edit(edits.first(), kind, selection.head);
    edit(edits, selection);
}

// ---------------------------------------------------------------------------------------------------- Text

QString MarkdownTextView::fitting(const QString& text) const {
    if (!openCell()) return text;
    const int caret = page.offset(place(editorSelection()->head));
    // An odd number of backslashes before the caret means that the last one escapes whatever comes
    // next; an even number pairs off. One backslash passes true to cellText, two pass false.
    int backslashes = 0;
    while (caret - backslashes > 0 && page.text()[caret - backslashes - 1] == u'\\') ++backslashes;
    // Line breaks at the ends, as copied lines often have them, are dropped first, so they leave
    // no trace in the cell.
    QStringView words = text;
    while (words.startsWith(u'\n')) words = words.sliced(1);
    while (words.endsWith(u'\n')) words.chop(1);
    return MarkdownTables::cellText(words, backslashes % 2 != 0);
}

// Two blanks or more at the end of a line keep the next one apart from it, as hosts show them. None: the caret isn't behind any.
static int blanksOfBreak(const MarkdownDocument& document, QStringView text, int caret) {
    const int index = document.lineIndex(caret);
    const auto& line = document.lines[size_t(index)];
    // For "one" with two blanks behind it and the caret at 5, the words end at 3 and the result is
    // 2. makeRoom then puts the caret back to 3, so typed words don't swallow the break.
    const int blanks = caret - markers::beforeBlanks(text.utf16(), line.contentStart, caret);
    return caret == line.range.to && blanks >= 2 && goesOnBelow(document, index) ? blanks : 0;
}

// Words on the line that ends a code block: it would end none, and all that follows would be code.
static bool breaksFence(const MarkdownDocument& document, QStringView text, int caret, QStringView coming) {
    const auto& line = document.lines[size_t(document.lineIndex(caret))];
    // Another character like those of the fence is let through, as it only lengthens the fence.
    // The test for blanks comes first and also guards front() against an empty text.
    return line.kind == LineKind::fenceClose && !trimBlanks(coming).isEmpty() && coming.front() != text[line.contentStart];
}

// A caret beside a table that begins or ends the text gets its line with the first letter, not before.
void MarkdownTextView::makeRoom(QStringView coming) {
    const auto end = CaretSteps::endOfText(lines());
    // The state is cleared before the edit, so the two line breaks are put in once. Above a table
    // the caret is set to the new first line explicitly.
    switch (std::exchange(moment.besideTable, Beside::none)) {
        case Beside::below: return edit({end, end, u"\n\n"_qs}, Kind::typing);
        case Beside::above: return edit({{0, 0}, {0, 0}, u"\n\n"_qs}, Kind::typing, TextPosition{0, 0});
        case Beside::none: break;
    }
    // Cells shown but not yet in the text are written instead of the checks below, which need the
    // text as it stands.
    if (moment.unwritten) return writeCells();
    if (moment.recent.bare) return;                // the line had its first word before
    const auto [anchor, head] = *editorSelection();
    // What follows is about a lone caret in running text. Cells have their own way through
    // insertOwn, and in code blanks and marks mean nothing special.
    if (anchor != head || openCell() || page.document().lines[size_t(head.row)].kind == LineKind::code) return;
    const int caret = page.offset(place(head));
    // Once something has been typed here the blanks may be the user's own, so the caret is moved
    // in front of them only before the first letter.
    if (const int blanks = blanksOfBreak(page.document(), page.text(), caret); blanks > 0 && moment.recent.typed == 0)
        return void(moveCaret({head.row, head.column - blanks}, false));
    // A line break goes in at the end of the fence, so the coming words start on a line below the
    // block.
    if (breaksFence(page.document(), page.text(), caret, coming)) {
        const int end = page.document().lines[size_t(head.row)].range.to;
        apply(LineCommands::lineBreak(page.document(), page.text(), {end, end}, false), Kind::typing);
    }
    // Selection and text are read anew, because the line break above may have changed both.
    if (const auto room = Deletion::roomFor(page.document(), page.text(), offsets(*editorSelection()).from, coming))
        apply(*room, Kind::typing);
}

// A pipe behind a cell's text ends the cell, as in the source, when nothing stands in the next one; so tables can be written as
// they always were. One in an empty row begins it.
bool MarkdownTextView::endCell() {
    const auto cell = *openCell();
    const auto& document = page.document();
    const QStringView text = page.text();
    const QStringView before = text.sliced(cell.text.from, cell.text.length());
    // An odd count of backticks means that inline code is still open, as in "a `b", and a last
    // backslash escapes the pipe. In both cases the pipe is text, and false lets insertOwn type
    // it.
    if (before.count(u'`') % 2 != 0 || before.endsWith(u'\\')) return false;
    const auto& table = document.tables[size_t(cell.table)];
    const auto cells = document.cells(table, cell.row);
    // In a row that is empty throughout, the pipe is taken as the one that opens the row: the
    // caret goes to the first cell and nothing is written.
    if (std::ranges::all_of(cells, &Range::isEmpty)) return enterCell(cell.table, cell.row, 0, true), true;
    // The next cell is already there. If it is empty, the caret moves into it and the pipe isn't
    // written; if not, the pipe is typed as text.
    if (cell.column + 1 < int(cells.size())) {
        const bool isFree = cells[size_t(cell.column) + 1].isEmpty();
        if (isFree) enterCell(cell.table, cell.row, cell.column + 1, true);
        return isFree;
    }
    // From here on the cell is the last one written in its row, though the table may have more
    // columns. rest reaches from its text to the end of the line.
    const Range rest{cells[size_t(cell.column)].to,
                     document.lines[size_t(lineOfTableRow(document, cell.table, cell.row))].range.to};
    const auto pipe = text.sliced(rest.from, rest.length()).indexOf(u'|');
    const bool hasNext = cell.column + 1 < table.columns;
    if (hasNext || pipe < 0) {
        const QString blanks(std::max(1, pipe < 0 ? rest.length() : int(pipe)), u' ');     // perhaps typed to line up the pipes
        // Behind a cell's "a", one blank and "| |" are written. The caret goes 1 + 2 = 3 behind
        // the a, which is after the new pipe and its blank, inside the new cell.
        const int caret = rest.from + (hasNext ? int(blanks.size()) + 2 : 0);
        apply(MarkdownStep{{{rest, blanks + (hasNext ? "| |" : "|")}}, {caret, caret}}, Kind::typing);
    }
    // In the last column the pipe is kept back rather than written. The caret stays, and
    // withHeldPipe decides with the next input.
    if (!hasNext) moment.heldPipe = u"|"_qs;
    return true;
}

// Behind the last cell a pipe is only known to be text when more of it follows.
QString MarkdownTextView::withHeldPipe(const QString& text) {
    // After a held "|", a typed blank is held as well and nothing comes out, so insertOwn stops
    // there. A "b" then releases "| b" in one go.
    const QString held = std::exchange(moment.heldPipe, {});
    if (held.isEmpty() || !trimBlanks(text).isEmpty()) return held + text;
    moment.heldPipe = held + text;
    return {};
}

// True means that the input has been dealt with, even if nothing was written; false leaves it to
// be inserted in the usual way. Selection and cell are read after makeRoom, which can move the
// caret or edit the text.
bool MarkdownTextView::insertOwn(const QString& typed) {
    const QString text = withHeldPipe(typed);
    if (text.isEmpty()) return true;
    makeRoom(text);
    const Range selection = offsets(*editorSelection());
    // Wrapping is tried before the rest, since it concerns selected words that must not be
    // replaced by the typed mark.
    if (const auto step = Emphasis::wrap(page.text(), selection, text)) return apply(*step), true;
    if (selection.isEmpty()) {
        if (const auto step = LineCommands::closeFence(page.document(), page.text(), selection.from, text))
            return apply(*step, Kind::typing), true;
        // Changing a list marker hangs on a single typed blank. The count of letters typed just
        // before goes along, so that the command can tell a fresh marker from an old one.
        const auto marker = text == u" " ? LineCommands::changeMarker(page.document(), page.text(), selection.from,
                                                                      moment.recent.typed)
                                         : std::nullopt;
        if (marker) return apply(*marker, Kind::typing), true;
        const auto brace = text == u"}" && !openCell() ? LineCommands::closeBrace(page.document(), page.text(), selection.from)
                                                       : std::nullopt;
        if (brace) return apply(*brace, Kind::typing), true;
    }
    if (!openCell()) return false;
    const auto cell = *openCell();
    const Range room = roomOfCell(page.document(), page.text(), cell.table, cell.row, cell.column);
    // Nothing but blanks between the caret and the end of the cell counts as the end. Further
    // inside the cell false is returned, and replaceText keeps the columns lined up.
    const bool isAtEnd = selection.isEmpty() &&
                         trimBlanks(QStringView(page.text()).sliced(selection.from, room.to - selection.from)).isEmpty();
    if (!isAtEnd) return false;
    if (text == u"|" && endCell()) return true;
    const bool keepsPipe = isLinedUp(page.document(), page.text(), cell);
    const auto step = MarkdownTables::typeInCell(page.text(), room, selection.from, fitting(text), keepsPipe);
    apply(MarkdownStep{{{step.range, step.replacement}}, {step.caret, step.caret}}, Kind::typing);
    return true;
}

QString MarkdownTextView::indentUnit() const {
    const int line = editorSelection()->head.row;
    const bool isCode = page.document().lines[size_t(line)].kind == LineKind::code;
    // Code uses the indentation found in its own block. Backspace in deleteOwn goes by the same
    // unit, so it takes back what Tab put in.
    return isCode ? codeIndent(page.document(), page.text(), line) : TextEditor::indentUnit();
}

// Whoever comes by keyboard, or wants to write, begins at what is in sight.
void MarkdownTextView::beginInSight() {
    if (!editor || editorSelection()) return;
    // The place looked up is one row below the upper edge of the view, and never above the start
    // of the text.
    const auto hit = page.at({0, std::max(0.0, scrollOrigin.y() - above + rowHeight())});
    const TextPosition at = pointed(hit.at);
    placeCaret(at.row, at.column);
}

// Where lines were deleted the caret stands in front of the next one's marks; a letter there would make text of them. An empty
// line of code may lack the indentation that keeps it in its list.
void MarkdownTextView::prepareTyping() {
    beginInSight();
    const auto selected = editorSelection();
    // While a composition is marked the selection belongs to it and must not be shifted.
    if (!selected || editor->marked) return;
    const auto& document = page.document();
    // The words that typing replaces may differ from the selection, for example where marks lie at
    // its edge. With words selected there is no caret to place, and the method ends.
    const Range selection = offsets(*selected), words = typedOver(document, page.text(), selection);
    if (words != selection) select(Selected{positionOf(words.from), positionOf(words.to)});
    if (!words.isEmpty()) return;
    const int row = selected->head.row;
    const auto& line = document.lines[size_t(row)];
    const bool isAtEnd = selected->head.column > 0 && selected->head.column == lines()[row].size();
    // Another program may have shortened the row; a letter behind its last pipe would be a further column.
    const bool isRow = line.kind == LineKind::tableHeader || line.kind == LineKind::tableRow;
    // The largest int as column asks for the last cell of the row, however many it has.
    if (isRow && !openCell() && isAtEnd)
        return enterCell(line.index, line.row, std::numeric_limits<int>::max(), true);
    // The earliest place for a letter is the start of the cell's text, or the first visible column
    // of the row. A caret before it is moved there, never backward.
    const TextPosition text = openCell() ? positionOf(openCell()->text.from) : TextPosition{row, firstVisibleColumn(row)};
    if (selected->head < text) select(Selected{text, text});
    if (document.lines[size_t(row)].kind != LineKind::code || !lines()[row].isEmpty()) return;
    if (const QString start = codeStart(document, page.text(), row); !start.isEmpty())
        edit({{row, 0}, {row, 0}, start}, Kind::typing);
}

void MarkdownTextView::insertText(QString text, std::optional<TextRange> replaced) {
    // A finished text without a range of its own replaces the composition. Taking that back first
    // restores selection and marks, so the text goes in just like typed letters.
    if (!replaced) takeBackComposed();
    // The count is worked out now and stored at the end, because the edits in between can reset
    // moment.recent.
    const int typed = moment.recent.typed + int(text.size());
    // bare says how to rebuild the marks around a place just emptied. It holds for text typed
    // right there, not for a given range or for text that brings a line break.
    const auto bare = replaced || text.contains(u'\n') ? std::nullopt : moment.recent.bare;
    if (!bare) prepareTyping();
    // Asked after prepareTyping, which may have placed the first caret.
    if (!editor) return;
    // Rebuilt marks, added lines and the text itself become one undo step, so a single undo takes
    // them back together.
    const OneStep withItsRoom(*editor);
    if (bare && !bare->pieces.empty()) apply(*bare, Kind::typing);
    // Set again after the apply, since makeRoom looks at it and then adds no further room to a
    // line that already had some.
    moment.recent.bare = bare;
    TextEditor::insertText(std::move(text), replaced);
    moment.recent.typed = typed;
}

void MarkdownTextView::setComposition(QString text, int caret, std::optional<TextRange> replaced) {
    beginInSight();
    auto begun = moment.composed;
    if (const auto selection = editorSelection(); selection && !editor->marked) {
        // At the start of a composition the selection, the number of undo steps and the whole
        // moment are noted. takeBackComposed returns to exactly this state.
        begun = std::make_shared<Composed>(Composed{*selection, editor->undoStack.size(), moment});
        // With the group closed, whatever is done for the composition becomes steps of its own.
        // Joined to earlier typing it couldn't be counted, and undoing it would take that typing
        // along.
        const bool goesOn = std::exchange(editor->groupOpen, false);
        if (!moment.recent.bare) {
            prepareTyping();
            makeRoom(text);
        }
        const auto [from, to] = std::minmax({editorSelection()->anchor, editorSelection()->head});
        // Selected words go before the composition begins, after prepareTyping may have narrowed
        // the selection. Marks that the deletion took are then rebuilt from bare.
        if (from != to) replaceText({from, to, {}}, Kind::typing);
        if (const auto bare = moment.recent.bare; bare && !bare->pieces.empty()) apply(*bare, Kind::typing);
        // No step was added, so the old group may go on. Without a selection or a held pipe there
        // is nothing to restore either, and the note is dropped.
        if (editor->undoStack.size() == begun->steps) {
            editor->groupOpen = goesOn;
            if (from == to && begun->before.heldPipe.isEmpty()) begun.reset();
        }
    }
    // An emptied composition that began at a plain caret leaves nothing behind: the room made for
    // it is undone below. One that began over a selection isn't undone here.
    const bool isGivenUp = text.isEmpty() && begun && begun->selection.anchor == begun->selection.head;
    const Recent before = moment.recent;           // holds until it is known what becomes of the composition
    TextEditor::setComposition(std::move(text), caret, replaced);
    moment.recent = before;
    moment.composed = std::move(begun);
    if (isGivenUp) takeBackComposed();
}

// What was composed comes in as if it had been typed: over the selection, with its marks, as one step.
void MarkdownTextView::takeBackComposed() {
    // The note is taken out first, so the undo calls below can't meet it again. If 5 steps were
    // noted and 7 are there now, two are undone.
    const auto composed = std::exchange(moment.composed, {});
    if (!composed) return;
    for (auto steps = editor->undoStack.size(); steps > composed->steps; --steps) undo();
    select(composed->selection);
    // The whole moment comes back, with a held pipe or bare marks. The reveal is updated last,
    // when text, selection and moment agree again.
    moment = composed->before;
    moment.composed.reset();
    updateReveal();
}

// ---------------------------------------------------------------------------------------------------- Deleting and replacing

// The pipes of a cell; the indentation by which a line of code belongs to its list, though the line before may have had none.
QString MarkdownTextView::keptAround(const Range& gone) const {
    // In a cell only a deletion that stays inside it has pipes to keep; one that reaches beyond
    // gets nothing back.
    if (openCell()) return isInCell(gone) ? pipesOfEmptied(page.document(), page.text(), *openCell(), gone) : QString();
    const TextPosition from = positionOf(gone.from), to = positionOf(gone.to);
    const auto isCodeLine = [&](int row) { return page.document().lines[size_t(row)].kind == LineKind::code; };
    const bool isCode = isCodeLine(from.row) && isCodeLine(to.row);
    // If an empty line of code is joined with the next, "  foo", and the deletion ends at column
    // 2, foo would stand at the margin and fall out of its list. codeStart gives the indentation
    // to put back.
    const bool isBare = lines()[from.row].isEmpty() && to.column >= firstVisibleColumn(to.row) && to.column > 0;
    const bool hasRest = to.column < lines()[to.row].size();
    return isCode && isBare && hasRest ? codeStart(page.document(), page.text(), from.row) : QString();
}

// True means that the text was changed. False tells deleteOwn that there was nothing to delete,
// and it moves the caret on instead.
bool MarkdownTextView::replaceText(const EditorSession::Edit& change, Kind kind) {
    const Range gone = offsets({change.from, change.to});
    // In a table whose pipes are lined up, the change is turned into one that keeps them so, which
    // can touch more than the given range.
    const bool staysInPlace = isInCell(gone) && isLinedUp(page.document(), page.text(), *openCell());
    if (gone.isEmpty()) {
        if (!staysInPlace) return TextEditor::replaceText(change, kind);
        const bool goesOn = kind == Kind::typing && moment.recent.typed > 0;
        const auto steps = editor->undoStack.size();
        apply(linedUp(page.document(), page.text(), *openCell(), MarkdownStep::replacing(gone, change.text)), kind);
        // Such steps can have several pieces and then carry no kind, so they wouldn't join by
        // themselves. Uniting them here keeps running text one undo step, and the count makes sure
        // that there is a new step to unite.
        if (goesOn && editor->undoStack.size() > steps) editor->uniteLastSteps();
        return true;
    }
    MarkdownStep step = Deletion::replaceWords(page.document(), page.text(), gone, change.text);
    if (change.text.isEmpty()) {
        const Range taken = openCell() && !step.pieces.empty() ? step.pieces.front().range : gone;         // with emptied marks
        if (const QString kept = keptAround(taken); !kept.isEmpty()) step = MarkdownStep::replacing(taken, kept);
    }
    Recent next;
    // Nothing can be removed, but what was selected is still noted as taken, with a step that has
    // no pieces and leads back to the old selection.
    if (step.pieces.empty()) {
        next.taken = copied(change.from, change.to);
        next.back = MarkdownStep{{}, gone};
        moment.recent = std::move(next);
        return false;
    }
    // The first piece is copied out, since step itself is replaced or moved from below. isBare
    // holds when just the asked range goes and nothing takes its place, so no marks went with it.
    const auto [range, words] = step.pieces.front();
    const bool isBare = words.isEmpty() && range.length() == gone.length();
    if (staysInPlace) step = linedUp(page.document(), page.text(), *openCell(), std::move(step));
    // Only a deletion within one row prepares for a letter in its place. An empty step says that
    // nothing has to be rebuilt; otherwise roomForLetter works out the marks.
    if (change.from.row == change.to.row && change.text.isEmpty()) {
        next.bare = isBare ? MarkdownStep() : roomForLetter(page.document(), page.text(), gone, step);
    }
    if (kind == Kind::other) {
        next.taken = copied(change.from, change.to);
        // The way back is worked out from the text before the change, so this must come before
        // apply.
        next.back = step.undone(page.text());
        next.back->selection = {gone.to, gone.to};
    }
    apply(step, kind);
    // Stored after apply, so that the record describes this change and isn't overwritten by the
    // edit itself.
    moment.recent = std::move(next);
    return true;
}

// Of several letters deleted in a row, each goes where the last one stood, though a blank there has moved out of its marks since.
void MarkdownTextView::goOnDeleting(bool isForward) {
    const auto bare = moment.recent.bare;
    if (!bare || bare->pieces.empty()) return;
    const QString& text = page.text();
    const QString before = bare->appliedTo(text);
    // Both are indexes of the character to be deleted: the one before the caret for Backspace, the
    // one behind it for Delete.
    const int now = page.offset(place(editorSelection()->head)) - !isForward, then = bare->selection.from - !isForward;
    const bool isInside = now >= 0 && then >= 0 && now < text.size() && then < before.size();
    // Deleting the b of "**a b**" leaves "**a** " with the caret at 6, and bare would give "**a
    // **" with the caret at 4. The characters before them, at 5 and 3, are both blanks, so the
    // marks are put back before that blank goes.
    if (isInside && text[now] == u' ' && before[then] == u' ') apply(*bare, Kind::deleting);
}

// Nothing can be joined with a table, code or a drawing: the caret goes there.
bool MarkdownTextView::stepBeyond(bool isForward) {
    const auto& document = page.document();
    const auto& all = document.lines;
    const TextPosition head = editorSelection()->head;
    const auto isSkipped = [&](int row) {
        const LineKind kind = all[size_t(row)].kind;
        const bool isEmpty = kind == LineKind::blank && document.prefixes(row).empty();
        // On the way lie empty lines and the fence line met first in that direction. A blank line
        // with prefixes, as in a quote, isn't skipped.
        return isEmpty || kind == (isForward ? LineKind::fenceOpen : LineKind::fenceClose);
    };
    const auto& line = all[size_t(head.row)];
    using Flavor = MarkdownDocument::CodeBlock::Flavor;
    // In code that isn't of the indented flavor the caret stays where it is.
    if (line.kind == LineKind::code && document.codeBlocks[size_t(line.index)].flavor != Flavor::indented) return false;
    const int way = isForward ? 1 : -1, count = int(all.size());
    int row = head.row + way;
    while (row >= 0 && row < count && isSkipped(row)) row += way;
    if (row < 0 || row >= count) return false;
    // Forward the caret lands at the first words of the line found, backward at its end.
    return moveCaret(settled(isForward ? wordsOf(row) : CaretSteps::lineEnd(lines(), {row, 0}), head), false), true;
}

// Backspace, Delete and the like beside a caret.
std::optional<bool> MarkdownTextView::deleteOwn(Edit command) {
    const auto& document = page.document();
    const QString& text = page.text();
    const TextPosition head = editorSelection()->head;
    const int caret = page.offset(place(head));
    const bool isForward = command == Edit::DeleteForward || command == Edit::DeleteWordForward;
    const auto reach = command == Edit::DeleteBackward || command == Edit::DeleteForward ? Deletion::Reach::letter
                                                                                         : Deletion::Reach::word;
    // Whole lines and their markers come before letters: Backspace behind a marker is about the
    // marker, and Delete on an empty line is about that line.
    const auto lineStep = isForward ? LineCommands::deleteEmptyLine(document, text, caret)
                                    : LineCommands::deleteMarker(document, text, caret);
    if (lineStep) {
        MarkdownStep step = Deletion::apart(document, text, *lineStep);
        // A mark goes in any case: what stands right below a quote's text may become the table that it looks like.
        if (step.pieces.empty() && !isForward) step = *lineStep;
        if (step.pieces.empty()) return stepBeyond(isForward);
        return apply(step), true;
    }
    if (!isForward && reach == Deletion::Reach::letter) {
        if (document.lines[size_t(head.row)].kind == LineKind::code) {
            const int edge = std::min(firstVisibleColumn(head.row), head.column);                  // of the code, in a list
            // The indentation of the list is cut off before the stops are counted. With 2 columns
            // of it, a caret at 10 and a unit of 4, the code's own column 8 goes back to 4, so the
            // line is deleted back to column 6.
            const auto stop = CaretSteps::indentBefore({lines()[head.row].sliced(edge)}, {0, head.column - edge}, indentUnit());
            if (head.column > edge) return deleteTo({head.row, edge + stop.column});
        }
    }
    // Backspace right behind a table enters its cell first, and from there the command is one of
    // the cell.
    if (!isForward && enterCellBefore(caret)) return cellCommand(command, false);
    const Range gone = isForward ? Deletion::behind(document, text, caret, reach)
                                 : Deletion::before(document, text, caret, reach);
    // Right after typing, Backspace takes one letter even where deleting would normally take a
    // whole piece of markup, so a slip doesn't cost all that was written.
    const bool isWritten = moment.recent.typed > 0 && !isForward && reach == Deletion::Reach::letter;
    if (const TextPosition letter = CaretSteps::before(lines(), head); isWritten && positionOf(gone.from) < letter)
        return edit({letter, head, {}}, Kind::deleting), true;                 // a slip in what has become a picture
    if (gone.isEmpty()) return false;
    return replaceText({positionOf(gone.from), positionOf(gone.to), {}}, Kind::deleting) || stepBeyond(isForward);
}

// ---------------------------------------------------------------------------------------------------- Commands

std::optional<bool> MarkdownTextView::ownCommand(Edit command, bool extend) {
    // An empty result means that the command isn't handled here, true that it was, and false that
    // it was met but did nothing.
    const auto [anchor, head] = *editorSelection();
    const bool isCaret = anchor == head;
    if (moment.besideTable != Beside::none) {
        const bool isBelow = moment.besideTable == Beside::below;
        // Beside a table the caret has no line of its own yet. Steps toward the table, Backspace
        // and Cancel just give up that place, and the text stays unchanged.
        const bool goesBack = command == (isBelow ? Edit::MoveUp : Edit::MoveDown) ||
                              command == (isBelow ? Edit::MoveLeft : Edit::MoveRight);
        if (goesBack || command == Edit::DeleteBackward || command == Edit::Cancel) {
            moment.besideTable = Beside::none;
            updateReveal();
            restCaret();
            return true;
        }
        if (command == Edit::InsertNewline || command == Edit::InsertLineBreak) return makeRoom({}), true;
        // Going to the far end of the text past the table works as usual, so the place is given up
        // and the command goes on below. Other commands do nothing here.
        if (command != (isBelow ? Edit::MoveToStart : Edit::MoveToEnd)) return false;
        moment.besideTable = Beside::none;
    }
    if (command == Edit::MoveToLineStart || command == Edit::MoveToLineEnd)
        return moveInRow(command == Edit::MoveToLineEnd, extend);
    // Asked before the commands of cells, so that an arrow key can leave the table instead of
    // being handled inside the cell.
    if ((command == Edit::MoveDown || command == Edit::MoveUp) && !extend && isCaret) {
        if (leaveTableRow(command == Edit::MoveDown ? 1 : -1)) return true;
    }
    const bool isBackspace = command == Edit::DeleteBackward || command == Edit::DeleteWordBackward;
    const bool isDelete = command == Edit::DeleteForward || command == Edit::DeleteWordForward;
    if (isCaret && (isBackspace || isDelete)) {
        // It lasts until the return, so marks put back by goOnDeleting and the deletion itself are
        // undone together.
        const OneStep withItsBlank(*editor);
        goOnDeleting(isDelete);
        return openCell() ? cellCommand(command, false) : deleteOwn(command);
    }
    if (openCell()) return cellCommand(command, extend);

    const auto& document = page.document();
    const Range selection = offsets({anchor, head});
    // Turns a step into the answer of this method: no step leaves the command to others, and a
    // step without pieces is met but changes nothing.
    const auto run = [&](const std::optional<MarkdownStep>& step) -> std::optional<bool> {
        if (!step) return {};
        if (step->pieces.empty()) return false;
        return apply(*step), true;
    };
    switch (command) {
        case Edit::InsertNewline:
        case Edit::InsertLineBreak:
            return apply(LineCommands::lineBreak(document, page.text(), selection, command == Edit::InsertLineBreak)), true;
        case Edit::InsertTab: return run(LineCommands::indent(document, page.text(), selection));
        // Unlike Tab, Backtab is never passed on: without a step the answer is false.
        case Edit::InsertBacktab: return run(LineCommands::outdent(document, page.text(), selection)).value_or(false);
        case Edit::MoveToStart:
        case Edit::MoveToParagraphStart: {
            // At or before the first words of a line, the start of the paragraph above is meant,
            // so pressing again climbs line by line and stops at row 0.
            const int line = command == Edit::MoveToStart ? 0 : head > wordsOf(head.row) ? head.row
                                                                                         : std::max(0, head.row - 1);
            return moveCaret(settled({line, 0}, {int(lines().size()), 0}), extend), true;
        }
        case Edit::MoveToEnd: return moveCaret(CaretSteps::endOfText(lines()), extend), true;
        case Edit::MoveLeft:
        case Edit::MoveRight:
        case Edit::MoveWordLeft:
        case Edit::MoveWordRight: {
            // Stepping over marks matters when a selection grows. A plain move goes straight to
            // stepOverWord, and without a target from either the usual movement applies.
            auto target = extend ? stepOverMarks(command) : std::nullopt;
            if (!target) target = stepOverWord(command);
            if (target) moveCaret(settled(*target, head), extend);
            return target ? std::optional(true) : std::nullopt;
        }
        default: return {};
    }
}

void MarkdownTextView::leave() {
    if (onExit) onExit();
}

bool MarkdownTextView::claims(const Chord& chord) const {
    // Command-B and Command-I are claimed only while there is a selection to work on; without one
    // they stay free for others.
    const bool isEmphasis = chord.mods == Mods(Mod::Command) && (chord.key == u"b" || chord.key == u"i");
    return TextEditor::claims(chord) || (isEmphasis && editorSelection());
}

bool MarkdownTextView::ownKey(const InputEvent& event) {
    const auto chord = chordOf(event);
    // A page is the height less two rows, so some lines stay in sight: 600 with rows of 24 gives
    // 552. In a very low view it is still one row.
    const double line = rowHeight(), seen = std::max(height() - 2 * line, line), y = scrollOrigin.y();
    const auto glideTo = [this](double to) { return pane.scrollToY(to, true), true; };
    // Space turns pages alone or with Shift, which reverses the way. Another modifier makes it an
    // ordinary key.
    const bool isTurningPages = event.key == Key::Space && !(event.mods & ~Mods(Mod::Shift));
    if ((!editor || editor->isReading) && isTurningPages) return glideTo(event.mods & Mod::Shift ? y - seen : y + seen);
    // While the text is edited the scrolling keys below aren't reached. The caret is placed first,
    // since toggleEmphasis does nothing without a selection.
    if (editor && !scrollsByArrows(event)) {
        beginInSight();
        using Style = MarkdownDocument::Span::Style;
        // The modifiers must be Command alone, so Shift-Command-B, for one, isn't taken for bold.
        if (!chord || chord->mods != Mods(Mod::Command)) return false;
        if (chord->key == u"b") return toggleEmphasis(Style::strong), true;
        if (chord->key == u"i") return toggleEmphasis(Style::emphasis), true;
        // The same command as "Insert Row Below" in the menu, and only inside an open cell;
        // elsewhere the key is left to others.
        if (event.key == Key::Return && openCell()) return run(TableCommand::insertRowBelow), true;
        return false;
    }
    const bool isFar = event.mods & Mod::Command;
    switch (event.key) {
        case Key::PageUp: return glideTo(y - seen);
        case Key::PageDown: return glideTo(y + seen);
        case Key::Home: return glideTo(0);
        case Key::End: return glideTo(everywhere);
        case Key::Up: return isFar ? glideTo(0) : (pane.scrollBy({0, -3 * line}), true);
        case Key::Down: return isFar ? glideTo(everywhere) : (pane.scrollBy({0, 3 * line}), true);
        case Key::Escape: return leave(), true;
        default: return false;
    }
}

}  // namespace qorv
