// What is typed in one window, and its way to the disk or host: the text that somebody types in now, and every text that was left
// before its file had it. Nothing typed is ever lost. What can't be saved is kept, tried again, and comes back when its file is
// opened; what another program has written meanwhile is joined with it, never written over.
//
//     if (store.viewer->typed->save() == TextState::refused) return;      // whoever goes on now finds on disk what is seen
//
// It belongs to the viewer, whose part is to show the text: it finishes a composition, takes in another program's version, and
// hears of each write. Main thread only.

#pragma once

#include "editing/EditorSession.h"
#include "git/files/MovedByOthers.h"
#include "model/TextHistories.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/tasks.h"
#include "platform/tasks/timers.h"
#include "remote/HostFiles.h"

#include <functional>
#include <memory>
#include <optional>
#include <utility>

namespace qorv {

class RepositoryWork;
class TextWrite;
class ViewerModel;

enum class TextState {
    saved,                                         // its file holds it
    onItsWay,                                      // to its host, where all that is done from now on comes after it; or to a disk
                                                   // that doesn't answer
    waits,                                         // for Git, which works in its repository: it is saved when that has ended
    refused,                                       // by the disk, the host or another program. The user hears why, and it is kept
};

class TypedText final {
   public:
    explicit TypedText(ViewerModel& viewer);
    ~TypedText();

    // ---- Saving ----

    // The text being typed. What goes to the disk is there when this returns, or was refused.
    TextState save();
    TextState saveUnasked();                       // nobody has asked: that another program is just writing the file is no news
    void userLeft();                               // for another window or a terminal: what he does there needs the file
    // Waits for a program that is just writing the file, and until hosts have answered: a refused text
    // would be missing in a commit. False: refused. With a repository this is about its texts alone, so that nobody there waits
    // for the host of another.
    Task<bool> saveAndWait(std::optional<Location> repository = {});
    // Tries the texts that were left again, of one repository or all: its host may be there again, or its disk have room.
    void saveLeft(const std::optional<Location>& root = {});

    // What was typed goes along, and so does its undo. Folders too.
    void fileMoved(const Location& root, const QString& from, const QString& to);

    Observed<bool> isDirty = false;                // the text being typed is not yet saved

    // ---- What is not in its file yet ----

    struct Missing {
        Location root;
        QString path;
        TextState state;                           // not `saved`
        bool isSafe = false;                       // it also stands in a private file, and comes back at the next start
    };
    QList<Missing> missing() const;                // each file once, from all windows; whoever quits or commits asks
    bool isMissing(const Location& root, const QString& path) const;     // a text that was left; the shown one is saved by asking
    std::optional<QStringList> lastText(const Location& root, const QString& path) const;         // none: nobody has typed there
    QList<WorkingTree::KnownFile> files(const Location& root) const;     // in which somebody has typed
    bool isOnItsWay() const { return !sent->isEmpty(); }   // any text, to a host that has not answered yet
    bool isBesideGit() const { return !besideGit.isEmpty(); }          // a Git of others may write over what was just saved

    // ---- For the viewer ----

    const std::shared_ptr<EditorSession>& typedIn() const { return session; }

    // What was typed in a file before, and has to come back into its text.
    struct Returning {
        EditorSession::Unsaved text;
        bool isKnown = false;                      // to the user, as not saved
    };
    // A file is opened to be edited: its history goes on. What returns is to be handed to `bringBack` as soon as the text shows,
    // with the selection in it.
    std::optional<Returning> begin(const std::shared_ptr<EditorSession>& opened);
    void bringBack(const Returning&, const EditorSession::Selection& selection);
    enum class Leaving { Reload, File };           // the same file comes again; the user goes elsewhere
    void leave(Leaving how);
    void takeOver(TypedText& other);               // what that one has left

    // Somebody is in the midst of his words, and the file was last changed by him. Should its changes be stashed now, as scripts
    // do for a moment, then neither the text nor the file is touched before they are back, or he asks for it.
    bool isGoingOn() const;
    // What a file held when somebody had typed into it, in any window, if he has not paused for long since.
    std::optional<QByteArray> typedLately(const Location& root, const QString& path) const;
    bool isBeingWritten() const { return writing != nullptr; }             // to the disk; the viewer is told of its end
    void fileIsThere();                            // as it was: a save that has missed it is made up for
    void askHostAgain();                           // one that was away; one that has refused the text would only refuse it again

    std::function<void(const Location& root)> onFileWritten;             // on a host: when it has said so

   private:
    // ---- The text being typed (TypedText.cpp) ----

    void textChanged(const QList<EditorSession::Outcome>& outcomes);
    void updateDirty();
    void noteState(const std::shared_ptr<EditorSession>&) const;  // saved and confirmed, or not: then it also gets a private file
    void saveSoon();
    void saveInBackground();
    void saveBetweenWords();                       // never in the middle of one
    void saveWhenWindowIsLeft();

