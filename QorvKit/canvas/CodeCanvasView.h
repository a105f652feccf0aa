// Shows one document and lets people read, select, search, fold and edit it: side by side, in one column, or one side alone.
//
// The canvas fills its `CodeScrollContainer` and never moves; it paints what lies at `scrollOrigin`. Nothing of the picture is
// kept: each frame is painted from the state, and only the rows in sight cost anything. So a change needs no more than
// `update()`, and nothing painted can be out of date.
//
// Words, used by all of its files:
//   pane         the left or the right side; in one column there is only the right one
//   row          what a pane counts: a line of its side, or side by side in one column an entry of `unifiedRows`
//   canvas row   what the whole canvas counts: side by side a virtual row of the document, else a row
//   screen row   one line height of room: a wrapped row takes several, a fold one for all that it hides
// Columns are UTF-16 units. Points are in the canvas unless something else is said.

#pragma once

#include "canvas/CanvasButton.h"
#include "canvas/CodeCanvasDelegate.h"
#include "canvas/CommitTicks.h"
#include "canvas/WrapLayout.h"
#include "editing/TextEditor.h"
#include "platform/input/input.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/timers.h"
#include "platform/text/linenumber.h"
#include "themes/CanvasTheme.h"
#include "themes/CodeFont.h"

#include <QWidget>

#include <memory>
#include <optional>
#include <utility>
#include <vector>

namespace qorv {

class CodeScrollContainer;
struct LineAnnotations;

struct SourceLine {
    Side side = Side::right;
    int line = 0;
    bool operator==(const SourceLine&) const = default;
};

class CodeCanvasView : public QWidget, public TextEditor {
   public:
    using Mode = CanvasMode;

    static constexpr double rulerWidth = 12;       // at the right edge
    static constexpr double connectorWidth = 44;   // between the panes
    static constexpr double textInset = 10;        // between the edge of a text area and its text

    explicit CodeCanvasView(QWidget* parent = nullptr);

    // State. Everybody may read it. Where a function sets a field, use that: it also does what follows from the change.

    std::shared_ptr<DiffDocument> document;        // set by `CodeScrollContainer::show`
    Mode requestedMode = Mode::sideBySide;         // a plain file is always shown alone
    CodeCanvasDelegate* delegate = nullptr;        // takes itself back before it goes
    CodeScrollContainer* container = nullptr;
    CodeFont codeFont{{}, 12};
    CanvasTheme theme = CanvasTheme::initial();
    QPointF scrollOrigin;                          // as the container has scrolled; beyond the ends while it is pulled there
    bool isCovered = false;                        // by a popup

    std::optional<TextSelection> selection;        // in rows; a caret where both ends are equal
    std::optional<int> focusedHunk;                // the change that stepping through changes has reached
    std::optional<SourceLine> focusLine;           // a line that was jumped to

    bool wrapsLines = false, foldsUnchanged = false, prominentScrollbar = false, showsRevertButtons = false;
    int foldContext = 3;                           // unchanged lines that stay around each change
    QList<Range> foldExpansions;                   // lines of the right side that were unfolded
    bool wrapStale = true;                         // widths, texts or folds have changed since rows were laid out
    double splitFraction = 0.5;                    // the left pane's share

    std::optional<CommitTicks> commitTicks;
    QList<ConflictBlock> conflicts;
    std::shared_ptr<const LineAnnotations> annotations;      // of the right side

    QList<SearchMatch> matches;                    // what one steps through
    int currentMatch = -1;                         // into `matches`
    QList<SearchMatch> matchesByLine;              // all that is marked: the left lines, then the right ones

    QList<int> hunkRows;                           // the first canvas row of each change; none where one side stands alone

    std::optional<int> contextHunk;                // what lay below the pointer when the context menu opened
    std::optional<LinePosition> contextEditorLocation;

    int editCount = 0;                             // grows with each change of the edited text

    // Document and settings (CodeCanvasView.cpp)

    void setDocument(std::shared_ptr<DiffDocument> document, Mode mode, bool keepFolds);   // only for the container
    void setMode(Mode mode);
    // `swap` changes the document in place, as after a new comparison. Selection and the line in view keep their places.
    void replaceDocumentKeepingPosition(const std::function<void()>& swap);

    void setCodeFont(const CodeFont& font);
    void setWrapsLines(bool wraps);
    void setFoldsUnchanged(bool folds);
    void setFoldContext(int lines);
    void setSplitFraction(double fraction);
    void setProminentScrollbar(bool prominent);
    void setShowsRevertButtons(bool shows);
    void setCommitTicks(std::optional<CommitTicks> ticks);
    void setConflicts(QList<ConflictBlock> blocks);
    void setAnnotations(std::shared_ptr<const LineAnnotations> blame);
    void setFocusedHunk(std::optional<int> hunk);
    void setFocusLine(std::optional<SourceLine> line);
    void setSearchMatches(QList<SearchMatch> matches, QList<SearchMatch> byLine, int current);
    void setCurrentMatch(int match);
    void setEditor(std::shared_ptr<EditorSession> session);
    void setSelection(std::optional<TextSelection> selection);             // opens the fold below its head, and moves the caret
    void setScrollOrigin(QPointF origin);                                  // only for the container
    void setCovered(bool covered);

