#include "remote/PasswordRelay.h"

#include "platform/desktop/localsocket.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/ownvariables.h"
#include "platform/processes/process.h"
#include "platform/tasks/tasks.h"
#include "platform/text/text.h"

#include <QCoreApplication>
#include <QHash>
#include <QLocalServer>
#include <QLocalSocket>
#include <QPointer>

#include <array>
#include <atomic>
#include <csignal>
#include <cstdio>
#include <mutex>

#include <unistd.h>

namespace qorv::PasswordRelay {

namespace {

using namespace std::chrono_literals;

constexpr char placeVariable[] = "QORVEL_LOGIN_PLACE";
constexpr char linkName[] = "qorvel-askpass", socketName[] = "login";
constexpr char endOfMessage = '\x04';

// ---------------------------------------------------------------------------------------------------- The one that asks

QByteArray standardInput() {
    QByteArray all;
    std::array<char, 4096> piece;
    while (const size_t count = fread(piece.data(), 1, piece.size(), stdin)) all.append(piece.data(), qsizetype(count));
    return all;
}

// Ends with the other side, be it answered or not.
std::optional<QByteArray> askApplication(const QByteArray& kind, const QByteArray& subject) {
    const LocalAddress address(pathFromBytes(qgetenv(placeVariable)), socketName);
    const Descriptor line(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
    if (connect(line.get(), address.get(), address.size()) != 0 || !isOurUser(line)) return {};
    const QByteArray message = kind + '\0' + subject + endOfMessage;
    if (send(line.get(), message.constData(), message.size(), MSG_NOSIGNAL) != message.size()) return {};
    QByteArray answer;
    std::array<char, 4096> piece;
    for (ssize_t count; (count = recv(line.get(), piece.data(), piece.size(), 0)) > 0;) answer.append(piece.data(), count);
    return answer.startsWith('+') ? std::optional(answer.sliced(1)) : std::nullopt;
}

bool isOurLink(const QByteArray& program) { return program.endsWith(linkName); }

// Who has another program for passwords is asked by it, as in a terminal: Git goes there when its helpers know nothing.
bool hasOtherProgram() {
    if (qEnvironmentVariableIsSet("GIT_ASKPASS")) return !qgetenv("GIT_ASKPASS").isEmpty();
    const QByteArray forSSH = qgetenv("SSH_ASKPASS");
    if (!forSSH.isEmpty() && !isOurLink(forSSH)) return true;
    const Environment environment = processEnvironment();
    const auto git = findExecutable("git", environment);
    if (!git) return false;
    const auto chosen = process::run({.program = *git, .args = {"config", "--get", "core.askPass"}, .environment = environment});
    return !chosen.out.trimmed().isEmpty();
}

int end(const QByteArray& output) {
    fwrite(output.constData(), 1, size_t(output.size()), stdout);
    return fflush(stdout) == 0 ? 0 : 1;
}

int askForGit(const QByteArray& command) {
    const QByteArray login = standardInput();
    // What was right is known here from when it was typed, and what others know is theirs.
    if (command == "erase") askApplication(command, login);
    if (command != "get" || hasOtherProgram()) return 0;
    return end(askApplication(command, login).value_or("quit=1\n"));     // else Git would go on and ask by other programs
}

LoginSubject subjectFor(pid_t asker, const QString& prompt) {
    const QString folder = files::linkTarget(fill("/proc/%1/cwd", asker)).value_or(QString());
    return subjectOf(prompt, process::commandLine(asker), folder);
}

// To `ssh`, no answer is an empty one: the server would hear a wrong password, three times, and lock out a user with too many.
int askForSSH(const QString& prompt) {
    const pid_t asker = getppid();
    const auto answer = askApplication("ask", pathToBytes(prompt));
    if (answer) return end(*answer + '\n');
    if (getppid() == asker && !subjectFor(asker, prompt).server.isEmpty()) kill(asker, SIGTERM);
    return 1;
}

}  // namespace

std::optional<int> main(const QStringList& arguments) {
    if (arguments.value(1) == "--login") return askForGit(pathToBytes(arguments.value(2)));
    if (lastName(arguments.value(0)) != linkName) return {};
    return askForSSH(arguments.value(1));
}

// ---------------------------------------------------------------------------------------------------- The one that answers

namespace {

std::atomic<bool> isListening = false;

struct Line {
    QPointer<QLocalSocket> end;
    int command;
};
struct Lines {
    Desk desk;
    QHash<int, Line> waiting;                      // by the number of their questions
    int last = 0;
    Listening ends;
};
Lines& lines() {
    static Lines& all = *new Lines;
    return all;
}

QMap<QString, QString> fieldsOf(const QString& text) {
    QMap<QString, QString> fields;
    for (const QString& line : text.split('\n', Qt::SkipEmptyParts)) fields.insert(line.section('=', 0, 0), line.section('=', 1));
    return fields;
}

// The process at the other end.
std::optional<process::Running> peerOf(const QLocalSocket& line) {
    ucred peer{};
    socklen_t size = sizeof peer;
    const bool isKnown = getsockopt(int(line.socketDescriptor()), SOL_SOCKET, SO_PEERCRED, &peer, &size) == 0;
    return isKnown ? process::running(peer.pid) : std::nullopt;
}

// "get" and "erase" are Git's own words.
void hear(QLocalSocket* line, const std::shared_ptr<AskingCommand>& command, const process::Running& program,
          const QByteArray& message) {
    Lines& all = lines();
    const QByteArray kind = message.first(message.indexOf('\0'));
    const QString text = pathFromBytes(message.sliced(kind.size() + 1));
    const auto login = fieldsOf(text);
    if (kind == "erase") {
        all.desk.refused(subjectOf(login), loginText(login["username"], login["password"]));
        return line->disconnectFromServer();
    }
    const auto asker = process::running(program.parent).value_or(program);
    const int number = ++all.last;
    all.waiting[number] = {line, command->number};
    QObject::connect(line, &QLocalSocket::disconnected, line, [number] {
        if (lines().waiting.remove(number)) lines().desk.withdraw(number);
    });
    all.desk.ask({.number = number,
                  .command = command,
                  .asker = asker,
                  .subject = kind == "get" ? subjectOf(login) : subjectFor(asker.id, text)});
}

// A command is known a moment after its start.
Task<> serve(QPointer<QLocalSocket> line, std::optional<process::Running> program, QByteArray message) {
    std::shared_ptr<AskingCommand> command;
    for (int times = 0; program && times < 10 && !(command = AskingCommand::behind(program->id)); times++)
        co_await sleepFor(20ms);
    if (!line || line->state() != QLocalSocket::ConnectedState) co_return;     // it has given up meanwhile
    if (!command || !message.contains('\0')) co_return line->disconnectFromServer();
    hear(line, command, *program, message);
}

void receive(QLocalSocket* line) {
    const auto message = std::make_shared<QByteArray>();
    QObject::connect(line, &QLocalSocket::disconnected, line, &QObject::deleteLater);
    QObject::connect(line, &QLocalSocket::readyRead, line, [line, message] {
        message->append(line->readAll());
        if (!message->endsWith(endOfMessage)) return;
        spawn([line = QPointer(line), program = peerOf(*line), text = std::exchange(*message, {}).chopped(1)] {
            return serve(line, program, text);
        });
    });
}

// This program may itself have been started by a command of another run of it.
void forgetOtherRuns() {
    std::lock_guard lock(ownVariables());
    if (!isOurLink(qgetenv("SSH_ASKPASS"))) return;
    for (const char* name : {"SSH_ASKPASS", "SSH_ASKPASS_REQUIRE", placeVariable}) qunsetenv(name);
}

}  // namespace

void listen(Desk desk) {
    forgetOtherRuns();
    lines().desk = std::move(desk);
    lines().ends = AskingCommand::over().listen([](const AskingCommand::Ended& ended) {
        for (const Line& line : QList<Line>(lines().waiting.values()))
            if (line.command == ended.number && line.end) line.end->disconnectFromServer();
    });
    Descriptor door = listenAt({runtimeFolder(), socketName});
    const auto server = new QLocalServer(qApp);
    if (!door || !server->listen(door.release())) return;
    QObject::connect(server, &QLocalServer::newConnection, server, [server] {
        while (QLocalSocket* line = server->nextPendingConnection()) receive(line);
    });
    const QByteArray link = pathToBytes(join(runtimeFolder(), linkName));
    unlink(link.constData());
    if (symlink(pathToBytes(programPath()).constData(), link.constData()) != 0) return;
    isListening = true;
}

void answer(int number, const std::optional<QString>& text) {
    const Line line = lines().waiting.take(number);
    if (!line.end) return;
    if (text) line.end->write('+' + pathToBytes(*text));
    line.end->disconnectFromServer();
}

QString loginText(const QString& name, const QString& password) { return fill("username=%1\npassword=%2\n", name, password); }

QString nameIn(const QString& loginText) { return fieldsOf(loginText)["username"]; }

QList<std::pair<QString, QString>> settings() {
    // Without "!", Git takes a quoted path for the name of a command.
    if (!isListening) return {};
    return {{"credential.helper", '!' + quoteShell(programPath()) + " --login"}};
}

Environment variables() {
    if (!isListening) return {};
    return {{placeVariable, runtimeFolder()}};
}

Environment variablesForSSH() {
    if (!isListening) return {};
    return {{"SSH_ASKPASS", join(runtimeFolder(), linkName)}, {"SSH_ASKPASS_REQUIRE", "force"}};
}

}  // namespace qorv::PasswordRelay
