#include "store/sync/Logins.h"

#include "model/Project.h"
#include "platform/tasks/errand.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/KnownLogins.h"
#include "remote/PasswordRelay.h"
#include "store/AppStore.h"
#include "store/LateDialogs.h"
#include "store/sync/LoginDialogs.h"

#include <algorithm>

namespace qorv::Logins {

namespace {

using PasswordRelay::Question;

// One dialog, whose answer serves all who wait for it.
struct Asked {
    int number;                                    // of the first question
    LoginSubject subject;
    KnownLogins::Answer before = {};
    struct Waiting {
        int number;
        KnownLogins::Asker asker;
        std::weak_ptr<AskingCommand> command;
        std::shared_ptr<void> work;                // of the repository, which waits as well
    };
    QList<Waiting> waiting;
    std::weak_ptr<AppStore> window = {};
};

// Main thread only. Dialogs know their number and nothing else, so whoever goes first leaves nothing behind.
struct Desk {
    std::function<QList<std::shared_ptr<AppStore>>()> windows;
    KnownLogins known;
    QList<Asked> asked;
    Listening ends;
};
Desk& desk() {
    static Desk& one = *new Desk;
    return one;
}

QString tagOf(const Asked& asked) { return fill("login %1", asked.number); }

std::optional<Asked> take(int number) {
    auto& all = desk().asked;
    const auto found = std::ranges::find(all, number, &Asked::number);
    return found == all.end() ? std::nullopt : std::optional(all.takeAt(found - all.begin()));
}

// ---------------------------------------------------------------------------------------------------- The dialogs

void cancel(int number) {
    const auto asked = take(number);
    if (!asked) return;
    for (const auto& waiting : asked->waiting) {
        // `ssh` would go on to the next way to log in, and Git tell of a failure.
        if (const auto command = waiting.command.lock(); command && command->stop) *command->stop = true;
        PasswordRelay::answer(waiting.number, {});
    }
}

void confirm(int number, const DialogRequest::Answer& answer) {
    const auto asked = take(number);
    if (!asked) return;
    const QString text = loginAnswer(asked->subject, answer);
    QList<KnownLogins::Asker> askers;
    for (const auto& waiting : asked->waiting) {
        PasswordRelay::answer(waiting.number, text);
        askers.append(waiting.asker);
    }
    desk().known.told(asked->subject, text, askers);
    if (asked->subject.kind != LoginSubject::Kind::account || asked->subject.user) return;
    LoginSubject named = asked->subject;           // an address may name the same account
    named.user = answer.text;
    desk().known.told(named, text, askers);
}

std::shared_ptr<AppStore> windowFor(const QString& folder) {
    auto windows = desk().windows();
    windows.removeIf([](const auto& store) { return !store->window || !store->window->isVisible(); });
    const QString key = Location::folder(folder).projectKey();
    const auto shows = [&](const std::shared_ptr<AppStore>& store) {
        return std::ranges::any_of(store->projects.peek(), [&](const auto& project) { return project->url.projectKey() == key; });
    };
    const auto found = std::ranges::find_if(windows, shows);
    return found == windows.end() ? windows.value(0) : *found;
}

void present(int number) {
    const auto asked = std::ranges::find(desk().asked, number, &Asked::number);
    if (asked == desk().asked.end()) return;
    const auto command = asked->waiting.last().command.lock();
    const auto window = command ? windowFor(command->folder) : nullptr;
    if (!window) return cancel(number);
    asked->window = window;
    DialogRequest request = loginDialog(asked->subject, asked->before);
    request.tag = tagOf(*asked);
    request.onConfirm = [number](const DialogRequest::Answer& answer) { confirm(number, answer); };
    request.onCancel = [number] { cancel(number); };
    request.onWindowGone = [number] { present(number); };
    const ErrandScope whose(command->errand);
    window->presentDialog(std::move(request));
}

// Something new needs the same answer: its user may be looking, unlike the one whom the question has missed.
void presentAnew(const Asked& asked) {
    const auto window = asked.window.lock();
    const bool isOpen = window && window->dialog.peek() && window->dialog.peek()->tag == tagOf(asked);
    if (isOpen) return;
    if (window) window->lateDialogs->withdraw(tagOf(asked));
    present(asked.number);
}

// ---------------------------------------------------------------------------------------------------- The questions

void ask(const Question& question) {
    const auto command = question.command.lock();
    if (!command) return PasswordRelay::answer(question.number, {});
    const KnownLogins::Asker asker{question.asker, command->number, command->folder, command->task};
    const auto known = desk().known.answerFor(question.subject, asker);
    if ((known.text && !known.isForbidden) || !command->mayDisturb) return PasswordRelay::answer(question.number, known.text);

    const Asked::Waiting waiting{question.number, asker, command,
                                 RepositoryWork::of(Location::folder(command->folder))->awaitUser()};
    auto& all = desk().asked;
    const auto same = std::ranges::find(all, question.subject, &Asked::subject);
    if (same != all.end() && question.subject.isShared()) {
        const auto before = same->waiting.last().command.lock();
        same->waiting.append(waiting);
        if (!before || !before->errand.isSameAs(command->errand)) presentAnew(*same);
        return;
    }
    all.append({.number = question.number, .subject = question.subject, .before = known, .waiting = {waiting}});
    present(question.number);
}

// What somebody is typing must not go on into the text behind the dialog.
void close(AppStore& window, const Asked& asked) {
    const bool isOpen = window.popup.peek() == Popup::dialog && window.dialog.peek() && window.dialog.peek()->tag == tagOf(asked);
    const bool isTyping = isOpen && window.dialog.peek()->input && window.lateDialogs->isBeingAnswered();
    if (!isTyping) return window.lateDialogs->withdraw(tagOf(asked));
    window.presentDialog({.symbol = "lock.fill",
                          .title = say("Nobody waits for the answer any more", "已经没有人在等待这个回答"),
                          .message = say("The server or the command has given up. What you typed was sent nowhere.",
                                         "服务器或命令已经放弃。你输入的内容没有发送到任何地方。"),
                          .confirmTitle = say("OK", "确定"),
                          .tag = tagOf(asked)});
}

void withdraw(int question) {
    for (Asked& asked : desk().asked) {
        if (!asked.waiting.removeIf([&](const auto& waiting) { return waiting.number == question; }) || !asked.waiting.isEmpty())
            continue;
        const Asked last = *take(asked.number);
        if (const auto window = last.window.lock()) close(*window, last);
        return;
    }
}

}  // namespace

void listen(std::function<QList<std::shared_ptr<AppStore>>()> windows) {
    desk().windows = std::move(windows);
    desk().ends = AskingCommand::over().listen([](const AskingCommand::Ended& ended) { desk().known.commandEnded(ended); });
    const auto refused = [](const LoginSubject& account, const QString& login) { desk().known.refused(account, login); };
    PasswordRelay::listen({.ask = ask, .withdraw = withdraw, .refused = refused});
}

}  // namespace qorv::Logins
