// What tests and the test driver put in place of the outside world. Whatever is not set is real. Processes, files and Git
// need none of this.

#pragma once

#include "platform/desktop/net.h"
#include "platform/input/input.h"
#include "platform/windows/appearance.h"
#include "platform/windows/panels.h"

#include <QMimeData>

#include <chrono>
#include <functional>
#include <memory>
#include <optional>

namespace qorv {

struct Fakes {
    std::shared_ptr<QMimeData> clipboard;
    std::function<QStringList(const OpenPanel&)> openPanel;
    std::function<std::optional<QString>(const SavePanel&)> savePanel;
    std::function<bool(const QString&)> open;      // every address, file and folder handed to the desktop or to a program
    std::function<void()> beep;
    std::function<void(const QMimeData*)> dragOut; // in place of a drag by the desktop, which ends when this returns
    std::function<Task<QByteArray>(QString, Fetch)> fetch;
    std::optional<InputEvent> currentEvent;        // for handlers called without a real event
    std::optional<Appearance> desktopAppearance;   // set by setDesktopAppearance
    std::optional<bool> appActive;                 // set by setAppActive
    bool animation = true;                         // false: everything moves at once
};
Fakes& fakes();

// Listeners for such a change are told.
void setDesktopAppearance(std::optional<Appearance>);
void setAppActive(std::optional<bool>);

// For a test: starts with nothing faked and takes everything back at its end.
struct FakesScope {
    FakesScope();
    ~FakesScope();
    FakesScope(const FakesScope&) = delete;
    FakesScope& operator=(const FakesScope&) = delete;
};

// While it lives, time stands still unless it is told to pass. Timers that are started meanwhile, and tasks that sleep, come
// due by it alone; those of no time are not concerned.
class FakeClock {
   public:
    FakeClock();
    ~FakeClock();
    FakeClock(const FakeClock&) = delete;
    FakeClock& operator=(const FakeClock&) = delete;

    void advance(std::chrono::milliseconds);       // timers fire within this call, in the order in which they come due
    void sleep(std::chrono::milliseconds);         // the computer was asleep: no timer moves
};

}  // namespace qorv
