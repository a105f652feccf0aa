// The editable state of the one file that the viewer shows for editing. It edits the lines of the document's right side in
// place, so that every edit is seen at once and the hunks follow; around them it keeps how the file is stored, what is known
// to be on disk and the history of edits. Main thread only.
//
// The text is dirty while `version` differs from `savedVersion`.

#pragma once

#include "diff/DiffDocument.h"
#include "platform/files/location.h"
#include "platform/tasks/observe.h"

#include <functional>
#include <memory>
#include <optional>
#include <utility>

namespace qorv {

class EditorSession {
   public:
    enum class Kind { typing, deleting, other };

    struct Selection {
        TextPosition anchor, head;                 // rows are lines
        bool operator==(const Selection&) const = default;
    };

    // One replacement. Breaks inside the texts are "\n".
    struct Change {
        TextPosition from, removedEnd, insertedEnd;
        QString removed, inserted;
        // In a file with mixed endings those that went, and those that came where `setEndings` chose them; true: CR LF.
        QList<bool> removedEndings = {}, insertedEndings = {};
    };

    struct FinalNewline {
        bool before = false, after = false;
    };

    // How a text is stored. A version taken in from outside may be stored in another way than ours.
    struct Storage {
        TextFormat format;
        std::optional<QList<bool>> crlf;
    };

    // One step of undo.
    struct Group {
        QList<Change> changes;
        Kind kind = Kind::other;
        Selection selectionBefore, selectionAfter;
        std::optional<FinalNewline> finalNewline = {};
        double time = 0;                           // uptime in seconds of the last change
        std::optional<std::pair<Storage, Storage>> storage = {};       // before and after, where the group changed it
        enum class Author { Here, Elsewhere } author = Author::Here;
        bool isInConflict = false;                 // Git had the file in conflict then
        bool stays = false;                        // what lies behind it is over: it is not undone
        bool hidesUnsaved = false;  // another program's version has taken the place of typed text, which only undo brings back
    };

    // What to draw anew after one replacement.
    struct Outcome {
        LineEdit raw, change;                      // all lines replaced; those that really differ
        Range recoloured;
        TextPosition end;                          // just behind the inserted text
    };

    struct Edit {
        TextPosition from, to;
        QString text;
    };

    // Edits that could not be saved, with the fingerprint of the file they were made against.
    struct Unsaved {
        QStringList lines;
        TextFormat format;
        std::optional<QList<bool>> crlf;
        QList<Group> undo, redo;
        QByteArray fingerprint;
    };

    // The history of a file that was left saved, and the text that it led to.
    struct History {
        QList<Group> undo, redo;
        QStringList lines;
        bool finalNewline = false;
        std::optional<Selection> selection = {};
    };

    // A composition of an input method.
    struct Marked {
        int row = 0;
        Range range;
    };

    // None when the document is no text or may not be edited.
    static std::shared_ptr<EditorSession> open(std::shared_ptr<DiffDocument> document, const Location& root, const QString& path,
                                               bool ignoreWhitespace);

    // The other side of the comparison was loaded anew: the text, its steps and what is known of its file go on in that document.
    // False: its text may not be edited.
    bool goOnIn(const std::shared_ptr<DiffDocument>& next, bool ignoresWhitespace);
    // Nobody shows the text any more who hears of its changes: what still stands on the screen stays as it is.
    void goOnUnseen();

    Outcome replace(TextPosition from, TextPosition to, const QString& text);              // not recorded for undo
    // Recorded: joins the open group when it goes on typing or deleting where that left off.
    Outcome edit(const Edit& edit, Kind kind, const Selection& selectionBefore);
    // One after another, recorded as one group.
    QList<Outcome> replaceBatch(const QList<Edit>& edits, const Selection& selectionBefore, const Selection& selectionAfter);

    void push(Group group);                                                                // records a step of undo
    void uniteLastSteps();                                                                 // two become one
    bool canMerge(const Change& last, const Change& next, Kind kind) const;
    std::pair<QList<Outcome>, Selection> undo();
    std::pair<QList<Outcome>, Selection> redo();

    // Takes in what another program has written to the file since the text was last the same. Its changes go below the steps of
    // undo, which take back only what was typed here.
    struct Joined {
        QList<Outcome> outcomes;
        bool hasGivenWay = false;                  // both changed the same lines: theirs are shown, and one undo brings ours back
    };
    enum class Contested { TheirsStand, Refuse };
    // None: nothing was taken in, since the two versions have too little in common or `Refuse` met lines that both have changed.
    // `before`: what that program had read, if it isn't what the file was last known to hold.
    std::optional<Joined> join(const EditableText& text, const QByteArray& bytes, const std::optional<QByteArray>& before = {},
                               Contested contested = Contested::TheirsStand);
    // Shows the file's text in place of ours; one undo brings ours back.
    Outcome adoptDiskText(const EditableText& text, const QByteArray& bytes, const Selection& selection);
    bool holdsOnlyCopy() const;                    // the text, or a step of its undo, has typed words that are in no file

