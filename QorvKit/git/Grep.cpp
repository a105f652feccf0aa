#include "git/Grep.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"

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

    QByteArrayView text = parts[3];
    if (text.endsWith('\r')) text.chop(1);
    if (text.size() > mostLineBytes) {  // minified files would flood the list
        const qsizetype start = qBound(qsizetype(0), column - 1 - bytesBeforeMatch, text.size());
        text = text.sliced(start).first(qMin(text.size() - start, mostLineBytes));
        column -= start;
    }
    return GrepHit{.path = pathFromBytes(parts[0]), .line = line, .column = int(column), .text = decode(text)};
}

QStringList grepArguments(const QString& pattern, const GrepOptions& options) {
    QStringList arguments = {"grep", "-n", "--column", "-I", "--untracked", "--null", "--no-color",
                             "--no-recurse-submodules"};    // cannot be had together with untracked files
    arguments << (options.regex ? "-E" : "-F");
    if (!options.caseSensitive) arguments << "-i";
    if (options.wholeWord) arguments << "-w";
    arguments << "-e" << pattern;

    QString mask = options.fileMask;
    mask.replace(',', ' ').replace(';', ' ');
    const QStringList pieces = mask.split(' ', Qt::SkipEmptyParts);
    if (!pieces.isEmpty()) arguments << "--";
    for (const QString& piece : pieces) arguments << (piece.contains('*') || piece.contains('/') ? piece : '*' + piece + '*');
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
            const qsizetype end = pending.indexOf('\n', start);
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

    bool foundAny() const { return total > 0; }

   private:
    int limit;
    int total = 0;
    const std::function<void(const QList<GrepHit>&)>& onHits;
    QByteArray pending;  // an unfinished line
};

}  // namespace

void grep(const QString& pattern, const GrepOptions& options, const Location& repo, int limit,
          const std::function<void(const QList<GrepHit>&)>& onHits) {
    const QStringList arguments = grepArguments(pattern, options);
    HitReader reader(limit, onHits);
    const process::Output end = stream(arguments, repo, [&](QByteArrayView chunk) { return reader.read(chunk); });
    if (!reader.foundAny() && (end.exit.signal || end.exit.status > 1)) throw failure(end);
}

}  // namespace qorv::Git
