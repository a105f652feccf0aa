// The words of a script. Each line becomes an attempt, which is made again and again until it throws no `NotYet` any more:
// a click waits for its text to appear. An `Error` ends the script at once.

#pragma once

#include <QString>

#include <functional>

namespace qorv::drive {

struct Attempt {
    std::function<void()> make;
    double limit = 10;                             // seconds
};

Attempt attemptOf(const QString& line);            // throws an Error for what is no command

void fakeTheDesktop();                             // file panels answer what `answer` has said, `opened` tells what was opened

}  // namespace qorv::drive
