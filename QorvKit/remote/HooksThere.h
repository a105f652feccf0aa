// Keeps a repository on a host still while hooks of a push or fetch run there, as git/HookDoor.h does on this computer. In place
// of each hook, Git finds a script of ours. It reports the hook on the line to the host, waits for the answer, for a minute at
// most, and then starts the hook.

#pragma once

#include "platform/files/location.h"

#include <QByteArray>
#include <QString>

#include <functional>
#include <memory>

#include <sys/types.h>

namespace qorv {

class HooksThere {
   public:
    // On a worker, with the working tree of a hook. What it returns is let go of when the hook has ended.
    using KeepStill = std::function<std::shared_ptr<void>(const Location& tree)>;

    HooksThere(const SSHTarget& host, KeepStill keepStill) : host(host), keepStill(std::move(keepStill)) {}
    ~HooksThere();                                 // a hook whose line was cut goes on: its repository is still until it ends
    HooksThere(const HooksThere&) = delete;
    HooksThere& operator=(const HooksThere&) = delete;

    static const QString preparation;              // part of a script, in the folder in which Git runs next
    static const QString start;                    // comes before "git" in the command
    static constexpr char says[] = "@@QV-HOOK";    // begins a line that is for `answer`
    QByteArray answer(QByteArrayView line);        // for the input of the host's shell; none: there is nothing to say

   private:
    const SSHTarget host;
    const KeepStill keepStill;
    std::shared_ptr<void> still;
    pid_t hook = 0;
};

// Holds what it is given until that program has ended on the host. While the host cannot be reached, it is asked again and again.
void holdUntilEnded(std::shared_ptr<void>, pid_t program, const SSHTarget& host);

}  // namespace qorv
