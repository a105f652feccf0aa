// From change to change, and on into the neighbouring files.

#include "canvas/CodeScrollContainer.h"
#include "markdown/editor/MarkdownView.h"
#include "model/MarkdownPanes.h"
#include "model/ReadingPlaces.h"
#include "model/ViewerModel.h"
#include "platform/input/keys.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "settings/ToolSettings.h"
#include "view/access.h"

namespace qorv {

namespace {

constexpr double secondPress = 3;                  // seconds

}  // namespace

void ViewerModel::stepDifference(int direction) {
    if (const auto hunk = nextChange(direction)) {
        armed.reset();
        focusChange(*hunk);
    } else {
        stepPastEdge(direction);
    }
}

// The next change, counted from the one that was reached. Once that is out of sight, however that came, counted from what is in
// sight, where no change is passed over.
std::optional<int> ViewerModel::nextChange(int direction) const {
    if (!container || !*document || !document->isText() || document->hunks.isEmpty()) return {};
    const int count = int(document->hunks.size());
    if (hasOnlyNewChanges) return direction > 0 ? 0 : count - 1;
    const CodeCanvasView& canvas = *container->canvas;
    auto* text = markdown->textAlone();
    const auto rowOf = [&](int hunk) { return canvas.hunkRows.value(hunk); };
    const auto isInSight = [&](int hunk) {
        if (!text) return container->isRowVisible(rowOf(hunk), 0, 1);
        const QRectF start = text->frameOf({document->hunks[hunk].rightStart, 0});
        return start.top() >= 0 && start.bottom() <= text->height();
    };
    // The view may still be gliding there when the next key comes.
    const bool hasStayed = !detachedFromFocus && placeLookedAt().line == std::min(focusedLine, document->right->lineCount() - 1);
    if (*focusedHunk && (hasStayed || isInSight(**focusedHunk))) {
        const int next = **focusedHunk + direction;
        return next >= 0 && next < count ? std::optional(next) : std::nullopt;
    }
    const int top = text ? canvas.rowOfLine(text->topVisibleLine().first, Side::right) : topRow();
    if (direction > 0) {
        for (int hunk = 0; hunk < count; ++hunk) {
            const bool isLeft = hunk == focusedHunk.peek() && rowOf(hunk) == top;          // its first row is half cut off
            if (rowOf(hunk) >= top && !isLeft) return hunk;
        }
    } else {
        for (int hunk = count - 1; hunk >= 0; --hunk) {
            if (rowOf(hunk) < top || isInSight(hunk)) return hunk;
        }
    }
    return {};
}

static QString toldTick(Inclusion tick) {
    switch (tick) {
        case Inclusion::on: return say("ticked", "已勾选");
        case Inclusion::mixed: return say("partly ticked", "部分勾选");
        case Inclusion::off: break;
    }
    return say("not ticked", "未勾选");
}

// What a screen reader says of a change: its old lines, which are read out nowhere else, and its new ones.
static QString toldChange(int index, const DiffDocument& document, const std::optional<CommitTicks>& ticks) {
    static constexpr int most = 5;
    const auto& hunk = document.hunks[index];
    const auto part = [](const QString& what, const QStringList& lines, int start, int count) {
        QStringList told = lines.mid(start, std::min(count, most));
        if (told.isEmpty()) return QString();
        if (count > most)
            told.append(counted(count - most, say("and 1 more line", "还有 1 行"), say("and %1 more lines", "还有 %1 行")));
        return what + told.join('\n');
    };
    QStringList parts{fill(say("Change %1 of %2", "第 %1 处变更，共 %2 处"), index + 1, int(document.hunks.size())),
                      ticks ? toldTick(ticks->inclusionOf(hunk)) : QString(),
                      part(say("removed: ", "删除："), document.left->lines, hunk.leftStart, hunk.leftCount),
                      part(say("added: ", "新增："), document.right->lines, hunk.rightStart, hunk.rightCount)};
    parts.removeAll(QString());
    return parts.join(say(", ", "，"));
}

void ViewerModel::focusChange(int hunk) {
    setFocusedHunk(hunk);
    view::announce(container, toldChange(hunk, **document, container->canvas->commitTicks));
    detachedFromFocus = false;
    placeCaretAtHunk(hunk);
    container->scrollToX(0);
    container->scrollToRow(container->canvas->hunkRows.value(hunk), true, 0.25);
    if (markdown->view) markdown->view->text->revealLine(document->hunks[hunk].rightStart);
}

void ViewerModel::placeCaretAtHunk(int hunk) {
    const int line = document->hunks[hunk].rightStart;
    if (auto* text = markdown->textAlone()) text->placeCaretInLine(line);
    else container->canvas->placeCaret(line, 0);
}

void ViewerModel::setFocusedHunk(std::optional<int> hunk) {
    if (hunk) focusedLine = document->hunks[*hunk].rightStart;
    if (hunk) hasOnlyNewChanges = false;
    focusedHunk.set(hunk);
    if (container) container->canvas->setFocusedHunk(hunk);
}

void ViewerModel::findFocusedHunk() {
    const auto& hunks = document->hunks;
    const auto found = std::ranges::partition_point(hunks, [this](const Hunk& hunk) { return hunk.rightEnd() < focusedLine; });
    setFocusedHunk(found == hunks.end() ? std::nullopt : std::optional(int(found - hunks.begin())));
}

int ViewerModel::topRow() const { return container->canvas->rowAtY(container->canvas->scrollOrigin.y()); }

// At the last change, the first press only tells that a second one opens the next file.
void ViewerModel::stepPastEdge(int direction) {
    const bool back = direction < 0;
    const bool again = armed && armed->direction == direction && seconds() - armed->time < secondPress;
    if (hunkCount > 0 && !again) {
        armed = Armed{direction, seconds()};
        const QString keys =
            shownKeys(settings.tools.shortcuts->value(back ? "nav.prevDiff" : "nav.nextDiff", back ? "⇧F7" : "F7"));
        if (keys.isEmpty())
            toast(back ? say("First change · once more for the previous file", "已是第一处变更 · 再来一次回到上一个文件")
                       : say("Last change · once more for the next file", "已是最后一处变更 · 再来一次进入下一个文件"));
        else
            toast(fill(back ? say("First change · press %1 again for the previous file", "已是第一处变更 · 再按 %1 回到上一个文件")
                            : say("Last change · press %1 again for the next file", "已是最后一处变更 · 再按 %1 进入下一个文件"),
                       keys));
    } else if (const bool edits = isToBeEdited(); stepToNeighbourFile(direction)) {
        if (edits) focus();                        // the next file is edited as well
    } else {
        toast(back ? say("Already at the first file", "已经是第一个文件") : say("No more changed files", "没有更多变更文件了"));
    }
}

void ViewerModel::stepFile(int direction) {
    const bool edits = isToBeEdited();
    if (onStepFile && onStepFile(direction) && edits) focus();
}

// Also true while a file is loading that the user wants to edit: he may step on before it is there.
bool ViewerModel::isToBeEdited() const { return isBeingEdited() || (isLoading && wantsToEdit && isKeyboardInViewer()); }

bool ViewerModel::stepToNeighbourFile(int direction) {
    armed.reset();
    landOnLastHunk = direction < 0;                // read when the file has been loaded
    const bool stepped = onStepFile && onStepFile(direction);
    if (!stepped) landOnLastHunk = false;
    else if (*request) forgetTypedPlace(request->root, request->path);
    return stepped;
}

}  // namespace qorv
