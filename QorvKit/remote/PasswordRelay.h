// Git and `ssh` ask for passwords through programs. This one serves both: started for a question, it hands it to the running
// application, and prints the answer. Nothing secret is in an argument, a variable or a file.
//
// Git knows it as its last credential helper, "--login get"; `ssh` by a link to it with the name "qorvel-askpass".

#pragma once

#include "platform/processes/environment.h"

#include <QList>
#include <QMap>
#include <QString>
#include <QStringList>

#include <functional>
#include <memory>
#include <optional>

namespace qorv::PasswordRelay {

// The whole mode; nothing: this is an ordinary start. Needs neither a display nor a Qt application.
std::optional<int> main(const QStringList& arguments);

// ---------------------------------------------------------------------------------------------------- The running application

struct Question {
    enum class Kind { get, store, erase, ask };    // the first three are Git's own words
    Kind kind = Kind::ask;
    QString folder;                                // of the repository for which it is asked
    QString command;                               // another one for each `git` that we start
    QString prompt = {};                           // of `ssh`
    QMap<QString, QString> login = {};             // of Git: "protocol", "host", "username", "password"
};

// One program that waits. Whoever drops it without an answer lets it fail.
class Caller {
   public:
    virtual ~Caller() = default;
    virtual void answer(const QString& text) = 0;
    std::function<void()> onGone;                  // it has ended, and needs no answer any more
};
using Hear = std::function<void(const Question&, std::shared_ptr<Caller>)>;
void listen(Hear);                                 // on the main thread, from now on

// For a `git` that is to ask us. Nothing as long as nobody listens.
QList<std::pair<QString, QString>> settings();
Environment variables(const QString& folder);      // for its helper, and for `ssh` too
Environment variablesForSSH();

}  // namespace qorv::PasswordRelay
