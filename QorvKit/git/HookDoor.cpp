/*
 * Holds back a hook until its repository is kept still. The hook connects to a socket whose name
 * `variablesForHooks` gives to Git. The I/O thread accepts the connection, and `meet` on the main
 * thread finds the working tree, awaits `KeepStill` and closes the connection. What `KeepStill`
 * returned is held until the hook's process ends. `openHookDoor` has to come first, since `door`
 * and `keeper` are null before it.
 */
#include "git/HookDoor.h"

#include "platform/desktop/localsocket.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/eventthread.h"
#include "platform/tasks/stop.h"
#include "platform/tasks/tasks.h"
#include "platform/text/text.h"
#include "remote/AskingCommand.h"

#include <atomic>
#include <chrono>
#include <cstddef>
#include <future>

#include <sys/syscall.h>
#include <unistd.h>

namespace qorv::Git {

namespace {

struct Door {
    Descriptor waiting;
    QString name;                                  // that the system gives it; there is no file
};

Door newDoor() {
    Door door{Descriptor(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC | SOCK_NONBLOCK, 0)), {}};
    sockaddr_un address{.sun_family = AF_UNIX, .sun_path = {}};
    const auto general = reinterpret_cast<sockaddr*>(&address);
    // An address of nothing but its family makes Linux choose an abstract name, which
    // `getsockname` then reads back.
    socklen_t size = sizeof address.sun_family;
    if (bind(door.waiting.get(), general, size) != 0 || listen(door.waiting.get(), 64) != 0) return {};
    size = sizeof address;
    getsockname(door.waiting.get(), general, &size);
    // An abstract name begins with a zero byte, which is left out, and has no zero at its end, so
    // the length comes from `size`: 8 - 2 - 1 gives 5 characters.
    door.name = QString::fromLatin1(address.sun_path + 1, qsizetype(size - offsetof(sockaddr_un, sun_path) - 1));
    return door;
}

// Never closed: workers go on starting Git while the program ends.
const Door* door = nullptr;
const KeepStill* keeper = nullptr;
std::atomic<bool> isOpen = false;

// Hooks begin at the top of their working tree. The user may have come there by a link, and knows it by that name.
std::pair<Location, Others> placeOf(pid_t hook) {
    const QString folder = files::linkTarget(fill("/proc/%1/cwd", hook)).value_or(QString());
    const auto command = AskingCommand::behind(hook);
    // The system gives the folder with its links resolved. The command's own spelling is used only
    // if it resolves to the same place.
    const bool isNamed = command && realPath(command->folder) == folder;
    const bool runsBeside = command && (command->task == "push" || command->task == "fetch");
    return {Location::folder(isNamed ? command->folder : folder), runsBeside ? Others::awaited : Others::ignored};
}

void letGoAtEnd(pid_t hook, std::shared_ptr<void> still) {
    // Opened while the hook still waits on its line; later its id could belong to another process.
    // The descriptor becomes readable when the process ends.
    const auto end = std::make_shared<Descriptor>(int(syscall(SYS_pidfd_open, hook, 0)));
    if (!*end) return;
    ioThread().post([end, still = std::move(still)]() mutable {
        ioThread().listen(end->get(), EPOLLIN, [end, still = std::move(still)](unsigned) mutable {
            // Hands the last hold to the main thread, so that it is let go of there and not on the
            // I/O thread.
            onMain([still = std::move(still)] {});
            ioThread().forget(end->get());
        });
    });
}

void meet(std::shared_ptr<Descriptor> line, const KeepStill& keepStill) {
    ucred hook{};
    socklen_t size = sizeof hook;
    if (getsockopt(line->get(), SOL_SOCKET, SO_PEERCRED, &hook, &size) != 0 || hook.uid != getuid()) return;
    spawn([line, id = hook.pid, keepStill]() -> Task<> {
        const auto [tree, others] = co_await background([id] { return placeOf(id); });
        letGoAtEnd(id, co_await keepStill(tree, others));
        line->close();                             // it may begin
    });
}

}  // namespace

void openHookDoor(KeepStill keepStill) {
    door = new Door(newDoor());
    keeper = new KeepStill(keepStill);
    // Set after `door` and `keeper`, because workers read it before they touch either. It is set
    // even if there is no socket: `keepStill` works without one.
    isOpen = true;
    if (!door->waiting) return;
    ioThread().post([keepStill = std::move(keepStill)] {
        ioThread().listen(door->waiting.get(), EPOLLIN, [keepStill](unsigned) {
            const auto line = std::make_shared<Descriptor>(accept4(door->waiting.get(), nullptr, nullptr, SOCK_CLOEXEC));
            if (*line) onMain([line, keepStill] { meet(line, keepStill); });
        });
    });
}

Environment variablesForHooks() {
    if (!isOpen || !door->waiting) return {};
    return {{"QORVEL_HOOKS", door->name}};
}

std::shared_ptr<void> keepStill(const Location& tree, Others others) {
    if (!isOpen) return {};
    // Shared, because the worker may give up and return before the coroutine sets the value.
    const auto promise = std::make_shared<std::promise<std::shared_ptr<void>>>();
    auto still = promise->get_future();
    onMain([tree, others, promise] {
        spawn([tree, others, promise]() -> Task<> { promise->set_value(co_await (*keeper)(tree, others)); });
    });
    // Only a hook stops waiting. With `Others::ignored` it is held for a Git that goes on although its caller was stopped.
    const bool canBeStopped = others == Others::awaited;
    // Waits in steps of 100 ms to notice a stop request in between.
    for (const auto limit = std::chrono::steady_clock::now() + std::chrono::minutes(1);
         still.wait_for(std::chrono::milliseconds(100)) != std::future_status::ready;)
        if ((canBeStopped && stopRequested()) || std::chrono::steady_clock::now() > limit) return {};
    // The pointer itself is null; what counts is its deleter, which runs when the last copy goes
    // and releases `held` on the main thread.
    return {nullptr, [held = still.get()](void*) mutable { onMain([held = std::move(held)] {}); }};
}

}  // namespace qorv::Git
