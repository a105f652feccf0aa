// What somebody wants to know who asks for a password. `ssh` names keys and servers in words of its own, and leaves out the port;
// Git names the account if the address does. Questions with equal subjects have one answer.

#pragma once

#include <QByteArrayList>
#include <QMap>
#include <QString>

#include <optional>

namespace qorv {

struct LoginSubject {
    enum class Kind {
        account,                                   // name and password, for Git
        password,                                  // of an account, for `ssh`
        key,                                       // the passphrase of its file
        host,                                      // whether it is the right one
        once,                                      // a code, or whatever else a server wants to know: never equal to another's
    };
    Kind kind = Kind::once;
    QString place;                                 // "https://example.org/path", "example.org:2222", "/home/ann/.ssh/id_ed25519"
    std::optional<QString> user = {};              // none: whoever logs in tells
    QString way = {};                              // the arguments of `ssh` by which one name may lead elsewhere
    bool operator==(const LoginSubject&) const = default;

    bool isLasting() const { return kind <= Kind::key; }     // the answer is right the next time, too
};

// Of a question by Git, with the fields that it gives its credential helpers.
LoginSubject subjectOf(const QMap<QString, QString>& login);

// Of one by `ssh` or `ssh-keygen`: with its arguments, and the folder in which relative names of files begin.
LoginSubject subjectOf(const QString& prompt, const QByteArrayList& program, const QString& folder);

}  // namespace qorv
