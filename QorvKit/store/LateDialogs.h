// Decides when a dialog opens. One that comes while its user has gone on to something else would take the next keys from there,
// and the first Return would answer it unread. It waits at the foot of the window, until it is opened there:
//
// - A dialog opens by itself only if its user has pressed no key and clicked nothing in the window since asking for it.
// - It never takes the place of another one, unless somebody has asked for it while that was open.
// - What is pressed in the first quarter of a second after it has opened by itself was meant for what lay below, and goes there.
//   So does a letter later on, when the dialog has no field: somebody writes without looking up. But a Return, Space or Escape of
//   somebody who still waits for the question is dropped, then and before (store/AwaitedDialog.h).
//
// The `Errand` knows who has asked, and when, so no action needs to say anything. `AppStore::presentDialog` leads here.

#pragma once

#include "platform/input/input.h"
#include "platform/tasks/errand.h"
#include "platform/tasks/observe.h"
#include "store/AwaitedDialog.h"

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
        std::shared_ptr<AwaitedDialog::Keys> keys; // pressed for it before it opened; none: nobody was waiting
        bool byItself;                             // the user has not just asked for it
    };
    Observed<QList<Waiting>> waiting;              // the oldest first
    const Waiting* firstOf(const Project&) const;  // null: none of this repository waits
    QString titleOf(const Waiting&) const;
    QString withPlace(const Errand&, const QString& text) const;         // names the repository, when another one is selected

    void present(DialogRequest);                   // opens it or lets it wait
    void open(int id);                             // one that waits
    void openNext();
    int latest() const { return lastID; }
    bool openRefusal(int since);                   // opens a failure that came after that dialog; false: there is none
    void cancel(int id);                           // as its own button does
    // closes it, open or waiting, without running any of its actions: the answer is no longer needed
    void withdraw(const QString& tag);
    // drops waiting dialogs that are no longer true, since the same action has reported again
    void outdate(const Errand&, const QString& title = {});

    // The open dialog. When it is answered, its user waits for what follows, so its errand counts as asked for now.
    Errand answered() const;
    bool isBeingAnswered() const;                  // somebody has pressed a key since it opened
    bool canBeRead() const;                        // false: it has only just opened by itself
    void leave();  // makes room for another popup. A question that nobody can have read yet waits again
    void windowGone();                             // closed or hidden: see `DialogRequest::onWindowGone`

   private:
    struct Shown {
        int id;
        Errand errand;
        bool byItself;
        double openedAt, seenAt;                   // `seenAt`: when its window became the active one
        bool isAwaited = false;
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
    bool stepBackFrom(const InputEvent& key);      // true: nobody else gets it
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
    std::optional<Errand> selectedBy;              // which has led its user to the repository that is selected now
    int lastID = 0;
};

}  // namespace qorv
