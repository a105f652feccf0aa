// Decides when a dialog opens. One that comes while its user has gone on to something else would take the next keys from there,
// and the first Return would answer it unread. It waits at the foot of the window, until it is opened there:
//
// - A dialog opens by itself only if its user has pressed no key and clicked nothing in the window since asking for it.
// - It never takes the place of another one, unless somebody has asked for it while that was open.
// - What is pressed in the first quarter of a second after it has opened by itself was meant for what lay below, and goes there.
//   So does a letter later on, when the dialog has no field: somebody writes without looking up.
//
// The `Errand` knows who has asked, and when, so no action needs to say anything. `AppStore::presentDialog` leads here.

#pragma once

#include "platform/input/input.h"
#include "platform/tasks/errand.h"
#include "platform/tasks/observe.h"
#include "store/DialogRequest.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;

class LateDialogs {
   public:
    explicit LateDialogs(AppStore&);

    struct Waiting {
        int id;
        DialogRequest request;
        Errand errand;
        std::shared_ptr<void> typed;               // for its field, by `typedAhead`
        bool byItself;                             // and not as the answer to a key
    };
    Observed<QList<Waiting>> waiting;              // the oldest first
    const Waiting* firstOf(const Project&) const;  // null: none of this repository waits
    QString titleOf(const Waiting&) const;
    QString withPlace(const Errand&, const QString& text) const;         // names the repository, when another one is selected

    void present(DialogRequest);                   // opens it or lets it wait
    void open(int id);                             // one that waits
    void openNext();
    int latest() const { return lastID; }
    bool openRefusal(int since);                   // what was only told after that one; false: nothing was
    void cancel(int id);                           // as its own button does
    void withdraw(const QString& tag);             // open or waiting: its answer is no longer needed, none of its actions runs
    void outdate(const Errand&, const QString& title = {});    // something new was told about the same matter, or asked once more

    // What has become of the one that is open. Its actions run on its errand, which goes on from now.
    Errand answered() const;
    bool isBeingAnswered() const;                  // somebody has pressed a key since it opened
    bool canBeRead() const;                        // false: it has only just opened by itself
    void leave();                                  // for another popup; a question that came by itself, or just now, waits again
    void windowGone();                             // closed or hidden: see `DialogRequest::onWindowGone`

   private:
    struct Shown {
        int id;
        Errand errand;
        bool byItself;
        double openedAt, seenAt;                   // seen once its window is the active one
        bool hasKeys = false;
    };
    bool isUpdate(const DialogRequest&) const;
    bool mustWait(const Waiting&) const;
    void show(Waiting);
    void keep(Waiting);
    void followWhetherOver(const Waiting&);
    std::optional<Waiting> take(int id);
    void waitAgain();
    void cancelOpen();
    void openWhatIsWanted();                       // the next of several questions of one errand
    void pressedTooSoon();
    void stepBackFrom(const InputEvent& key);
    void selectionMoved(const Project* from);
    bool isOpen() const;
    QString placeOf(const Errand&) const;
    std::optional<QString> elsewhere(const Errand&) const;

    AppStore& store;
    std::optional<Shown> shown;
    Listening pressed, activated, closing, selecting;
    std::unique_ptr<EventMonitor> firstKey, anyKey;
    struct Left {
        double at;
        QString place;
    };
    QList<Left> left;                              // the repositories that were selected before, the latest last
    int lastID = 0;
};

}  // namespace qorv
