// A dialog that somebody has asked for, and that takes a moment to come. Until he can read it, his keys are meant for it and not
// for the text or list that still has the keyboard. With a click or a command he has gone on to something else, and the dialog
// waits at the foot of the window (store/LateDialogs.h).
//
//     AwaitedDialog::withField(store, [&store, kept = project.shared_from_this()]() -> Task<> {
//         const auto refs = co_await background([repo = kept->url] { return quietly([&] { return Git::refs(repo); }); });
//         store.presentDialog(newBranchDialog(refs));
//     });
//
// - A field gets all that was typed for it. With a Return he has answered the dialog: it need not open any more, and what he
//   types next goes where he sees the keyboard. With Escape it does not come at all.
// - A question without a field, such as "Push 1 commit?", can't be answered unread: Return, Space and Escape do nothing. With any
//   other key he has gone on.

#pragma once

#include "platform/tasks/errand.h"
#include "platform/tasks/taskrun.h"
#include "store/DialogRequest.h"

#include <memory>

namespace qorv {

class AppStore;
struct InputEvent;

namespace AwaitedDialog {

// What is pressed for one dialog. It is kept until that has come, or until nobody holds this any more.
class Keys {
   public:
    virtual ~Keys() = default;
    // Takes the text with which the dialog was answered. None: it was not, or not in its first field alone.
    virtual std::optional<QString> answer(const DialogRequest::Input&) { return {}; }
    virtual bool isCancelled() const { return false; }
};

// Starts the task that ends with the dialog, or with a message.
void withField(AppStore&, MakeTask);
void withoutField(AppStore&, MakeTask);
// For other tasks, which hold it.
std::shared_ptr<Keys> withField(AppStore&, const Errand& = Errand::current());
std::shared_ptr<Keys> withoutField(AppStore&, const Errand& = Errand::current());

// For `LateDialogs`.
std::shared_ptr<Keys> keysOf(const AppStore&, const Errand&, bool hasField);       // none: nobody awaits such a dialog
bool isAnswer(const InputEvent& key);                                              // to a question without a field

}  // namespace AwaitedDialog
}  // namespace qorv
