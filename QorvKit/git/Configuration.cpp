/*
 * Reads Git configuration in two ways. Either Git is asked, and its NUL-separated records become
 * entries split into section, subsection and variable; or the repository's own file is read
 * without starting Git, for a rough text search. A question for own entries and the parser of its
 * answer belong together, as the scopes it prints decide which entries count.
 */
#include "git/Configuration.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"

#include <algorithm>
#include <array>

namespace qorv::Git {

// None: it is no setting, but what a script around Git has printed.
static std::optional<ConfigEntry> entryIn(QByteArrayView record) {
    const auto halves = fields(record, '\n', 2);
    const QString key = pathFromBytes(halves[0]);
    // A subsection may itself contain dots, so only the outer two split: "remote.a.b.url" gives
    // "remote", "a.b" and "url".
    const qsizetype first = key.indexOf('.'), last = key.lastIndexOf('.');
    if (first < 0) return {};
    ConfigEntry entry{
        .section = key.first(first), .subsection = key.sliced(first, last - first), .variable = key.sliced(last + 1)};
    if (first < last) entry.subsection = entry.subsection.sliced(1);
    // A variable written without "=" comes without a line feed, and its value stays unset.
    if (halves.size() == 2) entry.value = pathFromBytes(halves[1]);
    return entry;
}

QList<ConfigEntry> configEntries(const QString& sections, const QString& scope, const Location& repo,
                                 const Environment& environment) {
    QStringList arguments = {"config", "-z", "--get-regexp", "^(" + sections + ")\\."};
    if (!scope.isEmpty()) arguments.insert(1, scope);
    // Git exits with 1 when nothing matches, which here means an empty list.
    const QByteArray output = runData(arguments, repo, {.okStatuses = {0, 1}, .environment = environment});
    QList<ConfigEntry> entries;
    for (const QByteArrayView record : records(output))
        if (const auto entry = entryIn(record)) entries.append(*entry);
    return entries;
}

QStringList questionAboutOwnEntries(const QString& sections) {
    return {"config", "-z", "--show-scope", "--get-regexp", "^(" + sections + ")\\."};
}

QList<ConfigEntry> ownEntries(QByteArrayView answer) {
    QList<ConfigEntry> entries;
    const auto all = records(answer);
    // Scope and entry alternate, hence steps of two; a scope without its entry at the end is
    // dropped.
    for (size_t i = 0; i + 1 < all.size(); i += 2) {
        const auto entry = all[i] == "local" || all[i] == "worktree" ? entryIn(all[i + 1]) : std::nullopt;
        if (entry) entries.append(*entry);
    }
    return entries;
}

QByteArray ownConfiguration(const Location& repo) {
    const auto text = [](const QString& path) { return files::read(path, 1 << 20).bytes; };
    const auto from = [](const QString& folder, const QString& path) { return path.startsWith('/') ? path : join(folder, path); };
    QString folder = repo.child(".git").path();
    // In a linked worktree or a submodule, `.git` is a file that points to the real folder. A
    // worktree's folder names in turn, relative to itself, the one that holds the shared
    // configuration.
    if (!files::isFolder(folder)) {
        const QString line = dropLineEnd(pathFromBytes(text(folder)));
        if (!line.startsWith("gitdir: ")) return {};
        folder = from(repo.path(), line.sliced(8));
        const QString common = dropLineEnd(pathFromBytes(text(join(folder, "commondir"))));
        if (!common.isEmpty()) folder = from(folder, common);
    }
    return text(join(folder, "config")).toLower();
}

// `setting` must be in lower case, like the text. Included files and a worktree's own may set
// anything, so their mention counts as yes.
bool mayName(const char* setting, const QByteArray& ownConfiguration) {
    return std::ranges::any_of(std::array{setting, "include", "worktreeconfig"},
                               [&](const char* word) { return ownConfiguration.contains(word); });
}

}  // namespace qorv::Git
