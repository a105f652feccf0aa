/*
 * Runs `git blame --porcelain` and turns its output into a list of commits and, for each line of
 * the file, an index into that list. `blameOutput` runs Git, and `blameBesideList` repeats the run
 * when a missing ignore list made it fail. `parseBlame` then feeds the output to a `Reader` line
 * by line, in Git's order: a header sets the current commit and line number, details fill the
 * entry if the commit is new, and a line with a leading tab stores the index for that number.
 */
#include "git/history/Blame.h"

#include "git/Git.h"
#include "git/Repositories.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "platform/text/shown.h"

#include <QHash>
#include <QScopeGuard>
#include <QUuid>

#include <algorithm>

namespace qorv::Git {

namespace {

// "<hash> <line in that commit> <line now> [<lines in the group>]"
struct Header {
    QByteArrayView hash;
    int line;
};

// None means that the line is no header. A hash has 40 digits (SHA-1) or 64 (SHA-256), so a detail
// such as `author Ann`, with its space at 6, fails at once. So does a line without a space, where
// `end` is -1.
std::optional<Header> readHeader(QByteArrayView text) {
    const qsizetype end = text.indexOf(' ');
    if ((end != 40 && end != 64) || !isObjectName(text.first(end))) return {};
    const qsizetype second = text.indexOf(' ', end + 1);
    if (second < 0) return {};
    // After `<hash> 12 15 3` this is `15 3`, and the line is 15. Where the group size is left out,
    // the rest is the number itself. A text that is no number gives 0, which `place` drops.
    const QByteArrayView rest = text.sliced(second + 1);
    const qsizetype third = rest.indexOf(' ');
    return Header{text.first(end), rest.first(third < 0 ? rest.size() : third).toInt()};
}

QString address(QByteArrayView text) {
    if (text.startsWith('<')) text = text.sliced(1);
    if (text.endsWith('>')) text.chop(1);
    return shownLine(text);
}

// Details follow the first header of a commit only; "author-tz", "filename" and others say nothing of interest.
void readDetail(QByteArrayView line, Blame::Entry& entry) {
    const qsizetype space = line.indexOf(' ');
    // Some details are a bare word without a value, such as `boundary`.
    if (space < 0) return;
    const QByteArrayView key = line.first(space), value = line.sliced(space + 1);
    if (key == "author") entry.author = shownLine(value);
    if (key == "author-mail") entry.email = address(value);
    if (key == "author-time") entry.date = QDateTime::fromSecsSinceEpoch(value.toLongLong(), Qt::UTC);
    if (key == "summary") entry.summary = shownLine(value);
}

class Reader {
   public:
    explicit Reader(qsizetype mostLines) : mostLines(mostLines) {}

    Blame result;

    void read(QByteArrayView line) {
        if (line.startsWith('\t'))
            place();
        else if (const auto header = readHeader(line))
            enter(*header);
        else if (isNew)
            readDetail(line, result.entries.last());
    }

   private:
    void enter(const Header& header) {
        line = header.line;
        isNew = false;
        // `isNew` is already false here, so a repeated header can't make later details overwrite
        // the entry.
        if (header.hash == hash) return;  // neighbours mostly share their commit
        hash = header.hash;
        // Git gives lines that are not committed yet a hash of zeros. They get no entry, only the
        // index -1.
        if (std::ranges::all_of(hash, [](char c) { return c == '0'; })) {
            entry = -1;
            return;
        }
        const auto known = entries.find(hash);
        isNew = known == entries.end();
        // A commit can return after others. For the commits A, B, A the lines get 0, 1, 0, with
        // two entries in all.
        entry = isNew ? int(result.entries.size()) : *known;
        if (!isNew) return;
        entries.insert(hash, entry);
        result.entries.append({.hash = QString::fromLatin1(hash), .date = QDateTime(QDate(1, 1, 1), QTime(0, 0), Qt::UTC)});
    }

    void place() {
        // The number comes from the output and decides the size of the list, so it is bounded
        // first. An output of 4000 bytes allows 100 lines at most.
        if (line < 1 || line > mostLines) return;
        if (result.lines.size() < line) result.lines.resize(line, -1);
        result.lines[line - 1] = entry;
    }

    const qsizetype mostLines;
    // The keys, like `hash`, are views into the output, which must therefore outlive the reader.
    // The result holds copies.
    QHash<QByteArrayView, int> entries;
    QByteArrayView hash;
    int line = 0;
    int entry = -1;
    bool isNew = false;
};

}  // namespace

// The user may have named a list of commits to ignore for all repositories (`blame.ignoreRevsFile`). Where that file is missing,
// Git refuses to blame. So it runs in a folder that has an empty one.
static QByteArray blameBesideList(const QString& list, QStringList arguments, const std::optional<QString>& revision,
                                  const QString& path, const Location& repo) {
    const auto directory = gitDirectory(repo);
    if (!directory) throw Failure{{say("Git does not say where it keeps this repository.", "Git 没有说明这个仓库存放在哪里。")}};
    const QString folder = join(processTemporaryFolder(), "blame-" + QUuid::createUuid().toString(QUuid::WithoutBraces));
    // Set up before the folder is made, so that a failure halfway also removes it. It runs in a
    // destructor, which an exception must not leave, hence `quietly`.
    const QScopeGuard gone([&] { quietly([&] { files::removeItem(folder); return 0; }); });
    files::makeFolders(parentPath(join(folder, list)), 0700);
    files::writeAtomic(join(folder, list), QByteArray(), 0600);
    // The work tree is now the temporary folder, which lacks the file, so Git is told where the
    // present text is. Position 1 is right behind `blame`, before any other argument.
    if (!revision) arguments.insert(1, "--contents=" + join(repo.path(), path));
    return runData(QStringList{"--git-dir=" + directory->path(), "--work-tree=" + folder} + arguments + QStringList{"--", path},
                   Location::folder(folder));
}

static QByteArray blameOutput(const QStringList& arguments, const std::optional<QString>& revision, const QString& path,
                              const Location& repo) {
    try {
        return runData(arguments + QStringList{"--", path}, repo);
    } catch (const Failure& failure) {
        static const QString complaint = "could not open object name list: ";
        const qsizetype at = failure.text.indexOf(complaint);
        if (at < 0 || repo.isRemote()) throw;
        const QString list = failure.text.sliced(at + complaint.size()).section('\n', 0, 0).trimmed();
        // The name is joined to the temporary folder, and an absolute path or a `..` could place
        // the empty list outside it. Then the first failure stands.
        if (list.isEmpty() || list.startsWith('/') || list.split('/').contains("..")) throw;
        return blameBesideList(list, arguments, revision, path, repo);
    }
}

Blame blame(const QString& path, const std::optional<QString>& revision, const Location& repo) {
    // A filter may turn the file into another text (`textconv`), and the commits would stand beside the wrong lines.
    QStringList arguments = {"blame", "--porcelain", "--no-textconv"};
    if (revision) {
        checkRevisions({*revision});
        arguments.append(*revision);
    }
    return parseBlame(blameOutput(arguments, revision, path, repo));
}

Blame parseBlame(QByteArrayView output) {
    Reader reader(output.size() / 40);             // each line comes with the hash of its commit
    while (!output.isEmpty()) {
        const qsizetype end = output.indexOf('\n');
        reader.read(end < 0 ? output : output.first(end));
        output = end < 0 ? QByteArrayView() : output.sliced(end + 1);
    }
    return std::move(reader.result);
}

}  // namespace qorv::Git
