// Lets `git` wait for up to two seconds while another program holds a repository's index, as shell prompts and editors do for
// some milliseconds whenever they ask for the status. Git itself gives up at once: a rebase in the middle, a merge with its files
// written but no commit made, a stash without a word.
//
// The dynamic linker loads this into the `git` that `git/Command.cpp` starts, and into those that it starts itself. It needs
// nothing but the oldest functions of the C library, since hooks may bring programs from anywhere.

#include <cerrno>
#include <cstdarg>
#include <cstdlib>
#include <cstring>
#include <ctime>
#include <fcntl.h>

namespace {

// Hooks and filters are the user's, and so is what they start.
[[gnu::constructor]] void leaveOthersAlone() {
    if (std::strncmp(program_invocation_short_name, "git", 3) == 0) return;
    const char* const all = std::getenv("LD_PRELOAD");
    const char* const others = all ? std::strchr(all, ':') : nullptr;        // we stand first
    if (others)
        setenv("LD_PRELOAD", others + 1, 1);
    else
        unsetenv("LD_PRELOAD");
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

mode_t modeIn(int flags, va_list arguments) { return flags & (O_CREAT | O_TMPFILE) ? va_arg(arguments, mode_t) : 0; }

}  // namespace

extern "C" {

int open(const char* path, int flags, ...) {
    va_list arguments;
    va_start(arguments, flags);
    const mode_t mode = modeIn(flags, arguments);
    va_end(arguments);
    return openPatiently(path, flags, mode);
}

int open64(const char*, int, ...) __attribute__((alias("open")));
}
