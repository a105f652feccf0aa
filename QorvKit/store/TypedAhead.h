// What somebody types after asking for a dialog and before its field is there. It belongs into the field, and not into the text or
// list that still has the keyboard.
//
//     spawn(…, [&store, typed = typedAhead(store)]() -> Task<> {
//         const auto refs = co_await background(…);
//         store.presentDialog(…);
//     });

#pragma once

#include <memory>

namespace qorv {

class AppStore;

// Keeps keys until a field of the dialog takes them. Let go of without a dialog, they are forgotten.
std::shared_ptr<void> typedAhead(AppStore&);

}  // namespace qorv
