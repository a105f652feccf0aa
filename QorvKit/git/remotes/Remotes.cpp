/*
 * Lists the remotes of a repository and checks names and addresses that a user enters. remotes
 * joins the names that Git reports with the addresses in the configuration, and lets a failure of
 * Git through, while remoteNames turns it into an empty list. The validators return the message to
 * show, or nothing when the text will do.
 */
#include "git/remotes/Remotes.h"

#include "git/Configuration.h"
#include "git/Fields.h"
#include "git/Git.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv::Git {

namespace {

QStringList listNames(const Location& repo) { return namesIn(runData({"remote"}, repo), '\n'); }

// What `git check-ref-format` refuses in the middle of a ref's name.
bool isRefPart(const QString& name) {
    const auto isOdd = [](QChar c) { return QStringView(u"~^:?*[\\").contains(c); };
    if (std::ranges::any_of(name, isOdd) || name.contains("..") || name.contains("@{")) return false;
    if (name.startsWith('-') || name.endsWith('.')) return false;
    // Each part between slashes must stand alone: “team/a” passes, but “a//b”, “a/”, “a/.b” and
    // “a.lock/b” do not.
    return std::ranges::none_of(name.split('/'), [](const QString& part) {
        return part.isEmpty() || part.startsWith('.') || part.endsWith(".lock");
    });
}

}  // namespace

QList<GitRemote> remotes(const Location& repo) {
    QStringList names = listNames(repo);
    if (names.isEmpty()) return {};
    // Stable, so that the others keep the order in which Git lists them.
    std::ranges::stable_partition(names, [](const QString& name) { return name == "origin"; });
    QMap<QString, QStringList> urls, pushURLs;
    for (const ConfigEntry& entry : configEntries("remote", "", repo)) {
        if (entry.value && entry.variable == "url") urls[entry.subsection].append(*entry.value);
        if (entry.value && entry.variable == "pushurl") pushURLs[entry.subsection].append(*entry.value);
    }
    QList<GitRemote> all;
    for (const QString& name : names) {
        // Push addresses that equal the fetch addresses, in the same order, are dropped as they
        // change nothing: with a and b in both lists, pushPlaces still gives a and b. With b alone
        // to push to, the list is kept.
        const QStringList fetched = urls.value(name), pushed = pushURLs.value(name);
        all.append({.name = name,
                    .url = fetched.value(0),
                    .pushURLs = pushed == fetched ? QStringList() : pushed,
                    .others = fetched.mid(1)});
    }
    return all;
}

QString shownAddresses(const QStringList& urls) {
    QStringList shown;
    for (const QString& url : urls) shown.append(maskPassword(url));
    return shown.join(" + ");
}

std::optional<QString> validateRemoteName(const QString& name, const QStringList& existing) {
    if (name.isEmpty()) return say("Name the remote", "请填写名称");
    const auto isSpace = [](QChar c) { return isWhite(c.unicode()) || c < u' ' || c == u'\x7f'; };
    // Catches control characters as well, which isRefPart does not look for and relies on this
    // check to refuse.
    if (std::ranges::any_of(name, isSpace)) return say("A remote's name has no spaces", "名称里不能有空格");
    if (!isRefPart(name)) return fill(say("Git does not accept “%1” as a name", "Git 不接受“%1”这个名称"), name);
    if (existing.contains(name)) return fill(say("There is a remote named “%1” already", "已经有名为“%1”的远程仓库"), name);
    return {};
}

std::optional<QString> validateRemoteURL(const QString& url) {
    if (url.isEmpty()) return say("Enter the address", "请填写地址");
    if (std::ranges::any_of(url, [](QChar c) { return isLineBreak(c.unicode()); }))
        return say("An address must be a single line", "地址只能有一行");
    return {};
}

QMap<QString, QString> parseRemoteList(const QString& output) {
    QMap<QString, QString> addresses;
    for (const QStringView line : lines(output, Breaks::Lf)) {
        const qsizetype tab = line.indexOf(u'\t');
        const qsizetype end = line.lastIndexOf(u" (fetch)");       // " [blob:none]" follows in a partial clone
        // Push lines have no “ (fetch)”, so end is -1 and they are skipped. In “up”, a tab and
        // “x/y (fetch)”, tab is 2 and end is 6; the four characters between are the tab and “x/y”,
        // and trimming removes the tab.
        if (tab > 0 && end > tab) addresses[line.first(tab).toString()] = trimBlanks(line.sliced(tab, end - tab)).toString();
    }
    return addresses;
}

QStringList remoteNames(const Location& repo) {
    return quietly([&] { return listNames(repo); });
}

std::optional<QString> defaultRemote(const QStringList& names) {
    // A single remote is taken whatever its name. With none, or several without “origin”, there is
    // no default.
    if (names.size() == 1) return names.first();
    return names.contains("origin") ? std::optional<QString>("origin") : std::nullopt;
}

}  // namespace qorv::Git
