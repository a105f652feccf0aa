#include "remote/SSHError.h"

#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/FullDisk.h"

#include <algorithm>

namespace qorv {

namespace {

QString message(SSHError::Kind kind, const SSHTarget& target, const QString& detail) {
    const QString address = target.address();
    switch (kind) {
        case SSHError::Kind::authentication:
            return fill(say("Could not log in to %1: Qorvel uses your SSH keys and agent (no passwords). %2",
                            "无法登录 %1：Qorvel 使用你的 SSH 密钥和 agent 登录（不支持密码）。%2"),
                        address, detail);
        case SSHError::Kind::hostKey: {
            // Logging in by hand would not help then: `ssh` refuses.
            if (lower(detail).contains("has changed")) {
                return fill(say("The key of %1 has changed: it was set up anew, or somebody else answers in its place. "
                                "Ask its administrator before you connect. %2",
                                "%1 的密钥变了：它可能重新安装过，也可能有人在冒充它。请先向管理员确认，再连接。%2"),
                            address, detail);
            }
            const bool usual = target.port.value_or(22) == 22;
            const SSHTarget login{target.user, target.host, usual ? std::nullopt : target.port};
            return fill(say("%1 is not a known host yet. Connect once in a terminal (ssh %2) and check its key. %3",
                            "%1 还不是已知主机。请先在终端里连一次（ssh %2），确认它的密钥。%3"),
                        address, login.sshArguments().join(' '), detail);
        }
        case SSHError::Kind::network:
            return fill(say("Could not reach %1. %2", "无法连接 %1。%2"), address, detail);
        case SSHError::Kind::remote:
            break;
    }
    return fill(say("%1: %2", "%1：%2"), address, detail);
}

// The last words of `ssh`, which say why it gave up. It tells of a cut twice, first in the words of its protocol.
QString lastWords(const QString& errorOutput) {
    QStringList said;
    for (const QStringView line : lines(errorOutput, Breaks::Text)) {
        const QStringView text = trimBlanks(line);
        const bool isNoise = text.startsWith(u"@@") || text.startsWith(u"Warning:") ||
                             text.startsWith(u"kex_exchange_identification:") || text.startsWith(u"client_loop:");
        if (!text.isEmpty() && !isNoise) said.append(text.toString());
    }
    return said.mid(qMax(said.size() - 2, qsizetype(0))).join(' ');
}

SSHError::Kind kindOf(const QString& errorOutput) {
    static const std::pair<const char*, SSHError::Kind> phrases[] = {
        {"host key verification failed", SSHError::Kind::hostKey},
        {"remote host identification has changed", SSHError::Kind::hostKey},
        {"no matching host key", SSHError::Kind::hostKey},
        {"permission denied", SSHError::Kind::authentication},
        {"too many authentication failures", SSHError::Kind::authentication},
        {"authentication failed", SSHError::Kind::authentication},
    };
    const QString said = lower(errorOutput);
    const auto found = std::ranges::find_if(phrases, [&](const auto& phrase) { return said.contains(phrase.first); });
    return found == std::end(phrases) ? SSHError::Kind::network : found->second;
}

}  // namespace

SSHError::SSHError(Kind kind, const SSHTarget& target, const QString& detail)
    : Error{.text = message(kind, target, detail).trimmed()}, kind(kind), target(target), detail(detail) {}

SSHError SSHError::classify(const QString& errorOutput, const SSHTarget& target) {
    return SSHError(kindOf(errorOutput), target, lastWords(errorOutput));
}

SSHError SSHError::noRoom(const SSHTarget& target, const QString& folder) {
    SSHError error(Kind::remote, target, noRoomIn(folder));
    error.wasAnswered = true;
    return error;
}

SSHError SSHError::notUnpacked(const SSHTarget& target) {
    SSHError error(Kind::remote, target, say("It can't unpack what it is sent: neither base64 nor openssl is on the PATH there.",
                                             "它无法解开收到的内容：那里的 PATH 中既没有 base64 也没有 openssl。"));
    error.wasAnswered = true;
    return error;
}

SSHError SSHError::unanswered(const QString& errorOutput, const SSHTarget& target) {
    SSHError error = classify(errorOutput, target);
    error.wasSent = true;
    if (error.kind == Kind::network)
        error.text = fill(say("The connection to %1 broke before it had answered. %2", "%1 还没有回复，连接就断开了。%2"),
                          target.address(), error.detail)
                         .trimmed();
    return error;
}

}  // namespace qorv
