#include "store/GoneOn.h"

#include "platform/text/language.h"
#include "store/AppStore.h"

namespace qorv {

bool hasGoneOn(const AppStore& store, const Errand& errand) { return store.window && store.window->pressedAt > errand.askedAt(); }

void leadThere(AppStore& store, const QString& message, const Action& there) {
    hasGoneOn(store) ? store.showToast(message, ToastAction{say("Show", "显示"), there}) : there();
}

}  // namespace qorv
