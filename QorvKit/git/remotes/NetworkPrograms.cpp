#include "git/remotes/NetworkPrograms.h"

#include "git/Command.h"
#include "git/Configuration.h"
#include "git/Fields.h"
#include "git/Git.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/hash.h"
#include "platform/text/text.h"
#include "remote/SSHLocation.h"
#include "remote/SSHSession.h"

#include <QRegularExpression>

#include <mutex>

namespace qorv::Git {

namespace {

const QString sections = "core|credential|http|protocol|remote|url";

// "ext::sh -c …" and its like name a program. What `insteadOf` puts in front of an address may also end where the "::" begins.
bool mayNameTransport(const QString& address, bool isBeginning) {
    static const QRegularExpression transport("^[A-Za-z0-9+.-]*::"), beginning("^[A-Za-z0-9+.-]*:?$");
    return address.contains(transport) || (isBeginning && address.contains(beginning));
}

bool namesProgram(const ConfigEntry& entry) {
    static const QSet<QString> variables = {
        "core.sshcommand", "core.gitproxy", "core.askpass", "core.alternaterefscommand",
        "credential.helper", "remote.uploadpack", "remote.vcs",
        "http.cookiefile", "http.savecookies",     // no program, but any file is written over with cookies
        // Nor are these, but they let others read the password that goes to a server.
        "http.proxy", "remote.proxy", "http.curloptresolve", "http.sslverify", "http.sslcainfo", "http.sslcapath",
    };
    if (entry.section == "protocol" || variables.contains(entry.section + '.' + entry.variable)) return true;
    if (entry.section == "remote" && entry.variable == "url") return mayNameTransport(entry.value.value_or(QString()), false);
    return entry.section == "url" && entry.variable == "insteadof" && mayNameTransport(entry.subsection, true);
}

QString programsIn(QByteArrayView answer) {
    QString programs;
    for (const ConfigEntry& entry : ownEntries(answer)) {
        if (namesProgram(entry)) programs += entry.key() + '=' + entry.value.value_or(QString()) + '\n';
    }
    return programs;
}

// Where they would lie; most may not be there.
QStringList submodulesInIndex(const Location& repo) {
    QByteArray entries;
    if (const auto host = repo.sshTarget()) {
        const QString swap = " | tr '\\000\\012' '\\012\\000'";
        const QString list = hostCommand({"ls-files", "--stage", "-z"}, repo) + swap + " | sed -n '/^160000 /p'" + swap;
        entries = SSHSession::runGitScript(list, *host).output;
    } else {
        entries = runData({"ls-files", "--stage", "-z"}, repo);
    }
    QStringList paths;
    for (const QByteArrayView entry : records(entries)) {
        const qsizetype tab = entry.indexOf('\t');
        if (entry.startsWith("160000 ") && tab > 0) paths.append(pathFromBytes(entry.sliced(tab + 1)));
    }
    return paths;
}

// The same of a host, for all paths at once.
const QString checkedOutThere = R"sh(cd -- %1 && here=$(pwd -P) && set --%2 || exit
for path; do
  [ -e "./$path/.git" ] && [ "$(cd "./$path" && pwd -P)" = "${here%/}/$path" ] && printf '%s\0' "$path"
done
exit 0)sh";

struct Known {
    std::mutex lock;
    GoneToNetwork gone;
    std::function<void(const GoneToNetwork&)> keep;
    struct Answer {
        QByteArray configuration;                  // it holds for this one
        bool may = false;
    };
    QHash<QString, Answer> missing;                // by project key: whether reading may fetch
};
Known& known() {
    static Known one;
    return one;
}

bool isKnown(const QString& programs, const Location& repo) {
    if (programs.isEmpty()) return true;
    std::lock_guard guard(known().lock);
    return known().gone.value(repo.projectKey()) == sha256(programs.toUtf8());
}

}  // namespace

// One behind a link is none to Git either. It could lead back here, and so on without end.
QStringList checkedOutSubmodules(const Location& repo) {
    QStringList paths = submodulesInIndex(repo);
    if (paths.isEmpty()) return {};
    if (const auto host = repo.sshTarget()) {
        QString all;
        for (const QString& path : paths) all += ' ' + quoteShell(path);
        return namesIn(SSHSession::run(fill(checkedOutThere, quoteShell(hostPath(repo)), all), *host).output);
    }
    const QString here = realPath(repo.path());
    paths.removeIf([&](const QString& path) {
        const QString folder = join(here, path);
        return !files::exists(join(folder, ".git")) || realPath(folder) != folder;
    });
    return paths;
}

QString networkPrograms(const Location& repo) {
    QString programs = programsIn(runData(questionAboutOwnEntries(sections), repo, {.okStatuses = {0, 1}}));
    for (const QString& path : checkedOutSubmodules(repo)) {
        const QString inside = networkPrograms(repo.child(path));
        if (!inside.isEmpty()) programs += path + '\n' + inside;
    }
    return programs;
}

bool mayFetchByItself(const Location& repo) { return isKnown(networkPrograms(repo), repo); }

void rememberGoingToNetwork(const Location& repo) {
    const QString programs = quietly([&] { return networkPrograms(repo); });
    Known& all = known();
    std::unique_lock guard(all.lock);
    all.missing.remove(repo.projectKey());
    const GoneToNetwork before = all.gone;
    if (programs.isEmpty()) all.gone.remove(repo.projectKey());
    else all.gone[repo.projectKey()] = sha256(programs.toUtf8());
    if (all.gone == before || !all.keep) return;
    const auto [gone, keep] = std::pair(all.gone, all.keep);
    guard.unlock();
    keep(gone);
}

// Nearly no clone lacks anything, which its configuration tells without Git.
bool mayFetchMissing(const Location& repo) {
    static std::mutex questions;
    thread_local bool isAsking = false;            // which takes commands that read, too
    if (isAsking) return false;
    const QString key = repo.projectKey();
    if (repo.isRemote()) {
        std::lock_guard guard(known().lock);
        return known().missing.value(key).may;
    }
    const QByteArray configuration = ownConfiguration(repo);
    if (!mayName("promisor", configuration)) return false;
    const std::unique_lock one(questions);
    {
        std::lock_guard guard(known().lock);
        const auto answer = known().missing.constFind(key);
        if (answer != known().missing.cend() && answer->configuration == configuration) return answer->may;
    }
    isAsking = true;
    const bool may = quietly([&] { return mayFetchByItself(repo); });
    isAsking = false;
    std::lock_guard guard(known().lock);
    known().missing[key] = {configuration, may};
    return may;
}

QString questionForHost(const Location& repo) {
    return hostCommand(questionAboutOwnEntries(sections), repo) + " 2>/dev/null | tr '\\000' '\\001'";
}

// Reading goes into submodules as well. They are asked about only where something may be missing at all, and once.
void hearOfHost(QByteArrayView answer, const Location& repo) {
    const QByteArray configuration = answer.toByteArray();
    {
        std::lock_guard guard(known().lock);
        const auto before = known().missing.constFind(repo.projectKey());
        if (before != known().missing.cend() && before->configuration == configuration) return;
    }
    const bool may = configuration.toLower().contains("promisor") && quietly([&] { return mayFetchByItself(repo); });
    std::lock_guard guard(known().lock);
    known().missing[repo.projectKey()] = {configuration, may};
}

void setGoneToNetwork(const GoneToNetwork& gone, std::function<void(const GoneToNetwork&)> keep) {
    std::lock_guard guard(known().lock);
    known().gone = gone;
    known().keep = std::move(keep);
}

}  // namespace qorv::Git
