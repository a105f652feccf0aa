#include "platform/processes/process.h"

#include "platform/files/files.h"
#include "platform/processes/eventthread.h"
#include "platform/processes/helpers.h"
#include "platform/processes/interrupt.h"
#include "platform/processes/running.h"
#include "platform/processes/spawn.h"
#include "platform/processes/trace.h"
#include "platform/tasks/mainthread.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"

#include <algorithm>
#include <array>
#include <condition_variable>
#include <exception>
#include <mutex>
#include <thread>

#include <cerrno>
#include <csignal>

#include <fcntl.h>
#include <poll.h>
#include <sys/ioctl.h>
#include <sys/mman.h>
#include <sys/stat.h>

namespace qorv::process {

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;

constexpr auto patience = 3s;                      // between asking a group to end and killing it
constexpr auto grace = 200ms;                      // for what is still under way in the pipes of a child that has ended
constexpr auto stopInterval = 50ms;                // how often the worker's stop is looked at
constexpr qsizetype tailLength = 8192;
constexpr qsizetype mostErrors = 65536;           // their end tells what went wrong

// One run of a child whose input, output and errors are served side by side until it ends.
//
// Its own end counts, not that of its pipes: a hook that leaves a background process holds them open for ever.
class Exchange {
   public:
    using Take = std::function<bool(QByteArrayView)>;             // false: enough, the child shall end

    Exchange(const Spawn& spawn, Take take) : take(std::move(take)), input(spawn.input) {
        Pipe out = newPipe(), err = newPipe(), in;
        if (!input.isEmpty()) {
            in = newPipe();
            neverBlock(in.writing);
        }
        child = start(spawn, {.input = in.reading.get(), .output = out.writing.get(), .errors = err.writing.get()});
        inputEnd = std::move(in.writing);
        outputEnd = std::move(out.reading);
        errorEnd = std::move(err.reading);
        if (spawn.limit > 0ms) killAt = Clock::now() + spawn.limit;
        silence = spawn.silence;
        mayHaveHooks = spawn.mayHaveHooks;
    }

    // All three belong to the caller, and nothing is served.
    Exchange(const Spawn& spawn, const Standard& files)
        : child(start(spawn, files)), hasPipes(false), mayHaveHooks(spawn.mayHaveHooks) {
        if (spawn.limit > 0ms) killAt = Clock::now() + spawn.limit;
    }

    Output finish() {
        while (!isOver()) {
            if (!ending && stopRequested()) heedStop();
            if (helpers && !ending && !endedAt) helpers->lookAfter(child.id, thisComputer());
            if (!ending && silence > 0ms && Clock::now() >= heardAt + silence) {
                result.timedOut = true;
                askToEnd();
            }
            if (!killed && Clock::now() >= killAt) killNow();
            serve();
        }
        takeRest();
        if (ending && endedAt && !hasPipes) return endWithoutPipes();
        if (ending) signalGroup(child, SIGKILL);                  // for those of the group that have not listened
        if (endedAt) result.exit = reap(child);
        else reapLater(std::move(child));                         // stuck in the kernel, on a dead network disk say
        endOrphans();

        if (failure) std::rethrow_exception(failure);
        checkStop();
        if (ending) result.exit = {};
        return std::move(result);
    }

   private:
    // No pipe tells when the others have tidied up. Their group can be asked once its leader is reaped;
    // its number is taken for as long as any of them lives.
    Output endWithoutPipes() {
        reap(child);
        while (groupRuns(child.id) && Clock::now() < killAt) std::this_thread::sleep_for(5ms);
        if (groupRuns(child.id)) signalGroup(child, SIGKILL);
        endOrphans();
        checkStop();
        return std::move(result);
    }

    void heedStop() {
        if (insists && !*insists) {
            // Once: a second one would end the tidying up.
            if (!isInterrupted) isInterrupted = interruptHooks(child.id, thisComputer());
        } else if (insists || !mayHaveHooks || !tidyingUp.goesOn(child.id, thisComputer())) {
            askToEnd();
        }
    }

