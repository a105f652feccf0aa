/*
 * Runs `git log` and turns its output into commits. The record formats put 0x1f between the fields
 * and 0x1e behind each record; `logRecords` cuts the output at the latter, and `parseCommit` reads
 * the fields by position. `commitsOf` parses while Git is still writing, the smaller searches when
 * it has ended. A repository or revision without commits gives an empty list, while other failures
 * of a main search are thrown.
 */
#include "git/Log.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "platform/files/paths.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv::Git {

namespace {

// Without a commit, or with a revision that is gone, there is nothing to list. What else ends a log is a failure to tell.
bool meansNothingToList(const Failure& failure) {
    // Compares with Git's English wording, so it depends on messages that are not translated.
    for (const char* text : {"does not have any commits yet", "bad revision", "bad default revision", "Invalid revision range"})
        if (failure.text.contains(text)) return true;
    return false;
}

// Reads the commits while Git is still looking for the next ones, which hides most of what reading them costs.
QList<Commit> commitsOf(const QStringList& arguments, const Location& repo) {
    QList<Commit> commits;
    QByteArray pending;                            // from an unfinished record on; a NUL ends each
    const process::Output end = stream(QStringList("log") + arguments, repo, [&](QByteArrayView chunk) {
        pending += chunk;
        // For "A NUL B" this is 2: A is parsed and B waits for the next chunk. Without a NUL it is
        // 0, and everything waits.
        const qsizetype whole = pending.lastIndexOf('\0') + 1;
        commits += parseLog(QByteArrayView(pending).first(whole));
        pending.remove(0, whole);
        return true;
    });
    if (end.exit == process::Exit()) return commits;
    const Failure problem = failure(end);
    if (!meansNothingToList(problem)) throw problem;
    return {};
}

// Keeps the order of both lists, those already there first. Duplicates within `more` itself are
// not looked for.
void appendMissing(QList<Commit>& commits, QList<Commit> more) {
    QSet<QString> known;
    for (const Commit& commit : commits) known.insert(commit.hash);
    for (Commit& commit : more)
        if (!known.contains(commit.hash)) commits.append(std::move(commit));
}

// Searches beside the main one add to its result; when one fails, the search goes on without it.
QList<Commit> logOrNothing(const QStringList& arguments, const Location& repo) {
    try {
        return parseLog(runData(arguments, repo));
    } catch (const Error&) {
        return {};
    }
}

}  // namespace

// `parseCommit` takes the fields by their place, so their order must change there as well.
QStringList recordFormat() { return {"-z", "--format=%H%x1f%P%x1f%an%x1f%ae%x1f%at%x1f%D%x1f%s%x1e", "--decorate=full"}; }

// The same fields with the body as the eighth and last.
QStringList recordFormatWithBodies() {
    return {"-z", "--format=%H%x1f%P%x1f%an%x1f%ae%x1f%at%x1f%D%x1f%s%x1f%b%x1e", "--decorate=full"};
}

// Gives the raw output for the caller to parse. `literalPathspecs` stands before "log" because it
// is an option of Git itself, not of the subcommand.
QByteArray runLog(const QStringList& arguments, const Location& repo) {
    try {
        return runData(QStringList{literalPathspecs, "log"} + arguments, repo);
    } catch (const Failure& failure) {
        if (!meansNothingToList(failure)) throw;
        return {};
    }
}

// The main search looks in commit messages. The first page also gets the commit that the text
// names by its hash and, unless an author is given, the commits of authors whose name or email
// contains the text. It can therefore exceed `maxCount`: with 50, up to 50 + 1 + 50 = 101 commits.
// `skip` counts only those of the main search.
QList<Commit> filteredLog(int skip, int maxCount, const QString& query, const QStringList& revisions,
                          const std::optional<LogAuthor>& author, const Location& repo) {
    checkRevisions(revisions);
    const QString text = trimBlanks(query).toString();
    const QString most = fill("--max-count=%1", maxCount);

    QStringList arguments = recordFormat() + QStringList{fill("--skip=%1", skip), most, "--date-order"};
    if (author || !text.isEmpty()) arguments << "--fixed-strings";
    if (author) arguments << "--author=" + author->authorPattern();
    if (!text.isEmpty()) arguments += {"-i", "--grep=" + text};
    QList<Commit> commits = commitsOf(arguments + revisions + QStringList("--"), repo);
    // Later pages go without the extra searches, which would bring the same commits again.
    if (text.isEmpty() || skip != 0) return commits;

    if (isObjectName(text.toUtf8())) {
        QList<Commit> named = logOrNothing(QStringList{"log", "-1"} + recordFormat() + QStringList{text, "--"}, repo);
        // The named commit goes first, and its copy from the main search is dropped. It keeps that
        // place only if no sorting follows below.
        appendMissing(named, std::move(commits));
        commits = std::move(named);
    }
    if (author) return commits;

    // As plain text too: for a pattern, "[fix]" would mean every author with an "i" in the name.
    const QStringList byAuthor =
        QStringList("log") + recordFormat() + QStringList{most, "-i", "--fixed-strings", "--author=" + text};
    const QList<Commit> theirs = logOrNothing(byAuthor + revisions + QStringList("--"), repo);
    if (theirs.isEmpty()) return commits;
    appendMissing(commits, theirs);
    // Puts both searches into one order, newest first. Being stable, it leaves commits of the same
    // second as they were.
    std::ranges::stable_sort(commits, std::greater(), &Commit::date);
    return commits;
}

