#include "store/sync/Logins.h"

#include "model/RepositoryWork.h"
#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/PasswordRelay.h"
#include "store/AppStore.h"
#include "store/LateDialogs.h"

#include <QHash>

#include <deque>

namespace qorv::Logins {

namespace {

using PasswordRelay::Caller;
using PasswordRelay::Question;
using Kind = Question::Kind;

struct Asked {
    Question question;
    std::shared_ptr<Caller> caller;
    bool isAgain = false;                          // the last answer was wrong
};

// Main thread only.
struct Desk {
    QHash<QString, QString> logins;                // what Git has found right, by server
    struct Secret {
        QString text, command;                     // the last one that was told
    };
    QHash<QString, Secret> secrets;                // passphrases and passwords of `ssh`, by its question
    struct Window {
        std::weak_ptr<AppStore> store;
        Errand errand;                             // that works there
    };
    QHash<QString, Window> windows;                // by folder
    std::deque<Asked> waiting;
    bool isAsking = false;                         // one question at a time: a dialog calls off the one before
};
Desk& desk() {
    static Desk& one = *new Desk;
    return one;
}

// The same server may know several people, of whom an address names one.
QString serverOf(const Question& question) { return question.login["protocol"] + "://" + question.login["host"]; }

QString loginText(const QString& name, const QString& password) { return fill("username=%1\npassword=%2\n", name, password); }

bool isAboutHost(const Question& question) { return question.prompt.contains("(yes/no"); }
bool isLasting(const Question& question) { return question.prompt.contains("passphrase") || question.prompt.contains("'s password"); }

std::optional<QString> knownAnswer(Asked& asked) {
    const Question& question = asked.question;
    if (question.kind == Kind::get) {
        const auto known = desk().logins.find(serverOf(question));
        const QString name = question.login["username"];
        const bool fits = known != desk().logins.end() && (name.isEmpty() || known->startsWith(fill("username=%1\n", name)));
        return fits ? std::optional(*known) : std::nullopt;
    }
    const auto secret = desk().secrets.find(question.prompt);
    if (secret == desk().secrets.end()) return {};
    if (secret->command != question.command) {
        secret->command = question.command;
        return secret->text;
    }
    desk().secrets.erase(secret);                  // asked again at once
    asked.isAgain = true;
    return {};
}

// ---------------------------------------------------------------------------------------------------- The dialogs

DialogRequest loginDialog(const Question& question) {
    const QString name = question.login["username"];
    const auto needed = [](const QString& text) { return text.isEmpty() ? std::optional(say("Type your name", "请输入用户名")) : std::nullopt; };
    return {
        .symbol = "lock.fill",
        .title = fill(say("Log in to %1", "登录 %1"), question.login["host"]),
        .message = say("Many servers want an access token in place of the password. Qorvel remembers it until you quit.",
                       "很多服务器要用访问令牌代替密码。Qorvel 会记住它，直到退出。"),
        .confirmTitle = say("Log In", "登录"),
        .input = DialogRequest::Input{.placeholder = say("Name", "用户名"), .text = name, .label = say("Name", "用户名"), .problem = needed},
        .secondInput = DialogRequest::Input{.placeholder = say("Password or token", "密码或令牌"), .label = say("Password or token", "密码或令牌"), .isHidden = true},
    };
}

DialogRequest hostDialog(const Question& question) {
    return {
        .style = DialogRequest::Style::caution,
        .symbol = "lock.fill",
        .title = say("Connect to this server for the first time?", "首次连接这台服务器？"),
        .message = say("Nobody can tell yet whether it is the right one. Compare the fingerprint with that of its administrator.",
                       "目前还无法确认它就是你要连接的服务器。请与管理员提供的指纹核对。"),
        .output = question.prompt.section('\n', 0, -2).trimmed(),
        .confirmTitle = say("Connect", "连接"),
        .width = 640,
    };
}

DialogRequest secretDialog(const Asked& asked) {
    const QString prompt = asked.question.prompt.trimmed();
    const bool isKey = prompt.contains("passphrase");
    const QString label = isKey ? say("Passphrase", "密码短语") : isLasting(asked.question) ? say("Password", "密码") : say("Answer", "回答");
    return {
        .symbol = "lock.fill",
        .title = asked.isAgain ? say("That was not right. Try again?", "不正确，再试一次？")
                 : isKey       ? say("Unlock your SSH key", "解锁你的 SSH 密钥")
                               : say("The server asks", "服务器询问"),
        .message = prompt,
        .confirmTitle = isKey ? say("Unlock", "解锁") : say("Continue", "继续"),
        .input = DialogRequest::Input{.placeholder = label, .label = label, .isHidden = true},
    };
}

// ---------------------------------------------------------------------------------------------------- Asking

void askNext();

void settle(Asked& asked, const DialogRequest::Answer& answer) {
    const Question& question = asked.question;
    if (question.kind != Kind::get) {
        if (isLasting(question)) desk().secrets[question.prompt] = {answer.text, question.command};
        return asked.caller->answer(isAboutHost(question) ? "yes" : answer.text);
    }
    const QString login = loginText(answer.text, answer.secondText);
    asked.caller->answer(login);
    // Whoever waits for the same server need not ask once more.
    std::erase_if(desk().waiting, [&](const Asked& other) {
        const bool isSame = other.question.kind == Kind::get && serverOf(other.question) == serverOf(question);
        if (isSame) other.caller->answer(login);
        return isSame;
    });
}

void present(AppStore& store, Asked asked) {
    const auto shared = std::make_shared<Asked>(std::move(asked));
    const auto isOver = std::make_shared<bool>(false);
    const auto finish = [shared, isOver] {
        *isOver = true;
        shared->caller->onGone = {};
        shared->caller.reset();
        desk().isAsking = false;
        askNext();
    };
    const Question& question = shared->question;
    DialogRequest request = question.kind == Kind::get ? loginDialog(question) : isAboutHost(question) ? hostDialog(question) : secretDialog(*shared);
    request.cancelTitle = say("Cancel", "取消");
    request.tag = "login";
    request.onConfirm = [shared, finish](const DialogRequest::Answer& answer) {
        settle(*shared, answer);
        finish();
    };
    // `ssh` would go on to the next way to log in, and Git tell of a failure.
    request.onCancel = [shared, isOver, finish, work = RepositoryWork::of(Location::folder(question.folder))] {
        if (*isOver) return;
        work->stop();
        work->stopCommit();
        finish();
    };
    shared->caller->onGone = [isOver, finish, window = store.weak_from_this()] {
        *isOver = true;
        if (const auto kept = window.lock()) kept->lateDialogs->withdraw("login");
        finish();
    };
    store.presentDialog(std::move(request));
}

void askNext() {
    Desk& all = desk();
    while (!all.isAsking && !all.waiting.empty()) {
        const auto [asking, errand] = all.windows.value(all.waiting.front().question.folder);
        const auto window = asking.lock();
        Asked next = std::move(all.waiting.front());
        all.waiting.pop_front();
        if (!window) continue;
        all.isAsking = true;
        const ErrandScope whose(errand);
        present(*window, std::move(next));
    }
}

void hear(const Question& question, std::shared_ptr<Caller> caller) {
    if (question.kind == Kind::store) {
        desk().logins[serverOf(question)] = loginText(question.login["username"], question.login["password"]);
        return caller->answer({});
    }
    if (question.kind == Kind::erase) {
        desk().logins.remove(serverOf(question));
        return caller->answer({});
    }
    Asked asked{question, std::move(caller)};
    if (const auto known = knownAnswer(asked)) return asked.caller->answer(*known);
    std::weak_ptr<Caller> waiting = asked.caller;
    asked.caller->onGone = [waiting] { std::erase_if(desk().waiting, [&](const Asked& other) { return other.caller == waiting.lock(); }); };
    desk().waiting.push_back(std::move(asked));
    askNext();
}

}  // namespace

void listen() { PasswordRelay::listen(hear); }

Window::Window(AppStore& store, const Location& repository) {
    if (repository.isRemote()) return;
    folder = repository.path();
    desk().windows[folder] = {store.weak_from_this(), Errand::current()};
}

Window::~Window() { desk().windows.remove(folder); }

}  // namespace qorv::Logins
