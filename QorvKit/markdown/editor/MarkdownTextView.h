// The live Markdown view: a text that looks finished while it is being written. It shows the text of an editing session, as the
// code view does, and so both may stand side by side; without a session it shows a text to be read.
//
// The view fills its `MarkdownView` and never moves; it paints what lies at `scrollOrigin`. While it has the keyboard, what
// holds the caret shows its source.

#pragma once

#include "editing/TextEditor.h"
#include "markdown/MarkdownMode.h"
#include "markdown/editor/Deletion.h"
#include "markdown/editor/MarkdownLayout.h"
#include "markdown/editor/MarkdownPainter.h"
#include "markdown/editor/TableCommands.h"
#include "platform/input/input.h"
#include "platform/windows/menu.h"

#include <QWidget>

#include <functional>
#include <memory>
#include <optional>

namespace qorv {

class MarkdownView;

class MarkdownTextView : public QWidget, public TextEditor {
   public:
    explicit MarkdownTextView(MarkdownView& pane);

    // For the owner; all may be missing.
    std::function<void(const QString& address)> onOpenLink;
    std::function<void()> onExit;                  // Escape
    std::function<void()> onOutline;
    std::function<void(MarkdownExportFormat)> onExport;
    std::function<void(const QString& problem)> onProblem;                 // a picture could not be put beside the text

    // What is shown (MarkdownTextView.cpp)

    // Another text of the same file keeps its place. Without a session the text can only be read.
    void show(std::shared_ptr<TextBuffer> text, std::shared_ptr<EditorSession> session, bool isSameFile);
    void setEditor(std::shared_ptr<EditorSession> session);
    void setMetrics(const MarkdownMetrics& metrics);
    void setPictures(const PictureSource& source);
    void setFetchesWeb(bool fetches);              // pictures from the web
    void setProminentBars(bool are);
    void lookAtPictures() { page.boxes.images.lookAgain(); }               // their files may have changed
    void setChanges(QList<MarkdownChange> changes);
    void showMatches(const QList<SearchMatch>& matches, int current, bool reveals);        // in the text shown here

    const MarkdownLayout& layout() const { return page; }
    QPointF columnCorner() const;                  // where its text column begins, in the view
    const QStringList& lines() const { return buffer->lines; }
    const QStringList& allLines() const override { return buffer->lines; }
    QRectF frameOf(TextPosition at) override;
    QPointF scrollOrigin;                          // as the pane has scrolled; beyond the ends while it is pulled there
    void setScrollOrigin(QPointF origin);          // only for the pane
    QSizeF contentSize(QSizeF visible);

    // Places are exchanged by lines: the one at the upper edge, and which part of it has gone.
    std::pair<int, double> topVisibleLine() const;
    TextPosition placeLookedAt() const;            // of the caret or the selection, else the top line in sight
    void scrollToLine(int line, double fraction);
    void revealLine(int line);                     // scrolls only when it is out of sight
    int caretLine() const;                         // of the selection's start; the top line when it is out of sight
    void placeCaretInLine(int line);
    void placeCaretAt(LinePosition);               // or beside it, where marks or a figure hide it
    void goToLine(int line, double fraction);      // with the caret, at that part of the height

    void revealCaret() override;
    std::optional<QString> selectedText() const override;
    void selectAllText() override;
    bool claims(const Chord&) const override;
    bool canPerform(StandardEdit) const override;

    // Commands of menus and keys (MarkdownCommands.cpp)
    void toggleEmphasis(MarkdownDocument::Span::Style style);
    void run(TableCommand command);
    Menu contextMenu(std::optional<QPointF> point);

    // The cell that holds the caret while the view has the keyboard.
    const std::optional<MarkdownReveal::Cell>& openCell() const { return page.reveal().cell; }

   protected:
    void paintEvent(QPaintEvent*) override;
    void resizeEvent(QResizeEvent*) override;
    void focusInEvent(QFocusEvent*) override;
    void focusOutEvent(QFocusEvent*) override;
    void mousePressEvent(QMouseEvent*) override;
    void mouseMoveEvent(QMouseEvent*) override;
    void mouseReleaseEvent(QMouseEvent*) override;
    void leaveEvent(QEvent*) override;
    void contextMenuEvent(QContextMenuEvent*) override;
    void dragEnterEvent(QDragEnterEvent*) override;
    void dragMoveEvent(QDragMoveEvent*) override;
    void dropEvent(QDropEvent*) override;

