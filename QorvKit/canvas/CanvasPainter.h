// Paints one frame of a code canvas from its state.

#pragma once

#include "canvas/CodeCanvasView.h"

#include <QPainter>

#include <vector>

namespace qorv {

class CanvasPainter {
   public:
    CanvasPainter(CodeCanvasView& canvas, QPainter& painter, const QRectF& dirty);
    void paint();

   private:
    enum class Change { none, modified, added, deleted, removed };         // `removed` lines stand above the added ones
    struct Tint {
        QColor line, word, mark;
    };
    // A row in sight. Tops are in the canvas.
    struct Row {
        int row = 0;
        double top = 0, height = 0;
        std::optional<SourceLine> source = {};
        int hunk = -1;
        Change change = Change::none;
        int fold = -1;                             // it stands for a fold
        bool isLeftOut = false;                    // of the next commit
    };
    using Rows = std::vector<Row>;

    // Panes (CanvasPainter.cpp)
    void paintPane(Side pane);
    Rows rowsInSight(Side pane);
    void tell(Row& row, Side pane, int& hunk) const;
    void paintGround(const Row& row, const QRectF& frame) const;
    void paintInsertionMarks(Side pane, const QRectF& frame);
    void paintFocusBar(const Row& row, Side pane, const QRectF& frame) const;
    void paintFocusLine(const Row& row, const QRectF& textFrame) const;
    void paintHighlights(const Row& row, QPointF origin);
    void paintSelection(const Row& row, Side pane, QPointF origin);
    void paintText(const Row& row, QPointF origin);
    void paintCaret(const Rows& rows, QPointF origin);
    void fillAround(const Row& row, QPointF origin, const QList<Range>& ranges, const QColor& color);

    // Numbers and blame (CanvasGutter.cpp)
    void paintGutter(const Row& row, Side pane);
    void paintNumber(int number, double right, double baseline);
    void paintBlame(const Row& row, double left);

    // Between and beside the panes (CanvasRibbons.cpp, CanvasRuler.cpp)
    struct Extent {
        double top, bottom;
    };
    Extent extentOf(Side pane, const Range& rows);
    void paintRibbons();
    void paintRibbon(const QRectF& strip, Extent left, Extent right, const QColor& fill, const QColor& edge);
    CodeCanvasView::RulerMarks rulerMarks(double scale, double ratio);
    void paintRuler();
    void paintSidewaysBar();
    QColor thumbColor(double strength) const;

    // Buttons (CanvasButtons.cpp)
    void placeButtons();
    void placeHunkButtons();
    void placeConflictButtons();
    void paintButtons();
    void paintTick(const CanvasButton& button, bool isHovered);
    void paintRevert(const CanvasButton& button, bool isHovered);
    void paintChoice(const CanvasButton& button, bool isHovered);

    int firstHunkInSight() const;
    bool isPointedOut(int hunk) const;             // stepped to, or the button below the pointer is about it
    Change changeOf(const Hunk& hunk) const;
    static QColor withAlpha(QColor color, double alpha);
    QColor leftOut(const QColor& color) const;     // of what is left out of the next commit
    QColor foldColor(bool isHovered) const;
    const Tint& tintOf(Change change) const { return tints[size_t(change)]; }
    double topOf(int row, Side pane) { return canvas.screenRow(row, pane) * line - view.of(pane); }

    CodeCanvasView& canvas;
    QPainter& painter;
    const QRectF dirty;
    const CanvasTheme& theme;
    const CodeFont& font;
    const double line;                             // its height
    const CodeCanvasView::Viewport view;
    std::array<Tint, 5> tints;
    int hitsLeft = 2000;                           // a search for "e" must not cost seconds
};

}  // namespace qorv