    // What a hook has started while it was interrupted was not yet seen, and would go on for ever.
    void endOrphans() const {
        const bool wereInterrupted = isInterrupted || tidyingUp.hasBegun() || (helpers && helpers->wereInterrupted());
        if (!wereInterrupted && !(ending && mayHaveHooks)) return;
        const auto until = Clock::now() + patience;
        for (int signal = SIGTERM;; std::this_thread::sleep_for(20ms)) {
            const auto orphans = orphansOf(child.id, thisComputer().programs());
            if (orphans.empty()) return;
            const bool isLate = Clock::now() >= until;
            if (signal || isLate) thisComputer().signal(orphans, isLate ? SIGKILL : std::exchange(signal, 0));
            if (isLate) return;
        }
    }

    void askToEnd() {
        ending = true;
        signalGroup(child, SIGTERM);
        killAt = std::min(killAt, Clock::now() + patience);
    }

    void killNow() {
        killed = true;
        result.timedOut |= !ending;
        signalGroup(child, SIGKILL);
        giveUpAt = Clock::now() + 1s;
    }

    bool isOver() const {
        if (!endedAt) return killed && Clock::now() >= giveUpAt;
        if (!outputEnd && !errorEnd) return true;
        // The others of a group that was asked to end may still be tidying up.
        return Clock::now() >= (ending && !killed ? killAt : *endedAt + grace);
    }

    int waitTime() const {
        auto until = Clock::now() + stopInterval;
        if (!killed) until = std::min(until, killAt);
        auto left = std::chrono::ceil<std::chrono::milliseconds>(until - Clock::now());
        return static_cast<int>(std::max<long long>(left.count(), 0));
    }

    void serve() {
        std::array<pollfd, 4> ready{{{inputEnd.get(), POLLOUT, 0},
                                     {outputEnd.get(), POLLIN, 0},
                                     {errorEnd.get(), POLLIN, 0},
                                     {endedAt ? -1 : child.end.get(), POLLIN, 0}}};
        if (poll(ready.data(), ready.size(), waitTime()) <= 0) return;
        if (ready[1].revents || ready[2].revents) heardAt = Clock::now();
        if (ready[0].revents) feed();
        if (ready[1].revents && !readOutput(sizeof buffer)) outputEnd.close();
        if (ready[2].revents && !readErrors(sizeof buffer)) errorEnd.close();
        if (ready[3].revents) {
            endedAt = Clock::now();
            inputEnd.close();
        }
    }

    void feed() {
        ssize_t count = write(inputEnd.get(), input.data(), input.size());
        if (count > 0) input = input.sliced(count);
        bool closedThere = count < 0 && errno != EAGAIN && errno != EINTR;
        if (input.isEmpty() || closedThere) inputEnd.close();     // a child that does not want all of it is fine
    }

    bool readOutput(size_t most) {
        ssize_t count = read(outputEnd.get(), buffer, most);
        if (count <= 0) return false;
        if (ending) return true;
        try {
            if (!take(QByteArrayView(buffer, count))) askToEnd();
        } catch (...) {
            failure = std::current_exception();
            askToEnd();
        }
        return true;
    }

    bool readErrors(size_t most) {
        ssize_t count = read(errorEnd.get(), buffer, most);
        if (count > 0) result.err.append(buffer, count);
        if (result.err.size() > 2 * mostErrors) result.err = result.err.last(mostErrors);
        return count > 0;
    }

    // What lies in the pipes at this moment, and no more: somebody may be writing on.
    void takeRest() {
        auto waiting = [](const Descriptor& end) {
            int count = 0;
            if (end) ioctl(end.get(), FIONREAD, &count);
            return static_cast<size_t>(count);
        };
        for (size_t left = waiting(outputEnd); left > 0; left -= std::min(left, sizeof buffer)) {
            if (!readOutput(std::min(left, sizeof buffer))) break;
        }
        for (size_t left = waiting(errorEnd); left > 0; left -= std::min(left, sizeof buffer)) {
            if (!readErrors(std::min(left, sizeof buffer))) break;
        }
    }