    // What the editor asks
    std::optional<TextPosition> rowsAway(TextPosition from, int rows, double x) override;
    double xOf(TextPosition at) override;
    void movePage(int direction, bool extending) override;
    double rowHeight() const override { return page.metrics().lineHeight; }
    ScrollPane* scrollPane() const override;
    bool hasSelectedText() const override;
    QRectF caretRect() const override;
    std::optional<bool> ownCommand(Edit command, bool extend) override;
    TextPosition settled(TextPosition wanted, TextPosition from) const override;
    bool insertOwn(const QString& text) override;
    void insertText(QString, std::optional<TextRange> replaced) override;
    void setComposition(QString, int caret, std::optional<TextRange> replaced) override;
    bool pasteOwn() override;
    bool bringIn(const QString& text) override;
    QString copied(TextPosition from, TextPosition to) const override;
    bool replaceText(const EditorSession::Edit& change, EditorSession::Kind kind) override;
    Selected grown(const Selected& wanted) const override;
    QString fitting(const QString& text) const override;
    QString indentUnit() const override;
    void leave() override;

   private:
    static constexpr double above = 30, leastBeside = 28;          // free around the text column

    std::optional<Selected> selected() const { return editor ? editor->selection : readSelection; }
    LinePosition place(TextPosition at) const { return {at.row, at.column}; }
    Range offsets(const Selected& selection) const;
    TextPosition positionOf(int offset) const;
    Range rangeOf(const SearchMatch& match) const;

    void follow(std::shared_ptr<EditorSession> session);           // the layout comes right after it
    void setLook(const MarkdownTheme& theme, const MarkdownMetrics& metrics);
    bool hasKeyboard() const;
    MarkdownReveal reveal() const;                 // as caret, keyboard and search ask for it
    void updateReveal();
    template <class Change>
    void keepInPlace(Change change);               // the caret's line, else the top one, stays at its height
    void contentChanged();
    void layOutInSight();
    void layOutRest();                             // in portions, between events
    void updateColumn();
    QPointF inColumn(QPointF point) const { return point - columnCorner(); }
    QRectF caretInColumn() const;
    void selectRead(const Selected& selection);    // also in a text that is only read
    struct Bar {                                   // none where everything is in sight
        Qt::Orientation way = Qt::Vertical;
        QRectF track, thumb;
        double scale = 0;                          // of the content for each point of the bar
    };
    std::optional<Bar> bar(Qt::Orientation way) const;
    std::optional<Bar> barAt(QPointF point) const;
    void paintBar(QPainter& painter, Qt::Orientation way) const;

    // Keys (MarkdownKeys.cpp)
    bool ownKey(const InputEvent& event);
    void beginInSight();                           // places the caret, if there is none yet
    void prepareTyping();
    void makeRoom(QStringView coming);             // for the first word of a line
    bool endCell();
    QString withHeldPipe(const QString& text);
    std::optional<bool> deleteOwn(Edit command);
    void goOnDeleting(bool isForward);
    bool stepBeyond(bool isForward);
    QString keptAround(const Range& gone) const;   // in a cell or in code: without it the rest would be something else
    void apply(const MarkdownStep& step, EditorSession::Kind kind = EditorSession::Kind::other);

    // Where the caret goes (MarkdownMoves.cpp)
    int firstVisibleColumn(int line) const {
        return page.styler().firstVisible(line) - page.document().lines[size_t(line)].range.from;
    }
    TextPosition wordsOf(int line) const;          // where they begin: what is typed in front of a heading's mark would end it
    std::optional<TextPosition> stepOverMarks(Edit command) const;
    std::optional<TextPosition> stepOverWord(Edit command) const;
    Selected withWholeFigures(Selected selection) const;
    std::optional<Range> figureInterior(int line) const;
    TextPosition pointed(const LinePosition& at) const;                    // where the caret goes that did not come by steps
    std::optional<bool> moveInRow(bool toEnd, bool extend);

