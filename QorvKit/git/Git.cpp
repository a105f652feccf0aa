#include "git/Git.h"

#include "git/AwayServer.h"
#include "git/Command.h"
#include "git/HookDoor.h"
#include "git/Said.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/FullDisk.h"
#include "remote/SSHError.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"
#include "remote/WhoSaid.h"

#include <QRegularExpression>

#include <thread>

namespace qorv::Git {

namespace {

// These go on for as long as their server takes, and the user with his files; only their hooks may touch them. During
// any other change the repository is kept still from its beginning to its end.
bool leavesFilesAlone(const QStringList& arguments) {
    const QString command = subcommand(arguments).value_or(QString());
    return command == "push" || command == "fetch";
}

// A line was cut, or somebody waits no more: the command goes on there, and nobody may come between.
void keepStillWithout(const QStringList& arguments, pid_t shell, const Location& folder, const SSHTarget& host) {
    if (!isChange(arguments) || leavesFilesAlone(arguments) || shell <= 0) return;
    holdUntilEnded(keepStill(folder, Others::ignored), shell, host);
}

std::shared_ptr<void> keepStillForHook(const Location& tree) { return keepStill(tree, Others::awaited); }

bool mayHaveHooks(const QStringList& arguments, const RunOptions& options) {
    return isChange(arguments) && !options.startsByItself;
}

// The network and the configured programs are those of the host, so no proxy and no search path of ours go there.
SSHSession::GitCommand commandForHost(const QStringList& arguments, const Location& folder, const RunOptions& options) {
    const QString command = subcommand(arguments).value_or(QString());
    QStringList ours;                              // not by variables, which versions before 2.31 do not know
    for (const auto& [name, value] : ownSettings(command, false, options.startsByItself)) ours << "-c" << name + '=' + value;
    const bool waitsAtDoor = leavesFilesAlone(arguments) && !options.startsByItself;
    return {.arguments = leadingOptions() + ours + arguments,
            .environment = withSettings(options.settings, ownVariables(arguments, folder, options)),
            .waitsForIndex = locksIndexInSteps(arguments),
            .waitsForServer = isNetworkCommand(arguments) && command != "remote",
            .keepStill = waitsAtDoor ? HooksThere::KeepStill(keepStillForHook) : nullptr};
}

process::Output outputOf(const SSHReply& reply) {
    return {.exit = {.status = reply.status}, .out = reply.output, .err = reply.error};
}

// The last piece of work in which Git has changed something on a host. What it asks afterwards is only how that went.
thread_local int changedIn = 0;

bool mayBeDone(const QStringList& arguments, const SSHError& error) {
    return isChange(arguments) ? error.wasSent : changedIn != 0 && changedIn == StopScope::number();
}

process::Output runOnHost(const QStringList& arguments, const Location& folder, const SSHTarget& host,
                          const RunOptions& options) {
    try {
        SSHSession::GitCommand command = commandForHost(arguments, folder, options);
        if (mayHaveHooks(arguments, options)) command.environment = notingHooks(std::move(command.environment));
        const SSHReply reply = SSHSession::git(command, hostPath(folder), host, options.input);
        if (isChange(arguments)) changedIn = StopScope::number();
        checkStop();                               // most commands cannot be called off there
        return outputOf(reply);
    } catch (SSHError& error) {
        if (mayBeDone(arguments, error)) error.code = SSHError::mayBeDone;
        keepStillWithout(arguments, error.shell, folder, host);
        throw;
    } catch (const GivenUp& left) {
        keepStillWithout(arguments, left.shell, folder, host);
        throw;
    }
}

// What a shield keeps from a stop must not be ended by our own death either, which Git notices when it next writes a line. Nor
// may the hook of a push, which brings back at its end what it has put aside.
process::Output runHere(const QStringList& arguments, const Location& folder, const RunOptions& options) {
    process::Spawn command = localCommand(arguments, folder.path(), options);
    if (mayHaveHooks(arguments, options)) command.environment = notingHooks(std::move(command.environment));
    const bool goesOn = Shield::isUp() || options.outlivesUs || subcommand(arguments) == "push";
    return goesOn ? process::runToItsEnd(command) : process::run(command);
}

}  // namespace

QString hostCommand(const QStringList& arguments, const Location& folder) {
    return SSHSession::gitCommand(commandForHost(arguments, folder, {}), hostPath(folder));
}

// Hooks colour what they print, as if for a terminal.
static QString withoutColours(QString text) {
    static const QRegularExpression escapes("\\x1B\\[[0-9;?]*[A-Za-z]");
    return text.remove(escapes);
}

static QString readable(QByteArrayView said) { return maskPassword(withoutColours(trimmedText(said))); }

// `tests`: what the hook of a push has printed to the output of Git, which itself says nothing there.
static Failure failure(const process::Output& ended, const QByteArray& tests) {
    const int status = ended.exit.signal ? 128 + ended.exit.signal : ended.exit.status;  // as a shell tells it
    const QString said = trimmedText(QByteArrayView(ended.out).first(qMin(ended.out.size(), qsizetype(4096))));
    const WhoSaid who = whoSaid(ended.err);
    QString message = readable(who.isNoted ? who.git : tests + who.git);
    if (who.refusal && !says(said, Said::conflict)) {
        const auto hook = std::ranges::find(refusingHooks, who.refusal->name, [](const char* name) { return QString(name); });
        const bool refuses = hook != std::end(refusingHooks);
        QStringList words = {readable(tests + who.refusal->words), message};
        words.removeAll(QString());
        if (words.isEmpty()) words = {say("It has not said why.", "它没有说明原因。")};
        return {{.text = words.join("\n\n"), .code = refuses ? firstHook - int(hook - refusingHooks) : status, .isOutput = true}};
    }
    if (says(said, Said::conflict))
        message = message.isEmpty() ? said : said + '\n' + message;
    else if (message.isEmpty())
        message = said;
    if (message.isEmpty()) return {{.text = fill(say("git exited with status %1", "git 以状态 %1 退出"), status), .code = status}};
    return {{.text = maskPassword(message), .code = status, .isOutput = true}};
}

Failure failure(const process::Output& ended) { return failure(ended, {}); }

static Failure failureOfPush(process::Output push) {
    constexpr qsizetype most = 65536;
    const QByteArray tests = std::exchange(push.out, {}).right(most);
    return failure(push, tests.isEmpty() ? tests : tests + '\n');
}

// Git tells it in seven lines, and English ones.
static std::optional<QString> lockIn(const QString& said, const Location& folder) {
    static const QRegularExpression refusal("(?:Unable to create '(.*)\\.lock'|could not lock config file (.*)): File exists");
    const auto found = refusal.match(said);
    if (!found.hasMatch()) return {};
    const QString file = found.captured(1) + found.captured(2) + ".lock";
    const bool isWhole = file.startsWith('/') || hasDriveLetterPrefix(file);
    const auto host = folder.sshTarget();
    const Location place = !isWhole ? folder.child(file) : host ? host->location(file)
                                                                : Location::folder(file);
    return fill(say("Another program is using the repository, or has crashed there. In that case, remove this file: %1",
                    "另一个程序正在使用这个仓库，或者曾在这里崩溃。如果是后者，请删除这个文件：%1"),
                displayLocation(place));
}

// `git switch` leaves out the files that it cannot write, as in a folder of another user, and ends with success.
static bool lacksFiles(const QStringList& arguments, const process::Output& ended) {
    return subcommand(arguments) == "switch" && says(decode(whoSaid(ended.err).git), Said::fileNotWritten);
}

static QByteArray runOnce(const QStringList& arguments, const Location& folder, const RunOptions& options) {
    const std::optional<SSHTarget> host = folder.sshTarget();
    const process::Output result = host ? runOnHost(arguments, folder, *host, options) : runHere(arguments, folder, options);
    if (result.timedOut) throw Failure{{.text = say("The server does not answer.", "服务器没有响应。"), .code = 128}};
    const bool isFine = result.exit.signal == 0 && options.okStatuses.contains(result.exit.status);
    if (isFine && !lacksFiles(arguments, result)) {
        if (subcommand(arguments) == "fetch") forgetFailure(folder);
        return result.out;
    }
    Failure problem = subcommand(arguments) == "push" ? failureOfPush(result) : failure(result);
    if (refusingHook(problem)) throw problem;
    const bool mayAskServer = !options.environment.contains("GIT_NO_LAZY_FETCH");
    if (mayAskServer) noteFailure(problem.text, folder);
    const bool lacksOption = problem.code == 129;  // it shows all others then, some dozens of lines
    if (host && lacksOption) {
        problem.text = fill(say("Git on %1 is too old for this: %2", "%1 上的 Git 太旧，做不到这一步：%2"), host->address(),
                            problem.text.section('\n', 0, 0));
    }
    const QString said = withoutServer(problem.text);
    if (const auto full = fullDiskIn(said, folder)) throw Failure{{.text = *full, .code = diskIsFull}};
    if (const auto lock = lockIn(said, folder)) throw Failure{{.text = *lock, .code = problem.code}};
    throw problem;
}

// The `git` here waits for others by itself, that of a host does not.
QByteArray runData(const QStringList& arguments, const Location& folder, const RunOptions& options) {
    using namespace std::chrono_literals;
    for (const auto limit = std::chrono::steady_clock::now() + 2s;; std::this_thread::sleep_for(20ms)) {
        try {
            return runOnce(arguments, folder, options);
        } catch (const Failure& failure) {
            const bool mayPass = !refusingHook(failure) && failure.text.contains("index.lock") && locksIndexOnce(arguments);
            if (!mayPass || std::chrono::steady_clock::now() > limit) throw;
        }
        checkStop();
    }
}

QString run(const QStringList& arguments, const Location& folder, const RunOptions& options) {
    return decode(runData(arguments, folder, options));
}

QList<process::Output> runTogether(const QList<QStringList>& commands, const Location& folder) {
    QList<process::Output> answers;
    if (const std::optional<SSHTarget> host = folder.sshTarget()) {
        QList<SSHSession::GitCommand> all;
        for (const QStringList& arguments : commands) all.append(commandForHost(arguments, folder, {}));
        for (const SSHReply& reply : SSHSession::gitTogether(all, hostPath(folder), *host)) answers.append(outputOf(reply));
        checkStop();
        return answers;
    }
    const auto each = inStretches(commands.size(), 1, [&](qsizetype from, qsizetype to) {
        QList<process::Output> some;
        for (qsizetype i = from; i < to; i++) some.append(runHere(commands[i], folder, {}));
        return some;
    });
    for (const auto& some : each) answers += some;
    return answers;
}

process::Output stream(const QStringList& arguments, const Location& folder, const std::function<bool(QByteArrayView)>& onChunk,
                       const Environment& environment) {
    const std::optional<SSHTarget> host = folder.sshTarget();
    if (!host) return process::stream(localCommand(arguments, folder.path(), {.environment = environment}), onChunk);
    process::Output result = runOnHost(arguments, folder, *host, {.environment = environment});
    if (!result.out.isEmpty()) onChunk(result.out);
    result.out.clear();
    return result;
}

LimitedText beginning(const QStringList& arguments, const Location& folder, const Environment& environment) {
    LimitedText text;
    const auto ended = stream(arguments, folder, [&](QByteArrayView piece) { return text.append(piece), true; }, environment);
    if (ended.exit != process::Exit()) throw failure(ended);
    return text;
}

QList<QStringList> batches(const QStringList& paths) {
    QList<QStringList> all;
    qsizetype cost = 0;
    for (const QString& path : paths) {
        if (all.isEmpty() || cost > 60'000) {
            all.append(QStringList());
            cost = 0;
        }
        all.last().append(path);
        cost += utf8Length(path) + 1;
    }
    return all;
}

bool isRevision(const QString& text) { return !text.isEmpty() && !text.startsWith('-'); }

void checkRevisions(const QStringList& revisions) {
    static const QStringList selections = {"--all", "--branches", "--remotes", "--tags", "--not", "--merges"};
    const auto isSelection = [](const QString& text) {
        return selections.contains(text) || text.startsWith("--remotes=") || text.startsWith("--exclude=");
    };
    for (const QString& revision : revisions)
        if (!isRevision(revision) && !isSelection(revision))
            throw Failure{{.text = fill(say("“%1” is not a revision.", "“%1”不是一个版本。"), revision), .code = 128}};
}

bool isObjectName(QByteArrayView text) {
    static constexpr auto isHexadecimal = [] {
        std::array<bool, 256> table{};
        for (const char c : std::string_view("0123456789abcdefABCDEF")) table[uchar(c)] = true;
        return table;
    }();
    return text.size() >= 4 && text.size() <= 64 && std::ranges::all_of(text, [](char c) { return isHexadecimal[uchar(c)]; });
}

QString emptyTree(const QString& like) {
    return like.size() == 64 ? "6ef19b41225c5369f1c104d45d8d85efa9b057b53b14b4b9b939dd74decc5321"
                             : "4b825dc642cb6eb9a060e54bf8d69288fbee4904";
}

}  // namespace qorv::Git