    Take take;
    QByteArrayView input;
    Started child;
    bool hasPipes = true;
    Descriptor inputEnd, outputEnd, errorEnd;
    Output result;
    std::exception_ptr failure;
    bool ending = false, killed = false, isInterrupted = false;
    bool mayHaveHooks = false;
    TidyingUp tidyingUp;
    const std::shared_ptr<std::atomic<bool>> insists = InterruptScope::current();
    const std::shared_ptr<Helpers> helpers = HelperScope::current();
    Clock::time_point killAt = Clock::time_point::max(), giveUpAt, heardAt = Clock::now();
    std::chrono::milliseconds silence{0};
    std::optional<Clock::time_point> endedAt;
    char buffer[65536];
};

template <class... A>
Output traced(const Spawn& spawn, A&&... how) {
    Trace trace(spawn.folder, QStringList(spawn.program) + spawn.args);
    Output ended = Exchange(spawn, std::forward<A>(how)...).finish();
    trace.ended(ended.exit.status, ended.exit.signal);
    return ended;
}

qsizetype sizeOf(const Descriptor& file) {
    struct stat info {};
    fstat(file.get(), &info);
    return info.st_size;
}

QByteArray readAt(qsizetype start, qsizetype count, const Descriptor& file) {
    QByteArray bytes(count, Qt::Uninitialized);
    qsizetype done = 0;
    while (done < count) {
        const ssize_t more = pread(file.get(), bytes.data() + done, count - done, start + done);
        if (more <= 0) break;
        done += more;
    }
    return bytes.first(done);
}

QByteArray tailOf(const Descriptor& file) {
    const qsizetype size = sizeOf(file), count = std::min(size, tailLength);
    return readAt(size - count, count, file);
}

// A nameless file in memory, so that a full disk does not stop a command that only has something to say. A program that
// opens it anew, as "/dev/stdout", writes after the others.
Descriptor fileInMemory(const QByteArray& contents = {}) {
    Descriptor file(memfd_create("qorvel", MFD_CLOEXEC));
    for (qsizetype done = 0; file && done < contents.size();) {
        const ssize_t count = write(file.get(), contents.constData() + done, contents.size() - done);
        if (count <= 0) file.close();
        else done += count;
    }
    if (!file) throw Error{.text = say("There is not enough memory to start a program.", "内存不足，无法启动程序。"), .code = errno};
    lseek(file.get(), 0, SEEK_SET);
    fcntl(file.get(), F_SETFL, O_APPEND);
    return file;
}

// Its companion hears what became of it.
Output telling(const Spawn& spawn, Output output) {
    if (spawn.companion) spawn.companion->ended(output);
    return output;
}

}  // namespace

Output run(const Spawn& spawn) {
    checkStop();
    QByteArray out;
    bool cut = false;
    Output result = traced(spawn, [&](QByteArrayView piece) {
        qsizetype room = spawn.keep < 0 ? piece.size() : spawn.keep - out.size();
        if (room < piece.size()) cut = true;
        out.append(piece.first(std::min(room, piece.size())));
        return true;
    });
    result.out = std::move(out);
    result.cut = cut;
    return telling(spawn, std::move(result));
}

Output runToItsEnd(const Spawn& spawn) {
    checkStop();
    const Descriptor input = fileInMemory(spawn.input), output = fileInMemory(), errors = fileInMemory();
    Output result = traced(spawn, Standard{.input = input.get(), .output = output.get(), .errors = errors.get()});
    const qsizetype size = sizeOf(output);
    result.cut = spawn.keep >= 0 && size > spawn.keep;
    result.out = readAt(0, result.cut ? spawn.keep : size, output);
    result.err = readAt(0, sizeOf(errors), errors);
    return telling(spawn, std::move(result));
}

Output stream(const Spawn& spawn, const std::function<bool(QByteArrayView)>& onChunk) {
    checkStop();
    return telling(spawn, traced(spawn, onChunk));
}

void launch(const Spawn& spawn, std::function<void(Exit, QByteArray errTail)> ended) {
    // A file takes its errors: a pipe that only we read would end it at its first warning after we have quit.
    auto errors = std::make_shared<Descriptor>(unlinkedFile());
    reapLater(start(spawn, {.errors = errors->get()}), [errors, ended = std::move(ended)](Exit exit) {
        if (ended) onMain([=] { ended(exit, tailOf(*errors)); });
    });
}

// Lives on until the child has been reaped, also when its `Child` has gone before.
struct Child::Inside {
    Started child;
    std::shared_ptr<Companion> companion;
    Descriptor input, output, errors;
    std::mutex writing;

    mutable std::mutex mutex;                      // of what follows, and of signals: a reaped number may be somebody else's
    std::condition_variable hasEnded;
    std::optional<Exit> exit;
    QByteArray tail;

