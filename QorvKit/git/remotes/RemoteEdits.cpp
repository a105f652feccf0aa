/*
 * Changes remotes through Git commands and makes a removal reversible. removeRemote collects the
 * settings and refs that will go before it lets Git delete them, and hands them to the caller as a
 * RemovedRemote. restoreRemote later writes these back, settings first and then refs, and skips
 * whatever exists again by then.
 */
#include "git/remotes/RemoteEdits.h"

#include "git/Configuration.h"
#include "git/Fields.h"
#include "git/Git.h"
#include "git/remotes/Remotes.h"
#include "platform/files/paths.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <QRegularExpression>
#include <QSet>

namespace qorv::Git {

namespace {

// The settings that Git deletes with a remote: its own, and those of the branches that follow it or push to it.
QList<RemovedRemote::Setting> settingsOf(const QString& name, const Location& repo) {
    const QList<ConfigEntry> entries = configEntries("remote|branch", "--local", repo);
    // Collected in a pass of its own, because a branch's merge setting does not name the remote.
    // With branch.main.remote set to origin, branch.main.merge belongs to origin too; a branch
    // that only pushes there keeps its merge setting, so that is not listed.
    QSet<QString> followers;
    for (const ConfigEntry& entry : entries)
        if (entry.section == "branch" && entry.variable == "remote" && entry.value == name) followers.insert(entry.subsection);

    const auto belongs = [&](const ConfigEntry& entry) {
        if (entry.section == "remote")
            return entry.subsection == name || (entry.variable == "pushdefault" && entry.value == name);
        if (entry.variable == "merge") return followers.contains(entry.subsection);
        return (entry.variable == "remote" || entry.variable == "pushremote") && entry.value == name;
    };
    QList<RemovedRemote::Setting> settings;
    for (const ConfigEntry& entry : entries)
        if (belongs(entry)) settings.append({entry.key(), entry.value});
    return settings;
}

// Those of a remote "team/a" too when it is "team" that goes.
QList<RemovedRemote::Ref> refsOf(const QString& name, const Location& repo) {
    const QByteArray output =
        runData({"for-each-ref", "--format=%(objectname)%00%(refname)%00%(symref)", "refs/remotes/" + name}, repo);
    QList<RemovedRemote::Ref> refs;
    for (const QByteArrayView line : records(output, '\n')) {
        const auto words = fields(line, '\0');
        if (words.size() == 3) refs.append({pathFromBytes(words[1]), pathFromBytes(words[0]), pathFromBytes(words[2])});
    }
    return refs;
}

void restoreRefs(const RemovedRemote& remote, const Location& repo) {
    // Refs that exist are left out, since “create” fails for them and update-ref applies its input
    // as one transaction: a single clash would keep all the others from coming back. Symbolic refs
    // such as refs/remotes/origin/HEAD come last, when their targets are there again.
    QSet<QString> present;
    for (const RemovedRemote::Ref& ref : refsOf(remote.name, repo)) present.insert(ref.name);
    QByteArray input;
    for (const RemovedRemote::Ref& ref : remote.refs)
        if (ref.target.isEmpty() && !present.contains(ref.name))
            input += "create " + pathToBytes(ref.name) + ' ' + pathToBytes(ref.object) + '\n';
    if (!input.isEmpty()) runData({"update-ref", "--stdin"}, repo, {.input = input});
    for (const RemovedRemote::Ref& ref : remote.refs)
        if (!ref.target.isEmpty() && !present.contains(ref.name)) runData({"symbolic-ref", ref.name, ref.target}, repo);
}

}  // namespace

void addRemote(const QString& name, const QString& url, const Location& repo) {
    runData({"remote", "add", "--", name, url}, repo);
}

void setRemoteURL(const QString& name, const QString& url, const Location& repo) {
    const QString key = "remote." + name + ".url";
    // Status 1 means that the key is not set, which leaves this empty and is no failure.
    const QString shown = run({"config", "--get-all", "--null", key}, repo, {.okStatuses = {0, 1}}).section(QChar(u'\0'), 0, 0);
    // Of several addresses the first is shown, and meant.
    static const QRegularExpression special(R"(([][\\.{}()*+?^$|]))");
    // set-url takes the old address as a regular expression. Special characters get a backslash
    // and the ends are anchored, so “a.b+c” becomes “^a\.b\+c$” and matches neither “axb+c” nor a
    // longer address.
    const QString pattern = '^' + QString(shown).replace(special, R"(\\1)") + '$';
    if (!shown.isEmpty())
        runData({"remote", "set-url", "--", name, url, pattern}, repo);
    else
        runData({"config", "--local", "--", key, url}, repo);          // it only had one to push to
}

void renameRemote(const QString& from, const QString& to, const Location& repo) {
    // A rename changes settings and refs alike, and must not be stopped between the two.
    const Shield shield;
    runData({"remote", "rename", from, to}, repo);  // older versions take a "--" for a name
}

RemovedRemote removeRemote(const QString& name, const Location& repo) {
    // Both have to be read before the removal, as Git keeps neither.
    const RemovedRemote remote{.name = name, .settings = settingsOf(name, repo), .refs = refsOf(name, repo)};
    const Shield shield;
    runData({"remote", "remove", name}, repo);
    return remote;
}

void restoreRemote(const RemovedRemote& remote, const Location& repo) {
    for (const GitRemote& present : remotes(repo)) {
        if (present.name != remote.name) continue;
        const QString text = say("There is a remote named “%1” again", "又有了名为“%1”的远程仓库");
        throw Failure{{.text = fill(text, remote.name), .code = 1}};
    }
    // Taken once, before anything is written. A remote with two url entries gets both back; if
    // keys were added here as they are restored, the second would be skipped.
    QSet<QString> present;
    for (const ConfigEntry& entry : configEntries("remote|branch", "--local", repo)) present.insert(entry.key());
    const Shield shield;
    for (const RemovedRemote::Setting& setting : remote.settings)
        if (!present.contains(setting.key))
            runData({"config", "--local", "--add", "--", setting.key, setting.value.value_or("true")}, repo);
    restoreRefs(remote, repo);
}

}  // namespace qorv::Git
