// Git and `ssh` ask for passwords through programs. This one serves both: started for a question, it hands it to the running
// application, and prints the answer. Nothing secret is in an argument, a variable or a file, and only the commands that the
// application has started are answered (AskingCommand.h).
//
// Git knows it as its last credential helper, "--login get"; `ssh` by a link to it with the name "qorvel-askpass".

#pragma once

#include "platform/processes/environment.h"
#include "platform/processes/running.h"
#include "remote/AskingCommand.h"
#include "remote/LoginSubject.h"

#include <QList>
#include <QStringList>

#include <functional>
#include <memory>
#include <optional>

namespace qorv::PasswordRelay {

// The whole mode; nothing: this is an ordinary start. Needs neither a display nor a Qt application.
std::optional<int> main(const QStringList& arguments);

// ---------------------------------------------------------------------------------------------------- The running application

struct Question {
    int number;                                    // for its answer
    std::weak_ptr<AskingCommand> command;
    process::Running asker;                        // the `ssh` that wants to know
    LoginSubject subject;
};

// Who hears them, on the main thread.
struct Desk {
    std::function<void(const Question&)> ask;
    std::function<void(int number)> withdraw;      // nobody waits for its answer any more
    std::function<void(const LoginSubject&, const QString& login)> refused;    // by its server, since Git has tried it
};
void listen(Desk);                                 // from now on
void answer(int number, const std::optional<QString>&);      // none: the command that asks fails, and tells no server anything

QString loginText(const QString& name, const QString& password);         // the answer to a question for an account
QString nameIn(const QString& loginText);

// For a `git` that is to ask us; empty as long as nobody listens.
QList<std::pair<QString, QString>> settings();
Environment variables();                           // for its helper, and for `ssh` too
Environment variablesForSSH();

}  // namespace qorv::PasswordRelay
