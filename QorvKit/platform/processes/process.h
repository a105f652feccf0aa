// Child processes: our own on posix_spawn, each in a session of its own. QProcess kills its child when destroyed, needs an
// event loop in its thread and garbles names that are no UTF-8.
//
// `run` and `stream` block and look at the worker's stop by themselves: a cancelled run ends the whole process group and
// throws `Cancelled`. Under a `Shield` the stop is not looked at.

#pragma once

#include "platform/processes/environment.h"
#include "platform/tasks/error.h"

#include <QByteArray>
#include <QString>
#include <QStringList>

#include <chrono>
#include <functional>
#include <memory>
#include <optional>

#include <sys/types.h>

namespace qorv::process {

struct Exit {
    int status = 0;
    int signal = 0;                                // death by a signal is never an accepted status
    bool operator==(const Exit&) const = default;
};
struct Output {
    Exit exit;
    QByteArray out, err;
    bool cut = false, timedOut = false;
};

// Goes along with a program that we start, and is let go of when that has ended. Called on any thread.
class Companion {
   public:
    virtual ~Companion() = default;
    virtual void started(pid_t) {}
    virtual void ended(const Output&) {}           // of `run`, `runToItsEnd` and `stream` alone
};

struct Spawn {
    QString program;                               // a path, never searched for again; see findExecutable
    QStringList args = {};
    QString folder = {};                           // must exist; empty: ours
    Environment environment = {};                  // complete, not merged; start from processEnvironment()
    QByteArray input = {};
    std::chrono::milliseconds limit{0};            // then SIGKILL; what was printed so far counts. 0: none
    std::chrono::milliseconds silence{0};          // ended when it prints nothing for so long, then `timedOut`. 0: never
    qint64 keep = -1;                              // keep only the first bytes of the output, drain the rest. -1: all
    std::shared_ptr<Companion> companion = {};
    bool mayHaveHooks = false;                     // a stop gives them ten seconds to bring back what they have put aside
};
struct LaunchError : Error {};

Output run(const Spawn&);
// For commands that change what the user owns: they end as they would alone, even when this program is killed meanwhile. A pipe
// that only we read would then end them at their next line. `limit` and a stop hold as for `run`.
Output runToItsEnd(const Spawn&);
// Output in pieces as it comes; false ends the child, which is no failure. Errors are collected in the result's `err`.
Output stream(const Spawn&, const std::function<bool(QByteArrayView)>& onChunk);
// Outlives the program. `ended` runs on the main thread, with the tail of what it printed to its error output.
void launch(const Spawn&, std::function<void(Exit, QByteArray errTail)> ended = {});

// Long-lived, three pipes, to be used from any thread.
class Child {
   public:
    explicit Child(const Spawn&);                  // `input`, `limit` and `keep` are not looked at
    ~Child();                                      // terminates it and reaps in the background
    Child(const Child&) = delete;
    Child& operator=(const Child&) = delete;

    bool write(QByteArrayView);                    // false: closed at the other end; never a signal
    void closeInput();
    void runAhead(int bytes);                      // it may print so much before it waits for somebody to read; 64 KB else
    // What there is, waiting at most so long for the first byte (none: for ever). Nothing: the time is
    // over; empty: end of output.
    std::optional<QByteArray> readSome(std::optional<std::chrono::milliseconds> wait = {});
    QByteArray errTail() const;                    // the last 8 KB, collected all the time
    bool running() const;
    void terminate();
    void killAfter(std::chrono::milliseconds);
    Exit wait();

   private:
    struct Inside;
    std::shared_ptr<Inside> inside;
};

}  // namespace qorv::process
