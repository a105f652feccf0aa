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
#include "platform/input/keysahead.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/taskslot.h"
#include "platform/tasks/timers.h"
#include "platform/text/linenumber.h"

#include <QPointer>

#include <functional>
#include <memory>
#include <optional>
#include <utility>

namespace qorv {

class BlameColumn;
class CodeCanvasView;
class CodeScrollContainer;
class Find;
class MarkdownPanes;
class ScrollPane;
class Settings;
class TypedText;
enum class CanvasMode;
enum class MarkdownMode;
struct FileToLoad;
struct SideBytes;

class ViewerModel final : public CodeCanvasDelegate, public std::enable_shared_from_this<ViewerModel> {
   public:
    explicit ViewerModel(Settings& settings);
    ~ViewerModel();
    ViewerModel(const ViewerModel&) = delete;
    ViewerModel& operator=(const ViewerModel&) = delete;

    Settings& settings;
    QPointer<CodeScrollContainer> container;       // the one attached last
    CodeCanvasView* canvas() const;                // the one in the container; none while nothing is attached

    // Each of these does one part of the work with the shown text.
    const std::unique_ptr<TypedText> typed;        // the text that is edited, and its way to the disk
    const std::unique_ptr<Find> find;
    const std::unique_ptr<BlameColumn> blame;
    const std::unique_ptr<MarkdownPanes> markdown; // the live view, and which of both is in sight

    // ---- What is shown (ViewerModel.cpp) ----

    Observed<std::optional<DiffRequest>> request;  // shown or being loaded
    Observed<std::shared_ptr<DiffDocument>, Always> document;            // the previous one until the next is there
    Observed<std::optional<DiffRequest>> shown;    // what the document was loaded for: whoever names the text reads this one
    Observed<bool> isLoading = false;
    Observed<double> loadMilliseconds = 0;
    Observed<std::optional<QString>> baseStamp;    // changes with the other side of the comparison

    // What the selection asks for: loads only when needed. `keepPosition`: the view stays where it is.
    void display(const DiffRequest& request, std::optional<LinePosition> place = {}, bool keepPosition = false);
    void open(const DiffRequest& request, std::optional<LinePosition> place = {}, bool keepPosition = false);  // loads anew
    void close();                                  // saves first
    // Set before a text is opened that the user has asked for by name: he goes on where he was in it. Other comparisons begin
    // with their first change.
    bool returnsToPlace = false;
    void refresh(const std::optional<QString>& stamp);                   // the file or the other side may have changed
    void setBaseStamp(const std::optional<QString>& stamp);

    bool isTextDiff() const;                       // a comparison of texts
    bool canRevertChanges() const;                 // single changes, in the working tree

    void focus();                                  // gives the viewer the keyboard, to edit
    void focusAsAsked();                           // edits or reads, whichever the user wanted for this file
    void focusToRead();                            // gives it the keyboard; nothing is typed before the user begins to edit
    bool isKeyboardInViewer() const;
    bool keepsKeyboard() const;                    // has it, or gets it back when the popups above are closed
    bool isBeingEdited() const;                    // whoever types now, or once the popups are closed, types into the shown file
    bool isToBeEdited() const;                     // or will, once it is loaded
    void goTo(LinePosition place);                 // the nearest that there is
    LinePosition placeLookedAt() const;            // in the file as it is now, by the view in sight

    // ---- What is typed for a text that is not there yet (ViewerAhead.cpp) ----

    bool awaitsOther() const;                      // the text that still shows is of another file than the one asked for
    // Keys are kept for the shown file, or for one that was left; with repositories: in these.
    bool awaitsTyped(const QList<Location>& repositories = {}) const;
    QList<DiffRequest> awaitedFiles() const;       // those for which keys are kept
    void passKeysOn();                             // gives kept keys to the text, as soon as a view can take them
    void takeKeys(KeysAhead& typedBefore);         // keys that were typed for this file before it was asked for

    // ---- Changes of the document (ViewerSteps.cpp) ----

    Observed<int> hunkCount = 0;
    Observed<std::optional<int>> focusedHunk;

    void stepDifference(int direction);            // past the last one into the next file, at a second press
    void stepFile(int direction);                  // to the file before or after: who edits goes on to do so

    // ---- How texts are shown in all windows (ViewerOptions.cpp) ----

    double leastComparison() const;                // the width at which both sides can still be read beside each other
    Observed<bool> isNarrow = false;               // narrower than that
    bool isUnified() const;                        // by the user's choice, or for want of room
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

    // ---- Editing (ViewerSession.cpp) ----

    const std::shared_ptr<EditorSession>& editor;  // the text that `typed` has; none: the shown one cannot be edited
    Observed<std::optional<QString>> readOnlyReason;
    Observed<int> diffRevision = 0;                // grows when the changes were compared anew after an edit

    bool isEdited(const Location& root, const QString& path) const;      // since it was opened, saved or not
    bool isInHand(const Location& root, const QString& path) const;      // edited, or its user stands in it to do so

    // For `typed`, `find`, `blame` and `markdown`

    void finishComposition();                      // whatever an input method still composes becomes text like any other
    // Takes another program's version into the text. False: some typed lines had to give way. The user is told, and undo brings
    // them back.
    bool adoptOutsideChange(const SideBytes& onDisk, const std::optional<QByteArray>& before = {});
    void noteFile(const QString& stamp);           // the text knows that version of it
    void noteGone();
    void lookAtFile();
    void reload();                                 // in place. What is being typed stays, and only the other side is new
    void toast(const QString& message) const;
    // Changes with the shown file on disk and with the other side: while it is the same, so are the lines.
    const QString& textSignature() const { return signature; }
    int topRow() const;                            // the canvas row at the upper edge
    void showLine(int line, double fraction);      // counts from 0; `fraction` of the view's height stays above it
    void noteLookedElsewhere();                    // the next change is counted from what is in sight
    void setLeadsOn(ScrollPane& pane, bool leadsOn);           // scrolling on at its end opens the next file