    void signal(int number) const {
        std::lock_guard lock(mutex);
        if (!exit) signalGroup(child, number);
    }

    // The rest runs on the I/O thread.
    bool collectErrors() {
        char buffer[tailLength];
        ssize_t count = read(errors.get(), buffer, sizeof buffer);
        if (count < 0 && errno == EAGAIN) return false;
        if (count <= 0) {
            ioThread().forget(errors.get());
            return false;
        }
        std::lock_guard lock(mutex);
        tail = tail.append(buffer, count).right(tailLength);
        return true;
    }
    void finish() {
        ioThread().forget(child.end.get());
        for (int most = 0; most < 64 && collectErrors(); most++) {}
        ioThread().forget(errors.get());
        companion.reset();
        std::lock_guard lock(mutex);
        exit = reap(child);
        hasEnded.notify_all();
    }
};

Child::Child(const Spawn& spawn) : inside(std::make_shared<Inside>()) {
    Pipe in = newPipe(), out = newPipe(), err = newPipe();
    neverBlock(in.writing);
    neverBlock(err.reading);
    inside->child = start(spawn, {.input = in.reading.get(), .output = out.writing.get(), .errors = err.writing.get()});
    inside->companion = spawn.companion;
    inside->input = std::move(in.writing);
    inside->output = std::move(out.reading);
    inside->errors = std::move(err.reading);
    ioThread().post([inside = inside] {
        ioThread().listen(inside->errors.get(), EPOLLIN, [inside](unsigned) { inside->collectErrors(); });
        ioThread().listen(inside->child.end.get(), EPOLLIN, [inside](unsigned) { inside->finish(); });
    });
}

Child::~Child() {
    inside->input.close();
    inside->output.close();
    terminate();
    killAfter(patience);
}

bool Child::write(QByteArrayView data) {
    std::lock_guard lock(inside->writing);
    while (!data.isEmpty()) {
        if (!inside->input) return false;
        ssize_t count = ::write(inside->input.get(), data.data(), data.size());
        if (count >= 0) {
            data = data.sliced(count);
        } else if (errno == EAGAIN) {
            std::array<pollfd, 2> ready{{{inside->input.get(), POLLOUT, 0}, {inside->child.end.get(), POLLIN, 0}}};
            poll(ready.data(), ready.size(), -1);
            if (ready[1].revents) return false;
        } else if (errno != EINTR) {
            return false;
        }
    }
    return true;
}

void Child::closeInput() {
    std::lock_guard lock(inside->writing);
    inside->input.close();
}

void Child::runAhead(int bytes) { fcntl(inside->output.get(), F_SETPIPE_SZ, bytes); }

std::optional<QByteArray> Child::readSome(std::optional<std::chrono::milliseconds> wait) {
    std::array<pollfd, 2> ready{{{inside->output.get(), POLLIN, 0}, {inside->child.end.get(), POLLIN, 0}}};
    auto until = Clock::now() + wait.value_or(0ms);
    for (;;) {
        auto left = std::chrono::ceil<std::chrono::milliseconds>(until - Clock::now());
        int count = poll(ready.data(), ready.size(), wait ? static_cast<int>(std::max<long long>(left.count(), 0)) : -1);
        if (count == 0) return std::nullopt;
        if (count > 0) break;
    }
    // It has ended and somebody else may hold the pipe: what is still under way arrives soon or never.
    if (!ready[0].revents && poll(ready.data(), 1, grace.count()) <= 0) return QByteArray();
    char buffer[1 << 18];
    ssize_t count = read(inside->output.get(), buffer, sizeof buffer);
    return QByteArray(buffer, std::max<ssize_t>(0, count));
}

QByteArray Child::errTail() const {
    std::lock_guard lock(inside->mutex);
    return inside->tail;
}

bool Child::running() const {
    std::lock_guard lock(inside->mutex);
    return !inside->exit;
}

void Child::terminate() { inside->signal(SIGTERM); }

void Child::killAfter(std::chrono::milliseconds delay) {
    ioThread().after(delay, [weak = std::weak_ptr(inside)] {
        if (auto inside = weak.lock()) inside->signal(SIGKILL);
    });
}

Exit Child::wait() {
    std::unique_lock lock(inside->mutex);
    inside->hasEnded.wait(lock, [&] { return inside->exit.has_value(); });
    return *inside->exit;
}

}  // namespace qorv::process
