#include "platform/processes/pty.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/eventthread.h"
#include "platform/processes/running.h"
#include "platform/processes/spawn.h"
#include "platform/tasks/mainthread.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <mutex>

#include <cerrno>
#include <csignal>
#include <cstdlib>
#include <cstring>

#include <fcntl.h>
#include <sys/ioctl.h>
#include <termios.h>
#include <unistd.h>

namespace qorv {

using namespace std::chrono_literals;

namespace {

constexpr qsizetype enough = 262144;               // bytes that wait for the main thread; the program is held up from there on
constexpr qsizetype mostAnswers = 4096;            // bytes that wait for a program which does not read
constexpr auto grace = 200ms;                      // for the last output of a program that has ended

Descriptor openTerminal() {
    Descriptor master(posix_openpt(O_RDWR | O_NOCTTY | O_CLOEXEC));
    if (!master || grantpt(master.get()) != 0 || unlockpt(master.get()) != 0) {
        process::LaunchError error;
        error.code = errno;
        error.text = fill(say("No terminal could be opened: %1", "无法打开终端：%1"), strerror(errno));
        throw error;
    }
    process::neverBlock(master);
    termios settings;
    if (tcgetattr(master.get(), &settings) == 0) {
        settings.c_iflag |= IUTF8;                 // erasing takes a whole character
        tcsetattr(master.get(), TCSANOW, &settings);
    }
    return master;
}

void setSize(const Descriptor& master, PtySize size) {
    auto cell = [](int value) { return static_cast<unsigned short>(std::clamp(value, 0, 65535)); };
    winsize window{cell(size.rows), cell(size.columns), cell(size.width), cell(size.height)};
    ioctl(master.get(), TIOCSWINSZ, &window);
}

QByteArray slaveName(const Descriptor& master) {
    char name[64] = "";
    ptsname_r(master.get(), name, sizeof name);
    return name;
}

// The system cuts a name off after 15 bytes; the command line has all of it, unless the program has renamed itself.
QString programName(pid_t id) {
    QByteArray name = process::told(id, "comm");
    if (name.endsWith('\n')) name.chop(1);
    QByteArray command = process::commandLine(id).value(0);
    command = command.sliced(command.lastIndexOf('/') + 1);
    return decode(name.size() == 15 && command.startsWith(name) ? command : name);
}

// Of a pipeline whose first program has ended, such as `git log | less`, somebody else of the group.
pid_t livingMember(pid_t group, pid_t shell) {
    if (kill(group, 0) == 0) return group;
    QByteArray task = "task/" + QByteArray::number(shell) + "/children";
    for (const QByteArray& child : process::told(shell, task.constData()).split(' ')) {
        pid_t id = child.toInt();
        if (id > 0 && getpgid(id) == group) return id;
    }
    return group;
}

// Of the children and what they have started.
pid_t memberBelow(pid_t parent, pid_t group) {
    const QByteArray task = "task/" + QByteArray::number(parent) + "/children";
    for (const QByteArray& child : process::told(parent, task.constData()).split(' ')) {
        const pid_t id = child.toInt();
        if (id <= 0) continue;
        if (getpgid(id) == group) return id;
        if (const pid_t below = memberBelow(id, group)) return below;
    }
    return 0;
}

}  // namespace

// Shared by the main thread and the I/O thread, which lets go of it when the program has ended.
struct Pty::Inside : std::enable_shared_from_this<Inside> {
    Descriptor master;
    pid_t shell = 0;
    Pty* owner = nullptr;                          // main thread

    std::mutex mutex;                              // of these three
    QByteArray output;
    std::optional<process::Exit> exit;
    bool delivering = false;                       // at most one delivery is under way

    // The rest belongs to the I/O thread.
    QByteArray unsent;
    unsigned listening = 0;
    bool paused = false, silent = false, closed = false;
    std::optional<process::Exit> ended;

    void listen() {
        unsigned wanted = (paused || silent ? 0u : EPOLLIN) | (unsent.isEmpty() ? 0u : EPOLLOUT);
        if (closed) wanted = 0;
        if (wanted == listening) return;
        // Forgotten while there is nothing to wait for: a hang-up would be told over and over.
        if (wanted == 0) ioThread().forget(master.get());
        else if (listening != 0) ioThread().change(master.get(), wanted);
        else ioThread().listen(master.get(), wanted, [self = shared_from_this()](unsigned events) { self->serve(events); });
        listening = wanted;
    }

    void serve(unsigned events) {
        if (!unsent.isEmpty()) write();
        if (events & ~EPOLLOUT && !paused) read(enough);
        if (silent && ended) tellExit();
        listen();
    }

