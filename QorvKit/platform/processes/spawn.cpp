/*
 * Starts programs with posix_spawn and collects their ends. `start` turns a Spawn into argument
 * and variable lists, file actions and attributes, and returns the child together with a pidfd
 * that tells of its end. The child then has to be waited for once, by `reap` or `reapLater`; until
 * then its number stays its own and `signalGroup` may use it. What this process must have in order
 * for that is set up once, before the first pipe or child.
 */
#include "platform/processes/spawn.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/eventthread.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <mutex>
#include <vector>

#include <cerrno>
#include <csignal>
#include <cstring>

#include <fcntl.h>
#include <spawn.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

namespace qorv::process {

namespace {

// Words a failure afterwards, by looking at the folder once more. The folder's state goes before
// `code`: even an EINVAL for a NUL in an argument is told as a missing folder if the folder is
// missing too. `code` itself is passed on unchanged.
LaunchError launchError(const Spawn& spawn, int code) {
    LaunchError error;
    error.code = code;
    // A missing folder and a missing program give the same number.
    if (!spawn.folder.isEmpty() && !files::isFolder(spawn.folder)) {
        error.text = fill(say("The folder “%1” does not exist.", "文件夹“%1”不存在。"), shownPath(spawn.folder));
    } else if (!spawn.folder.isEmpty() && access(pathToBytes(spawn.folder).constData(), X_OK) != 0) {
        error.text = fill(say("The folder “%1” cannot be opened: %2", "无法打开文件夹“%1”：%2"),
                          shownPath(spawn.folder), strerror(errno));
    } else if (code == ENOENT) {
        error.text = fill(say("“%1” was not found.", "找不到“%1”。"), shownPath(spawn.program));
    } else {
        error.text = fill(say("“%1” could not be started: %2", "无法启动“%1”：%2"), shownPath(spawn.program), strerror(code));
    }
    return error;
}

// Texts for the system's calls. One with a NUL would silently be cut there.
class TextList {
   public:
    explicit TextList(const Spawn& spawn) : spawn(spawn) {}
    void add(QByteArray text) {
        if (text.contains('\0')) throw launchError(spawn, EINVAL);
        texts.push_back(std::move(text));
    }
    // The pointers lead into `texts`, so they hold only while this list lives and nothing more is
    // added. The null at the end is how the system finds the length.
    std::vector<char*> pointers() {
        std::vector<char*> result;
        result.reserve(texts.size() + 1);
        for (auto& text : texts) result.push_back(text.data());
        result.push_back(nullptr);
        return result;
    }

   private:
    const Spawn& spawn;
    std::vector<QByteArray> texts;
};

class Actions {
   public:
    // The child carries these steps out in the order in which they are added here.
    Actions(const Spawn& spawn, const Standard& standard) {
        posix_spawn_file_actions_init(&list);
        if (!standard.terminal.isEmpty()) {
            // The child already leads a new session without a terminal when it opens this one, and
            // there is no O_NOCTTY: that is what makes it the controlling terminal.
            posix_spawn_file_actions_addopen(&list, 0, standard.terminal.constData(), O_RDWR, 0);
            posix_spawn_file_actions_adddup2(&list, 0, 1);
            posix_spawn_file_actions_adddup2(&list, 0, 2);
        } else {
            // The sources should lie above 2, since an earlier step may have replaced a lower one:
            // an output of 0 would by then be the input.
            place(standard.input, 0, O_RDONLY);
            place(standard.output, 1, O_WRONLY);
            place(standard.errors, 2, O_WRONLY);
        }
        if (!spawn.folder.isEmpty()) posix_spawn_file_actions_addchdir_np(&list, pathToBytes(spawn.folder).constData());
        // Closes even what was opened without close-on-exec. It has to come before the copy below,
        // which would be closed again otherwise.
        posix_spawn_file_actions_addclosefrom_np(&list, 3);
        // Git notes there what it starts, among what is said meanwhile.
        const auto notes = spawn.environment.find("GIT_TRACE2_EVENT");
        // Only a single digit from 3 to 9 counts: "5" makes descriptor 5 a copy of the error
        // output, while "2", "10" or a path add nothing.
        const int place = notes == spawn.environment.end() || notes->second.size() != 1 ? 0 : notes->second[0].digitValue();
        if (place >= 3) posix_spawn_file_actions_adddup2(&list, 2, place);
    }
    ~Actions() { posix_spawn_file_actions_destroy(&list); }
    Actions(const Actions&) = delete;
    Actions& operator=(const Actions&) = delete;

    posix_spawn_file_actions_t list;

