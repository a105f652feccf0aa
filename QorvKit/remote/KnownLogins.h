// Remembers names, passwords and passphrases until the program ends. Nobody ever says that an answer was right, so each one holds
// until it is refused: the same `ssh` asks again, its command fails with words that say so, or Git tells. Each `ssh` asks for
// itself, and all of them get the same answer.
//
// An account may be right and still not be allowed to push to one repository. Then it is kept for all else, and the next push
// there asks for another account, which is kept for that repository alone.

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
        process::Running program;                  // the `ssh` that asks
        int command;                               // the number of the command that has started it
        QString folder = {}, task = {};            // of the command: "push"
    };
    void told(const LoginSubject&, const QString& answer, const QList<Asker>& givenTo);

    struct Answer {
        std::optional<QString> text;               // none: it has to be asked for
        bool wasRefused = false;                   // the answer that this program got before was wrong
        bool isForbidden = false;                  // the account is right, but not allowed to do this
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
        QSet<QString> forbidden = {};              // what it is not allowed to do: "push /home/me/app"
    };
    Known* find(const LoginSubject&, const Asker&);
    QList<Known> all;
};

}  // namespace qorv