    // These two give a new session what was kept of an earlier one. They do nothing once something was typed.
    struct Restored {
        QList<Outcome> outcomes;
        bool changedOnDisk = false;                // the disk's text is shown, one undo brings the edits back
    };
    Restored restoreUnsaved(const Unsaved& unsaved, const Selection& selection);
    // Undo then takes back only what was typed here, though others may have written the file since, as after `join`. False: the
    // text has changed too much for that.
    bool restoreHistory(const History& history);
    std::optional<History> history() const;        // none while dirty or composing
    std::optional<Unsaved> unsaved() const;        // none while clean or composing

    void markSaved(const QByteArray& bytes);       // the file holds them, and they are the text
    void markSaved(const FileDigest& digest, int savedVersion);    // the file holds the text as it was then

    // Both belong to the last step of undo.
    void setFinalNewline(bool present);
    void setEndings(int line, const QList<bool>& areCRLF);                 // of lines that the last change has inserted

    Outcome setMarkedText(const QString& text, TextPosition at);

    int lineOffset(int line);                      // UTF-16 offsets in the whole text, one unit a line break
    TextPosition positionAtOffset(int offset);
    int endOffset();
    const QString& indentUnit();

    // Whoever shows the text follows these, also what it has done itself.
    Signal<int> changing;                          // the text changes now; this line should keep its height on the screen
    Signal<const QList<Outcome>&> changed;         // text and selection are final
    Signal<> moved;                                // the selection, without a change of the text

    // Every edit of a shown text runs in here, so that all who show it hear of it. It may set `selection` as well.
    void change(int line, const std::function<QList<Outcome>()>& edit);
    void select(const std::optional<Selection>& selection);
    std::optional<Selection> selection;            // one for all who show the text; none: no caret was placed yet

    const QStringList& lines() const { return document->right->lines; }
    bool isDirty() const { return version != savedVersion; }
    bool isOf(const Location& folder, const QString& file) const { return root == folder && path == file; }

    Location root;
    QString path;
    std::shared_ptr<DiffDocument> document;
    TextFormat format;
    std::optional<QList<bool>> crlf;
    std::optional<QByteArray> base;
    bool ignoreWhitespace = false;
    FileDigest disk;                               // as opened, as saved or as taken in
    QByteArrayList unanswered;                     // what was sent to its host since that has last answered, by fingerprints
    bool waitsForHost = false;                     // it has not answered to the last save, as the user knows
    bool isKnownUnsaved = false;                   // the user has been told that it is kept because it could not be saved
    bool hasGitWorked = false;                     // for this program, since the file was last known to hold the text
    int version = 0, savedVersion = 0;
    int refusedVersion = -1;                       // could not be saved, as the user knows
    int readVersion = 0;                           // as loaded, and with what others have written since: nobody has typed
    bool hasEdits = false;                         // never cleared
    QList<Group> undoStack, redoStack;
    bool groupOpen = false;                        // the last group may take in the next change
    bool isSeen = false;                           // a window shows it, and no other one goes on in it
    bool isReading = false;                        // nobody has begun to edit: the caret moves, but no key changes the text
    std::optional<Marked> marked;

   private:
    EditorSession() = default;
    Outcome write(TextPosition from, TextPosition to, const QString& text);                // `realign` follows the last one
    void realign();
    std::pair<Outcome, Change> apply(const Edit& edit);
    Range recolour(const LineEdit& edit);
    void setStorage(const Storage& storage);
    void closeEnd(const QStringList& open);
    Outcome exchangeText(const QStringList& text, const Storage& storage, const Selection& selection);
    TextPosition endOfText() const;
    Selection inText(const Selection& selection) const;        // never inside a character

    bool isComposedOverSaved = false;              // the text without `marked` is the saved one
    std::optional<QString> indent;
    QList<int> lineStarts = {0};
    int validStarts = 1;
};

// While it lives, all that is done is one step of undo.
class OneStep {
   public:
    explicit OneStep(EditorSession& editor) : editor(editor), steps(editor.undoStack.size()) {}
    ~OneStep() {
        while (editor.undoStack.size() > steps + 1) editor.uniteLastSteps();
    }
    OneStep(const OneStep&) = delete;

   private:
    EditorSession& editor;
    const qsizetype steps;
};

}  // namespace qorv