    enum class Written {
        Yes,     // the file holds the text that was to be written, or will on its host
        No,      // the user hears why
        Joined,  // not yet: another program's changes have come into the text, which goes to the file as a whole
        Late,    // its disk doesn't answer. Nobody waits for that, and the text is kept until it does
    };
    TextState saveWithin(std::chrono::milliseconds patience);
    std::shared_ptr<TextWrite> newWrite() const;
    Written finishWriting(std::chrono::milliseconds patience);
    Written finishLocally(TextWrite&);
    void awaitDisk(const std::shared_ptr<EditorSession>&, const std::shared_ptr<TextWrite>&);
    bool isLate(const EditorSession&) const;       // an earlier write of the file has not ended, so no new one may begin
    void tellGone() const;
    static bool mustWait(const EditorSession&);

    // For a disk: other work on a busy computer may hold it up, or its server on a network. Who has asked waits longer, since
    // what he does next needs the file.
    static constexpr std::chrono::milliseconds shortWait{500}, longWait{2000};
    static constexpr double longestPause = 30;     // seconds; of somebody who is thinking about the next sentence
    static constexpr int mostTries = 5;            // beside a program that writes the file all the time

    // ---- Somebody else's Git in the same files (TypedBesideGit.cpp) ----

    void awaitStashed(const std::optional<QByteArray>& before);
    void markWritten(const std::shared_ptr<EditorSession>&, TextWrite&);
    void noteJoined(const std::shared_ptr<EditorSession>&, TextWrite&, const FileDigest& before);
    void awaitGit(const std::shared_ptr<EditorSession>&, const FileDigest& before);
    void lookAfterGit(const std::shared_ptr<EditorSession>&);
    void goOnBesideGit(const std::shared_ptr<EditorSession>& opened);

    // ---- Files on hosts (TypedOnHosts.cpp) ----

    void send(const std::shared_ptr<EditorSession>&, TextWrite&);
    Task<std::optional<QByteArray>> stashedThere(const std::shared_ptr<EditorSession>&, HostFiles::WriteOutcome&) const;
    void sendingFailed(const std::shared_ptr<EditorSession>&, const HostFiles::WriteOutcome&,
                       const std::optional<QByteArray>& beforeStash);
    void meetStashThere(const std::shared_ptr<EditorSession>&, const std::optional<QByteArray>& before);

    // ---- Texts that were left (TypedAndLeft.cpp) ----

    void catchUp(const RepositoryWork&);
    void saveLeftWhere(const std::function<bool(const std::shared_ptr<EditorSession>&)>& isMeant);
    void saveLeftText(const std::shared_ptr<EditorSession>&, std::shared_ptr<TextWrite> ended = {});     // one that was late
    void finishLeft(const std::shared_ptr<EditorSession>&);
    void throwAway(const std::shared_ptr<EditorSession>&);
    static bool joinUnseen(EditorSession&, const QByteArray& onDisk);
    std::optional<Returning> returning(const std::shared_ptr<EditorSession>& left, EditorSession& opened) const;
    enum class Announce { No, Yes };
    void keep(const std::shared_ptr<EditorSession>&, Announce);
    void keepUnsaved(const std::shared_ptr<EditorSession>&, Announce);

    ViewerModel& viewer;
    std::shared_ptr<EditorSession> session;        // of the shown text; none: it can't be edited
    std::shared_ptr<TextWrite> writing;            // its text, on its way
    Observed<QList<std::shared_ptr<EditorSession>>> sent;      // once for each write that host or disk have not answered
    QList<std::shared_ptr<EditorSession>> besideGit;           // saved while a Git worked in the files, which has not ended yet
    QHash<Location, int> refusals;                 // by hosts, of texts in each repository; they grow
    bool meetsHalfAText = false;                   // the last save has: another program was just writing the file
    std::optional<QByteArray> beforeStash;         // or has stashed its changes: what it was before them
    std::optional<FileDigest> stashed;             // what may come back while a text is saved in its place, as somebody has asked
    std::optional<double> halfSince;               // since when saves meet a half text
    int timesStashed = 0;                          // that a save has met this since the last one that wrote
    bool isFileAway = false;                       // the last save found none, as when its disk or folder was away
    bool isAskedOfHost = false;                    // the text on its way was saved by hand, and is to be written even so
    double lastChange = 0;
    TextHistories histories;                       // of files that were left saved

    Timer saveTimer;
    double firstUnsaved = 0;                       // when the running `saveTimer` was first asked for
    Listening textListener, activityListener, stilledListener, movedListener;
    Reader windowLeft{[this] { userLeft(); }};
};

}  // namespace qorv
