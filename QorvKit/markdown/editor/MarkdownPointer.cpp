// What the pointer does in the live view, and what is pasted or dropped into it.

#include "editing/WordRange.h"
#include "markdown/PastedPictures.h"
#include "markdown/editor/Emphasis.h"
#include "markdown/editor/LineStarts.h"
#include "markdown/editor/MarkdownView.h"
#include "markdown/editor/PastedLines.h"
#include "platform/files/paths.h"
#include "platform/input/clipboard.h"
#include "platform/input/drag.h"
#include "platform/tasks/tasks.h"
#include "platform/windows/focus.h"

#include <QContextMenuEvent>
#include <QDragEnterEvent>
#include <QMimeData>
#include <QMouseEvent>

#include <algorithm>

namespace qorv {

namespace {

using namespace std::chrono_literals;

// The first caps how far one step scrolls while the pointer is held outside the view; the second
// is how far a pressed selection must be moved before it is lifted.
constexpr double fastestDrag = 60, leastDrag = 5;

// all_of is true for an empty list, so no files at all must be ruled out first.
bool arePictures(const QStringList& files) { return !files.isEmpty() && std::ranges::all_of(files, isPictureName); }

}  // namespace

// ---------------------------------------------------------------------------------------------------- What lies where

std::optional<QString> MarkdownTextView::linkAt(QPointF point) const {
    // There may be no text under the point at all, which is different from text without a link;
    // both give nullopt.
    const TextLook* look = page.lookAt(inColumn(point));
    return look && !look->link.isEmpty() ? std::optional(look->link) : std::nullopt;
}

// Boxes can be ticked only where there is an editor. Heights outside the text are turned away
// before a line is looked up. The box takes clicks from 3 around it, and it must be tested for
// being empty before it is widened, or lines without a task would get a box of 6 by 6 at the
// corner of the column.
std::optional<int> MarkdownTextView::taskAt(QPointF point) const {
    const QPointF at = inColumn(point);
    if (!editor || at.y() < 0 || at.y() >= page.stack().height()) return {};
    const int line = page.stack().lineAt(at.y());
    const QRectF box = MarkdownPainter::taskBox(page, line);
    return !box.isEmpty() && box.adjusted(-3, -3, 3, 3).contains(at) ? std::optional(line) : std::nullopt;
}

// No point means that the pointer has left. The view is painted again only if another bar, or
// none, is now under the pointer.
void MarkdownTextView::updateHover(std::optional<QPointF> point) {
    const auto below = point ? barAt(*point) : std::nullopt;
    const auto hot = below ? std::optional(below->way) : std::nullopt;
    if (std::exchange(hotBar, hot) != hot) update();
    if (!point) return qorv::setCursor(this, Cursor::Arrow);
    const auto* event = currentEvent();
    // Where the text is only read, a plain click opens a link. In an editor it sets the caret, so
    // the hand shows just while Command is held, as press() demands it as well.
    const bool opensLinks = !editor || (event && event->mods & Mod::Command);
    const bool isTarget = taskAt(*point) || (opensLinks && linkAt(*point));
    qorv::setCursor(this, hot ? Cursor::Arrow : isTarget ? Cursor::Hand : Cursor::Text);
}

std::optional<MarkdownTextView::Bar> MarkdownTextView::barAt(QPointF point) const {
    // Where the two tracks cross, the vertical bar wins.
    for (const auto way : {Qt::Vertical, Qt::Horizontal}) {
        const auto found = bar(way);
        if (found && found->track.contains(point)) return found;
    }
    return {};
}

// ---------------------------------------------------------------------------------------------------- Press, drag, release

void MarkdownTextView::mousePressEvent(QMouseEvent* event) {
    // The middle button puts the caret where it was clicked and pastes the selection there. Tasks,
    // and links in a text to be read, are left alone.
    if (event->button() == Qt::MiddleButton) {
        const QPointF point = event->position();
        if (taskAt(point) || (!editor && linkAt(point))) return;
        press(point, 1, {});
        // Must be read before settleClick(), which sets the gesture back to none. A press on a bar
        // or within the selection has another gesture and pastes nothing.
        const bool isInText = gesture == Gesture::selecting;
        settleClick();
        if (isInText) pasteSelection();
        return;
    }
    if (event->button() != Qt::LeftButton) return;
    press(event->position(), clicksOf(*event), modsOf(event->modifiers()));
}

void MarkdownTextView::mouseMoveEvent(QMouseEvent* event) {
    if (event->buttons() & Qt::LeftButton) return drag(event->position());
    updateHover(event->position());
}

void MarkdownTextView::mouseReleaseEvent(QMouseEvent* event) {
    if (event->button() != Qt::LeftButton) return;
    // The press within the selection was put off, as it could have become a drag. The selection
    // has to go first, or press() would find the point inside it and begin to carry again.
    if (gesture == Gesture::carrying) {            // it was only clicked
        selectRead({});
        press(event->position(), 1, {});
    }
    // In a text to be read a click follows a link, but a drag over it selects its words.
    const bool isClick = !editor && gesture == Gesture::selecting && !hasSelectedText();
    // Looked up before settleClick(), which updates what is revealed and so may move other words
    // below the pointer.
    const auto link = isClick ? linkAt(event->position()) : std::nullopt;
    settleClick();
    if (link && onOpenLink) return onOpenLink(*link);
    offerSelection();
    updateHover(event->position());
}

void MarkdownTextView::leaveEvent(QEvent*) { updateHover({}); }

// Begins one of the gestures that drag() continues and settleClick() ends. What lies on top is
// asked first: the bars, then a task, then a link, then the text. Ticking a task or opening a link
// is done at once and begins no gesture.
void MarkdownTextView::press(QPointF point, int clicks, Mods mods) {
    held.emplace([this](bool released) {           // by Escape, or another window has come to the front
        if (!released) settleClick();
    });
    if (const auto below = barAt(point)) {
        const bool isOnThumb = below->thumb.adjusted(-3, -3, 3, 3).contains(point);
        // Beside the thumb, the track acts as if the thumb were held by its middle. With a thumb
        // from 100 to 140 and a press at 300, heldAt is 20 and the thumb jumps to begin at 280.
        const QPointF onThumb = (isOnThumb ? point : below->thumb.center()) - below->thumb.topLeft();
        heldAt = below->way == Qt::Vertical ? onThumb.y() : onThumb.x();
        hotBar = below->way;
        gesture = Gesture::scrolling;
        return drag(point);
    }
    if (const auto line = taskAt(point)) return toggleTask(*line);
    if (const auto link = editor && mods & Mod::Command ? linkAt(point) : std::nullopt) {
        if (onOpenLink) onOpenLink(*link);
        return;
    }

    const auto before = selected();
    const auto hit = page.at(inColumn(point));
    const TextPosition at = pointed(hit.at);
    // Only a plain single click strictly inside the selection can lift it. At either edge it sets
    // the caret as elsewhere.
    if (clicks == 1 && mods == Mods() && before && std::min(before->anchor, before->head) < at &&
        at < std::max(before->anchor, before->head)) {
        gesture = Gesture::carrying;
        liftedAt = point;
        return giveFocus(this);
    }
    commitMarkedText();
    // Closes the group of edits, so that what is typed after the click is not joined to what was
    // typed before.
    if (editor) editor->groupOpen = false;
    goalX.reset();
    gesture = Gesture::selecting;                  // nothing moves below the pointer while it is held
    giveFocus(this);
    beginEditing();
    // After the first click the text may have moved aside for marks that now show, or closed up where they are gone.
    if (clicks == 1) pressedCharacter = page.characterAt(inColumn(point)).value_or(place(at));
    // The second and third clicks use the character remembered from the first, since the text may
    // have moved since then. The edits in between may have removed that line, hence the test.
    if (clicks >= 2 && pressedCharacter.line < lines().size()) {
        const auto below = pressedCharacter;
        const QString& text = lines()[below.line];
        // Two clicks take the word, three or more the line from its first visible column, without
        // the marks in front.
        const auto [from, to] = clicks == 2 ? wordRange(text, below.column)
                                            : std::pair(firstVisibleColumn(below.line), int(text.size()));
        selectRead({{below.line, from}, {below.line, to}});
    } else {
        // With Shift the old anchor stays and the selection reaches to the new place; otherwise
        // both ends meet there.
        selectRead(mods & Mod::Shift && before ? grown({before->anchor, at}) : Selected{at, at});
        moment.atRowEnd = hit.atRowEnd;
        if (const auto table = page.tableAt(inColumn(point)); table && editor && mods == Mods()) {
            const auto [row, column] = table->table->placeAt(inColumn(point) - table->corner);
            const auto& cells = page.document().tables[size_t(table->index)];
            // A row may have fewer cells written than the table has columns. A click in one of the
            // missing ones has no place in the text and is handled on its own.
            if (column >= int(page.document().cells(cells, row).size())) enterUnwritten(table->index, row, column);
        }
    }
    // Taken from the selection and not from the point, so that a drag after Shift goes on from the
    // old anchor.
    pressedAt = selected()->anchor;
}

void MarkdownTextView::drag(QPointF point) {
    if (gesture == Gesture::scrolling) {
        // The bar is asked for afresh at every move, because its scale can change while it is
        // held. The scale turns a way along the track into one through the text.
        const auto held = hotBar ? bar(*hotBar) : std::nullopt;
        if (held && held->way == Qt::Vertical) pane.scrollToY((point.y() - heldAt) * held->scale, false);
        if (held && held->way == Qt::Horizontal) pane.scrollToX((point.x() - heldAt) * held->scale);
        return;
    }
    // The way is counted across plus down, so 3 to the right and 2 down are enough. The gesture
    // and the hold are given up before the drag of the selection takes over.
    if (gesture == Gesture::carrying && (point - liftedAt).manhattanLength() >= leastDrag) {
        gesture = Gesture::none;
        held.reset();
        return dragSelection();
    }
    if (gesture != Gesture::selecting || !selected()) return;
    // Negative above the view, positive below it and 0 inside: in a view 400 high, 430 gives 30,
    // and -90 is cut to a step of -60.
    const double beyond = point.y() < 0 ? point.y() : std::max(point.y() - height(), 0.0);
    if (beyond != 0) pane.scrollBy({0, std::clamp(beyond, -fastestDrag, fastestDrag)});
    // Calls itself again with the same point every 50 ms, so scrolling goes on without a move of
    // the mouse. Back inside, an empty timer takes the place of the running one.
    dragAgain = beyond != 0 ? after(50ms, [this, point] { drag(point); }) : Timer();       // while the pointer rests out there
    const auto hit = page.at(inColumn(point));
    selectRead(grown({pressedAt, settled({hit.at.line, hit.at.column}, pressedAt)}));
}

// Ends a gesture, by a release as well as by a lost hold. After scrolling a repaint is enough.
// Otherwise marks are shown or hidden only now, as the text had to keep still under the pointer,
// and an empty selection in a text to be read is dropped.
void MarkdownTextView::settleClick() {
    dragAgain.stop();
    if (std::exchange(gesture, Gesture::none) == Gesture::scrolling) return update();
    if (!editor && readSelection && readSelection->anchor == readSelection->head) readSelection.reset();
    updateReveal();
    restCaret();
}

// The caret stays where it is, or away.
void MarkdownTextView::toggleTask(int line) {
    // Changes the first box among the line's prefixes and stops. The box is the offset of its
    // opening bracket: at 10, the character from 11 to 12 is replaced. One character takes the
    // place of one, so the old selection still fits afterwards.
    for (const auto& prefix : page.document().prefixes(line)) {
        if (prefix.box < 0) continue;
        const auto before = editor->selection;
        const TextPosition from = positionOf(prefix.box + 1), to = positionOf(prefix.box + 2);
        editor->groupOpen = false;
        editor->change(line, [&] {
            const auto outcome = editor->edit({from, to, prefix.isChecked ? u" "_qs : u"x"_qs}, EditorSession::Kind::other,
                                              before.value_or(Selected{from, from}));
            editor->selection = before;
            return Outcomes{outcome};
        });
        return;
    }
}

void MarkdownTextView::contextMenuEvent(QContextMenuEvent* event) {
    const bool isFromKey = event->reason() == QContextMenuEvent::Keyboard;
    // The menu key has no point of its own, so the menu opens at the caret if there is one.
    const QPointF point = isFromKey && editorSelection() ? caretRect().center() : event->pos();
    const bool isEditing = editorSelection() || page.tableAt(inColumn(point));
    const bool isOnText = !linkAt(point) && !taskAt(point) && !barAt(point);
    // A click outside a selection moves the caret first; with words selected they stay so, as the
    // commands are meant for them.
    if (!isFromKey && editor && isEditing && isOnText && !hasSelectedText()) {
        press(point, 1, {});                       // the commands are about what was clicked, not about a cell elsewhere
        settleClick();
    }
    popUp(contextMenu(isFromKey ? std::nullopt : std::optional(point)), this, point);
}

// ---------------------------------------------------------------------------------------------------- Pictures and links

bool MarkdownTextView::canPerform(StandardEdit command) const {
    // A clipboard that holds just pictures has no text, so they are asked for here before the
    // general answer.
    const bool pastesPictures = command == StandardEdit::Paste && editorSelection() && (hasImage() || !pastedFiles().isEmpty());
    return pastesPictures || TextEditor::canPerform(command);
}

// Pictures need a folder to be put into, so without one nothing is taken here. A bare image counts
// only if there are neither files nor text beside it; false means that the clipboard still has to
// be pasted in another way.
bool MarkdownTextView::pasteOwn() {
    const QStringList files = pastedFiles();
    if (page.boxes.images.source.folder != Location()) {
        if (arePictures(files)) return insertPictures(files, {}, {}), true;
        if (const auto png = files.isEmpty() && !hasText() ? pastedImage() : std::nullopt)
            return insertPictures({}, png, {}), true;
    }
    return false;
}

// A line that was copied without a selection goes in above the caret's, which stays on its text.
bool MarkdownTextView::bringIn(const QString& pasted) {
    // Done before the comparisons below, which would fail on the other line ends.
    const QString text = QString(pasted).replace("\r\n", "\n");            // other systems' programs copy them
    // If the text is the very one last taken out, the step kept for it puts it back instead of a
    // new paste.
    if (moment.recent.back && text == moment.recent.taken) return apply(MarkdownStep(*moment.recent.back)), true;
    const OneStep withItsRoom(*editor);
    if (!text.contains(u'\n')) prepareTyping();
    makeRoom(text);
    const auto& document = page.document();
    // Document and text are looked up only after prepareTyping() and makeRoom(), which may change
    // them; offsets from before would no longer fit.
    const QString& all = page.text();
    const Range selection = offsets(*editorSelection());
    if (const auto link = Emphasis::link(document, all, selection, text)) return apply(*link), true;
    const int caret = selection.from, lineStart = document.lines[size_t(document.lineIndex(caret))].range.from;
    if (text == lineClipboard && selection.isEmpty()) {
        MarkdownStep step = pastedLines(document, all, {lineStart, lineStart}, text);
        // The caret is carried along with its text: if 8 characters go in at the start of the
        // line, a caret at 25 ends up at 33.
        const int moved = placeAfter(step.pieces, caret);
        step.selection = {moved, moved};
        return apply(step), true;
    }
    // Text of several lines at the very start of a line is not tried as table rows. In an open
    // cell, false leaves the paste to the caller.
    if (caret > lineStart || !text.contains(u'\n')) {           // else it stands where lines were cut out
        if (const auto rows = selection.isEmpty() ? pastedRows(document, all, caret, text) : std::nullopt)
            return apply(*rows), true;
        if (openCell()) return false;
    }
    // In front of a line's marks: the last one would make text of them.
    const bool isBeforeMarks = caret == lineStart && firstVisibleColumn(editorSelection()->head.row) > 0;
    if (selection.isEmpty() && isBeforeMarks && !text.endsWith(u'\n')) {
        // The added line break keeps the marks at the start of a line of their own. The caret goes
        // one back, to stand behind the pasted words and before that break.
        MarkdownStep step = pastedLines(document, all, selection, text + u'\n');
        step.selection = {step.selection.to - 1, step.selection.to - 1};
        return apply(step), true;
    }
    const Range place = text.endsWith(u'\n') ? selection : typedOver(document, all, selection);
    if (!place.isEmpty() && !text.contains(u'\n'))
        return replaceText({positionOf(place.from), positionOf(place.to), text}, EditorSession::Kind::other), true;
    const MarkdownStep deletion = Deletion::replaceWords(document, all, place, {});
    if (deletion.pieces.empty()) return apply(pastedLines(document, all, selection, text)), true;
    // Deleting and pasting are first worked out on a copy, because pastedLines needs a document as
    // it is after the deletion. The two are then folded into one step against the real text.
    const QString rest = deletion.appliedTo(all);
    const MarkdownStep step = pastedLines(MarkdownDocument(rest), rest, deletion.selection, text);
    return apply(MarkdownStep::between(all, step.appliedTo(rest), step.selection)), true;
}

// Copying them may take a while; they come in where the selection is by then, or the place of the drop.
void MarkdownTextView::insertPictures(const QStringList& files, const std::optional<QByteArray>& png, std::optional<int> at) {
    // The view can be gone by the time the copying is done. This pointer turns null then and is
    // tested before any member is touched.
    const QPointer<QWidget> view(this);
    spawn(std::weak_ptr(editor), [=, this, session = editor.get(), source = page.boxes.images.source]() -> Task<> {
        const auto links = co_await background(
            [=] { return markdownImageLinks(files, png, source.folder, source.root, QDateTime::currentDateTime()); });
        if (!view) co_return;
        if (!links.problem.isEmpty() && onProblem) onProblem(links.problem);
        // If another text was opened meanwhile, the links are not put into it.
        if (links.text.isEmpty() || editor.get() != session || !editorSelection()) co_return;
        // The place of a drop is an offset from before the wait, so it is cut to the present
        // length: 120 in a text that is now 90 long becomes 90.
        const Range range = at ? Range{std::min(*at, int(page.text().size())), std::min(*at, int(page.text().size()))}
                               : offsets(*editorSelection());
        apply(MarkdownStep::replacing(range, fitting(links.text)));
        for (const QString& picture : links.placed)
            placedPictures().append({session->root, session->path, relativePath(picture, standardPath(session->root.path()))});
    });
}

// Files have a text as well, their address on this machine. Other files than pictures are for the window, which adds folders.
void MarkdownTextView::dragEnterEvent(QDragEnterEvent* event) {
    // Files that are not all pictures are not accepted, even though they carry a text.
    const QStringList files = droppedFiles(event->mimeData());
    const bool takesPictures = page.boxes.images.source.folder != Location() && arePictures(files);
    const bool isText = files.isEmpty() && event->mimeData()->hasText();
    if (editor && (takesPictures || isText)) takeCopy(*event);
}

void MarkdownTextView::dragMoveEvent(QDragMoveEvent* event) { takeCopy(*event); }

void MarkdownTextView::dropEvent(QDropEvent* event) {
    // The place is found before the view takes the focus, which may move the text.
    const auto hit = page.at(inColumn(event->position()));
    const TextPosition at = pointed(hit.at);
    giveFocus(this);
    takeCopy(*event);
    // insertPictures() gives up if there is no selection when the copying ends, so a caret is set
    // even though the place is passed on by itself.
    if (!editorSelection()) placeCaret(at.row, at.column);
    const QStringList files = droppedFiles(event->mimeData());
    if (arePictures(files)) insertPictures(files, {}, page.offset(place(at)));
    else dropText(event->mimeData()->text(), at, event->modifiers() & Qt::ControlModifier);
}

}  // namespace qorv
