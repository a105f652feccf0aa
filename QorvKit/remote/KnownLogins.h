// What users have told to log in, until the program ends. Nobody says that an answer was right, so each holds until it is
// refused: then the same `ssh` asks for the same again, or its command fails with such words, or Git says so. Another `ssh`, even
// of the same command, has a question of its own, and gets the same answer.
//
// An account may be right, and yet not be allowed to push to one repository. It stays good for all else; whoever tries that again
// is asked for another, which is for that repository alone.

#pragma once

#include "platform/processes/running.h"
#include "remote/AskingCommand.h"
#include "remote/LoginSubject.h"

#include <QList>
#include <QSet>

#include <optional>

namespace qorv {

class KnownLogins {
   public:
    struct Asker {
        process::Running program;                  // the `ssh`
        int command;                               // that it belongs to
        QString folder = {}, task = {};            // of the command: "push"
    };
    void told(const LoginSubject&, const QString& answer, const QList<Asker>& givenTo);

    struct Answer {
        std::optional<QString> text;               // none: it has to be asked for
        bool wasRefused = false;                   // what this one was given before
        bool isForbidden = false;                  // the text is right, but is not allowed to do this
    };
    Answer answerFor(const LoginSubject&, const Asker&);

    void refused(const LoginSubject& account, const QString& answer);    // by its server
    void commandEnded(const AskingCommand::Ended&);

   private:
    struct Known {
        LoginSubject subject;
        QString text;
        QList<Asker> givenTo;
        QString onlyFor = {};                      // the folder of a repository; empty: for all
        QSet<QString> forbidden = {};              // the tasks, each with its folder
    };
    Known* find(const LoginSubject&, const Asker&);
    QList<Known> all;
};

}  // namespace qorv
