/*
 * Finds the repositories in and around a folder and explains why Git refuses one. For a local
 * folder, discovery starts from the enclosing repository, from the worktrees of a bare one, or
 * from a scan of the folders below, and then collects what is nested in each start. Remote folders
 * are left to Git on the host and to SSHSession, because the checks on `.git` entries read local
 * files. Repositories whose files lie elsewhere are passed over throughout, and mostRepositories
 * limits the search.
 */
#include "git/Repositories.h"

#include "git/Configuration.h"
#include "git/Fields.h"
#include "git/Git.h"
#include "git/Said.h"
#include "git/branches/Worktrees.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/files/realplaces.h"
#include "platform/tasks/parallel.h"
#include "platform/tasks/quietly.h"
#include "platform/tasks/stop.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/SSHSession.h"

#include <QRegularExpression>

#include <algorithm>
#include <array>

namespace qorv::Git {

// Where the `.git` entry is a file, follows its "gitdir: " line; a relative path counts from
// `folder`. With "gitdir: ./.bare" in proj/.git the result is the .bare folder in proj. Anything
// else gives the entry itself, whether it exists or not.
QString gitFolder(const QString& folder) {
    const QString entry = join(folder, ".git");
    const files::Contents link = files::read(entry, 64 * 1024);
    if (link.state != files::ReadState::Read || !link.bytes.startsWith("gitdir: ")) return entry;
    const QString path = dropLineEnd(pathFromBytes(link.bytes.sliced(8)));
    return path.startsWith('/') ? path : join(folder, path);
}

namespace {

bool hasGitEntry(const QString& folder) { return files::info(join(folder, ".git")).has_value(); }

// As who works in worktrees alone keeps it: `proj/.bare` or `proj/.git` has the history, and each branch a folder beside it.
bool isBareAt(const QString& folder) {
    const QString directory = gitFolder(folder);
    static const QRegularExpression bare(R"(^\s*bare\s*=\s*true)",
                                         QRegularExpression::MultilineOption | QRegularExpression::CaseInsensitiveOption);
    // Reads the text of the settings instead of running Git. One line such as "bare = true" in
    // either file is enough.
    return std::ranges::any_of(std::array{"config", "config.worktree"}, [&](const char* name) {
        return QString::fromUtf8(files::read(join(directory, name), 1024 * 1024).bytes).contains(bare);
    });
}

QStringList worktreesOfBare(const QString& folder) {
    QStringList found;
    // Git may still list worktrees whose folders are gone; these are left out, as is the bare
    // repository itself. A failing Git gives no worktrees.
    for (const Worktree& worktree : quietly([&] { return worktrees(Location::folder(folder)); }))
        if (!worktree.isBare && !worktree.isPrunable && files::exists(worktree.path)) found.append(worktree.path);
    return found;
}

// A linked worktree belongs to the repository that its ".git" file points into; a submodule is one of its own.
bool isOwnRepository(const QString& folder) {
    const QString entry = join(folder, ".git");
    if (files::isFolder(entry)) return true;
    const files::Contents file = files::read(entry, 64 * 1024);
    // "gitdir: ../.git/modules/lib" passes as a repository of its own, "gitdir:
    // /p/.git/worktrees/x" does not. Backslashes are turned first so that Windows paths match too.
    return file.state == files::ReadState::Read && !decode(file.bytes).replace('\\', '/').contains("/worktrees/");
}

std::vector<files::Entry> foldersIn(const QString& folder) {
    // Each folder that is listed passes here, so a long search can be stopped between any two of
    // them.
    checkStop();
    std::vector<files::Entry> entries = files::list(folder).value_or(std::vector<files::Entry>());
    std::erase_if(entries,
                  [](const files::Entry& entry) { return entry.kind != files::Kind::Folder || entry.name.startsWith('.'); });
    return entries;
}

// Asks Git for a path and places it on the same host as `folder`. Any error, like an empty answer,
// becomes none, so callers cannot tell "not a repository" from "could not ask".
std::optional<Location> folderByGit(const QString& question, const Location& folder) {
    try {
        const QString path = dropLineEnd(pathFromBytes(runData({"rev-parse", question}, folder)));
        if (path.isEmpty()) return {};
        const std::optional<SSHTarget> host = folder.sshTarget();
        return host ? host->location(path) : Location::folder(path);
    } catch (const Error&) {
        return {};
    }
}

// By `core.worktree` a repository may say that its files are others than those around it: one would see these, and commit those.
std::optional<QString> filesElsewhere(const QString& repository) {
    const Location folder = Location::folder(repository);
    // Only a repository whose own settings may name a worktree costs a run of Git.
    if (!mayName("worktree", ownConfiguration(folder))) return {};
    const auto top = folderByGit("--show-toplevel", folder);
    // None has two meanings here: the files are where they should be, or Git could not say.
    return !top || files::sameItem(top->path(), repository) ? std::nullopt : std::optional(top->path());
}

// Goes down at most `levels` folders and does not enter one that has a `.git` entry; what lies
// inside a repository is for nestedRepositories. With levels 1 only the direct subfolders are
// looked at. Sorting by name first means that the limit cuts off the same repositories each time.
void scan(const QString& folder, int levels, QStringList& found) {
    if (levels < 1) return;
    std::vector<files::Entry> entries = foldersIn(folder);
    std::ranges::stable_sort(entries, [](const auto& a, const auto& b) { return compareNames(a.name, b.name) < 0; });
    for (const files::Entry& entry : entries) {
        const QString path = join(folder, entry.name);
        if (!hasGitEntry(path))
            scan(path, levels - 1, found);
        else if (isBareAt(path))
            found += worktreesOfBare(path);
        else if (!filesElsewhere(path))
            found.append(path);
        // Checked after the inner scan too, so a full list ends every level above it.
        if (found.size() >= mostRepositories) return;
    }
}

// The folders among what Git does not track, but for hidden ones.
QStringList untrackedFolders(const QString& repository, bool ignored) {
    QStringList arguments = {"ls-files", "-z", "--others", "--exclude-standard", "--directory", "--no-empty-directory"};
    if (ignored) arguments << "--ignored";
    QStringList folders;
    try {
        const QByteArray output = runData(arguments, Location::folder(repository));
        for (const QByteArrayView record : records(output)) {
            // With `--directory` Git names a wholly untracked folder once, with a slash at the
            // end; the other records are files. The two tests for dots drop hidden folders at any
            // depth.
            if (!record.endsWith('/') || record.startsWith('.') || record.contains("/.")) continue;
            folders.append(join(repository, pathFromBytes(record.chopped(1))));
        }
    } catch (const Error&) {
        // A damaged repository is still one; only what is nested in it stays unknown.
    }
    return folders;
}

QStringList nestedRepositories(const QString& repository) {
    // `--ignored` makes Git list the ignored entries instead of the other untracked ones, so it
    // takes two runs.
    const auto [untracked, ignored] = inParallel([&] { return untrackedFolders(repository, false); },
                                                 [&] { return untrackedFolders(repository, true); });
    QStringList found;
    for (const QString& folder : untracked) {
        QStringList below;
        if (hasGitEntry(folder))
            below.append(folder);
        else
            scan(folder, 2, below);
        found += below;
    }
    for (const QString& folder : ignored)
        if (hasGitEntry(folder)) found.append(folder);
    // Folders taken directly from Git's list have not passed through scan, so both checks are
    // needed here. Linked worktrees kept inside the repository drop out.
    found.removeIf([](const QString& folder) { return !isOwnRepository(folder) || filesElsewhere(folder); });
    std::ranges::stable_sort(found, [](const QString& a, const QString& b) { return compareNames(a, b) < 0; });
    return found;
}

// As it was found, perhaps behind a link.
Location placeOf(const QString& repository) {
    lookForRealPlace(repository);
    return Location::folder(repository);
}

// A repository comes before those nested in it.
void collect(const QString& repository, QList<Location>& result, QSet<QString>& seen) {
    // `seen` compares standard paths, while the result keeps the path as it was found. The path is
    // entered before the recursion, so a repository reached twice is listed once.
    const QString path = standardPath(repository);
    if (result.size() >= mostRepositories || seen.contains(path)) return;
    seen.insert(path);
    result.append(placeOf(repository));
    for (const QString& nested : nestedRepositories(repository)) collect(nested, result, seen);
}

// Where Git itself refuses to say.
QString repositoryAround(const QString& folder) {
    // Climbs from `folder` to the nearest one with a `.git` entry. If there is none, the answer is
    // `folder` itself, so callers always have a path to work with.
    for (QString path = folder; !path.isEmpty() && path != "/"; path = parentPath(path))
        if (hasGitEntry(path)) return path;
    return folder;
}

}  // namespace

std::optional<Location> topLevel(const Location& folder) {
    // Must come first: Git would answer with the folder elsewhere, and the caller would take that
    // for the repository around this one.
    if (!folder.isRemote() && filesElsewhere(repositoryAround(folder.path()))) return {};
    return folderByGit("--show-toplevel", folder);
}

std::optional<Location> gitDirectory(const Location& repo) { return folderByGit("--absolute-git-dir", repo); }

QList<Location> discoverRepositories(const Location& folder, int depth) {
    // Inside a repository this is its top, even when `folder` lies deep below it, and then `depth`
    // is not used.
    const std::optional<Location> top = topLevel(folder);
    if (folder.isRemote()) return top ? QList{*top} : quietly([&] { return SSHSession::findRepositories(folder, depth); });

    QStringList starts;
    if (top)
        starts.append(top->path());
    else if (isBareAt(folder.path()))
        starts = worktreesOfBare(folder.path());
    else
        scan(folder.path(), depth, starts);

    QList<Location> result;
    QSet<QString> seen;
    for (const QString& start : starts) collect(start, result, seen);
    return result;
}

// Unlike discoverRepositories, looks neither around the folder nor for repositories nested in
// those it finds.
QList<Location> repositoriesBelow(const Location& localFolder, int depth) {
    QStringList found;
    scan(localFolder.path(), depth, found);
    QList<Location> result;
    for (const QString& folder : found) result.append(placeOf(folder));
    return result;
}

bool hasRepositoryAt(const Location& localFolder, int level) {
    return std::ranges::any_of(foldersIn(localFolder.path()), [&](const files::Entry& entry) {
        const QString path = join(localFolder.path(), entry.name);
        // The level must match exactly, and a repository ends its branch: for level 2, a/b counts
        // if b is a repository and a is not. The search stops at the first match.
        return hasGitEntry(path) ? level == 1 : level > 1 && hasRepositoryAt(Location::folder(path), level - 1);
    });
}

std::optional<RepositoryProblem> repositoryProblem(const Location& folder) {
    try {
        run({"rev-parse", "--show-toplevel"}, folder);
        // Git can succeed here and the folder still be refused, when its settings point to files
        // elsewhere.
        const auto elsewhere = folder.isRemote() ? std::nullopt : filesElsewhere(repositoryAround(folder.path()));
        if (!elsewhere) return {};
        return RepositoryProblem{fill(say("its settings say that its files lie elsewhere, in “%1”", "它的设置说它的文件在别处：“%1”"),
                                      shownPath(*elsewhere))};
    } catch (const Failure& failure) {
        // Git fails in a bare repository, but with usable worktrees discoverRepositories opens
        // those, so there is no problem to report.
        if (!folder.isRemote() && isBareAt(folder.path()) && !worktreesOfBare(folder.path()).isEmpty()) return {};
        return unsafeDirectoryHint(failure.text, folder);
    } catch (const Error&) {
        // Other errors carry no answer from Git about the folder, so no problem is claimed.
        return {};
    }
}

// Git prints such a command itself, but with the folder's name as it is: a name with a line break could put any command there.
std::optional<RepositoryProblem> unsafeDirectoryHint(const QString& message, const Location& folder) {
    QStringView first;
    // Stops at the first line with text; if all are blank, `first` ends up empty and there is no
    // hint.
    for (const QStringView line : lines(message, Breaks::All)) {
        first = trimBlanks(line);
        if (!first.isEmpty()) break;
    }
    // Searches the whole message, not just `first`.
    if (first.isEmpty() || says(message, Said::noRepository)) return {};       // maybe after a warning
    // Git blames a setting that the user has never made: it is ours.
    if (first.contains(u"safe.bareRepository"))
        return RepositoryProblem{say("This is a bare repository: it has no files to work on.", "这是裸仓库，没有可供操作的文件。")};

    RepositoryProblem problem{.message = first.toString()};
    for (const QString prefix : {"fatal: ", "error: "})
        if (problem.message.startsWith(prefix)) problem.message.remove(0, prefix.size());
    // The exception has to name the repository, not the subfolder that was opened. On a host the
    // parents cannot be looked at from here, so the folder itself is used.
    const QString path = folder.isRemote() ? folder.path() : repositoryAround(folder.path());
    if (message.contains("safe.directory") && canBeTyped(path))
        problem.command = "git config --global --add safe.directory " + quoteShell(path);
    return problem;
}

}  // namespace qorv::Git
