// Keeps what somebody types after asking for a dialog, before its field is there. It belongs into that field, not into the text
// or list that still has the keyboard, unless he goes there by a click or a command. With a Return he has answered the dialog: it
// need not open any more, and what he types next goes where he sees the keyboard.
//
//     spawn(store.weak_from_this(), [&store, kept = project.shared_from_this(), typed = typedAhead(store)]() -> Task<> {
//         const auto refs = co_await background([repo = kept->url] { return quietly([&] { return Git::refs(repo); }); });
//         store.presentDialog(newBranchDialog(refs));
//     });

#pragma once

#include "store/DialogRequest.h"

#include <memory>

namespace qorv {

class AppStore;
class Errand;
struct InputEvent;

// Keeps keys until a field of the dialog takes them. When the last copy goes and no dialog has come, they are forgotten.
std::shared_ptr<void> typedAhead(AppStore&);
// The one that waits for the dialog of this errand; none: no keys are kept.
std::shared_ptr<void> typedAheadFor(const AppStore&, const Errand&);
// The same for a question without a field, such as "Push 1 commit?". Return, Space or Escape, pressed before it can be read, are
// meant for it all the same. They answer nothing, and change nothing elsewhere. With any other key its user has gone on. To be
// called inside of the errand's scope.
std::shared_ptr<void> pressedAhead(AppStore&);
bool isPressedAheadFor(const AppStore&, const Errand&);
bool isAnswer(const InputEvent& key);              // to a question without a field
// Takes the text with which the dialog was answered. None: it was not, or not in its first field alone.
std::optional<QString> answeredAhead(const std::shared_ptr<void>& typed, const DialogRequest::Input&);

}  // namespace qorv
