// The viewer of one window: it loads what a `DiffRequest` asks for, shows it on the code canvas, keeps it current while the
// repository changes below it, and saves what is typed. Nothing typed is ever lost: text that could not be saved is kept and
// comes back when its file is opened again.
//
// The window's store makes the viewer and sets its callbacks; the panel that makes a canvas attaches it. While there is none,
// what needs one does nothing. Always held by a `std::shared_ptr`: tasks end when their viewer goes. Main thread only.

#pragma once

#include "canvas/CodeCanvasDelegate.h"
#include "editing/EditorSession.h"
#include "git/comparing/DiffRequest.h"
#include "git/conflicts/Conflicts.h"
#include "markdown/MarkdownMode.h"
#include "markdown/PictureAddress.h"
#include "platform/input/keysahead.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/taskslot.h"
#include "platform/tasks/timers.h"
#include "platform/text/linenumber.h"
#include "view/focustoken.h"

#include <QPointer>

#include <functional>
#include <memory>
#include <optional>

namespace qorv {

class CodeCanvasView;
class CodeScrollContainer;
class MarkdownView;
class ScrollPane;
class Settings;
class TypedText;
enum class CanvasMode;
struct AnnotationHover;
struct LineAnnotations;
struct SideBytes;

struct FoundMatches {
    QList<SearchMatch> inOrder;                    // what one steps through
    QList<SearchMatch> byLine;                     // all of them, for painting
};

class ViewerModel final : public CodeCanvasDelegate, public std::enable_shared_from_this<ViewerModel> {
   public:
    explicit ViewerModel(Settings& settings);
    ~ViewerModel();
    ViewerModel(const ViewerModel&) = delete;
    ViewerModel& operator=(const ViewerModel&) = delete;

    Settings& settings;
    QPointer<CodeScrollContainer> container;       // that was attached last
    CodeCanvasView* canvas() const;                // in it; none while nothing is attached

    // ---- What is shown (ViewerModel.cpp) ----

    Observed<std::optional<DiffRequest>> request;  // shown or being loaded
    Observed<std::shared_ptr<DiffDocument>, Always> document;            // the previous one until the next is there
    Observed<std::optional<DiffRequest>> shown;    // what the document was loaded for: whoever names the text reads this one
    Observed<bool> isLoading = false;
    Observed<double> loadMilliseconds = 0;
    Observed<std::optional<QString>> baseStamp;    // stands for the other side of the comparison, as the store last heard

    // What the selection asks for: loads only when needed. `keepPosition`: the view stays where it is.
    void display(const DiffRequest& request, std::optional<LineNumber> line = {}, bool keepPosition = false);
    void open(const DiffRequest& request, std::optional<LineNumber> line = {}, bool keepPosition = false);  // always loads anew
    void close();                                  // saves first
    // Of the next text that is opened: somebody has asked for it by name, to go on where he was. Else a
    // comparison begins with its first change.
    bool returnsToPlace = false;
    void refresh(const std::optional<QString>& stamp);                   // the file or the other side may have changed
    void setBaseStamp(const std::optional<QString>& stamp);

    bool isTextDiff() const;                       // a comparison of texts
    bool canRevertChanges() const;                 // single changes, in the working tree

    void focus();                                  // gives the viewer the keyboard, to edit
    void focusToRead();                            // gives it the keyboard; nothing is typed before the user begins to edit
    bool isKeyboardInViewer() const;
    bool isBeingEdited() const;                    // whoever types now types into the shown file
    void goToLine(LineNumber line);                // the nearest that there is
    LinePosition placeLookedAt() const;            // in the file as it is now, by the view in sight

    // ---- Changes of the document (ViewerSteps.cpp) ----

    Observed<int> hunkCount = 0;
    Observed<std::optional<int>> focusedHunk;

    void stepDifference(int direction);            // past the last one into the next file, at a second press

    // ---- Find (ViewerFind.cpp) ----

    Observed<bool> findVisible = false;
    Observed<QString> findQuery;                   // whoever sets it calls `updateSearch`
    Observed<int> findCount = 0;
    Observed<int> findIndex = 0;                   // of the current match, from 1; 0: there is none
    Observed<FocusToken> findFocusToken;           // of the find field

    void showFindBar();                            // looks for the selected text
    void closeFindBar();
    void updateSearch(bool reveal);
    void stepFindMatch(int delta);                 // around the ends

    // ---- How texts are shown in all windows (ViewerOptions.cpp) ----

    void toggleUnified();
    void toggleIgnoreWhitespace();
    void toggleFoldUnchanged();
    void toggleWrapLines();
    void adjustFontSize(double step);
    void adjustFoldContext(int step);

    // ---- Canvas (ViewerCanvas.cpp) ----

    Observed<std::optional<double>> dividerX;      // the strip between the panes; none: there is none

