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
        own,                                       // whatever else a program here wants to know: a PIN, a touch
        words,                                     // a code, or what else a server asks in words of its own
    };
    Kind kind = Kind::own;
    QString place;                                 // "https://example.org/path", "example.org:2222", "/home/ann/.ssh/id_ed25519"
    // Who gets the answer, "example.org:2222": whom Git or `ssh` was told to reach, whatever else the
    // question names. Empty: nobody but this computer.
    QString server = {};
    std::optional<QString> user = {};              // none: it is asked for with the password
    QString way = {};                              // the arguments of `ssh` by which one name may lead elsewhere
    bool operator==(const LoginSubject&) const = default;

    bool isLasting() const { return kind <= Kind::key; }     // the answer is right the next time, too
    bool isShared() const { return kind <= Kind::host; }     // one answer serves all who want to know the same
};

// Of a question by Git, with the fields that it gives its credential helpers.
LoginSubject subjectOf(const QMap<QString, QString>& login);

// Of one by `ssh` or `ssh-keygen`: with its arguments, and the folder in which relative names of files begin.
LoginSubject subjectOf(const QString& prompt, const QByteArrayList& program, const QString& folder);

}  // namespace qorv
