#include "platform/desktop/instance.h"

#include "platform/desktop/localsocket.h"
#include "platform/files/paths.h"
#include "platform/processes/descriptor.h"
#include "platform/processes/eventthread.h"
#include "platform/processes/process.h"
#include "platform/tasks/mainthread.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <QGuiApplication>
#include <QThread>

#include <array>
#include <semaphore>
#include <thread>

#include <csignal>
#include <cstring>

#include <fcntl.h>
#include <sys/eventfd.h>
#include <sys/file.h>
#include <sys/socket.h>

namespace qorv {

using namespace std::chrono_literals;

namespace {

using Clock = std::chrono::steady_clock;

constexpr auto patience = 5s;                      // for the process that runs already
constexpr qsizetype longest = 65536;

int door = -1;                                     // where others knock; ours until the process ends, as the lock is

// An option like any other, which those pass over that know nothing of it.
constexpr char displayOption[] = "--on-display=";

// Fields that hold no NUL, with one between each.
QByteArray packed(const StartRequest& request) {
    QByteArrayList fields = {pathToBytes(request.folder), pathToBytes(request.activationToken),
                             displayOption + pathToBytes(request.display)};
    for (const QString& argument : request.arguments) fields.append(pathToBytes(argument));
    return fields.join('\0');
}

StartRequest unpacked(const QByteArray& message) {
    QStringList fields;
    for (const QByteArray& field : message.split('\0')) fields.append(pathFromBytes(field));
    StartRequest request{.arguments = fields.mid(2), .folder = fields.value(0), .activationToken = fields.value(1)};
    if (request.arguments.value(0).startsWith(displayOption))
        request.display = request.arguments.takeFirst().mid(strlen(displayOption));
    return request;
}

QString ourDisplay() {
    const QByteArray wayland = qgetenv("WAYLAND_DISPLAY");
    QByteArray name = wayland.isEmpty() ? qgetenv("DISPLAY") : wayland;
    if (name.endsWith(".0")) name.chop(2);         // its first screen
    return decode(name);
}

constexpr char taken = '1', elsewhere = '2';       // the display follows

bool isAddress(const QString& argument) { return argument.startsWith("qorvel:", Qt::CaseInsensitive); }
bool isFileAddress(const QString& argument) { return argument.startsWith("file:", Qt::CaseInsensitive); }

QString launcherToken() {
    QByteArray token = qgetenv("XDG_ACTIVATION_TOKEN");
    return decode(token.isEmpty() ? qgetenv("DESKTOP_STARTUP_ID") : token);
}

LocalAddress doorAddress() { return {runtimeFolder(), "start"}; }

// Only the process that holds the lock gets here: the one before it has died.
void openDoor() { door = listenAt(doorAddress()).release(); }

// False: nobody is there, or it ended before it had taken the request. Throws when it lives on another display.
bool handOver(const QByteArray& message, Clock::duration limit) {
    const LocalAddress address = doorAddress();
    Descriptor running(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
    auto microseconds = std::max<long long>(1, std::chrono::duration_cast<std::chrono::microseconds>(limit).count());
    timeval time{.tv_sec = microseconds / 1'000'000, .tv_usec = microseconds % 1'000'000};
    setsockopt(running.get(), SOL_SOCKET, SO_SNDTIMEO, &time, sizeof time);
    setsockopt(running.get(), SOL_SOCKET, SO_RCVTIMEO, &time, sizeof time);
    if (connect(running.get(), address.get(), address.size()) != 0 || !isOurUser(running)) return false;
    if (send(running.get(), message.constData(), message.size(), MSG_NOSIGNAL) != message.size()) return false;
    shutdown(running.get(), SHUT_WR);
    std::array<char, 256> answer;
    const ssize_t length = recv(running.get(), answer.data(), answer.size(), 0);
    if (length > 0 && answer[0] == elsewhere) {
        const QString display = decode(QByteArrayView(answer.data(), length).sliced(1));
        throw Error{fill(say("Qorvel is already running on the display “%1”. Quit it there first.",
                             "Qorvel 已在显示器“%1”上运行，请先在那里退出。"),
                         display)};
    }
    return length > 0;
}

struct Caller {
    Descriptor socket;
    QByteArray message;
};

// On the I/O thread. The answer goes out when the main thread has taken the request: if it hangs, the other one tells so.
void receive(const std::shared_ptr<Caller>& caller, const std::function<void(StartRequest)>& hear) {
    char buffer[4096];
    ssize_t count = read(caller->socket.get(), buffer, sizeof buffer);
    if (count < 0 && (errno == EAGAIN || errno == EINTR)) return;
    if (count > 0 && caller->message.size() + count <= longest) {
        caller->message.append(buffer, count);
        return;
    }
    ioThread().forget(caller->socket.get());
    if (count != 0) return;
    onMain([caller, hear] {
        const StartRequest request = unpacked(caller->message);
        const QString here = ourDisplay();
        const bool isElsewhere = !request.display.isEmpty() && !here.isEmpty() && request.display != here;
        if (!isElsewhere) hear(request);
        const QByteArray answer = isElsewhere ? elsewhere + here.toUtf8() : QByteArray(1, taken);
        send(caller->socket.get(), answer.constData(), answer.size(), MSG_NOSIGNAL);
    });
}

class QuitFilter : public QObject {
   public:
    explicit QuitFilter(std::function<void()> end) : QObject(qGuiApp), end(std::move(end)) {}
    bool eventFilter(QObject* object, QEvent* event) override {
        if (object != qGuiApp || event->type() != QEvent::Quit) return false;
        end();
        return true;
    }

   private:
    std::function<void()> end;
};

}  // namespace

QStringList StartRequest::addresses() const {
    QStringList result = arguments;
    result.removeIf([](const QString& argument) { return !isAddress(argument); });
    return result;
}

QStringList StartRequest::paths() const {
    QStringList result;
    for (const QString& argument : arguments) {
        if (argument.isEmpty() || argument.startsWith('-') || isAddress(argument) || isFileAddress(argument)) continue;
        result.append(standardPath(argument.startsWith('/') ? argument : join(folder, argument)));
    }
    return result;
}

QStringList StartRequest::filePaths() const {
    QStringList result;
    for (const QString& argument : arguments) {
        if (!isFileAddress(argument)) continue;
        QStringView rest = QStringView(argument).sliced(5);
        if (rest.startsWith(u"//")) rest = rest.sliced(std::max<qsizetype>(2, rest.indexOf('/', 2)));        // a host
        auto path = percentDecode(rest);
        if (path && path->startsWith('/')) result.append(standardPath(pathFromBytes(*path)));
    }
    return result;
}

bool claim(const StartRequest& request) {
    StartRequest complete = request;
    if (complete.activationToken.isEmpty()) complete.activationToken = launcherToken();
    complete.display = ourDisplay();
    QByteArray message = packed(complete);
    Descriptor mine(open(pathToBytes(join(runtimeFolder(), "lock")).constData(), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
    auto until = Clock::now() + patience;
    // In turns, since the other one may just be starting or ending.
    for (;;) {
        if (flock(mine.get(), LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK) {
            mine.release();
            openDoor();
            return true;
        }
        if (message.size() > longest) throw Error{say("Too many files to open at once.", "一次打开的文件过多。")};
        if (handOver(message, until - Clock::now())) return false;
        if (Clock::now() >= until) {
            throw Error{say("Qorvel is already running but does not answer.", "Qorvel 已在运行，但没有响应。")};
        }
        std::this_thread::sleep_for(20ms);
    }
}

void onStartRequest(std::function<void(StartRequest)> hear) {
    if (door < 0) return;
    ioThread().post([hear = std::move(hear)] {
        ioThread().listen(door, EPOLLIN, [hear](unsigned) {
            auto caller = std::make_shared<Caller>();
            caller->socket = Descriptor(accept4(door, nullptr, nullptr, SOCK_CLOEXEC | SOCK_NONBLOCK));
            if (!caller->socket || !isOurUser(caller->socket)) return;
            ioThread().listen(caller->socket.get(), EPOLLIN, [caller, hear](unsigned) { receive(caller, hear); });
        });
    });
}

void restart() {
    Environment environment = processEnvironment();
    std::erase_if(environment, [](const auto& variable) { return variable.first.startsWith("QORV_"); });
    process::launch({
        .program = "/bin/sh",
        // Gives up waiting after 20 s.
        .args = {"-c",
                 "i=0; while kill -0 \"$1\" 2>/dev/null && [ $i -lt 200 ]; do sleep 0.1; i=$((i+1)); done; "
                 "exec \"$2\" 2>/dev/null",
                 "sh", QString::number(getpid()), programPath()},
        .environment = environment,
    });
}

void onEndRequest(std::function<void()> end) {
    static const int told = eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK);
    ioThread().post([end] {
        ioThread().listen(told, EPOLLIN, [end](unsigned) {
            eventfd_t ignored;
            eventfd_read(told, &ignored);
            onMain(end);
        });
    });
    for (int number : {SIGTERM, SIGINT, SIGHUP}) {
        struct sigaction before{}, now{};
        sigaction(number, nullptr, &before);
        if (before.sa_handler == SIG_IGN) continue;               // started with nohup, or in the background of a script
        now.sa_handler = [](int) {
            int error = errno;
            eventfd_write(told, 1);
            errno = error;
        };
        now.sa_flags = SA_RESTART;
        sigaction(number, &now, nullptr);
    }
    // The end of the desktop session comes as Qt's own request to quit, which would ask each window.
    if (qGuiApp) qGuiApp->installEventFilter(new QuitFilter(std::move(end)));
}

void onSaveRequest(std::function<void()> save) {
    QObject::connect(qGuiApp, &QGuiApplication::commitDataRequest, qGuiApp, save, Qt::DirectConnection);
    // Many sessions end without a word. Once the display is gone Qt ends the program on the spot, and only says so before: on
    // Wayland mostly in a thread of its own, which therefore has to wait here until the main thread has saved.
    static std::function<void()> last;
    last = std::move(save);
    static std::binary_semaphore saved(0);
    static constexpr auto saveLast = [] {
        if (!last || QThread::currentThread()->loopLevel() == 0) return;
        std::exchange(last, {})();
        saved.release();
    };
    static QtMessageHandler usual = qInstallMessageHandler([](QtMsgType type, const QMessageLogContext& at, const QString& text) {
        usual(type, at, text);
        if (!text.contains(u"connection broke") && !text.contains(u"connection experienced a fatal error")) return;
        if (isMainThread()) return saveLast();
        onMain(saveLast);
        (void)saved.try_acquire_for(5s);
    });
}

}  // namespace qorv
