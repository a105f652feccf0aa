#include "platform/tasks/mainthread.h"

#include <QCoreApplication>
#include <QEvent>
#include <QtCore/qtsan_impl.h>

#include <mutex>
#include <thread>
#include <vector>

namespace qorv {

// Statics are initialised by the thread that runs main().
static const std::thread::id mainThread = std::this_thread::get_id();

bool isMainThread() { return std::this_thread::get_id() == mainThread; }

namespace {

// Qt hands it over under locks that the thread sanitizer does not see, so that is told; other builds have no code for it.
struct Call : QEvent {
    explicit Call(std::move_only_function<void()> fn) : QEvent(QEvent::User), fn(std::move(fn)) {}
    std::move_only_function<void()> fn;
};

struct Receiver : QObject {
    bool event(QEvent* event) override {
        if (event->type() != QEvent::User) return QObject::event(event);
        QtTsan::futexAcquire(event);
        static_cast<Call*>(event)->fn();
        return true;
    }
};

// Workers may still post while the application is being taken down; the lock keeps Qt's dispatcher alive under them.
std::mutex mutex;
Receiver* receiver = nullptr;                      // as long as there is an application
auto& early = *new std::vector<Call*>;             // wait for one; never destroyed: their captures are the main thread's

void stopReceiving() {
    std::unique_lock lock(mutex);
    auto* last = std::exchange(receiver, nullptr);
    lock.unlock();
    delete last;
}

void startReceiving() {
    std::lock_guard lock(mutex);
    receiver = new Receiver;
    for (auto* call : std::exchange(early, {})) QCoreApplication::postEvent(receiver, call);
    qAddPostRoutine(stopReceiving);
}
Q_COREAPP_STARTUP_FUNCTION(startReceiving)

}  // namespace

void onMain(std::move_only_function<void()> fn) {
    auto* call = new Call(std::move(fn));
    QtTsan::futexRelease(call);
    std::lock_guard lock(mutex);
    if (receiver) {
        QCoreApplication::postEvent(receiver, call);
    } else {
        early.push_back(call);
    }
}

}  // namespace qorv
