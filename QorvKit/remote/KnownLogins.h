// What users have told to log in, until the program ends. Nobody says that an answer was right, so each holds until it is
// refused: then the same `ssh` asks for the same again, or its command fails with such words, or Git says so. Another `ssh`, even
// of the same command, has a question of its own, and gets the same answer.

#pragma once

#include "platform/processes/running.h"
#include "remote/AskingCommand.h"
#include "remote/LoginSubject.h"

#include <QList>

#include <optional>

namespace qorv {

class KnownLogins {
   public:
    struct Asker {
        process::Running program;                  // the `ssh`
        int command;                               // that it belongs to
    };
    void told(const LoginSubject&, const QString& answer, const QList<Asker>& givenTo);

    struct Answer {
        std::optional<QString> text;               // none: it has to be asked for
        bool wasRefused = false;                   // what this one was given before
    };
    Answer answerFor(const LoginSubject&, const Asker&);

    void refused(const LoginSubject& account, const QString& answer);    // by its server
    void commandEnded(const AskingCommand::Ended&);

   private:
    struct Known {
        LoginSubject subject;
        QString text;
        QList<Asker> givenTo;
    };
    QList<Known> all;
};

}  // namespace qorv