    // The main thread waits for the lock, so it is held for no system call.
    void read(qsizetype most) {
        static char buffer[65536];                 // there is one I/O thread
        while (!paused && !silent) {
            ssize_t count = ::read(master.get(), buffer, sizeof buffer);
            if (count < 0 && errno == EINTR) continue;
            if (count < 0 && errno == EAGAIN) return;
            silent = count <= 0;                   // EIO: nobody has the terminal open any more
            if (silent) return;
            std::lock_guard lock(mutex);
            output.append(buffer, count);
            paused = output.size() >= most;
            deliver();
        }
    }

    void write() {
        while (!unsent.isEmpty()) {
            ssize_t count = ::write(master.get(), unsent.constData(), unsent.size());
            if (count < 0 && errno == EINTR) continue;
            if (count < 0 && errno == EAGAIN) return;
            unsent.remove(0, count < 0 ? unsent.size() : count);
        }
    }

    void end(process::Exit how) {
        ended = how;
        if (closed) return;
        if (silent) return tellExit();
        // Somebody else may hold the terminal open, so its end may never come.
        ioThread().after(grace, [self = shared_from_this()] { self->tellExit(); });
    }

    void tellExit() {
        if (closed) return;
        paused = false;
        read(16 * enough);
        close();
        std::lock_guard lock(mutex);
        exit = ended;
        deliver();
    }

    void hangUp() {
        if (ended) return;                         // its number may be somebody else's by now
        pid_t foreground = tcgetpgrp(master.get());
        if (foreground > 0 && foreground != shell) kill(-foreground, SIGHUP);
        kill(-shell, SIGHUP);
        kill(-shell, SIGCONT);                     // a stopped one hears nothing
    }

    void close() {
        closed = true;
        listen();
    }

    // Under the lock.
    void deliver() {
        if (std::exchange(delivering, true)) return;
        onMain([self = shared_from_this()] { self->arrive(); });
    }

    void arrive() {
        std::unique_lock lock(mutex);
        QByteArray bytes = std::exchange(output, {});
        auto how = std::exchange(exit, {});
        lock.unlock();
        if (bytes.size() >= enough) {
            ioThread().post([self = shared_from_this()] {
                self->paused = false;
                self->listen();
            });
        }
        // Copies, since each may destroy its owner.
        if (auto hear = owner ? owner->onOutput : nullptr; hear && !bytes.isEmpty()) hear(std::move(bytes));
        if (auto hear = owner ? owner->onExit : nullptr; hear && how) hear(*how);
        lock.lock();
        delivering = false;
        if (!output.isEmpty() || exit) deliver();
    }
};

Pty::Pty(const process::Spawn& spawn, const QString& argv0, PtySize size) : inside(std::make_shared<Inside>()) {
    inside->owner = this;
    inside->master = openTerminal();
    setSize(inside->master, size);
    process::Spawn here = spawn;
    if (!files::isFolder(spawn.folder) || access(pathToBytes(spawn.folder).constData(), X_OK) != 0) here.folder.clear();
    auto child = process::start(here, {.terminal = slaveName(inside->master), .firstArgument = pathToBytes(argv0)});
    inside->shell = child.id;
    ioThread().post([inside = inside] { inside->listen(); });
    process::reapLater(std::move(child), [inside = inside](process::Exit exit) { inside->end(exit); });
}

Pty::~Pty() {
    hangUp();
    inside->owner = nullptr;
    ioThread().post([inside = inside] {
        inside->write();
        inside->close();
        inside->master.close();
    });
}

void Pty::send(QByteArray bytes) {
    ioThread().post([inside = inside, bytes = std::move(bytes)] {
        if (inside->closed) return;
        inside->unsent += bytes;
        inside->write();
        inside->listen();
    });
}

void Pty::answer(QByteArray bytes) {
    ioThread().post([inside = inside, bytes = std::move(bytes)] {
        if (inside->closed || inside->unsent.size() > mostAnswers) return;
        inside->unsent += bytes;
        inside->write();
        inside->listen();
    });
}

void Pty::resize(PtySize size) { setSize(inside->master, size); }

bool Pty::readsKeys() const {
    termios settings;
    return tcgetattr(inside->master.get(), &settings) == 0 && !(settings.c_lflag & ICANON);
}

QString Pty::startedProgram() const { return programName(inside->shell); }

QString Pty::foregroundProgram() const {
    pid_t group = tcgetpgrp(inside->master.get());
    if (group <= 0 || group == inside->shell) return {};
    return programName(livingMember(group, inside->shell));
}

QString Pty::companionProgram() const {
    if (tcgetpgrp(inside->master.get()) != inside->shell) return {};
    const pid_t companion = memberBelow(inside->shell, inside->shell);
    return companion ? programName(companion) : QString();
}

QString Pty::folderInFront() const {
    const pid_t group = tcgetpgrp(inside->master.get());
    const pid_t program = group > 0 ? livingMember(group, inside->shell) : inside->shell;
    return files::linkTarget("/proc/" + QString::number(program) + "/cwd").value_or(QString());
}

void Pty::hangUp() {
    ioThread().post([inside = inside] { inside->hangUp(); });
}

}  // namespace qorv
