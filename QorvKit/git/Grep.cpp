#include "git/Grep.h"

#include "git/Command.h"
#include "git/Fields.h"
#include "git/Git.h"
#include "platform/files/paths.h"
#include "platform/tasks/stop.h"
#include "platform/text/text.h"
#include "remote/SSHSession.h"

#include <QRegularExpression>

namespace qorv::Git {

namespace {

constexpr qsizetype mostLineBytes = 400, bytesBeforeMatch = 120;

// "path NUL line NUL column NUL text"
std::optional<GrepHit> readHit(QByteArrayView record) {
    const auto parts = fields(record, '\0', 4);
    if (parts.size() != 4) return {};
    bool hasLine = false, hasColumn = false;
    const int line = parts[1].toInt(&hasLine);
    qsizetype column = parts[2].toInt(&hasColumn);
    if (!hasLine || !hasColumn) return {};

    QByteArrayView text = parts[3], before;
    if (text.endsWith('\r')) text.chop(1);
    if (text.size() > mostLineBytes) {  // minified files would flood the list
        const qsizetype start = qBound(qsizetype(0), column - 1 - bytesBeforeMatch, text.size());
        before = text.first(start);
        text = text.sliced(start).first(qMin(text.size() - start, mostLineBytes));
        column -= start;
    }
    return GrepHit{.path = pathFromBytes(parts[0]),
                   .line = LineNumber(line),
                   .column = int(column),
                   .text = decode(text),
                   .cut = int(decode(before).size())};
}

// Behind its third zero byte; before it, a file's name may hold a line feed.
qsizetype endOfRecord(const QByteArray& output, qsizetype start) {
    for (int i = 0; i < 3; i++) {
        start = output.indexOf('\0', start) + 1;
        if (start == 0) return -1;
    }
    return output.indexOf('\n', start);
}

// In the dialect of `Pattern`, which knows that "ü" is a letter. Git's own test for whole words does not.
QStringList expression(const QString& pattern, const GrepOptions& options) {
    if (!options.regex && !options.wholeWord) return {"-F", "-e", pattern};
    const QString text = options.regex ? pattern : QRegularExpression::escape(pattern);
    return {"-P", "-e", "(*ANYCRLF)(*UCP)" + (options.wholeWord ? "\\b(?:" + text + ")\\b" : text)};
}

// For a Git that was built without it.
QStringList plainExpression(const QString& pattern, const GrepOptions& options) {
    QStringList arguments = {options.regex ? "-E" : "-F", "-e", pattern};
    if (options.wholeWord) arguments.prepend("-w");
    return arguments;
}

// A piece of the mask, in letters of either case. One with a folder means that folder wherever it lies.
QStringList pathspecs(const QString& piece) {
    const QString anyCase = ":(icase)";
    if (!piece.contains('/')) return {anyCase + (piece.contains('*') ? piece : '*' + piece + '*')};
    return {anyCase + piece, anyCase + "*/" + piece + (piece.endsWith('/') ? "*" : "")};
}

QStringList grepArguments(const QStringList& expression, const GrepOptions& options) {
    QStringList arguments = {"grep", "-n", "--column", "-I", "--untracked", "--null", "--no-color",
                             "--no-recurse-submodules",     // cannot be had together with untracked files
                             "--threads=8"};                // with a single one Git keeps its output back to the end
    if (!options.caseSensitive) arguments << "-i";
    arguments += expression;

    QString mask = options.fileMask;
    mask.replace(',', ' ').replace(';', ' ');
    const QStringList pieces = mask.split(' ', Qt::SkipEmptyParts);
    if (!pieces.isEmpty()) arguments << "--";
    for (const QString& piece : pieces) arguments += pathspecs(piece);
    return arguments;
}

// Takes the output in pieces as it comes and hands on the hits of each.
class HitReader {
   public:
    HitReader(int limit, const std::function<void(const QList<GrepHit>&)>& onHits) : limit(limit), onHits(onHits) {}

    bool read(QByteArrayView chunk) {  // false: no more hits are wanted
        pending.append(chunk);
        QList<GrepHit> hits;
        qsizetype start = 0;
        while (total < limit) {
            const qsizetype end = endOfRecord(pending, start);
            if (end < 0) break;
            if (auto hit = readHit(QByteArrayView(pending).sliced(start, end - start))) {
                hits.append(std::move(*hit));
                total++;
            }
            start = end + 1;
        }
        pending.remove(0, start);
        if (!hits.isEmpty()) onHits(hits);
        return total < limit;
    }

    bool isFull() const { return total >= limit; }

   private:
    int limit;
    int total = 0;
    const std::function<void(const QList<GrepHit>&)>& onHits;
    QByteArray pending;  // an unfinished line
};

// A host answers at once and whole, so it stops when there are enough hits, and sends no endless lines. What counts is how Git
// has ended, if nobody has stopped it.
process::Output searchOnHost(const QStringList& arguments, int limit, const Location& repo) {
    const QString script = fill("{ ended=$({ { %1; echo $? >&4; } | head -n %2 | head -c 20000000 >&3; } 4>&1); } 3>&1\n"
                                "[ ${ended:-0} -gt 128 ] || exit ${ended:-0}",
                                hostCommand(arguments, repo), limit);
    const SSHReply reply = SSHSession::runGitScript(script, *repo.sshTarget());
    checkStop();
    return {.exit = {.status = reply.status}, .out = reply.output, .err = reply.error};
}

}  // namespace

void grep(const QString& pattern, const GrepOptions& options, const Location& repo, int limit,
          const std::function<void(const QList<GrepHit>&)>& onHits) {
    HitReader reader(limit, onHits);
    const auto search = [&](const QStringList& expression) {
        const QStringList arguments = grepArguments(expression, options);
        if (!repo.isRemote()) return stream(arguments, repo, [&](QByteArrayView chunk) { return reader.read(chunk); });
        const process::Output found = searchOnHost(arguments, limit, repo);
        reader.read(found.out);
        return found;
    };
    process::Output end = search(expression(pattern, options));
    if (end.err.contains("USE_LIBPCRE")) end = search(plainExpression(pattern, options));
    if (!reader.isFull() && (end.exit.signal || end.exit.status > 1)) throw failure(end);
}

}  // namespace qorv::Git
