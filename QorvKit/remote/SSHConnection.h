// The open shells of one host: at most three, and one login at a time, beside the requests: the first shell that is free serves
// the next one. Remembers a failed login, so that a burst of requests does not start `ssh` again and again.

#pragma once

#include "remote/SSHError.h"
#include "remote/SSHSession.h"

#include <atomic>
#include <chrono>
#include <condition_variable>
#include <functional>
#include <memory>
#include <mutex>
#include <set>
#include <vector>

namespace qorv {

class HooksThere;
class RemoteShell;

class SSHConnection {
   public:
    static SSHConnection& connection(const SSHTarget& target);           // the same one each time, for ever
    static void closeAll();                        // the idle shells of all hosts, whose connections a sleep has cut

    // Blocks; throws SSHError. `patience` begins when the request has been sent. A stop ends what waits for another server.
    SSHReply run(const QByteArray& request, std::optional<std::chrono::milliseconds> patience = {}, HooksThere* hooks = nullptr,
                 bool waitsForServer = false);
    // While another request is under way: by a shell that is free, or not at all. Blocks for some seconds at most.
    std::optional<SSHReply> runBeside(const QByteArray& request);
    // Held by a command that may wait for minutes, such as for another server. Blocks while too many do: a shell is left to all
    // others.
    class LongWait {
       public:
        explicit LongWait(SSHConnection&);
        ~LongWait();
        LongWait(const LongWait&) = delete;
        LongWait& operator=(const LongWait&) = delete;

       private:
        SSHConnection& host;
    };
    void clearFailure();                           // the next request logs in again
    // For all that users do: they need not wait until a host that could not be reached is tried again. One that has refused the
    // login stays alone. Nothing happens for a place on this computer.
    static void tryAgain(const Location& place);
    int failures() const { return failed; }        // requests that got no reply so far
    std::optional<SSHError> failureSince(int failures);                // why the last one got none, if there were more since
    void atNextAnswer(std::function<void()> tell);                     // once; on a worker
    int leftBehind() const { return left; }        // commands that went on there when their callers were called off

   private:
    struct Failure {
        SSHError error;
        std::chrono::steady_clock::time_point at;
        std::chrono::seconds holds;                // longer after each one: most cuts are short
    };

    struct Borrowed;

    explicit SSHConnection(const SSHTarget& target);
    std::unique_ptr<RemoteShell> acquire();
    void release(std::unique_ptr<RemoteShell>);
    void logInBeside();
    void connect();
    void noteFailure(const SSHError&);
    void noteAnswer();

    const SSHTarget target;
    std::mutex lock;                               // of what follows; never held during a login or an exchange
    std::condition_variable changed;
    std::vector<std::unique_ptr<RemoteShell>> idle;
    int count = 0;                                 // idle, in use, or being opened
    int longWaits = 0;
    std::set<quint64> waiting;                     // first come, first served: the shown repository asks first
    quint64 asked = 0;
    bool connecting = false;
    std::optional<Failure> failure;                // of the last login
    std::optional<SSHError> lastFailure;           // of a request
    std::vector<std::function<void()>> awaitingAnswer;
    std::atomic<int> failed = 0, left = 0;
};

}  // namespace qorv
