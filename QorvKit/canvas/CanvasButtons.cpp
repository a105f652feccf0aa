// Buttons to revert a change, to tick it for the next commit, and to settle a conflict.

#include "canvas/CanvasPainter.h"

#include "platform/drawing/shapes.h"
#include "platform/drawing/symbols.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"

namespace qorv {

// Places and paints the canvas's tick, revert and conflict buttons. placeButtons adds frames for
// the current scroll position to canvas.buttons, and paintButtons later only reads that list, so
// buttons must be placed anew when the document, the scroll position or the size changes. A button
// holds just the index of its hunk or conflict, and painting a tick looks the hunk up again.
// Titles and their font come from the same two functions in both stages, so that a frame fits the
// text drawn in it.
QString titleOf(ConflictChoice choice) {
    switch (choice) {
        case ConflictChoice::ours: return say("Keep HEAD", "保留 HEAD");
        case ConflictChoice::theirs: return say("Take Incoming", "采用传入");
        case ConflictChoice::both: break;
    }
    return say("Both", "两者都要");
}

namespace {

// One less than the code's size, kept between 10 and 13: 12 gives 11, 20 gives 13. Placing
// measures with this font and painting draws with it.
Font choiceFont(double codeSize) { return font(std::clamp(codeSize - 1, 10.0, 13.0), Weight::Semibold); }

}  // namespace

// ---------------------------------------------------------------------------------------------------- Places

void CanvasPainter::placeButtons() {
    placeHunkButtons();
    placeConflictButtons();
    auto& hovered = canvas.hoveredButton;
    const auto isStillThere = [&](const CanvasButton& button) { return hovered->isSameAs(button); };
    // Hover is matched by kind, index and choice, not by frame, so it outlasts scrolling. The test
    // of hovered must come first, because the lambda dereferences it.
    if (hovered && std::ranges::none_of(canvas.buttons, isStillThere)) hovered.reset();
}

// The buttons of a change stand beside the first of its new lines. The lines of both sides are not aligned: beside its old ones
// they would seem to belong to another change.
void CanvasPainter::placeHunkButtons() {
    if (canvas.shownMode() == CanvasMode::single) return;
    const double tick = CanvasButton::side(CanvasButton::tick, line), revert = CanvasButton::side(CanvasButton::revert, line);
    double tickX, revertX;
    if (const auto strip = canvas.connectorFrame()) {
        tickX = strip->left() + 4;
        revertX = strip->right() - revert - 4;
    } else {
        const double end = canvas.width() - CodeCanvasView::rulerWidth - 10;
        revertX = end - revert;
        // Without a strip the buttons line up from the right edge. The tick stands 6 to the left
        // of the revert button, or at the edge itself when there is none.
        tickX = (canvas.showsRevertButtons ? revertX - 6 : end) - tick;
    }

    const auto& hunks = canvas.document->hunks;
    const auto rowsOf = [&](int hunk) {
        if (canvas.isSideBySide()) return hunks[hunk].lines(Side::right);
        const int row = canvas.hunkRows.value(hunk);
        // In one column the old and new lines of a hunk form one run of rows, so both counts add
        // up to its length.
        return Range{row, row + hunks[hunk].leftCount + hunks[hunk].rightCount};
    };
    const auto middleOf = [&](int hunk) {
        const Range rows = rowsOf(hunk);           // none: the place between two lines counts
        // Without rows the button is centred on the boundary between two lines. At row 0 it stays
        // half a line lower, or its upper half would lie above the text.
        const bool isBetween = rows.isEmpty() && rows.from > 0;
        return topOf(rows.from, Side::right) + (isBetween ? 0 : line / 2);
    };
    const auto add = [&](CanvasButton::Kind kind, int hunk, double x, double middle, double size) {
        const QRectF frame(canvas.pixelAligned(x), canvas.pixelAligned(middle - size / 2), size, size);
        canvas.buttons.append({.kind = kind, .index = hunk, .frame = frame});
    };
    for (int i = firstHunkInSight(); i < hunks.size(); i++) {
        // Hunks follow each other downwards, so the first whose button would start below the
        // canvas ends the loop.
        if (middleOf(i) - revert / 2 > canvas.height()) break;
        // They stay in sight while these lines do, but give way to the buttons of the next change.
        double last = topOf(rowsOf(i).to, Side::right) - revert / 2 - 3;
        if (i + 1 < hunks.size()) last = std::min(last, middleOf(i + 1) - line);
        // With lines of 20 and a button of 18, a hunk from -100 to 100 has its own middle at -90
        // and last at 88, so the button is held at 12, which is 3 below the top edge. Once the
        // hunk's end has scrolled up to 15, last is 3 and the button leaves with it. The outer max
        // keeps a button from rising above its first line.
        const double middle = std::max(middleOf(i), std::min(last, 3 + revert / 2));
        if (middle + revert / 2 < 0) continue;
        // Ticks are made only while commitTicks is set, and paintTick counts on that when it
        // dereferences it.
        if (canvas.commitTicks) add(CanvasButton::tick, i, tickX, middle, tick);
        if (canvas.showsRevertButtons) add(CanvasButton::revert, i, revertX, middle, revert);
    }
}

// All three stand beside the first marker. Where they would cover it, two of them go down to the middle one, which has no name.
void CanvasPainter::placeConflictButtons() {
    using enum ConflictChoice;
    if (canvas.shownMode() == CanvasMode::single && !canvas.document->isPlainFile) return;
    constexpr double between = 6;
    const Font titles = choiceFont(font.size);
    // At least 1 stays free above and below within the line, whatever the font's height.
    const double height = std::min(std::ceil(measure(titles).height() + 4), line - 2);
    const double end = canvas.width() - CodeCanvasView::rulerWidth - 10;
    // The 14 are 7 on each side of the title; paintChoice starts the text at the same 7.
    const auto width = [&](ConflictChoice choice) { return std::ceil(widthOf(titleOf(choice), titles) + 14); };
    const double all = width(ours) + width(theirs) + width(both) + 2 * between;
    const double textStart = canvas.textFrame(Side::right).left() + CodeCanvasView::textInset;

    const auto add = [&](int block, int marker, const QList<ConflictChoice>& fromTheRight) {
        const double top = topOf(canvas.paneRowOfLine(marker, Side::right), Side::right);
        // Each marker is tested by itself, so the buttons at the middle one still appear when the
        // first has scrolled away.
        if (top <= -line || top >= canvas.height()) return;
        double right = end;
        for (const auto choice : fromTheRight) {
            const QSizeF size(width(choice), height);
            const QRectF frame(QPointF(right - size.width(), canvas.pixelAligned(top + (line - height) / 2)), size);
            canvas.buttons.append({.kind = CanvasButton::conflict, .index = block, .choice = choice, .frame = frame});
            right = frame.left() - between;
        }
    };
    for (int i = 0; i < canvas.conflicts.size(); i++) {
        const ConflictBlock& conflict = canvas.conflicts[i];
        const double room = end - textStart - canvas.typesetLine(Side::right, conflict.start).width();
        // One more gap is asked for between the marker's text and the leftmost button. With widths
        // of 80, 100 and 50, all is 242, so a room of 247 is too little and 248 is enough.
        const bool isCovered = room < all + between;
        // Lists run from the right edge inwards, so on screen the order is ours, theirs, both.
        add(i, conflict.start, isCovered ? QList{ours} : QList{both, theirs, ours});
        if (isCovered) add(i, conflict.middle, {both, theirs});
    }
}

// ---------------------------------------------------------------------------------------------------- Painting

void CanvasPainter::paintButtons() {
    for (const CanvasButton& button : canvas.buttons) {
        if (!button.frame.intersects(dirty)) continue;
        const bool isHovered = canvas.hoveredButton && canvas.hoveredButton->isSameAs(button);
        switch (button.kind) {
            case CanvasButton::tick: paintTick(button, isHovered); break;
            case CanvasButton::revert: paintRevert(button, isHovered); break;
            case CanvasButton::conflict: paintChoice(button, isHovered); break;
        }
    }
}

void CanvasPainter::paintTick(const CanvasButton& button, bool isHovered) {
    const QRectF box = button.frame.adjusted(0.5, 0.5, -0.5, -0.5);
    const Inclusion state = canvas.commitTicks->inclusionOf(canvas.document->hunks[button.index]);
    if (state == Inclusion::off) {
        fillShape(painter, box, 3.5, theme.background);
        return drawBorder(painter, box, 3.5, isHovered ? theme.accent : theme.gutterTextStrong, 1.3);
    }
    fillShape(painter, box, 3.5, withAlpha(theme.accent, isHovered ? 0.82 : 1));
    const double side = button.frame.width();
    // Maps fractions of the button's side to canvas coordinates, so the sign grows with the
    // button: in a side of 14, 0.5 lies 7 from its corner.
    const auto at = [&](double x, double y) { return button.frame.topLeft() + QPointF(x, y) * side; };
    QPainterPath sign(at(0.3, 0.5));
    if (state == Inclusion::mixed) {
        // A partly included hunk gets a level dash, a fully included one the check mark below.
        sign.lineTo(at(0.7, 0.5));
    } else {
        sign = QPainterPath(at(0.28, 0.49));
        sign.lineTo(at(0.44, 0.65));
        sign.lineTo(at(0.73, 0.34));
    }
    // Saved and restored so that antialiasing does not stay switched on for whatever is painted
    // next.
    painter.save();
    painter.setRenderHint(QPainter::Antialiasing);
    // The floor of 1.6 matters only for the smallest tick: a side of 12 would give 1.56, one of 15
    // gives 1.95.
    painter.strokePath(sign, QPen(theme.onAccent, std::max(0.13 * side, 1.6), Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
    painter.restore();
}

void CanvasPainter::paintRevert(const CanvasButton& button, bool isHovered) {
    const QRectF& box = button.frame;
    if (isHovered) {
        fillShape(painter, box, 4, theme.accent);
    } else if (canvas.isUnified()) {               // it stands on the text
        fillShape(painter, box, 4, theme.background);
        drawBorder(painter, box, 4, theme.separator);
    }
    const double around = rounded(box.width() * 0.17);
    drawSymbol(painter, box.adjusted(around, around, -around, -around), "arrow.uturn.backward", Weight::Bold,
               isHovered ? theme.onAccent : theme.gutterTextStrong);
}

void CanvasPainter::paintChoice(const CanvasButton& button, bool isHovered) {
    const bool isAccented = button.choice != ConflictChoice::both;
    fillShape(painter, button.frame, Shape::Capsule, isHovered ? theme.accent : theme.background);
    if (!isHovered)
        drawBorder(painter, button.frame, Shape::Capsule, isAccented ? withAlpha(theme.accent, 0.7) : theme.separator);
    const TextLine title(titleOf(button.choice), choiceFont(font.size));
    // Centres the span from ascent to descent, not the baseline: with centre 50, ascent 10 and
    // descent 3 the baseline is 53.5, and the text reaches from 43.5 to 56.5.
    const double baseline = button.frame.center().y() + (title.ascent() - title.descent()) / 2;
    const QColor color = isHovered ? theme.onAccent : isAccented ? theme.accent : theme.gutterTextStrong;
    title.draw(painter, {button.frame.left() + 7, baseline}, color);
}

}  // namespace qorv
