// Runs the lines of the standard input in the application, one after the other, from its event loop.

#pragma once

#include "Commands.h"
#include "platform/tasks/timers.h"

#include <QStringList>

#include <chrono>
#include <optional>

namespace qorv::drive {

class Script {
   public:
    Script(std::chrono::milliseconds pause, bool goesOn) : pause(pause), goesOn(goesOn) {}

    void start();                                  // before the application does
    int status() const;                            // to end with, once the application has ended

   private:
    void read(std::optional<QString> line);        // none: that was the last
    void next();
    void attempt();
    void fail(const QString& reason);
    void tell(const QString& reason) const;
    void giveUp();                                 // with a picture

    const std::chrono::milliseconds pause;         // between two commands, for people who watch
    const bool goesOn;                             // after a command that failed
    QStringList waiting;
    bool complete = false, finished = false, failed = false;
    int number = 0;
    QString line;
    std::optional<Attempt> current;
    double began = 0;
    Timer timer;
};

}  // namespace qorv::drive