    void reportDivider();                          // to the container's owner
    void rebuildHunkRows();                        // after the document's hunks have changed
    void refold();
    void expandFold(int fold);
    bool unfoldLine(int line, Side side);          // opens the fold over it; true: there was one. Does not scroll
    WrapLayout* currentWrapLayout();               // laid out anew when stale; none while rows are lines
    void rebuildWrapLayout(const DiffDocument& document);

    // Geometry (CanvasGeometry.cpp)

    struct Viewport {
        double leftY = 0, rightY = 0;              // how far each pane is scrolled; beyond the ends while it is pulled there
        double x = 0;
        double y = 0;                              // how far the canvas is scrolled, within the ends
        double of(Side pane) const { return pane == Side::left ? leftY : rightY; }
    };
    struct Extent {
        double x = 0, width = 0;
    };

    Viewport viewport();
    QSizeF contentSize(QSizeF visible);
    bool isText() const { return document && document->isText(); }
    bool isSideBySide() const { return shownMode() == Mode::sideBySide; }
    bool isUnified() const { return shownMode() == Mode::unified; }
    Mode shownMode() const { return isText() && !document->isPlainFile ? requestedMode : Mode::single; }

    QRectF paneFrame(Side pane) const;             // gutter and text
    QRectF textFrame(Side pane) const;
    std::optional<QRectF> connectorFrame() const;  // only side by side
    Extent gutterSpan(Side pane) const;              // within the pane; blame comes first, then the numbers
    double blameWidth() const;                     // 0 without blame
    double gutterWidth() const;                    // without blame
    double numberColumnWidth() const;              // of one side's numbers: in one column there are two
    double wrapWidth(Side side) const;
    int lineNumberDigits() const;
    double pixelAligned(double length) const;
    Side paneAt(QPointF point) const;

    int rowCount(Side pane) const;
    int canvasRowCount() const;
    double scrollRowCount();                       // screen rows of the whole height
    std::optional<SourceLine> sourceLine(Side pane, int row) const;        // what a row shows
    QString rowText(Side pane, int row) const;     // empty when it shows no line
    int screenRow(int row, Side pane);             // the first one of a row; the row count gives the number of all
    int rowAtScreenRow(int screenRow, Side pane);  // beyond the last row it goes on counting
    std::pair<int, int> visibleRows(Side pane);    // first and last; the last is before the first when there are none
    int rowAtY(double y);                          // the canvas row at a height of the content
    int rowOfLine(int line, Side side) const;      // the canvas row that shows a line
    int paneRowOfLine(int line, Side side) const;  // the row of the pane that shows a line

    // Typeset lines (CanvasText.cpp)

    // A line in its colours; cheap to ask for again.
    TextLine typesetLine(Side side, int line, const std::optional<Range>& part = {}) const;
    TextLine foldLabel(int count) const;
    QList<float> glyphPositions(const QString& text, int length) const;    // see WrapLayout::unitBreaks
    std::optional<QList<int>> wrapBreaks(Side side, int line, double width);
    double hangingIndent(Side side, int line) const;                       // of the further screen rows of a wrapped line

    // Where a column stands, from the place where the text of the line's first screen row begins.
    QPointF caretPoint(Side side, int line, int column);
    int columnAtX(Side side, int line, int subrow, double x);
    // What ranges of a line cover: full line heights, split where it wraps. From the same place.
    QList<QRectF> rangeRects(Side side, int line, const QList<Range>& ranges);
    std::optional<LinePosition> positionByRows(int line, int column, int rows, double x);  // some screen rows away
    int stepLine(int line, int by);                // skips folds

    // Pointer and reading keys (CanvasPointer.cpp)

    std::optional<TextPosition> textPositionAt(Side pane, QPointF point);
    std::optional<int> hunkAt(QPointF point);
    std::optional<int> foldAt(QPointF point);
    std::optional<int> annotatedLineAt(QPointF point);                     // the line whose blame is there
    std::optional<LinePosition> editorLocationAt(QPointF point);           // in the right text
    void updateHover(std::optional<QPointF> point);                        // none: the pointer has left
    const QList<CanvasButton>& shownButtons() const { return buttons; }    // as painted last: only what is seen can be pressed

    // Ruler and sideways bar (CanvasRuler.cpp)

    struct SidewaysBar {
        QRectF track, thumb;
        double range = 0;                          // how far the text can move
    };
    std::optional<SidewaysBar> sidewaysBarGeometry();
    double rulerScale();                           // of the ruler for each screen row
    void scrollFromRuler(double y);

    // Questions about selection and view (CanvasSelection.cpp)

    struct LineSpan {
        Side side = Side::right;
        int first = 0, last = 0;
    };

