/*
 * Asks `git log` for commits in a format of its own and takes the answer apart. The format puts
 * 0x1f between fields and 0x1e at the border of records; `logRecords` finds the records,
 * `splitRecord` their fields, and `parseCommit` makes a commit of them, which `parseLog` does for
 * a whole output. The order of the fields in the format and in `LogRecord` must stay the same.
 */
#include "git/history/Log.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "platform/files/paths.h"
#include "platform/text/numbers.h"
#include "platform/text/shown.h"
#include "platform/text/text.h"

#include <algorithm>
#include <array>
#include <tuple>

namespace qorv::Git {

namespace {

// The fields of a `LogRecord`, in its order. People as `.mailmap` has them, so that all who ask for
// somebody's commits get the same ones.
const QString recordFields = "%H%x1f%P%x1f%aN%x1f%aE%x1f%at%x1f%D%x1f";

// A subject ends with the first blank line, and is shown in one. What does not fit there stays in the body, to be found.
std::pair<QString, QString> subjectAndBody(QByteArrayView message) {
    QByteArray subject;
    QByteArrayView rest = message;
    for (const QByteArrayView line : byteLines(message)) {
        const QByteArrayView text = line.trimmed();
        // Blank lines before the subject are passed over. "Fix\nthe bug\n\nDetails" gives the
        // subject "Fix the bug" and leaves "Details" for the body.
        if (text.isEmpty() && !subject.isEmpty()) break;
        rest = rest.sliced(line.size());
        if (!text.isEmpty()) subject.append(subject.isEmpty() ? "" : " ").append(text);
    }
    const QString shown = shownLine(subject);
    // An ellipsis at the end is taken as the sign that the subject was cut, and the body then
    // repeats the whole message.
    return {shown, trimmedText(shown.endsWith(u'…') ? message : rest)};
}

}  // namespace

// Full decoration keeps beginnings such as "refs/heads/", by which `RefLabel` tells the kinds of
// refs apart.
QStringList recordFormat() { return {"-z", "--format=" + recordFields + "%s%x1e", "--decorate=full"}; }

// Git finds out for each "%s" and "%b" anew where a subject ends, which takes it a tenth of a long search.
QStringList recordFormatWithBodies() { return {"-z", "--format=" + recordFields + "%x1f%B%x1e", "--decorate=full"}; }

// The separator comes first here, so that the paths Git prints after a record still belong to it.
QStringList recordFormatWithNames() { return {"-z", "--format=%x1e" + recordFields + "%s", "--decorate=full"}; }

bool meansNothingToList(const Failure& failure) {
    // This compares Git's English wording, so it depends on Git running with untranslated
    // messages.
    for (const char* text : {"does not have any commits yet", "bad revision", "bad default revision", "Invalid revision range"})
        if (failure.text.contains(text)) return true;
    return false;
}

QByteArray runLog(const QStringList& arguments, const Location& repo) {
    try {
        // `literalPathspecs` has to stand before "log", where Git takes options for itself and not
        // for the command.
        return runData(QStringList{literalPathspecs, "log"} + arguments, repo);
    } catch (const Failure& failure) {
        if (!meansNothingToList(failure)) throw;
        return {};
    }
}

QList<Commit> logWithBodies(const QStringList& revisions, int maxCount, const Location& repo) {
    checkRevisions(revisions);
    const QStringList arguments = recordFormatWithBodies() + QStringList{"--ignore-missing", fill("--max-count=%1", maxCount)};
    // The closing "--" makes Git read the names before it as revisions and never as paths.
    return parseLog(runLog(arguments + revisions + QStringList("--"), repo));
}

QString message(const QString& revision, const Location& repo) {
    if (!isRevision(revision)) return {};
    try {
        return trimmedText(runData({"log", "-1", "--format=%B", revision, "--"}, repo));
    } catch (const Error&) {
        return {};
    }
}

std::optional<std::pair<int, int>> aheadBehind(const QString& a, const QString& b, const Location& repo) {
    checkRevisions({a, b});
    // Three dots select what only one side can reach. Git prints the count for `a` first: "2\t5"
    // becomes the pair 2, 5.
    const QByteArray output = runData({"rev-list", "--left-right", "--count", a + "..." + b, "--"}, repo);
    const auto counts = fields(QByteArrayView(output).trimmed(), '\t');
    if (counts.size() != 2) return {};
    return std::pair(counts[0].toInt(), counts[1].toInt());
}

// The results are views into `output`, which has to outlive them.
std::vector<QByteArrayView> logRecords(QByteArrayView output) {
    constexpr char separator = 0x1e;
    const char end = output.endsWith('\0') ? '\0' : '\n';
    const bool comesFirst = output.startsWith(separator);
    std::vector<QByteArrayView> found;
    qsizetype start = 0;
    for (qsizetype at = output.indexOf(separator); at >= 0; at = output.indexOf(separator, at + 1)) {
        // A separator counts only with the end byte on its outer side, or at the very edge of the
        // output. With `-z` that byte is NUL, which no message can hold, so a 0x1e within a
        // message is passed over.
        const bool isReal = comesFirst ? at == 0 || output[at - 1] == end : at + 1 == output.size() || output[at + 1] == end;
        if (!isReal) continue;
        if (at > start) found.push_back(output.sliced(start, at - start));
        // Skips the end byte too when the separator comes last. For "A", 0x1e, NUL, "B" the
        // separator is at 1 and the next record starts at 3.
        start = comesFirst ? at + 1 : at + 2;
    }
    // Where separators come first, none follows the last record, so it is added here.
    if (start < output.size()) found.push_back(output.sliced(start));
    return found;
}

// A search takes every record of the history apart, so nothing is allocated here.
std::optional<LogRecord> splitRecord(QByteArrayView record) {
    std::array<QByteArrayView, 8> parts;
    size_t count = 0;
    // At most seven cuts are made; any further 0x1f stays in the last part, as a message may
    // contain it.
    while (count + 1 < parts.size()) {
        const qsizetype end = record.indexOf('\x1f');
        if (end < 0) break;
        parts[count++] = record.first(end);
        record = record.sliced(end + 1);
    }
    parts[count++] = record;
    if (count < 7) return {};
    // `recordFormatWithBodies` leaves the seventh field empty and puts the whole message into the
    // eighth, which tells it from a record with a subject.
    const bool hasMessage = count == 8 && parts[6].isEmpty();
    return LogRecord{parts[0], parts[1], parts[2], parts[3], parts[4], parts[5], parts[6],
                     hasMessage ? parts[7] : QByteArrayView(), hasMessage};
}

std::optional<Commit> parseCommit(QByteArrayView record) {
    const auto found = splitRecord(record);
    if (!found) return {};
    const QByteArrayView hash = found->hash.trimmed();
    if (hash.size() < 7 || !isObjectName(hash)) return {};

    Commit commit{.hash = QString::fromLatin1(hash), .author = shownLine(found->author), .email = shownLine(found->email)};
    for (const QByteArrayView parent : records(found->parents, ' '))
        if (isObjectName(parent)) commit.parents.append(QString::fromLatin1(parent));
    // Text that is no number counts as 0 and gives the start of 1970.
    commit.date = QDateTime::fromSecsSinceEpoch(found->date.toLongLong(), Qt::UTC);
    commit.refs = pathFromBytes(found->refs).split(", ", Qt::SkipEmptyParts);    // a name may hold a comma, but no space
    if (found->hasMessage)
        std::tie(commit.subject, commit.body) = subjectAndBody(found->message);
    else
        commit.subject = shownLine(found->subject);
    return commit;
}

QList<Commit> parseLog(QByteArrayView output) {
    QList<Commit> commits;
    const std::vector<QByteArrayView> all = logRecords(output);
    commits.reserve(qsizetype(all.size()));
    // A record that is no commit is left out without a word, so the list may be shorter than
    // `all`.
    for (const QByteArrayView record : all)
        if (auto commit = parseCommit(record)) commits.append(std::move(*commit));
    return commits;
}

}  // namespace qorv::Git