QList<Commit> logWithBodies(const QStringList& revisions, int maxCount, const Location& repo) {
    checkRevisions(revisions);
    const QStringList page = {fill("--max-count=%1", maxCount), "--date-order"};
    return commitsOf(recordFormatWithBodies() + page + revisions + QStringList("--"), repo);
}

// Empty as well when the revision is malformed or Git fails, so an empty result does not prove an
// empty message.
QString message(const QString& revision, const Location& repo) {
    if (!isRevision(revision)) return {};
    try {
        return trimmedText(runData({"log", "-1", "--format=%B", revision, "--"}, repo));
    } catch (const Error&) {
        return {};
    }
}

// The first number counts the commits that only `a` has, the second those that only `b` has: "2
// TAB 3" means `a` is 2 ahead and 3 behind.
std::optional<std::pair<int, int>> aheadBehind(const QString& a, const QString& b, const Location& repo) {
    checkRevisions({a, b});
    const QByteArray output = runData({"rev-list", "--left-right", "--count", a + "..." + b, "--"}, repo);
    const auto counts = fields(QByteArrayView(output).trimmed(), '\t');
    if (counts.size() != 2) return {};
    return std::pair(counts[0].toInt(), counts[1].toInt());
}

// Takes output with the separator before each record or behind it, told apart by the first byte.
// The records are views into `output`, which must outlive them.
std::vector<QByteArrayView> logRecords(QByteArrayView output) {
    constexpr char separator = 0x1e;
    const char end = output.endsWith('\0') ? '\0' : '\n';
    const bool comesFirst = output.startsWith(separator);
    std::vector<QByteArrayView> found;
    qsizetype start = 0;
    for (qsizetype at = output.indexOf(separator); at >= 0; at = output.indexOf(separator, at + 1)) {
        // A message may contain the separator too. It counts only beside the character that ends a
        // record, or at the very edge of the output.
        const bool isReal = comesFirst ? at == 0 || output[at - 1] == end : at + 1 == output.size() || output[at + 1] == end;
        if (!isReal) continue;
        if (at > start) found.push_back(output.sliced(start, at - start));
        // Skips the separator and, if it stands behind the record, the end character too. In "A
        // 0x1e NUL B 0x1e NUL" the first separator is at 1, so B starts at 3. After the last
        // record `start` may lie beyond the output, hence the comparison below.
        start = comesFirst ? at + 1 : at + 2;
    }
    if (start < output.size()) found.push_back(output.sliced(start));
    return found;
}

std::optional<Commit> parseCommit(QByteArrayView record) {
    const auto parts = fields(record, 0x1f, 8);
    // Seven fields are a record without a body, eight one with it.
    if (parts.size() < 7) return {};
    const QByteArrayView hash = parts[0].trimmed();
    if (hash.size() < 7 || !isObjectName(hash)) return {};

    Commit commit{.hash = QString::fromLatin1(hash), .author = decode(parts[2]), .email = decode(parts[3])};
    // The first commit of a history has an empty field here and gets no parents.
    for (const QByteArrayView parent : records(parts[1], ' '))
        if (isObjectName(parent)) commit.parents.append(QString::fromLatin1(parent));
    commit.date = QDateTime::fromSecsSinceEpoch(parts[4].toLongLong(), Qt::UTC);
    commit.refs = pathFromBytes(parts[5]).split(", ", Qt::SkipEmptyParts);  // a name may hold a comma, but no space
    commit.subject = decode(parts[6]);
    if (parts.size() == 8) commit.body = trimmedText(parts[7]);
    return commit;
}

QList<Commit> parseLog(QByteArrayView output) {
    QList<Commit> commits;
    const std::vector<QByteArrayView> all = logRecords(output);
    commits.reserve(qsizetype(all.size()));
    // A record that cannot be read is left out and does not spoil the rest.
    for (const QByteArrayView record : all)
        if (auto commit = parseCommit(record)) commits.append(std::move(*commit));
    return commits;
}

}  // namespace qorv::Git
