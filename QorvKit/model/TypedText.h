// What is typed in one window, and its way to the disk or host: the text that somebody types in now, and every text that was left
// before its file had it. Nothing typed is ever lost. What can't be saved is kept, tried again, and comes back when its file is
// opened; what another program has written meanwhile is joined with it, never written over.
//
//     if (!co_await store.viewer->typed->saveAndWait({project.url})) co_return;       // now the disk has what is seen
//
// How a key gets to the disk: a second after the last one `bringTogether` lets the text meet its file on a worker (Meet.h), does
// what that has found, and asks again until the file has the text for good. Nobody waits for a disk here.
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

namespace qorv {

class RepositoryWork;
class TextFile;
class ViewerModel;
struct Met;

enum class TextState {
    saved,                                         // its file holds it
    onItsWay,                                      // there; whoever changes files from here on does it after that
    waits,                                         // for Git, which works in its repository: it is saved when that has ended
    refused,                                       // by the disk, the host or another program. The user hears why, and it is kept
};

class TypedText final {
   public:
    explicit TypedText(ViewerModel& viewer);
    ~TypedText();

    // ---- Saving ----

    // The text being typed, as it is seen. Begins at once, and never answers `refused`.
    TextState save();
    void saveUnasked();                            // nobody has asked: that another program is just writing the file is no news
    void userLeft();                               // for another window or a terminal: what he does there needs the file
    // Waits for a program that is just writing the file, and until hosts have answered: a refused text would be missing in a
    // commit. False: refused. Name the repositories, so that nobody waits for the host of another; none: all.
    Task<bool> saveAndWait(QList<Location> repositories = {});
    // The same for whoever needs all that is seen. While a script has some of it in a stash, a commit would lack it, and a text
    // that is saved would keep it from coming back. So this waits until it is there, or somebody saves by hand. False: also when
    // that has taken longer.
    Task<bool> saveWhole(Location root, std::chrono::seconds longest = std::chrono::minutes(1));
    // Tries the texts that were left again, of one repository or all: its host may be there again, or its disk have room.
    void saveLeft(const std::optional<Location>& root = {});

    void endConflicts(const Location& root);       // they are over: undo no longer leads back into them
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
    bool isOnItsWay() const { return !sent->isEmpty(); }   // any text, to a disk or host that has not answered yet
    bool isBesideGit() const;                      // a Git of others may write over what was just saved

    // ---- For the viewer ----

    const std::shared_ptr<EditorSession>& typedIn() const { return session; }

    // A file is opened to be edited. `text` is where that happens: the one that was left, as long as its file doesn't have that.
    // What had given way to another program is to be handed to `bringBack` as soon as the text shows, with the selection in it.
    struct Begun {
        std::shared_ptr<EditorSession> text;
        std::optional<EditorSession::Unsaved> hidden;
    };
    Begun begin(const std::shared_ptr<EditorSession>& opened, bool ignoresWhitespace);
    void bringBack(const EditorSession::Unsaved& hidden, const EditorSession::Selection& selection);
    void leave();
    void takeOver(TypedText& other);               // what that one has left
    void look();                                   // the file may have changed

    // Somebody is in the midst of his words, and the file was last changed by him. Should its changes be stashed now, as scripts
    // do for a moment, then neither the text nor the file is touched before they are back, or he asks for it.
    bool isGoingOn() const;
    void askHostAgain();                           // one that was away; one that has refused the text would only refuse it again

    std::function<void(const Location& root)> onFileWritten;             // on a host: when it has said so

   private:
    using Text = std::shared_ptr<EditorSession>;

    // ---- The text being typed (TypedText.cpp) ----

    void textChanged(const QList<EditorSession::Outcome>& outcomes);
    void updateDirty();
    void noteState(const Text&) const;             // saved and confirmed, or not: then it also gets a private file
    void saveSoon();
    void saveIn(std::chrono::milliseconds pause);
    void saveWhenWindowIsLeft();
    void tellGone() const;
    static bool mustWait(const EditorSession&);
    static bool isInDoubt(const EditorSession&);   // a Git may still write over what was saved

    // ---- A text and its file (TypedMeeting.cpp) ----

    enum class Asked { No, Yes };
    enum class Outcome {
        Settled,  // the file has the text
        Again,    // in a moment: the file is no version yet, its changes are stashed, or a Git may write over them
        Waits,    // for Git's work here, at whose end it is tried again
        Refused,  // the user hears why
    };
    using Way = std::shared_ptr<void>;
    Way onItsWay(const Text&);                     // to be written; none: its file has it
    void bringTogether(const Text&);               // until it is settled or refused
    Task<bool> isToBeMetAgain(Text, Way);
    Task<Outcome> meet(Text, Asked, Way);
    Task<Outcome> meetInTurn(Text, std::shared_ptr<TextFile>, Asked, bool isToBeWritten);
    static std::optional<Outcome> whatHinders(const EditorSession&);
    Outcome waitForGitThere(const EditorSession&, pid_t git);
    void note(const Text&, TextFile&, const Met&);
    Outcome follow(const Text&, const Met&, Asked, bool isUnanswered);
    Outcome followGone(const Text&);
    bool takeIn(const Text&, const Met&);
    // `isUnanswered`: its host hasn't said so itself, and is asked again at the next refresh.
    Outcome refuse(const Text&, const QString& problem, bool isUnanswered = false);
    static QString cannotBeEncoded();
    Task<bool> stashedAreBack(Location root, std::chrono::seconds longest);
    void tellOfStash();
    void tellIfSilent(const std::weak_ptr<void>&, const std::shared_ptr<TextFile>&);

    // ---- Texts that were left (TypedAndLeft.cpp) ----

    void catchUp(const RepositoryWork&);
    void saveLeftWhere(const std::function<bool(const Text&)>& isMeant);
    void finishLeft(const Text&);
    void throwAway(const Text&);
    static bool joinUnseen(EditorSession&, const QByteArray& onDisk, const std::optional<QByteArray>& before = {});
    enum class Announce { No, Yes };
    void keep(const Text&, Announce);
    void lookBack(const Text&);
    void goOnFor(TypedText& other);
    static Signal<TypedText&>& closed();           // its window is, and others may go on for it
    void keepUnsaved(const Text&, Announce);

    ViewerModel& viewer;
    Text session;                                  // of the shown text; none: it can't be edited
    Observed<QList<Text>> sent;                    // once for each write that host or disk have not answered
    QList<Text> pursued;                           // by `bringTogether`
    QList<Text> lookedAfter;                       // by `lookBack`: others may write over what was saved of them
    int looks = 0;                                 // under way
    QHash<Location, int> refusals;                 // by hosts, of texts in each repository; they grow
    double stashedSince = 0;                       // the text waits for them
    bool seesStashed = false;                      // it has changes that its file will hold when they are back
    double lastChange = 0;
    static constexpr double longestPause = 30;     // seconds; of somebody who is thinking about the next sentence
    TextHistories histories;                       // of files that were left saved

    Timer saveTimer, settling;
    double firstUnsaved = 0;                       // when the running `saveTimer` was first asked for
    Listening textListener, activityListener, stilledListener, movedListener, closedListener;
    Reader windowLeft{[this] { userLeft(); }};
};

}  // namespace qorv
