/*
 * Starts tasks with `reportFault` as the receiver of what they end with, and lets others cancel
 * them or wait for their end through a `Job`.
 */
#include "platform/tasks/job.h"

#include <QDebug>

namespace qorv {

namespace {

std::function<void(const QString&)> hearFault = [](const QString& text) {
    qCritical().noquote() << "A task ended with an error that nobody has handled:" << text;
};

// Null means that nothing was thrown. `Cancelled` needs its own empty clause: as it is no
// `std::exception`, the last one would otherwise report it.
void reportFault(std::exception_ptr thrown) {
    if (!thrown) return;
    try {
        std::rethrow_exception(thrown);
    } catch (const Cancelled&) {
    } catch (const Error& error) {
        hearFault(error.text);
    } catch (const std::exception& error) {
        hearFault(QString::fromUtf8(error.what()));
    } catch (...) {
        hearFault("an exception of unknown type");
    }
}

// Takes the pointer by value, so the waiting coroutine keeps the run alive even when the `Job` is
// gone.
Task<> waitForEnd(std::shared_ptr<TaskRun> run) {
    if (!run || run->ended()) co_return;
    co_await Pause{OnCancel::Resume, [&](Waker wake) { run->wakeAtEnd(std::move(wake)); }};
}

}  // namespace

void onTaskFault(std::function<void(const QString&)> hear) { hearFault = std::move(hear); }

Job spawn(MakeTask make) { return Job(TaskRun::start(std::move(make), {}, reportFault)); }
Job spawn(std::weak_ptr<void> owner, MakeTask make) {
    return Job(TaskRun::start(std::move(make), std::move(owner), reportFault));
}

void Job::cancel() const {
    if (run) run->cancel();
}

Task<> Job::ended() const { return waitForEnd(run); }

}  // namespace qorv