    void attach(CodeScrollContainer& container);   // a new one takes the place of the last

    std::optional<Menu> contextMenu() override;
    void setSplitFraction(double fraction, bool reset) override;
    void hoverAnnotation(const LineAnnotation*, QPointF anchor) override;
    void openAnnotation(const LineAnnotation&) override;
    void focusChangeForRevert(CodeCanvasView& canvas, int hunk) override;
    void toggleCommitHunk(int hunk) override;
    void applyConflictChoice(int block, ConflictChoice choice) override;
    void cancelOperation() override;
    void magnify(double delta) override;

    // ---- Markdown (ViewerMarkdown.cpp) ----

    Observed<std::optional<MarkdownMode>> markdownMode;                  // none: the shown text is no Markdown
    QPointer<MarkdownView> markdownView;           // that was attached last; there is one unless only the source is shown

    void setMarkdownMode(MarkdownMode mode);       // kept in the preferences, for files and for comparisons
    void attach(MarkdownView& view);

    struct OutlineEntry {
        int line = 0;                              // counts from 0
        int level = 1;
        QString title, anchor;
        bool operator==(const OutlineEntry&) const = default;
    };
    struct Outline {
        QList<OutlineEntry> headings;
        std::optional<int> current;                // the one that the caret or the view is in
    };
    Outline outline() const;
    void goToHeading(const OutlineEntry&);
    void openMarkdownLink(const QString& address);
    static PictureSource pictureSource(const DiffRequest& request);        // where the pictures of a shown text lie

    // ---- Editing (ViewerSession.cpp) ----

    const std::unique_ptr<TypedText> typed;        // has the text that is edited, and saves it
    const std::shared_ptr<EditorSession>& editor;  // the same text; none: the shown one cannot be edited
    Observed<std::optional<QString>> readOnlyReason;
    Observed<int> diffRevision = 0;                // grows when the changes were compared anew after an edit

    bool isEdited(const Location& root, const QString& path) const;      // since it was opened, saved or not

    // What `typed` needs of whoever shows the text:
    void finishComposition();                      // whatever an input method still composes becomes text like any other
    // Another program's version comes into the text. False: what was typed had to give way, if only in a
    // few lines. The user knows, and undo brings it back.
    bool adoptOutsideChange(const SideBytes& onDisk);
    void noteWritten();
    void lookAtFile();
    void toast(const QString& message) const;

    // ---- Edits made by commands (ViewerEdits.cpp) ----

    Observed<int> conflictCount = 0;               // still in the text
    Observed<Git::Conflict, Always> conflict;      // of the shown file

    bool showsConflicts() const;                   // the file of the working tree that Git could not merge
    std::optional<int> conflictAt(int line) const; // which one it is part of; counts from 0
    bool revertHunkInText(int hunk);               // and saves; false: not possible here, or not saved
    bool editsMatchBase() const;                   // saved, and the same as the other side of the comparison
    void undoLastEdit();                           // and saves

    // ---- Blame (ViewerBlame.cpp) ----

    struct BlameTarget {
        QString path;
        std::optional<QString> revision;           // none: the file of the working tree
        bool operator==(const BlameTarget&) const = default;
    };
    Observed<bool> annotating = false;             // the column is switched on
    Observed<bool> isBlaming = false;              // Git is being asked
    Observed<std::shared_ptr<const AnnotationHover>> annotationHover;

    void toggleBlame();
    std::optional<BlameTarget> annotationRevision() const;               // none: nothing to blame
    void setAnnotationHover(std::shared_ptr<const AnnotationHover>);

    // ---- Set by the store; all may be missing ----

    std::function<void()> onWantsKeyboard;         // shows the viewer's region
    std::function<void()> onExit;                  // Escape: the keyboard goes back to the list
    std::function<bool(int direction)> onStepFile; // to the changed file before (-1) or after (1); false: there is none
    std::function<std::optional<QString>(int direction)> onPeekFile;     // its name
    std::function<void(const QString& message)> onToast;
    std::function<void(const QString& message)> onWarning;               // what was typed is no longer seen
    std::function<std::optional<Menu>()> contextMenuProvider;
    std::function<void(int hunk)> onRevertHunk;
    std::function<void(int hunk)> onToggleCommitHunk;
    std::function<void()> onDocumentChanged;       // another document, request or comparison
    std::function<void(const QList<LineEdit>&)> onLinesReplaced;         // of the edited text; its comparison follows later
    std::function<void(const QString& commit)> onOpenAnnotation;
    std::function<void(const QString& path)> onOpenRepositoryFile;       // a link leads there
    std::function<void()> onShowOutline;
    std::function<void(MarkdownExportFormat)> onExportMarkdown;

   private:
    CanvasMode canvasMode() const;
    void documentChanged() const;

