#include "git/Grep.h"

#include "diff/EditableText.h"
#include "git/Command.h"
#include "git/comparing/FileFormat.h"
#include "git/Fields.h"
#include "git/Git.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/stop.h"
#include "platform/text/text.h"
#include "remote/SSHSession.h"

#include <QRegularExpression>

namespace qorv::Git {

namespace {

// How many characters of a text its first bytes are, whatever its encoding.
qsizetype lengthOf(QByteArrayView start, const QString& text) {
    const QString unicode = decode(start);
    if (text.startsWith(unicode)) return unicode.size();
    const auto chinese = decode(start, Encoding::Gb18030);
    return std::min(chinese && text.startsWith(*chinese) ? chinese->size() : start.size(), text.size());
}

// Minified files would flood the list.
GrepHit withoutFarEnds(GrepHit hit) {
    constexpr qsizetype most = 400, before = 120;
    if (hit.text.size() <= most) return hit;
    const qsizetype start = hit.column > before ? characterStart(hit.text, hit.column - before) : 0;
    const qsizetype end = characterStart(hit.text, std::min(start + most, hit.text.size()));
    hit.text = hit.text.sliced(start, end - start);
    hit.cut = int(start);
    return hit;
}

// Git finds bytes in lines of bytes, and only ASCII has letters for it. Here they become what an editor shows.
class LineReader {
   public:
    LineReader(const QString& pattern, const GrepOptions& options, const Location& repo) : repo(repo) {
        if (options.wholeWord) word = patternOf(pattern, options);
    }

    // "path NUL line NUL column NUL text"
    std::optional<GrepHit> read(QByteArrayView record) {
        const auto parts = fields(record, '\0', 4);
        if (parts.size() != 4) return {};
        bool hasLine = false, hasColumn = false;
        const LineNumber line(parts[1].toInt(&hasLine));
        qsizetype column = parts[2].toInt(&hasColumn) - 1;
        if (!hasLine || !hasColumn) return {};

        QByteArrayView bytes = parts[3];
        if (bytes.endsWith('\r')) bytes.chop(1);
        if (constexpr QByteArrayView mark = "\xEF\xBB\xBF"; line == LineNumber() && bytes.startsWith(mark)) {
            bytes = bytes.sliced(mark.size());
            column -= mark.size();
        }
        const QString path = pathFromBytes(parts[0]), text = textOf(bytes, path, line);
        qsizetype match = lengthOf(bytes.first(std::clamp(column, qsizetype(0), bytes.size())), text);
        if (word) {
            const auto found = word->first(text, match);
            if (!found) return {};
            match = found->front().at;
        }
        return withoutFarEnds({.path = path, .line = line, .column = int(match), .text = text});
    }

   private:
    // In another encoding than UTF-8 only the whole file tells in which. A host is not asked for each.
    QString textOf(QByteArrayView bytes, const QString& path, LineNumber line) {
        if (auto text = decode(bytes, Encoding::Utf8)) return *text;
        if (!repo.isRemote() && std::exchange(lastPath, path) != path)
            lastLines = EditableText::decodeLines(files::read(repo.child(path).path(), mostShownBytes(path)).bytes);
        return lastLines.value(line.index(), EditableText::decodeString(bytes.toByteArray()));
    }

    const Location& repo;
    std::optional<Pattern> word;
    QString lastPath;
    QStringList lastLines;
};

// Behind its third zero byte; before it, a file's name may hold a line feed.
qsizetype endOfRecord(const QByteArray& output, qsizetype start) {
    for (int i = 0; i < 3; i++) {
        start = output.indexOf('\0', start) + 1;
        if (start == 0) return -1;
    }
    return output.indexOf('\n', start);
}

// In the dialect of `Pattern`, unless that Git was built without it.
QStringList expression(const QString& pattern, const GrepOptions& options, bool isPlain) {
    if (!options.regex) return {"-F", "-e", pattern};
    return isPlain ? QStringList{"-E", "-e", pattern} : QStringList{"-P", "-e", "(*ANYCRLF)(*UCP)" + pattern};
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
    if (options.wholeWord) arguments << "-w";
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
    HitReader(LineReader lines, int limit, const std::function<void(const QList<GrepHit>&)>& onHits)
        : lines(std::move(lines)), limit(limit), onHits(onHits) {}

    bool read(QByteArrayView chunk) {  // false: no more hits are wanted
        pending.append(chunk);
        QList<GrepHit> hits;
        qsizetype start = 0;
        while (total < limit) {
            const qsizetype end = endOfRecord(pending, start);
            if (end < 0) break;
            if (auto hit = lines.read(QByteArrayView(pending).sliced(start, end - start))) {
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
    LineReader lines;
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

Pattern patternOf(const QString& text, const GrepOptions& options) {
    return Pattern::make(text,
                         {.ignoreCase = !options.caseSensitive, .wholeWords = options.wholeWord, .literal = !options.regex});
}

void grep(const QString& pattern, const GrepOptions& options, const Location& repo, int limit,
          const std::function<void(const QList<GrepHit>&)>& onHits) {
    HitReader reader(LineReader(pattern, options, repo), limit, onHits);
    const auto search = [&](bool isPlain) {
        const QStringList arguments = grepArguments(expression(pattern, options, isPlain), options);
        if (!repo.isRemote()) return stream(arguments, repo, [&](QByteArrayView chunk) { return reader.read(chunk); });
        const process::Output found = searchOnHost(arguments, limit, repo);
        reader.read(found.out);
        return found;
    };
    process::Output end = search(false);
    if (end.err.contains("USE_LIBPCRE")) end = search(true);
    if (!reader.isFull() && (end.exit.signal || end.exit.status > 1)) throw failure(end);
}

}  // namespace qorv::Git
