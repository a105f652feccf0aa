#include "store/sync/LoginDialogs.h"

#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/PasswordRelay.h"

namespace qorv {

namespace {

using Kind = LoginSubject::Kind;

DialogRequest::Input hidden(const QString& label) { return {.placeholder = label, .label = label, .isHidden = true}; }

QString titleOfLogin(const LoginSubject& subject) {
    return subject.user ? fill(say("Log in to %1 as %2", "以 %2 登录 %1"), subject.server, *subject.user)
                        : fill(say("Log in to %1", "登录 %1"), subject.server);
}

DialogRequest accountDialog(const LoginSubject& subject) {
    const auto needed = [](const QString& text) {
        return text.isEmpty() ? std::optional(say("Type your name", "请输入用户名")) : std::nullopt;
    };
    const auto password = hidden(say("Password or token", "密码或令牌"));
    const bool isForPath = !subject.place.endsWith("://" + subject.server);    // as `credential.useHttpPath` wants it
    DialogRequest request{
        .title = titleOfLogin(subject),
        .message = say("Many servers want an access token in place of the password. Qorvel remembers it until you quit.",
                       "很多服务器要用访问令牌代替密码。Qorvel 会记住它，直到退出。"),
        .output = isForPath ? std::optional(subject.place) : std::nullopt,
        .confirmTitle = say("Log In", "登录"),
        .input = password,
    };
    if (subject.user) return request;
    request.input = DialogRequest::Input{.placeholder = say("Name", "用户名"), .label = say("Name", "用户名"), .problem = needed};
    request.secondInput = password;
    return request;
}

DialogRequest hostDialog(const LoginSubject& subject) {
    return {
        .style = DialogRequest::Style::caution,
        .title = say("Connect to this server for the first time?", "首次连接这台服务器？"),
        .message = say("Nobody can tell yet whether it is the right one. Compare the fingerprint with that of its administrator.",
                       "目前还无法确认它就是你要连接的服务器。请与管理员提供的指纹核对。"),
        .output = subject.place.section('\n', 0, -2).trimmed(),
        .confirmTitle = say("Connect", "连接"),
        .width = 640,
    };
}

DialogRequest questionFor(const LoginSubject& subject) {
    switch (subject.kind) {
        case Kind::account: return accountDialog(subject);
        case Kind::host: return hostDialog(subject);
        case Kind::key:
            return {.title = say("Unlock your SSH key", "解锁你的 SSH 密钥"),
                    .message = shownPath(subject.place),
                    .confirmTitle = say("Unlock", "解锁"),
                    .input = hidden(say("Passphrase", "密码短语"))};
        case Kind::password:
            return {.title = titleOfLogin(subject), .confirmTitle = say("Log In", "登录"), .input = hidden(say("Password", "密码"))};
        case Kind::words:
            return {.title = fill(say("%1 asks", "%1 询问"), subject.server),
                    .message = fill(say("In its own words: “%1”", "它的原话：“%1”"), subject.place.trimmed()),
                    .confirmTitle = say("Continue", "继续"),
                    .input = hidden(say("Answer", "回答"))};
        case Kind::own: break;
    }
    if (subject.place.startsWith("Confirm user presence"))
        return {.title = say("Touch your security key", "请触碰你的安全密钥"), .message = subject.place, .confirmTitle = say("OK", "确定")};
    if (subject.place.startsWith("Enter PIN"))
        return {.title = say("Unlock your SSH key", "解锁你的 SSH 密钥"),
                .message = subject.place,
                .confirmTitle = say("Unlock", "解锁"),
                .input = hidden(say("PIN", "PIN 码"))};
    if (subject.place.startsWith("Add key"))
        return {.title = say("Add this key to the agent?", "将这个密钥添加到代理？"),
                .message = subject.place,
                .confirmTitle = say("Add", "添加")};
    return {.title = say("A program on this computer asks", "这台电脑上的程序询问"),
            .message = subject.place.trimmed(),
            .confirmTitle = say("Continue", "继续"),
            .input = hidden(say("Answer", "回答"))};
}

// Another account, or a better token for the same one.
void proposeAnother(DialogRequest& request, const QString& login) {
    request.message = say("The server knows the last login, but did not allow this with it. "
                          "The next one is for this repository alone, until you quit.",
                          "服务器认识上次的登录，但不允许用它这样做。新的登录只用于这个仓库，直到退出。");
    if (!request.secondInput) return;
    const QString name = PasswordRelay::nameIn(login);
    request.input->text = name;
    request.input->selection = TextRange{0, name.size()};
}

}  // namespace

DialogRequest loginDialog(const LoginSubject& subject, const KnownLogins::Answer& before) {
    DialogRequest request = questionFor(subject);
    request.symbol = "lock.fill";
    request.cancelTitle = say("Cancel", "取消");
    if (before.isForbidden) proposeAnother(request, *before.text);
    if (!before.wasRefused) return request;
    // What it is about still has to be told.
    if (request.message.isEmpty()) request.message = request.title;
    request.title = say("That was not right. Try again?", "不正确，再试一次？");
    return request;
}

QString loginAnswer(const LoginSubject& subject, const DialogRequest::Answer& answer) {
    if (subject.kind == Kind::host) return "yes";
    if (subject.kind != Kind::account) return answer.text;
    return subject.user ? PasswordRelay::loginText(*subject.user, answer.text)
                        : PasswordRelay::loginText(answer.text, answer.secondText);
}

}  // namespace qorv
