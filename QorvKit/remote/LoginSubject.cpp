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
            found.options[word[at]].append(pathFromBytes(isNext ? program.value(++i) : word.sliced(at + 1)));
            break;
        }
    }
    return found;
}

QString wayOf(const Arguments& arguments) {
    static const QRegularExpression leading("^(port|hostname|hostkeyalias|proxy\\w+)\\b",
                                            QRegularExpression::CaseInsensitiveOption);
    QStringList way = {arguments.first.section('@', -1)};
    for (const char option : {'F', 'J', 'p'}) way += option + arguments.options.value(option).join(',');
    return (way + arguments.options.value('o').filter(leading)).join(' ');
}

// Git signs by the name of the public half.
QString keyFile(QString path, const QString& folder) {
    static const QRegularExpression publicEnd("(-cert)?\\.pub$");
    path.remove(publicEnd);
    return realPath(path.startsWith('/') ? path : join(folder, path));
}

}  // namespace

LoginSubject subjectOf(const QMap<QString, QString>& login) {
    const QString path = login["path"].isEmpty() ? QString() : '/' + login["path"];
    return {.kind = Kind::account,
            .place = login["protocol"] + "://" + login["host"] + path,
            .user = login["username"].isEmpty() ? std::nullopt : std::optional(login["username"])};
}

LoginSubject subjectOf(const QString& prompt, const QByteArrayList& program, const QString& folder) {
    // A server may ask in words of its own, and `ssh` puts "(ann@example.org)" before them. It must not
    // get what belongs to a key.
    static const QRegularExpression key("^Enter passphrase for key '(.+)': ?$");
    static const QRegularExpression password("^\\(?(.+)@(.+?)(?:'s password:|\\) Password:) ?$");
    if (prompt.contains("(yes/no")) return {.kind = Kind::host, .place = prompt};
    const Arguments arguments = argumentsOf(program);
    const bool isSigning = lastName(pathFromBytes(program.value(0))) == "ssh-keygen" &&
                           arguments.options.value('Y').contains("sign");
    // Not every version says which key it signs with.
    const bool isForSigning = isSigning && prompt.startsWith("Enter passphrase");
    const QString file = isForSigning ? arguments.options.value('f').value(0) : key.match(prompt).captured(1);
    if (!file.isEmpty()) return {.kind = Kind::key, .place = keyFile(file, folder)};
    if (const auto match = password.match(prompt); match.hasMatch()) {
        const QString port = arguments.options.value('p').value(0);
        return {.kind = Kind::password,
                .place = match.captured(2) + (port.isEmpty() ? QString() : ':' + port),
                .user = match.captured(1),
                .way = wayOf(arguments)};
    }
    return {.kind = Kind::once, .place = prompt};
}

}  // namespace qorv
