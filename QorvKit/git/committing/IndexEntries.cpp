/*
 * Reads and writes Git's index by running Git commands and turning their answers into maps from
 * path to entry text, such as "100644,<object>". Reading goes through one listing command and one
 * record parser, which the local functions and the script for a host share; comparisons go through
 * one parser of raw diffs. Writing turns a map back into input for `update-index` and then sets
 * again the marks that this cannot carry. A state read before a step can thus be handed to the
 * writer later to take the step back. The functions keep nothing between calls: all state is in
 * the index that the repository and the environment lead to.
 */
#include "git/committing/IndexEntries.h"

#include "git/Command.h"
#include "git/Fields.h"
#include "git/Git.h"
#include "git/Said.h"
#include "git/WorkingTree.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"
#include "remote/SSHSession.h"

#include <algorithm>

namespace qorv::WorkingTree {

bool isEmptyFile(const std::optional<QString>& entry) {
    // The object name is what lies between the first comma and the next, so a mark such as ",S"
    // behind it does not matter. No entry gives an empty text, which equals neither name. There
    // are two names because a repository may use SHA-1 or SHA-256.
    const QString object = entry.value_or(QString()).section(',', 1, 1);
    return object == "e69de29bb2d1d6434b8b29ae775ad8c2e48c5391" ||
           object == "473a0f4c3be8a93681a267e3b1e9a7dcda1185436fe141f7749120a303721813";
}

namespace {

// Up to so many paths it is quicker to ask for them than to read the whole index.
constexpr qsizetype fewPaths = 200;

std::optional<QString> entry(QByteArrayView mode, QByteArrayView object) {
    // Raw diffs give this mode to the side on which the path does not exist.
    if (mode == "000000") return {};
    return QString::fromLatin1(mode) + ',' + QString::fromLatin1(object);
}

void removeFromIndex(const QStringList& paths, const Location& repo, const Environment& environment) {
    Git::runData({"update-index", "--force-remove", "-z", "--stdin"}, repo, {.environment = environment, .input = joined(paths)});
}

// The views point into Git's output and own nothing. Whoever keeps something beyond the visit has
// to copy it, as `entry` does.
struct Listed {
    QByteArrayView mode, object, stage;            // "0", or a side of a conflict
    bool isSkipped;                                // its file is not checked out, or shall not be looked at

