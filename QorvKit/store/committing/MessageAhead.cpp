/*
 * Holds back what is typed while the program finds out whether there is anything to commit, and
 * hands it to the message field. `beginMessageAhead` saves the typed text, waits for a fresh list
 * and then asks for the focus. Meanwhile a `KeysForMessage`, which the coroutine keeps alive,
 * follows the focus from view to view.
 */
#include "store/committing/MessageAhead.h"

#include "model/Following.h"
#include "model/TypedText.h"
#include "model/ViewerModel.h"
#include "platform/input/keysahead.h"
#include "platform/text/language.h"
#include "platform/windows/focus.h"
#include "platform/windows/window.h"
#include "store/AppStore.h"
#include "store/committing/CommitProblems.h"

#include <QEvent>

namespace qorv {

namespace {

using namespace std::chrono_literals;

// Goes with the keyboard until the message has it.
class KeysForMessage {
   public:
    explicit KeysForMessage(Window* window) : window(window) {
        if (!window) return;
        if (auto* focused = focusedView(window)) keys->keepFrom(*focused);
        moves = window->focusChanged.listen([this](QWidget* now) { follow(now); });
    }

   private:
    void follow(QWidget* now) {
        if (!now) return;
        keys->keepFrom(*now);
        if (focusName(window) != "commitMessage") return;
        // A turn later: whoever gives a field the keyboard may place its caret then.
        onMain([keys = keys, field = QPointer(now)] { field ? keys->passOn(*field) : keys->drop(); });
        // From here on the focus may move without keys being held back.
        moves = {};
    }

    Window* window;
    std::shared_ptr<KeysAhead> keys = std::make_shared<KeysAhead>();
    Listening moves;
};

}  // namespace

void beginMessageAhead(AppStore& store, Project& project) {
    const auto keys = std::make_shared<KeysForMessage>(store.window);
    spawn(store.weak_from_this(), [&store, keys, kept = project.shared_from_this()]() -> Task<> {
        // Saving comes before the refresh, or Git would answer without the text just typed.
        co_await store.viewer->typed->saveAndWait();
        kept->following.refresh();
        co_await kept->following.upToDate();
        // The user may have selected another project during the wait, whose message must not get
        // the focus.
        if (kept.get() != store.selectedProject()) co_return;
        if (!canHaveCommit(*kept)) co_return store.showToast(unreadable(*kept).value_or(say("Nothing to commit", "没有可提交的改动")));
        store.commitFocusToken.set(FocusToken::next());
        co_await sleepFor(1s);                     // in which the message comes
    });
}

}  // namespace qorv
