#include "remote/AskingCommand.h"

#include "platform/processes/running.h"
#include "platform/tasks/mainthread.h"
#include "platform/tasks/stop.h"
#include "platform/text/text.h"
#include "remote/WhoSaid.h"

#include <map>
#include <mutex>

namespace qorv {

namespace {

struct Commands {
    std::mutex lock;
    std::map<pid_t, std::weak_ptr<AskingCommand>> bySession;             // each has one of its own
    int count = 0;
};
Commands& commands() {
    static auto& all = *new Commands;              // never destroyed: a worker may run one when the program ends
    return all;
}

int nextNumber() {
    std::lock_guard guard(commands().lock);
    return ++commands().count;
}

std::shared_ptr<AskingCommand> commandOf(pid_t session) {
    std::lock_guard guard(commands().lock);
    const auto found = commands().bySession.find(session);
    return found == commands().bySession.end() ? nullptr : found->second.lock();
}

}  // namespace

AskingCommand::AskingCommand(const QString& folder, const QString& task, bool mayDisturb)
    : number(nextNumber()), folder(folder), task(task), mayDisturb(mayDisturb), errand(Errand::current()), stop(currentStop()) {}

AskingCommand::~AskingCommand() {
    {
        std::lock_guard guard(commands().lock);
        const auto found = commands().bySession.find(leader);
        if (found != commands().bySession.end() && found->second.expired()) commands().bySession.erase(found);
    }
    if (hasAsked) onMain([end = Ended{number, wasRefused, wasForbidden}] { over().post(end); });
}

// Who has left the session was still started by somebody in it.
std::shared_ptr<AskingCommand> AskingCommand::behind(pid_t id) {
    for (auto one = process::running(id); one && one->id > 1; one = process::running(one->parent)) {
        if (const auto command = commandOf(one->session)) {
            command->hasAsked = true;
            return command;
        }
    }
    return {};
}

Signal<const AskingCommand::Ended&>& AskingCommand::over() {
    static Signal<const Ended&> signal;
    return signal;
}

void AskingCommand::started(pid_t id) {
    std::lock_guard guard(commands().lock);
    leader = id;
    commands().bySession[id] = weak_from_this();
}

// `ssh` and `ssh-keygen` speak English alone.
void AskingCommand::ended(const process::Output& output) {
    if (!hasAsked) return;
    const QString said = withoutServer(decode(whoSaid(output.err).git));
    wasRefused = output.exit != process::Exit() &&
                 (said.contains("incorrect passphrase") || said.contains("Permission denied ("));
    // Many servers don't tell a stranger that there is such a repository.
    wasForbidden = said.contains("returned error: 403") ||
                   (said.contains("fatal: repository '") && said.contains("' not found"));
}

}  // namespace qorv
