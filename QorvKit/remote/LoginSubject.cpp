/*
 * Works out what the answer to a login question belongs to. One way in takes the fields of an
 * account, the other a prompt along with the command line of the program that shows it. A prompt
 * of `ssh` is first tested for being the server's; what remains is about a host, a key or the
 * program's own business. The command line supplies what a prompt may leave out, such as the port
 * or the signing key.
 */
#include "remote/LoginSubject.h"

#include "platform/files/paths.h"
#include "platform/text/text.h"

#include <QRegularExpression>

namespace qorv {

namespace {

using Kind = LoginSubject::Kind;

struct Arguments {
    QMap<char, QStringList> options;
    QString first;                                 // that is no option: the host
};

// Stops at the first word that is no option, since what follows the host is the command to run
// there. Repeated options are all kept, in their order.
Arguments argumentsOf(const QByteArrayList& program) {
    static const QByteArray withValue = "BbcDEeFfIiJLlmnOopQRSWwY";
    Arguments found;
    for (qsizetype i = 1; i < program.size(); i++) {
        const QByteArray& word = program[i];
        if (!word.startsWith('-')) {
            found.first = pathFromBytes(word);
            break;
        }
        for (qsizetype at = 1; at < word.size(); at++) {       // "-4p 22", "-p22" and "-p 22" are the same
            if (!withValue.contains(word[at])) continue;
            const bool isNext = at + 1 == word.size();
            // In "-4p 22" the p ends its word, so the next word is the value, and `++i` keeps "22"
            // from being taken for the host. In "-p22" it is the rest of the word. A value missing
            // at the end reads as empty.
            found.options[word[at]].append(pathFromBytes(isNext ? program.value(++i) : word.sliced(at + 1)));
            break;
        }
    }
    return found;
}

QString hostIn(const Arguments& arguments) { return arguments.first.section('@', -1); }

QString serverIn(const Arguments& arguments) {
    const QString port = arguments.options.value('p').value(0);
    return hostIn(arguments) + (port.isEmpty() ? QString() : ':' + port);
}

QString wayOf(const Arguments& arguments) {
    static const QRegularExpression leading("^(port|hostname|hostkeyalias|proxy\\w+)\\b",
                                            QRegularExpression::CaseInsensitiveOption);
    QStringList way = {hostIn(arguments)};
    for (const char option : {'F', 'J', 'p'}) way += option + arguments.options.value(option).join(',');
    return (way + arguments.options.value('o').filter(leading)).join(' ');
}

// Git signs by the name of the public half.
QString keyFile(QString path, const QString& folder) {
    // "id_ed25519.pub" and "id_ed25519-cert.pub" both become "id_ed25519", so signing and logging
    // in with one key lead to the same place.
    static const QRegularExpression publicEnd("(-cert)?\\.pub$");
    path.remove(publicEnd);
    return realPath(path.startsWith('/') ? path : join(folder, path));
}

}  // namespace

LoginSubject subjectOf(const QMap<QString, QString>& login) {
    const QString path = login["path"].isEmpty() ? QString() : '/' + login["path"];
    return {.kind = Kind::account,
            .place = login["protocol"] + "://" + login["host"] + path,
            .server = login["host"],
            .user = login["username"].isEmpty() ? std::nullopt : std::optional(login["username"])};
}

static std::optional<LoginSubject> subjectOfServer(const QString& prompt, const Arguments& arguments) {
    static const QRegularExpression asked("^\\(([^\\s()]+)@[^\\s()@]+\\) (.*)$", QRegularExpression::DotMatchesEverythingOption);
    static const QRegularExpression password("^([^\\s()]+)@[^\\s()@]+'s password: ?$");
    static const QRegularExpression own("^(Add key|Confirm user presence|Enter PIN|Enter passphrase) |\\(yes/no");
    const QString server = serverIn(arguments);
    const auto login = [&](const QString& user) {
        return LoginSubject{.kind = Kind::password, .place = server, .server = server, .user = user, .way = wayOf(arguments)};
    };
    // `ssh` puts "(ann@example.org)" before what a server asks in words of its own; old versions don't.
    if (const auto theirs = asked.match(prompt); theirs.hasMatch()) {
        const QString words = theirs.captured(2);
        if (words.trimmed() == "Password:") return login(theirs.captured(1));
        return LoginSubject{.kind = Kind::words, .place = words, .server = server};
    }
    if (const auto plain = password.match(prompt); plain.hasMatch()) return login(plain.captured(1));
    // Nothing tells the caller to sort the prompt itself. Any wording not listed as `ssh`'s own
    // counts as the server's, as it may come without the prefix.
    if (own.match(prompt).hasMatch()) return {};
    return LoginSubject{.kind = Kind::words, .place = prompt, .server = server};
}

LoginSubject subjectOf(const QString& prompt, const QByteArrayList& program, const QString& folder) {
    static const QRegularExpression key("^Enter passphrase for key '(.+)': ?$");
    const Arguments arguments = argumentsOf(program);
    const QString name = lastName(pathFromBytes(program.value(0)));
    if (const auto theirs = name == "ssh" ? subjectOfServer(prompt, arguments) : std::nullopt) return *theirs;
    if (prompt.contains("(yes/no")) return {.kind = Kind::host, .place = prompt};
    // Not every version says which key it signs with.
    const bool isSigning = name == "ssh-keygen" && arguments.options.value('Y').contains("sign");
    const bool isForSigning = isSigning && prompt.startsWith("Enter passphrase");
    // When signing, the key comes from -f, whatever the prompt says. Without a match `captured(1)`
    // is empty, and the prompt ends up as the program's own.
    const QString file = isForSigning ? arguments.options.value('f').value(0) : key.match(prompt).captured(1);
    if (!file.isEmpty()) return {.kind = Kind::key, .place = keyFile(file, folder)};
    return {.kind = Kind::own, .place = prompt};
}

}  // namespace qorv
