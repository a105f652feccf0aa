// Lets `git` wait for up to two seconds while another program holds a repository's index, as shell prompts and editors do for
// some milliseconds whenever they ask for the status. Git itself gives up at once: a rebase in the middle, a merge with its files
// written but no commit made, a stash without a word.
//
// And lets each hook wait for a moment, until the application keeps the repository still (git/HookDoor.h).
//
// The dynamic linker loads this into the `git` that `git/Command.cpp` starts, and into those that it starts itself. It needs
// nothing but the oldest functions of the C library, since hooks may bring programs from anywhere.

#include <cerrno>
#include <cstdarg>
#include <cstddef>
#include <cstring>
#include <ctime>
#include <alloca.h>
#include <fcntl.h>
#include <poll.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <sys/un.h>
#include <unistd.h>

namespace {

bool beginsWith(const char* text, const char* start) { return std::strncmp(text, start, std::strlen(start)) == 0; }

const char* nameOf(const char* program) {
    const char* const slash = std::strrchr(program, '/');
    return slash ? slash + 1 : program;
}

const char* valueOf(const char* variable, char* const* environment) {
    const size_t length = std::strlen(variable);
    while (*environment && !(beginsWith(*environment, variable) && (*environment)[length] == '=')) environment++;
    return *environment ? *environment + length + 1 : nullptr;
}

// Hooks and filters are the user's, and so is what they start: Git names its folder to them. What runs before any Git has is a
// script that starts the real one, as version managers install it in place of `git`.
bool isForOthers(const char* program, char* const* environment) {
    return !beginsWith(nameOf(program), "git") && valueOf("GIT_EXEC_PATH", environment);
}

// Git knows a hook by the name of its file, whatever that starts then.
bool isHook(const char* program) {
    const char* const name = nameOf(program);
    const size_t length = std::strlen(name);
    return beginsWith(name, "pre-") || beginsWith(name, "post-") || std::strcmp(name, "reference-transaction") == 0 ||
           (length > 4 && std::strcmp(name + length - 4, "-msg") == 0);
}

// The application hangs up when the hook may begin, or when it ends itself.
void waitAtDoor(const char* door) {
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    const size_t length = std::strlen(door);
    if (length >= sizeof address.sun_path) return;
    std::memcpy(address.sun_path + 1, door, length);
    const int line = socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const auto size = socklen_t(offsetof(sockaddr_un, sun_path) + 1 + length);
    if (connect(line, reinterpret_cast<const sockaddr*>(&address), size) == 0) {
        pollfd end{line, POLLIN, 0};
        poll(&end, 1, 600'000);
    }
    close(line);
}

bool isLockOfIndex(const char* path) {
    static constexpr char name[] = "/index.lock";
    const size_t length = std::strlen(path), end = sizeof name - 1;
    return length >= end && std::strcmp(path + length - end, name) == 0;
}

int openPatiently(const char* path, int flags, mode_t mode) {
    static int rest = 400;                         // steps of 5 ms, once for all: a crashed program's lock stays
    for (;;) {
        const int file = openat(AT_FDCWD, path, flags, mode);
        if (file >= 0 || errno != EEXIST || !(flags & O_EXCL) || !isLockOfIndex(path) || rest <= 0) return file;
        rest--;
        const timespec step{.tv_sec = 0, .tv_nsec = 5'000'000};
        nanosleep(&step, nullptr);
    }
}

// O_TMPFILE has the bit of O_DIRECTORY in it, which takes no mode.
bool hasMode(int flags) { return flags & O_CREAT || (flags & O_TMPFILE) == O_TMPFILE; }

}  // namespace

extern "C" {

int open(const char* path, int flags, ...) {
    va_list arguments;
    va_start(arguments, flags);
    const mode_t mode = hasMode(flags) ? va_arg(arguments, mode_t) : 0;
    va_end(arguments);
    return openPatiently(path, flags, mode);
}

int open64(const char*, int, ...) __attribute__((alias("open")));

// What isn't Git's starts without this library: a program with gcc's address sanitizer in it refuses to run beside it. And no Git
// of a hook writes into the notes that ours makes for the application (remote/WhoSaid.h). This may be the child of a `vfork`, so
// nothing is changed but its own stack and descriptors.
int execve(const char* program, char* const arguments[], char* const environment[]) {
    static constexpr char preload[] = "LD_PRELOAD=";
    if (!isForOthers(program, environment)) return int(syscall(SYS_execve, program, arguments, environment));
    static constexpr char notes[] = "GIT_TRACE2_EVENT";
    const bool startsHook = isHook(program);
    if (const char* const door = startsHook ? valueOf("QORVEL_HOOKS", environment) : nullptr) waitAtDoor(door);
    if (const char* const place = startsHook ? valueOf(notes, environment) : nullptr) fcntl(*place - '0', F_SETFD, FD_CLOEXEC);

    size_t count = 0;
    while (environment[count]) count++;
    const auto theirs = static_cast<char**>(alloca((count + 1) * sizeof(char*)));
    char** next = theirs;
    for (; *environment; environment++) {
        if (startsHook && beginsWith(*environment, notes)) continue;
        *next = *environment;
        if (beginsWith(*environment, preload)) {
            const char* const others = std::strchr(*environment, ':');           // we stand first
            if (!others) continue;
            *next = static_cast<char*>(alloca(sizeof preload + std::strlen(others)));
            std::strcpy(std::strcpy(*next, preload) + sizeof preload - 1, others + 1);
        }
        next++;
    }
    *next = nullptr;
    return int(syscall(SYS_execve, program, arguments, theirs));
}
}
