/*
 * Turns the output of a failed Git command into a hint on what to do next, or into nothing. advice
 * asks in a fixed order: errors that are not command output or come from a hook get no hint, then
 * come missing common history and an unreachable proxy, and at last the table in all, whose
 * phrases are looked for in the output. The phrases are matched with their exact case.
 */
#include "store/sync/Advice.h"

#include "git/Said.h"
#include "platform/text/language.h"

#include <QRegularExpression>
#include <QStringList>

#include <algorithm>

namespace qorv {

namespace {

struct Advice {
    QStringList words;                             // any of them in what was said
    QString text;
};

// The first that fits counts.
QList<Advice> all() {
    // Order matters where one output holds several phrases. For a changed host key SSH prints both
    // the warning in capitals and "Host key verification failed"; the entry for the changed key
    // must come first, or the user would be told to accept the new key.
    return {
        {{"error: 407", "response 407", "407 Proxy Authentication", "the proxy did not take the user name"},
         say("It is the proxy that did not take its name and password, not the server. "
             "Its address is in Settings, or in git's own http.proxy.",
             "是代理没有接受它的用户名和密码，不是服务器。代理地址在设置里，或在 git 自己的 http.proxy 里。")},
        {{"Authentication failed"},
         say("The server did not take this name and password. Many want an access token in place of the password.",
             "服务器没有接受这个用户名和密码。很多服务器要用访问令牌代替密码。")},
        {{"returned error: 403"},
         say("The server does not allow this. If you have logged in there, the next try asks for another login, "
             "unless a credential helper of yours keeps it: then replace it there.",
             "服务器不允许这样做。如果你登录过，下次重试时会询问另一个登录；如果它保存在你的凭据助手里，请到那里更换。")},
        {{"terminal prompts disabled", "could not read Username", "could not read Password"},
         say("Git could not ask for a password here. "
             "Run the same command once in a terminal, so that your credential helper remembers it.",
             "Git 在这里无法询问密码。请在终端里运行一次同样的命令，让凭据助手记住它。")},
        {{"REMOTE HOST IDENTIFICATION HAS CHANGED", "host key for"},
         say("The server's key has changed. Ask its administrator before you connect.", "服务器的密钥变了。请先向管理员确认，再连接。")},
        {{"Permission denied (publickey", "Host key verification failed", "passphrase"},
         say("SSH could not sign in on its own. "
             "Add your key to the agent (ssh-add), or connect once in a terminal to accept the server's key.",
             "SSH 无法自动登录。请把密钥加入 agent（ssh-add），或在终端里连接一次以接受服务器指纹。")},
        {{"Could not resolve host", "Temporary failure in name resolution", "Name or service not known", "Connection refused",
          "Connection timed out", "Network is unreachable", "No route to host", "Failed to connect to",
          "Couldn't connect to server"},
         say("The server can't be reached. Check the network connection, and the address in Git ▸ Manage Remotes.",
             "无法连接到服务器。请检查网络连接，以及 Git ▸ 管理远程仓库… 里的地址。")},
        {{"does not appear to be a git repository", "Repository not found", "' not found"},
         say("There is no repository at this address, or you have no access to it. "
             "The address is in Git ▸ Manage Remotes.",
             "这个地址没有仓库，或者你没有访问权限。地址在 Git ▸ 管理远程仓库… 里。")},
        {{"SSL certificate problem", "server certificate verification failed"},
         say("Git does not trust the server's certificate. Ask its administrator which one to install.",
             "Git 不信任服务器的证书。请向管理员询问应安装哪个证书。")},
    };
}

// Without its proxy, Git has not reached another computer than the one in the address.
bool lacksProxy(const QString& said) {
    // Group 1 is the host in the address, and the match needs a failed connection to a different
    // host: alpha in the address and beta in the failure fits, alpha in both does not. The
    // possessive ?+ and ++ forbid backtracking; without them the group could shrink to alph, and
    // then alpha would pass as another host. A bracketed IPv6 address never fits.
    static const QRegularExpression other(R"(access '\w+://(?:[^/@']*@)?+([^/:'\[]++).*Failed to connect to (?!\1 )\S+ port)");
    return said.contains("Could not resolve proxy") || said.contains("Unsupported proxy syntax") || said.contains(other);
}

}  // namespace

std::optional<QString> advice(const Error& error) {
    // Our own sentences say it, as of a host that is away with its repository, and so does a hook.
    if (!error.isOutput || Git::refusingHook(error)) return {};
    if (Git::says(error.text, Git::Said::noCommonCommit)) {
        return say("No commit is in both. In a clone of the latest commits alone it may just be missing here: "
                   "“git fetch --unshallow” in a terminal brings the whole history.",
                   "两边没有共同的提交。如果克隆时只取了最近的提交，它可能只是这里没有：在终端里运行“git fetch --unshallow”可以取回全部历史。");
    }
    const QString said = withoutServer(error.text);
    // Goes before the table, whose entry for "Failed to connect to" would otherwise send the user
    // to the remote's address instead of the proxy's.
    if (lacksProxy(said)) {
        return say("Git connects through a proxy, which can't be reached. "
                   "Its address is in Settings, or in git's own http.proxy.",
                   "Git 要通过代理连接，但连不上这个代理。代理地址在设置里，或在 git 自己的 http.proxy 里。");
    }
    for (const auto& [words, text] : all())
        if (std::ranges::any_of(words, [&](const QString& word) { return said.contains(word); })) return text;
    // An output that fits no entry gets no hint rather than a general one.
    return {};
}

}  // namespace qorv
