// Keeps what somebody types after asking for a dialog, before its field is there. It belongs into that field, not into the text
// or list that still has the keyboard, unless he goes there by a click or a command.
//
//     spawn(store.weak_from_this(), [&store, kept = project.shared_from_this(), typed = typedAhead(store)]() -> Task<> {
//         const auto refs = co_await background([repo = kept->url] { return quietly([&] { return Git::refs(repo); }); });
//         store.presentDialog(newBranchDialog(refs));
//     });

#pragma once

#include <memory>

namespace qorv {

class AppStore;
class Errand;

// Keeps keys until a field of the dialog takes them. When the last copy goes and no dialog has come, they are forgotten.
std::shared_ptr<void> typedAhead(AppStore&);
// The one that waits for the dialog of this errand; none: no keys are kept.
std::shared_ptr<void> latestTypedAhead(const AppStore&, const Errand&);

}  // namespace qorv