   private:
    void place(int descriptor, int as, int mode) {
        if (descriptor < 0) posix_spawn_file_actions_addopen(&list, as, "/dev/null", mode, 0);
        else posix_spawn_file_actions_adddup2(&list, descriptor, as);
    }
};

class Attributes {
   public:
    // Ignored signals and the signal mask outlive the start of a program, so the child would
    // inherit our ignored SIGPIPE; all go back to their defaults, with none blocked. The new
    // session also makes the child's number that of its group, on which `signalGroup` relies.
    Attributes() {
        posix_spawnattr_init(&list);
        sigset_t signals;
        sigfillset(&signals);
        posix_spawnattr_setsigdefault(&list, &signals);
        sigemptyset(&signals);
        posix_spawnattr_setsigmask(&list, &signals);
        posix_spawnattr_setflags(&list, POSIX_SPAWN_SETSID | POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK);
    }
    ~Attributes() { posix_spawnattr_destroy(&list); }
    Attributes(const Attributes&) = delete;
    Attributes& operator=(const Attributes&) = delete;

    posix_spawnattr_t list;
};

// What this process may have inherited and what would break every child: ends that nobody can wait for, standard
// descriptors whose numbers a pipe would take, and a death by writing to a child that is gone.
void prepareOurselves() {
    static std::once_flag once;
    std::call_once(once, [] {
        signal(SIGPIPE, SIG_IGN);
        signal(SIGCHLD, SIG_DFL);
        // Upwards, because `open` takes the lowest free number: with 0 open and 1 closed, it gets
        // exactly 1.
        for (int number = 0; number < 3; number++) {
            if (fcntl(number, F_GETFD) < 0) open("/dev/null", O_RDWR);
        }
    });
}

}  // namespace

Pipe newPipe() {
    prepareOurselves();
    int ends[2];
    if (pipe2(ends, O_CLOEXEC) != 0) {
        throw Error{fill(say("Too many files are open: %1", "打开的文件过多：%1"), strerror(errno)), errno};
    }
    return {Descriptor(ends[0]), Descriptor(ends[1])};
}

void neverBlock(const Descriptor& descriptor) {
    // The other flags are kept. The flag belongs to the open file and not to the number, so a
    // duplicate of this descriptor, in a child too, stops blocking as well.
    fcntl(descriptor.get(), F_SETFL, fcntl(descriptor.get(), F_GETFL) | O_NONBLOCK);
}

Started start(const Spawn& spawn, const Standard& standard) {
    prepareOurselves();
    QByteArray program = pathToBytes(spawn.program);
    TextList arguments(spawn), variables(spawn);
    // Only what the program sees as its own name changes; the file that runs is still `program`.
    arguments.add(standard.firstArgument.isEmpty() ? program : standard.firstArgument);
    for (const QString& argument : spawn.args) arguments.add(pathToBytes(argument));
    for (const auto& [name, value] : spawn.environment) variables.add(pathToBytes(name) + '=' + pathToBytes(value));

    Actions actions(spawn, standard);
    Attributes attributes;
    Started child;
    // The path is taken as it is, without a search along PATH. The error is the returned number,
    // not errno. Both temporary pointer lists live until the call is over.
    int problem = posix_spawn(&child.id, program.constData(), &actions.list, &attributes.list, arguments.pointers().data(),
                              variables.pointers().data());
    if (problem != 0) throw launchError(spawn, problem);
    if (spawn.companion) spawn.companion->started(child.id);
    // Its header has no C++ linkage in this C library.
    child.end = Descriptor(static_cast<int>(syscall(SYS_pidfd_open, child.id, 0)));
    // Without the descriptor nobody would hear of its end, so the child is killed and waited for
    // at once. The error is saved first, since both calls may change errno.
    if (!child.end) {
        problem = errno;
        signalGroup(child, SIGKILL);
        reap(child);
        throw launchError(spawn, problem);
    }
    return child;
}

// A negative number means the whole group, so what the child started is reached too, unless it
// moved to another group. Not to be called after `reap`, when the number may belong to others.
void signalGroup(const Started& child, int signal) { kill(-child.id, signal); }

Exit reap(const Started& child) {
    int status = 0;
    while (waitpid(child.id, &status, 0) < 0) {
        // A signal that interrupts the wait only repeats it. Any other failure, such as a child
        // already waited for, gives a default Exit.
        if (errno != EINTR) return {};
    }
    if (WIFSIGNALED(status)) return {.status = 0, .signal = WTERMSIG(status)};
    return {.status = WEXITSTATUS(status), .signal = 0};
}

// The callbacks share the child, which keeps its descriptor open for as long as it is listened to.
void reapLater(Started started, std::function<void(Exit)> ended) {
    auto child = std::make_shared<Started>(std::move(started));
    ioThread().post([child, ended = std::move(ended)] {
        ioThread().listen(child->end.get(), EPOLLIN, [child, ended](unsigned) {
            // A pidfd stays readable after the end, so listening stops first. `reap` does not hold
            // up the I/O thread here, as the child has already ended.
            ioThread().forget(child->end.get());
            Exit exit = reap(*child);
            if (ended) ended(exit);
        });
    });
}

}  // namespace qorv::process
