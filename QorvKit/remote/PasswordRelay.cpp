#include "remote/PasswordRelay.h"

#include "platform/desktop/localsocket.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"

#include <QCoreApplication>
#include <QLocalServer>
#include <QLocalSocket>
#include <QPointer>

#include <array>
#include <atomic>
#include <cstdio>

#include <unistd.h>

namespace qorv::PasswordRelay {

namespace {

constexpr char folderVariable[] = "QORVEL_LOGIN_FOLDER", commandVariable[] = "QORVEL_LOGIN_COMMAND", placeVariable[] = "QORVEL_LOGIN_PLACE";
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
std::optional<QByteArray> askApplication(const QByteArrayList& fields) {
    const LocalAddress address(pathFromBytes(qgetenv(placeVariable)), socketName);
    const Descriptor line(socket(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0));
    if (connect(line.get(), address.get(), address.size()) != 0 || !isOurUser(line)) return {};
    const QByteArray message = fields.join('\0') + endOfMessage;
    if (send(line.get(), message.constData(), message.size(), MSG_NOSIGNAL) != message.size()) return {};
    QByteArray answer;
    std::array<char, 4096> piece;
    for (ssize_t count; (count = recv(line.get(), piece.data(), piece.size(), 0)) > 0;) answer.append(piece.data(), count);
    return answer.startsWith('+') ? std::optional(answer.sliced(1)) : std::nullopt;
}

int end(const QByteArray& output) {
    fwrite(output.constData(), 1, size_t(output.size()), stdout);
    return fflush(stdout) == 0 ? 0 : 1;
}

}  // namespace

std::optional<int> main(const QStringList& arguments) {
    const bool isAskpass = lastName(arguments.value(0)) == linkName;
    if (!isAskpass && arguments.value(1) != "--login") return {};
    const QByteArray input = isAskpass ? QByteArray() : standardInput();
    const QByteArray subject = pathToBytes(isAskpass ? arguments.value(1) : arguments.value(2));
    const auto answer = askApplication({isAskpass ? "ask" : subject, qgetenv(folderVariable), qgetenv(commandVariable), isAskpass ? subject : input});
    if (isAskpass) return answer ? end(*answer + '\n') : 1;
    // Else Git would go on and ask by other programs.
    return end(answer ? *answer : subject == "get" ? QByteArray("quit=1\n") : QByteArray());
}

// ---------------------------------------------------------------------------------------------------- The one that answers

namespace {

std::atomic<bool> isListening = false;

QMap<QString, QString> loginOf(const QString& lines) {
    QMap<QString, QString> login;
    for (const QString& line : lines.split('\n', Qt::SkipEmptyParts)) login.insert(line.section('=', 0, 0), line.section('=', 1));
    return login;
}

std::optional<Question> questionOf(const QByteArray& message) {
    const QByteArrayList fields = message.split('\0');
    static const QMap<QByteArray, Question::Kind> kinds = {
        {"get", Question::Kind::get}, {"store", Question::Kind::store}, {"erase", Question::Kind::erase}, {"ask", Question::Kind::ask}};
    if (fields.size() < 4 || !kinds.contains(fields[0])) return {};
    Question question{.kind = kinds[fields[0]], .folder = pathFromBytes(fields[1]), .command = pathFromBytes(fields[2])};
    const QString text = pathFromBytes(fields[3]);
    question.kind == Question::Kind::ask ? void(question.prompt = text) : void(question.login = loginOf(text));
    return question;
}

struct Waiting : Caller {
    explicit Waiting(QLocalSocket* line) : line(line) {}
    ~Waiting() override {
        if (line) line->disconnectFromServer();
    }
    void answer(const QString& text) override {
        if (line) line->write('+' + pathToBytes(text));
    }
    QPointer<QLocalSocket> line;
};

void serve(QLocalSocket* line, const std::shared_ptr<Hear>& hear) {
    const auto message = std::make_shared<QByteArray>();
    const auto waiting = std::make_shared<std::weak_ptr<Caller>>();
    QObject::connect(line, &QLocalSocket::disconnected, line, [line, waiting] {
        if (const auto caller = waiting->lock(); caller && caller->onGone) std::exchange(caller->onGone, {})();
        line->deleteLater();
    });
    QObject::connect(line, &QLocalSocket::readyRead, line, [line, message, waiting, hear] {
        message->append(line->readAll());
        if (!message->endsWith(endOfMessage)) return;
        const auto question = questionOf(std::exchange(*message, {}).chopped(1));
        if (!question) return line->disconnectFromServer();
        const auto caller = std::make_shared<Waiting>(line);
        *waiting = caller;
        (*hear)(*question, caller);
    });
}

}  // namespace

void listen(Hear hear) {
    Descriptor door = listenAt({runtimeFolder(), socketName});
    const auto server = new QLocalServer(qApp);
    if (!door || !server->listen(door.release())) return;
    QObject::connect(server, &QLocalServer::newConnection, server, [server, hear = std::make_shared<Hear>(std::move(hear))] {
        while (QLocalSocket* line = server->nextPendingConnection()) serve(line, hear);
    });
    const QByteArray link = pathToBytes(join(runtimeFolder(), linkName));
    unlink(link.constData());
    if (symlink(pathToBytes(programPath()).constData(), link.constData()) != 0) return;
    isListening = true;
}

QList<std::pair<QString, QString>> settings() {
    // Without "!", Git takes a quoted path for the name of a command.
    if (!isListening) return {};
    return {{"credential.helper", '!' + quoteShell(programPath()) + " --login"}};
}

Environment variables(const QString& folder) {
    static std::atomic<int> commands = 0;
    if (!isListening) return {};
    return {{placeVariable, runtimeFolder()}, {folderVariable, folder}, {commandVariable, QString::number(++commands)}};
}

Environment variablesForSSH() {
    if (!isListening) return {};
    return {{"SSH_ASKPASS", join(runtimeFolder(), linkName)}, {"SSH_ASKPASS_REQUIRE", "force"}};
}

}  // namespace qorv::PasswordRelay
