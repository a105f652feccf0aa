/*
 * Gives tests one Qt application and a way to run its event loop until a condition holds, and
 * turns task errors into test failures.
 */
#include "support/application.h"

#include "platform/tasks/tasks.h"
#include "platform/windows/start.h"

#include <QElapsedTimer>
#include <QTimer>

#include <gtest/gtest.h>

namespace qorv::test {

QApplication& application() {
    // QApplication keeps referring to argc and argv, so they must live as long as it does.
    static int argc = 1;
    static char name[] = "test";
    static char* argv[] = {name, nullptr};
    if (!qApp) startPlatform(argc, argv).release();    // lives until the process ends
    return *qApp;
}

bool waitFor(const std::function<bool()>& done, std::chrono::milliseconds limit) {
    application();
    QTimer tick;                                   // looks again although nothing happens
    tick.start(5);
    QElapsedTimer clock;
    clock.start();
    while (!done()) {
        if (clock.elapsed() > limit.count()) return false;
        // Sleeps until an event comes; the timer sends one about every 5 ms, so condition and
        // limit are looked at again.
        QCoreApplication::processEvents(QEventLoop::AllEvents | QEventLoop::WaitForMoreEvents);
    }
    return true;
}

void failOnTaskFaults() {
    onTaskFault([](const QString& text) { ADD_FAILURE() << "An error left a task: " << text.toStdString(); });
}

}  // namespace qorv::test