    // Loading
    void reload();                                 // in place
    void apply(const std::shared_ptr<DiffDocument>& next, bool keepPosition);
    bool isShown(const EditorSession&) const;      // its file is the one asked for
    void updateRevertButtons();

    // Positions
    void landWhenLaidOut();
    void land();                                   // on the first place worth seeing
    void keepPlace();
    void goOnTyping();
    void showLine(int line, double fraction);
    int visibleRowCount() const;
    int topRow() const;                            // the canvas row at the upper edge
    void setFocusedHunk(std::optional<int> hunk);
    void focusChange(int hunk);
    std::optional<int> nextChange(int direction) const;
    void stepPastEdge(int direction);
    bool stepToNeighbourFile(int direction);
    void searchAgain();                            // after the text has changed
    void showFound(const FoundMatches&, bool reveal);
    void showMatches(const QList<SearchMatch>& matches, const QList<SearchMatch>& byLine, int current);
    void mirrorMatches(bool reveals);              // into the live view
    void revealMatch();
    void selectMatch();
    void keepLineInView(const std::function<void(CodeCanvasView&)>& change);

    // Whoever has changed a preference, the canvas follows.
    void followRowOptions();
    void followFrameOptions();
    void followWhitespaceOption();
    void setLeadsOn(ScrollPane& pane, bool leadsOn);           // pushed past its end, it opens the next file

    // Markdown
    void updateMarkdownMode();
    void showMode(std::optional<MarkdownMode> mode);
    int lineBeingRead() const;
    bool showsSource() const;                      // the code view is in sight
    void followMarkdownOptions();
    void syncMarkdown();                           // the live view shows what is shown
    void placeCaretAtHunk(int hunk);
    void paneScrolled(QWidget* pane);
    void showCaretInBothPanes();
    void alignPanes(std::pair<int, double> place); // to a line, and which part of it has gone

    // The shown file on disk
    // While the signature of the file and of the other side stays the same, the document is current.
    static QString signatureOf(const QString& fileStamp, const std::optional<QString>& base);
    void compareWithDisk(const SideBytes& onDisk, const QByteArray& fingerprint, const QString& nowSignature);

    // The editing session and its comparison
    void beginEditing(const std::optional<EditorSession::Selection>& selection);
    void textChanged(const QList<EditorSession::Outcome>& outcomes);
    void endEditing();
    void compareSoon();
    void compareAgain();
    void applyHunks(const QList<Hunk>& hunks, const std::optional<QString>& note);
    void hunksChanged();

    // Edits and blame
    void refreshConflicts();
    void applyEdit(const EditorSession::Edit&);
    enum class Report { No, Yes };
    void annotate(Report report);                  // `Yes`: the user has just asked and is told why there is nothing
    void annotateSoon();

    struct Loaded {
        std::shared_ptr<DiffDocument> document;
        QString stamp;                             // of the file
        Git::Conflict conflict = {};
    };
    TaskSlot loadTask;
    std::optional<LineNumber> pendingLine;         // to go to when the document is there
    bool landOnLastHunk = false;                   // after a step back into the file before
    bool wantsToEdit = false;                      // the text of the requested file, once it is there
    KeysAhead keysAhead;                           // what was typed for it by then
    bool detachedFromFocus = false;                // the user has looked elsewhere since a change was focused
    struct Armed {
        int direction = 0;
        double time = 0;
    };
    std::optional<Armed> armed;                    // the end was reached: a second press goes on to the next file
    double magnification = 0;                      // pinched, but less than a step of the font
    Reader rowOptions{[this] { followRowOptions(); }}, frameOptions{[this] { followFrameOptions(); }};
    Reader whitespaceOption{[this] { followWhitespaceOption(); }};
    Reader markdownOptions{[this] { followMarkdownOptions(); }};

    struct ShownMarkdown {
        Location root;
        QString path;
        bool operator==(const ShownMarkdown&) const = default;
    };
    std::optional<ShownMarkdown> shownMarkdown;    // by the live view
    bool isAligning = false;
    Timer modeSettled, caretShown;
    bool liveViewTakesKeyboard = false;            // as soon as there is one

    QString signature;                             // as last looked at
    bool wasToLook = false;                        // somebody asked for a look at the file while it was loading
    std::optional<QString> loadedStamp;            // the `baseStamp` that the document was loaded for

    Listening textListener;                        // of `editor`
    Timer diffTimer, blameTimer;
    TaskSlot diffTask, blameTask, searching;
    bool revealsFound = false;                     // the running search was typed
    struct BlamedText {
        Location root;
        BlameTarget target;
        QString signature;                         // in the working tree
        bool operator==(const BlamedText&) const = default;
    };
    struct Blame {
        BlamedText of;
        std::shared_ptr<const LineAnnotations> column;
    };
    std::optional<Blame> lastBlame;
    std::optional<int> annotationColumns;          // width of the last column, kept free while the next one is made
};

}  // namespace qorv