    // Keys in the cells of a table (MarkdownCellKeys.cpp)
    std::optional<bool> cellCommand(Edit command, bool extend);
    std::optional<bool> stepInCell(Edit command, bool extend);
    bool isInCell(const Range& range) const {      // in the open one; a selection may have whole rows
        return openCell() && openCell()->text.from <= range.from && range.to <= openCell()->text.to;
    }
    void deleteInCell(Range gone, EditorSession::Kind kind);
    void finishCell();
    bool stepCell(int direction, bool atStart);
    bool cellBelow();
    void enterCell(int table, int row, int column, bool atEnd);
    void enterUnwritten(int table, int row, int column);
    void writeCells();                             // up to the one that the caret stands in
    bool enterCellBefore(int caret);
    bool leaveTableRow(int direction);

    // Parts of the context menu (MarkdownCommands.cpp)
    Menu emphasisItems();
    Menu tableItems(const MarkdownReveal::Cell&);
    Menu documentItems();

    // Pointer (MarkdownPointer.cpp)
    void press(QPointF point, int clicks, Mods mods);
    void drag(QPointF point);
    void settleClick();
    void updateHover(std::optional<QPointF> point);
    std::optional<QString> linkAt(QPointF point) const;
    std::optional<int> taskAt(QPointF point) const;                        // its line
    void toggleTask(int line);
    void insertPictures(const QStringList& files, const std::optional<QByteArray>& png, std::optional<int> at);

    MarkdownView& pane;
    MarkdownLayout page;
    std::shared_ptr<TextBuffer> buffer = std::make_shared<TextBuffer>(QStringList{QString()});
    std::optional<Selected> readSelection;         // of a text that is only read
    QList<MarkdownChange> changes;
    QList<SearchMatch> matches;
    int currentMatch = -1;

    // What the last step is remembered for.
    struct Recent {
        int typed = 0;                             // units that were typed one after another, right before the caret
        // Letters were deleted in a line, and what is typed next takes their place. This brings back the marks around them that
        // went along.
        std::optional<MarkdownStep> bare;
        QString taken;                             // as the clipboard got it
        std::optional<MarkdownStep> back;          // puts it there again
    };
    enum class Beside { none, above, below };
    struct Composed;
    // Forgotten as soon as the text changes or the caret moves.
    struct Moment {
        bool atRowEnd = false;                     // the caret stands behind a row, not in front of the next
        Beside besideTable = Beside::none;         // it stands on an empty row that is only shown
        std::optional<MarkdownReveal::Cell> unwritten;     // the same with a cell that a short row lacks
        QString heldPipe;                          // typed behind the last cell of a row, perhaps with blanks
        Recent recent;
        std::shared_ptr<const Composed> composed;
    };
    Moment moment;

    // What stood here before a composition for which text was deleted or brought in.
    struct Composed {
        Selected selection;
        qsizetype steps;                           // of undo
        Moment before;
    };
    void takeBackComposed();

    enum class Gesture { none, selecting, scrolling, carrying };         // the last: what is selected
    Gesture gesture = Gesture::none;
    std::optional<HeldPress> held;
    double heldAt = 0;
    LinePosition pressedCharacter;                 // by the first of several clicks
    QPointF liftedAt;                              // where what is carried was pressed
    TextPosition pressedAt;                        // where the selection began that is being dragged
    Timer dragAgain, rest;
    bool hasProminentBars = false;
    std::optional<Qt::Orientation> hotBar;         // below the pointer, or being dragged
    EventMonitor modifiers;                        // Command turns links into buttons at once

    struct KeptLine {                              // that keeps its height on the screen while the text changes
        int line = 0;
        double y = 0, origin = 0;                  // of the line, and of the view then
    };
    KeptLine keptLine(int wanted) const;
    void bringBack(const KeptLine& kept, int now);         // the line that it is now
    std::optional<KeptLine> beforeChange;
    Listening changingListener, changedListener, movedListener, schemeListener;
};

}  // namespace qorv