    // ---- Edits made by commands (ViewerEdits.cpp) ----

    Observed<int> conflictCount = 0;               // still in the text
    Observed<Git::Conflict, Always> conflict;      // of the shown file

    bool showsConflicts() const;                   // the file of the working tree that Git could not merge
    std::optional<int> conflictAt(int line) const; // which one it is part of; counts from 0
    bool revertHunkInText(int hunk);               // and saves; false: not possible here
    bool editsMatchBase() const;                   // saved, and the same as the other side of the comparison
    void undoLastEdit();                           // and saves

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

   private:
    CanvasMode canvasMode(const std::optional<MarkdownMode>& mode) const;
    void documentChanged() const;

    // Loading
    // `typedIn`: the text that showed when it was asked for.
    Task<> load(FileToLoad file, std::shared_ptr<EditorSession> typedIn, bool keepPosition);
    void apply(const std::shared_ptr<DiffDocument>& next, bool keepPosition);
    void showOnCanvas(bool stays);
    bool isShown(const EditorSession&) const;      // its file is the one asked for
    void updateRevertButtons();

    // Typed ahead
    bool isAwaited() const { return isLoading.peek() || isCut; }
    QWidget* writtenView() const;                  // the view into which the shown text is typed; none: not made yet
    void keepKeys();                               // keeps what is typed until there is one
    void leaveKeys();
    void takeKeysBack();
    Task<> finishUnseen();

    // Positions
    void landWhenLaidOut();
    void land();                                   // on the first place worth seeing
    void keepPlace();
    struct Places {                                // in the right text; all may be missing
        std::optional<EditorSession::Selection> selection;
        std::optional<std::pair<int, double>> seen;        // the line looked at, and its height on the screen
        std::optional<int> focused;                // the line where the focused change begins
    };
    Places placesNow(const std::optional<EditorSession::Selection>& selection) const;
    Places placesSince(const Places& then, const DiffDocument& old) const;       // in the text that has taken the old one's place
    // Where others have exchanged the text: where the user has last stood by his own choice, since words may go and come back.
    // `carried`: from the text before, where he stood `then`.
    using Selected = std::optional<EditorSession::Selection>;
    Selected selectionIn(const QStringList& text, const Selected& carried, const QStringList& before, const Selected& then);
    void goOnTyping();
    void placeCaretInSight();                      // where there is none
    int visibleRowCount() const;
    void setFocusedHunk(std::optional<int> hunk);
    void findFocusedHunk();  // after the changes were compared anew: the one at the same place, else the next
    void focusChange(int hunk);
    void placeCaretAtHunk(int hunk);
    std::optional<int> nextChange(int direction) const;
    void stepPastEdge(int direction);
    bool stepToNeighbourFile(int direction);
    void keepLineInPlace(const std::function<void(CodeCanvasView&)>& change);

    // Preferences may change in any window; the canvas follows them.
    void followWidth();
    void followRowOptions();
    void followFrameOptions();
    void followWhitespaceOption();

    // The shown file on disk
    // While the signature of the file and of the other side stays the same, the document is current.
    static QString signatureOf(const QString& fileStamp, const std::optional<QString>& base);

    // The editing session and its comparison
    void beginEditing(const std::optional<EditorSession::Selection>& before = {});         // in the text that may come back
    void textChanged(const QList<EditorSession::Outcome>& outcomes);
    void endEditing();
    void followEditing();                          // shows what is done to the text
    void pauseEditing();
    void compareSoon();
    void compareAgain();
    void applyHunks(const QList<Hunk>& hunks, const std::optional<QString>& note);
    void hunksChanged();

    void refreshConflicts();
    void applyEdit(const EditorSession::Edit&);

    TaskSlot loadTask;
    std::optional<LinePosition> pendingPlace;        // to go to when the document is there
    bool landOnLastHunk = false;                   // after a step back into the file before
    bool wantsToEdit = false;                      // the user wants to edit the requested file once it is there
    KeysAhead keysAhead;                           // what he has typed for it until then
    // Viewers that nobody sees: they put what was typed into files that the user left before they were loaded.
    QList<std::shared_ptr<ViewerModel>> unseen;
    struct Place {
        QStringList text;
        Selected selection;
        bool operator==(const Place&) const = default;
    };
    Place chosen, lastCarried;                     // by the user himself, and where that has come to lie; see `selectionIn`
    int focusedLine = 0;                           // where the focused change begins
    bool detachedFromFocus = false;                // the user has looked elsewhere since a change was focused
    bool hasOnlyNewChanges = false;  // the user has stepped to no change since the file changed, so he begins with the first
    struct Armed {
        int direction = 0;
        double time = 0;
    };
    std::optional<Armed> armed;                    // the end was reached: a second press goes on to the next file
    double magnification = 0;                      // pinched, but less than a step of the font
    Reader rowOptions{[this] { followRowOptions(); }}, frameOptions{[this] { followFrameOptions(); }};
    Reader whitespaceOption{[this] { followWhitespaceOption(); }};

    QString signature;                             // see `textSignature`
    bool isCut = false;                            // the host has not answered everything: the text will be read again
    bool wasToLook = false;                        // somebody asked for a look at the file while it was loading
    std::optional<QString> loadedStamp;            // the `baseStamp` that the document was loaded for

    Listening textListener;                        // of `editor`
    Listening changeListener;                      // of the disk: the next word is not typed behind what has gone
    Timer diffTimer, caretShown, nextLook;
    TaskSlot diffTask;
};

}  // namespace qorv