    LinePosition editorPosition(int row, int column) const;                // the place in the edited text that a row stands for
    // Where the caret stands or the selection begins, else what is in view: in the right text.
    LinePosition editorLocation();
    std::pair<int, double> topVisibleLine();       // and which part of it has gone
    // Of the right text: the caret's line while it is in sight, else the first one, with its height on the screen. Whatever has
    // happened to the text meanwhile, it can be shown there again.
    std::pair<int, double> lineLookedAt();
    void showLineAt(int rightLine, double y);
    std::optional<QString> selectedText() const override;
    std::optional<std::pair<LineNumber, LineNumber>> selectedLineRange() const;      // in the right text, both included
    std::optional<LineSpan> selectedLineSpan() const;
    QList<SourceLine> selectedSourceLines() const;
    void selectAllText() override;

    // Edited text (CanvasEdits.cpp)

    void revealCaret() override;
    void followCaret();
    void revealColumns(Side side, int line, const Range& columns);         // sideways only
    QRectF editorRect(int line, int from, int to);
    bool canPerform(StandardEdit) const override;
    const QStringList& allLines() const override;
    QRectF frameOf(TextPosition at) override { return editorRect(at.row, at.column, at.column + 1); }

   protected:
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void mousePressEvent(QMouseEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    void mouseReleaseEvent(QMouseEvent*) override;
    void leaveEvent(QEvent*) override;
    void contextMenuEvent(QContextMenuEvent*) override;
    void focusInEvent(QFocusEvent*) override;
    void focusOutEvent(QFocusEvent*) override;

   private:
    friend class CanvasPainter;

    // What the editor asks (CanvasEdits.cpp)
    std::optional<TextPosition> rowsAway(TextPosition from, int rows, double x) override;
    double xOf(TextPosition at) override;
    void movePage(int direction, bool extending) override;
    double rowHeight() const override { return codeFont.lineHeight; }
    ScrollPane* scrollPane() const override;
    bool hasSelectedText() const override { return selection && selection->anchor != selection->head; }
    bool selectsNothingEdited() const override;
    void leave() override;
    QRectF caretRect() const override;

    void followEditor();                           // hears of the editor's changes from now on
    void linesChanged(const Outcomes& outcomes);
    std::optional<Selected> selectedInEditor() const;                      // the part of the edited text that is selected

    std::optional<SourceLine> lineInView();
    std::optional<LineSpan> spanOf(const Range& rows) const;

    void takeTheme();
    void rowsChanged();                            // the screen rows have to be laid out again
    std::optional<TextSelection> rowsOf(const std::optional<Selected>& selection) const;
    double screenY(int rightLine);                 // the height at which the line stands
    Viewport viewportAt(QPointF origin);
    void scrollRightText(double distance);
    double leftWidth() const;                      // of the left pane
    void keepLineInPlace(const std::function<void()>& change);
    void changeRoom(const std::function<void()>& change);      // of wrapped lines: what is looked at keeps its place
    double widthOf(const LineAnnotations* blame) const;

    // One screen row of a wrapped line: its columns, and the text they are drawn from. That is the whole line, moved to the left
    // by `shift`; or the row alone where text runs both ways, since each row is ordered for itself.
    struct Subrow {
        TextLine text;
        int start = 0;                             // the column at which `text` begins
        int from = 0, to = 0;
        double indent = 0, shift = 0;
        bool isLast = true;
        double x(int column) const { return text.x(column - start) - shift; }
    };
    Subrow subrowOf(Side side, int line, int index, const TextLine& typeset);
    int subrowCount(Side side, int line);

    void setHoveredAnnotation(std::optional<int> line);
    void press(QPointF point, int clicks, Mods mods);
    void pressText(QPointF point, int clicks, Mods mods);
    int characterBelow(QPointF point, Side pane, TextPosition nearest);
    void drag(QPointF point);
    void release(QPointF point);
    void settleClick();
    void selectForMenu(QPointF point);
    double heldInThumb(double y);
    bool readingKey(const InputEvent& event);      // while there is no caret to move
    std::optional<int> rowBelow(QPointF point);    // of the pane there

    // What the held button of the pointer does. `heldAt` is where it holds what it moves.
    enum class Gesture { none, selecting, sideways, ruler, divider, button };
    Gesture letGo();                               // what was being done
    Gesture gesture = Gesture::none;
    std::optional<HeldPress> held;
    double heldAt = 0;
    Timer dragAgain, hoverAgain;

    QList<CanvasButton> buttons;
    std::optional<CanvasButton> hoveredButton;
    CanvasButton pressedButton;                    // of a press on one
    std::optional<int> hoveredFold, hoveredAnnotationLine;
    bool sidewaysHot = false;

    // The changes in the ruler: thousands share a few hundred pixels, so they are put together once, not in each frame.
    struct RulerMarks {
        struct Mark {
            double top, bottom;
            size_t change;                         // of what kind
        };
        double scale, ratio;                       // that they were made for
        std::vector<Mark> marks = {};
    };
    std::optional<RulerMarks> rulerMarks;          // none: changes or rows are others by now

    WrapLayout wrapStore;
    Timer sizeSync;                                // tells the container of a height that was found while painting
    Listening schemeListener;
    struct BeforeChange {
        int line = 0;                              // that keeps its place
        double y = 0;
        int digits = 0;
    };
    BeforeChange beforeChange;
    Listening changingListener, changedListener, movedListener;            // of `editor`
};

}  // namespace qorv