    // Can be unwrapped without a check, since what stands in the index has a real mode and not
    // "000000".
    QString entry() const { return *WorkingTree::entry(mode, object); }
};

// Asks for each path and what the index has of it. No paths: the whole index.
QStringList listCommand(const QStringList& paths) {
    // Paths are taken literally, so that a "*" or "[" in a file name does not work as a pattern.
    QStringList arguments = {Git::literalPathspecs, "ls-files", "--stage", "-t", "-z"};
    return paths.isEmpty() ? arguments : arguments + QStringList{"--"} + paths;
}

void forEachListed(QByteArrayView output, const auto& visit) {
    for (const QByteArrayView record : Git::records(output)) {
        // "H 100644 <object> 0", a tab and the path.
        const auto halves = Git::fields(record, '\t', 2);
        const auto words = Git::fields(halves[0], ' ');
        // Records of another shape are passed over. The tag "S" is Git's sign for the
        // skip-worktree bit.
        if (halves.size() == 2 && words.size() == 4)
            visit(pathFromBytes(halves[1]), Listed{words[1], words[2], words[3], words[0] == "S"});
    }
}

void forEachEntry(const QStringList& paths, const Location& repo, const Environment& environment, const auto& visit) {
    const QByteArray output = Git::runData(listCommand(paths), repo, {.environment = environment});
    forEachListed(output, visit);
}

IndexEntryMap allEntries(const Location& repo, const Environment& environment) {
    IndexEntryMap entries;
    forEachEntry({}, repo, environment, [&](const QString& path, const Listed& listed) {
        // A path in conflict has only stages 1 to 3 and so gets no key at all here, whereas
        // `entriesOf` gives each path that was asked for a key.
        if (listed.stage == "0") entries.insert(path, listed.entry());
    });
    return entries;
}

// Every path is a key. `read` puts what the index has into the value, side by side.
IndexEntryMap entriesOf(const QStringList& paths, const Location& repo, const Environment& environment, const auto& read) {
    IndexEntryMap entries;
    // Without this, the empty list would ask `listCommand` for the whole index.
    if (paths.isEmpty()) return entries;
    for (const QString& path : paths) entries.insert(path, std::nullopt);
    // With 200 paths Git is asked for just these; with 201 the list stays empty, which means the
    // whole index.
    const QStringList asked = paths.size() <= fewPaths ? paths : QStringList();
    forEachEntry(asked, repo, environment, [&](const QString& path, const Listed& listed) {
        const auto found = entries.find(path);
        // Drops what nobody asked for: the rest of the index, or the files below a path that is a
        // folder.
        if (found != entries.end()) read(*found, listed);
    });
    return entries;
}

// Marks of entries, at their end.
const QString skippedMark = ",S", announcedMark = ",N";

// A file that was only announced (`add --intent-to-add`) has an empty version in the index, which nobody has staged.
void markAnnounced(IndexEntryMap& state, const Location& repo) {
    // Only entries with an empty object can be announced ones, so Git is asked about few paths or
    // none. Of these the filter "A" leaves out files that were really staged empty, as they are no
    // additions compared with the index.
    QStringList empty;
    for (const auto& [path, entry] : state.asKeyValueRange())
        if (isEmptyFile(entry)) empty.append(path);
    for (const QStringList& batch : Git::batches(empty)) {
        const QStringList arguments = {Git::literalPathspecs, "diff-files", "--name-only", "--diff-filter=A", "-z", "--"};
        const QByteArray output = Git::runData(arguments + batch, repo);
        for (const QByteArrayView path : Git::records(output)) *state[pathFromBytes(path)] += announcedMark;
    }
}

// Adds what `indexState` tells of one entry, side by side.
void addState(std::optional<QString>& found, const Listed& listed) {
    // An ordinary entry stands alone. Sides of a conflict are strung together in the order in
    // which Git lists them: after stages 2 and 3 the value is "100644,<ours>,2 100644,<theirs>,3".
    // `indexInfo` relies on the blank between sides and on the second comma in each.
    if (listed.stage == "0")
        found = listed.entry() + (listed.isSkipped ? skippedMark : QString());
    else
        found = (found ? *found + ' ' : QString()) + listed.entry() + ',' + QString::fromLatin1(listed.stage);
}

// Files that are not checked out are not deleted.
const QStringList addCommand = {"update-index", "--add", "--remove", "--ignore-skip-worktree-entries"};
// Kept apart from `addCommand` so that `addToIndex` can put further options between them: Git
// wants "--stdin" to be the last one.
const QStringList fromInput = {"-z", "--stdin"};

QStringList without(QStringList paths, const QStringList& others) {
    const QSet<QString> left(others.begin(), others.end());
    paths.removeIf([&left](const QString& path) { return left.contains(path); });
    return paths;
}

// Those that lay in a folder which has given way to a link. Git finds files behind it, but not those of the repository.
QStringList goneBehindLinks(const QStringList& paths, const Location& repo, const Environment& environment) {
    const QByteArray gone =
        Git::runData({"diff-files", "--name-only", "--diff-filter=D", "-z"}, repo, {.environment = environment});
    // Taking away twice leaves what both lists have, in the order of `paths`. With a and b asked
    // for and b and c gone, the inner call leaves a, and the outer one b.
    return without(paths, without(paths, Git::namesIn(gone)));
}

// Those that the index does not have and that are no files on disk: gone, or folders, whose files have paths of their own.
QStringList foldersAndAbsent(const QStringList& paths, const IndexEntryMap& index, const Location& repo,
                             const Environment& environment) {
    QStringList unknown = paths;
    unknown.removeIf([&index](const QString& path) { return index.contains(path); });
    QStringList onDisk;
    for (const QStringList& batch : Git::batches(unknown)) {
        // Without any exclude option, ignored files are listed too. For a folder Git names the
        // files in it and not the folder itself, which therefore does not get into `onDisk` and
        // stays in the answer.
        const QStringList arguments = {Git::literalPathspecs, "ls-files", "--others", "-z", "--"};
        const QByteArray output = Git::runData(arguments + batch, repo, {.environment = environment});
        for (const QByteArrayView record : Git::records(output))
            onDisk.append(pathFromBytes(record.endsWith('/') ? record.chopped(1) : record));   // a repository ends so
    }
    return without(unknown, onDisk);
}

// Full object names are needed because the entries may be written back to the index. Without
// renames each change has exactly one path, which `parseRaw` counts on when it goes on by two
// records.
const QStringList rawFormat = {"--raw", "-z", "--no-abbrev", "--no-renames", "--ignore-submodules=none"};

QMap<QString, EntryChange> parseRaw(const QByteArray& output) {
    QMap<QString, EntryChange> changes;
    const auto all = Git::records(output);
    for (size_t i = 0; i + 1 < all.size(); i += 2) {
        // ":100644 100644 <object> <object> M", then the path.
        const auto words = Git::fields(all[i].sliced(1), ' ');
        if (words.size() != 5) continue;
        // A deletion, ":100644 000000 <object> <zeros> D", gives `from` as "100644,<object>" and
        // no `to`. A conflict has no `to` either, so only the letter "U" tells the two apart.
        changes.insert(pathFromBytes(all[i + 1]), {entry(words[0], words[2]), entry(words[1], words[3]), words[4] == "U"});
    }
    return changes;
}

}  // namespace

IndexEntryMap indexEntries(const QStringList& paths, const Location& repo, const Environment& environment) {
    return entriesOf(paths, repo, environment, [](auto& found, const Listed& listed) {
        if (listed.stage == "0") found = listed.entry();
    });
}

IndexEntryMap indexState(const QStringList& paths, const Location& repo) {
    IndexEntryMap state = entriesOf(paths, repo, {}, addState);
    markAnnounced(state, repo);
    return state;
}

QByteArray joined(const QStringList& paths) {
    QByteArray list;
    for (const QString& path : paths) list += pathToBytes(path) + '\0';
    return list;
}

// Answers of `indexEntries` carry no marks; this needs a state from `indexState` or `addOnHost`.
bool isSkipped(const std::optional<QString>& state) { return state && state->endsWith(skippedMark); }

IndexInfo indexInfo(const IndexEntryMap& entries, qsizetype nameLength) {
    IndexInfo info;
    QStringList removed;
    for (const auto& [path, entry] : entries.asKeyValueRange()) {
        if (!entry) {
            removed += path;
            continue;
        }
        QString plain = *entry;
        // The input of `--index-info` has no room for the marks. They are cut off, and their paths
        // are noted for the commands that follow it.
        for (const auto& [mark, marked] : {std::pair(skippedMark, &info.skipped), std::pair(announcedMark, &info.announced)}) {
            if (!plain.endsWith(mark)) continue;
            plain.chop(mark.size());
            marked->append(path);
        }
        // "100644,<a>,1 100644,<b>,2" becomes two lines, "100644 <a> 1" and "100644 <b> 2", each
        // with a tab, the path and a NUL. Two commas in a side mean that it has a stage; an
        // ordinary entry has one comma by now, its mark being gone.
        const QStringList sides = plain.split(' ');
        for (QString side : sides) info.lines += side.replace(',', ' ').toLatin1() + '\t' + pathToBytes(path) + '\0';
        if (sides.first().count(',') == 2) removed += path;        // a conflict takes no place that is taken
        // The zeros in the lines for removed paths must be as long as the repository's object
        // names, 40 or 64 digits. Any entry tells the length; the parameter counts only when there
        // is none.
        nameLength = plain.section(',', 1, 1).section(' ', 0, 0).size();
    }
    // What goes comes first: a file may stand in the way of a folder.
    QByteArray goes;
    for (const QString& path : removed) goes += "0 " + QByteArray(nameLength, '0') + '\t' + pathToBytes(path) + '\0';
    info.lines.prepend(goes);
    return info;
}

void writeIndexEntries(const IndexEntryMap& entries, const Location& repo, const Environment& environment) {
    if (entries.isEmpty()) return;
    // No entry would tell the length of object names here. Removing by path does without them.
    if (std::ranges::none_of(entries, [](const auto& entry) { return entry.has_value(); }))
        return removeFromIndex(entries.keys(), repo, environment);
    const IndexInfo info = indexInfo(entries);
    Git::runData({"update-index", "-z", "--index-info"}, repo, {.environment = environment, .input = info.lines});
    // Git forgets these marks with every entry that it writes.
    if (!info.skipped.isEmpty())
        Git::runData({"update-index", "--skip-worktree", "-z", "--stdin"}, repo,
                     {.environment = environment, .input = joined(info.skipped)});
    if (!info.announced.isEmpty())
        Git::runData({"reset", "--quiet", "--intent-to-add", "--pathspec-from-file=-", "--pathspec-file-nul"}, repo,
                     {.environment = environment, .input = joined(info.announced)});
}

IndexEntryMap addToIndex(const QStringList& paths, const Location& repo, const Environment& environment) {
    if (paths.isEmpty()) return {};
    auto add = [&](const QStringList& some, const QStringList& options) {
        Git::runData(addCommand + options + fromInput, repo, {.environment = environment, .input = joined(some)});
    };
    try {
        // The usual case takes a single command. Only if a file stands in the way of a folder, or
        // the reverse, does the longer way below follow; other failures go to the caller.
        add(paths, {});
        return {};
    } catch (const Git::Failure& failure) {
        if (!Git::says(failure.text, Git::Said::otherKindInTheWay)) throw;
    }

    // The failed command has not written its index, so this is still the state before the step.
    const IndexEntryMap before = allEntries(repo, environment);
    // Has to be asked before anything is added: once the link itself is in the index, the entries
    // behind it have been pushed out and Git no longer reports them as deleted.
    const QStringList gone = goneBehindLinks(paths, repo, environment);
    // "--replace" lets a new entry push out those that collide with it. Folders have to be left
    // out, as Git does not take one as a path and would give up the whole list.
    add(without(paths, gone + foldersAndAbsent(paths, before, repo, environment)), {"--replace"});
    if (!gone.isEmpty()) removeFromIndex(gone, repo, environment);
    IndexEntryMap madeWay = before;
    // What was there before and is not now has made way. The paths that were asked for do not
    // count, even if they have left the index: the caller knows of them.
    for (const QString& path : allEntries(repo, environment).keys() + paths) madeWay.remove(path);
    return madeWay;
}

std::optional<IndexSnapshot> addOnHost(const QStringList& paths, const Location& repo) {
    // The paths are arguments in the script, so there must not be many.
    if (paths.isEmpty() || paths.size() > fewPaths) return {};
    const QString list = Git::hostCommand(listCommand(paths), repo);
    // Asks about all paths and not only the empty files, as `markAnnounced` does, because the
    // first listing is not known yet when the script is put together.
    const QStringList announced =
        QStringList{Git::literalPathspecs, "diff-files", "--name-only", "--diff-filter=A", "-z", "--"} + paths;
    // An empty record stands between the answers: no path is empty.
    const QString script = fill("( %1 ) && printf '\\0' && ( %2 ) && printf '\\0' && ( %3 ) && ( %1 )", list,
                                Git::hostCommand(announced, repo), Git::hostCommand(addCommand + fromInput, repo));
    // The list of paths is the input of the whole script, and the add is the command that reads
    // it. The commands are joined by "&&", so a failure ends the script and shows in its status.
    const SSHReply reply = SSHSession::runGitScript(script, *repo.sshTarget(), joined(paths));
    if (reply.status != 0) return {};

    QByteArrayView rest = reply.output;
    // Each record ends with a NUL, so a NUL where a record would start is the border. In "a", NUL,
    // NUL, NUL, "b", NUL the first call answers with "a" and its NUL and skips the border; the
    // second finds a border at once and answers with nothing; `rest` is then the last listing. The
    // calls must therefore keep the order of the script.
    const auto next = [&rest] {                    // up to the empty record
        qsizetype end = 0;
        while (end < rest.size() && rest[end] != '\0') {
            const qsizetype zero = rest.indexOf('\0', end);
            end = zero < 0 ? rest.size() : zero + 1;
        }
        const QByteArrayView answer = rest.first(end);
        rest = rest.sliced(std::min(end + 1, rest.size()));
        return answer;
    };
    const auto stateIn = [&paths](QByteArrayView listed) {
        IndexEntryMap state;
        for (const QString& path : paths) state.insert(path, std::nullopt);
        forEachListed(listed, [&](const QString& path, const Listed& entry) {
            if (const auto found = state.find(path); found != state.end()) addState(*found, entry);
        });
        return state;
    };
    IndexSnapshot snapshot{.before = stateIn(next())};
    for (const QByteArrayView path : Git::records(next())) {
        // Marks only a path that has an entry.
        if (auto& entry = snapshot.before[pathFromBytes(path)]) *entry += announcedMark;
    }
    snapshot.after = stateIn(rest);
    return snapshot;
}

QStringList stagedCommand(const std::optional<QString>& commit) {
    // Has announced files listed as additions, whatever Git's default may be.
    QStringList arguments = {"diff", "--cached", "--ita-visible-in-index"};
    arguments += rawFormat;
    // Before the first commit there is none to name, and Git lists the whole index as added.
    if (commit) arguments += *commit;
    return arguments << "--";
}

QMap<QString, EntryChange> parseStaged(const QByteArray& output) { return parseRaw(output); }

QMap<QString, EntryChange> stagedChanges(const std::optional<QString>& commit, const Location& repo) {
    return parseRaw(Git::runData(stagedCommand(commit), repo));
}

QSet<QString> unstagedChanges(const Location& repo) {
    // Only the paths are of use: for a changed file Git gives zeros in place of the object on
    // disk, which it has not computed.
    const auto changes = parseRaw(Git::runData(QStringList{"diff-files"} + rawFormat, repo)).keys();
    return QSet<QString>(changes.begin(), changes.end());
}

QMap<QString, EntryChange> changesBetween(const QString& from, const QString& to, const Location& repo) {
    // "-r" goes down into folders, so that files are listed and not the trees that contain them.
    return parseRaw(Git::runData(QStringList{"diff-tree", "-r"} + rawFormat + QStringList{from, to, "--"}, repo));
}

IndexSnapshot resetIndex(const QStringList& paths, const Location& repo) {
    const QMap<QString, EntryChange> staged = stagedChanges(head(repo), repo);
    IndexSnapshot step{.before = indexState(paths, repo)};
    IndexEntryMap written;
    QSet<QString> files, folders;                  // that come back
    for (const QString& path : paths) {
        const auto found = staged.find(path);
        // What is not staged agrees with the commit already and is not written.
        if (found == staged.end()) continue;
        // A file that is new since the commit has no `from` and so leaves the index. One that is
        // not checked out keeps its mark, or Git would take it for deleted.
        written.insert(path, found->from && isSkipped(step.before[path]) ? *found->from + skippedMark : found->from);
        // Goes on only with paths that the commit has and the index lacks, or has in conflict.
        // Only these can meet something in their place.
        if (!found->from || found->to) continue;
        files.insert(path);
        for (const QString& folder : ancestorPaths(path)) folders.insert(folder);
    }
    // New files in the place of a folder, or below one that was a file, have to make way.
    for (const auto& [path, change] : staged.asKeyValueRange()) {
        if (files.isEmpty()) break;
        if (change.from || written.contains(path)) continue;
        const auto isFile = [&files](const QString& folder) { return files.contains(folder); };
        // If the commit has "a/b" and the index a file "a", then "a" is among `folders` and goes.
        // If the commit has "a" and the index "a/b", then "a" is among `files` and an ancestor of
        // "a/b", which goes.
        if (!folders.contains(path) && std::ranges::none_of(ancestorPaths(path), isFile)) continue;
        // Puts the path into the snapshot as well, so that undoing the step brings it back.
        step.before.insert(path, change.to);
        written.insert(path, std::nullopt);
    }
    writeIndexEntries(written, repo);
    // The state after is worked out rather than read again: the one before, with the written
    // entries in place of the old.
    step.after = step.before;
    step.after.insert(written);
    return step;
}

void writeFilesFromIndex(const QStringList& paths, const Location& repo) {
    // "--index" also stores the times and sizes of the written files in the index. Without it they
    // would look changed until the next refresh.
    if (!paths.isEmpty()) Git::runData({"checkout-index", "--force", "--index", "-z", "--stdin"}, repo, {.input = joined(paths)});
}

// With "-q" Git would not say why it cannot.
void refreshIndex(const Location& repo) { Git::runData({"update-index", "--refresh"}, repo, {.okStatuses = {0, 1}}); }

}  // namespace qorv::WorkingTree
