/*
 * Keeps one set of test values for the process; a setter stores its value before it tells the
 * application, and a FakesScope clears the set at both ends.
 */
#include "platform/testing/fakes.h"

#include "platform/windows/desk.h"

namespace qorv {

Fakes& fakes() {
    static Fakes all;
    return all;
}

void setDesktopAppearance(std::optional<Appearance> appearance) {
    fakes().desktopAppearance = appearance;
    appearanceChanged().post();
}

void setAppActive(std::optional<bool> active) {
    fakes().appActive = active;
    desk().update();
}

FakesScope::FakesScope() { fakes() = {}; }
FakesScope::~FakesScope() { fakes() = {}; }

}  // namespace qorv
