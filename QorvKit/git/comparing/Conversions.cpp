#include "git/comparing/Conversions.h"

#include "git/Fields.h"
#include "git/Git.h"
#include "git/comparing/LineDiff.h"
#include "platform/text/hash.h"
#include "platform/text/text.h"

namespace qorv::Git {

Conversions conversionsOf(const QString& path, const Location& repo) {
    return conversionsIn(runData(questionForConversions(path), repo));
}

QStringList questionForConversions(const QString& path) {
    return {"check-attr", "-z", "working-tree-encoding", "filter", "ident", "--", path};
}

Conversions conversionsIn(QByteArrayView answer) {
    const auto all = records(answer);
    Conversions found;
    for (size_t i = 0; i + 2 < all.size(); i += 3) {
        if (all[i + 2] == "unspecified" || all[i + 2] == "unset") continue;
        (all[i + 1] == "filter" ? found.filters : all[i + 1] == "ident" ? found.expands : found.recodes) = true;
    }
    return found;
}

bool convertsLineEndings(const QString& path, const Location& repo) {
    // "i/lf    w/crlf  attr/text=auto eol=crlf \tname"
    const QString answer = run({literalPathspecs, "ls-files", "--eol", "--", path}, repo);
    const QString attributes = answer.section('\t', 0, 0).section("attr/", 1).trimmed();
    if (!attributes.isEmpty()) return !attributes.startsWith("-text");
    const QString setting = run({"config", "--get", "core.autocrlf"}, repo, {.okStatuses = {0, 1}}).trimmed().toLower();
    return setting == "input" || setting == "true" || setting == "yes" || setting == "on" || setting == "1";
}

bool isStoredAs(const QByteArray& stored, const QByteArray& onDisk, const QString& path, const Location& repo) {
    if (stored == onDisk) return true;
    const QString name = run({"hash-object", "--stdin", "--path=" + path}, repo, {.input = onDisk}).trimmed();
    return name == blobName(stored, int(name.size()));
}

// "$Id$" expanded as on the disk: Git writes the same id at each place, and doesn't count it as a change.
static QByteArray withIDOnDisk(const QByteArray& stored, const QByteArray& onDisk, const QString& path, const Location& repo) {
    const qsizetype start = onDisk.indexOf("$Id: "), end = start < 0 ? -1 : onDisk.indexOf('$', start + 1);
    if (end < 0 || !stored.contains("$Id$") || !conversionsOf(path, repo).expands) return stored;
    return QByteArray(stored).replace("$Id$", onDisk.sliced(start, end + 1 - start));
}

// The line with the ending that it probably had on the disk, in a file with both endings. Git doesn't store that, so the line in
// its place now tells, or the one above.
static QByteArray withEndingOnDisk(QByteArrayView stored, int line, const Hunk& hunk, const QList<QByteArrayView>& onDisk) {
    int like = std::min(hunk.rightStart + line - hunk.leftStart, hunk.rightEnd() - 1);
    if (like > 0 && !onDisk[like].endsWith('\n')) like--;
    const bool endsWithBoth = stored.endsWith('\n') && onDisk.value(std::max(like, 0)).endsWith("\r\n");
    return endsWithBoth ? stored.chopped(1).toByteArray() + "\r\n" : stored.toByteArray();
}

QByteArray asOnDisk(const QByteArray& kept, const QByteArray& onDisk, const QString& path, const Location& repo) {
    const QByteArray stored = withIDOnDisk(kept, onDisk, path, repo);
    if (!onDisk.contains('\r') || !onDisk.contains("\r\n") || stored.contains("\r\n") || !convertsLineEndings(path, repo))
        return stored;
    if (onDisk.count("\r\n") == onDisk.count('\n')) return QByteArray(stored).replace("\n", "\r\n");

    // A file with both endings, as after pasting a few lines: those that are the same but for the ending come from the disk.
    const auto hunks = diff(stored, QByteArray(onDisk).replace("\r\n", "\n"), false);
    if (!hunks) return stored;
    const QList<QByteArrayView> storedLines = byteLines(stored), lines = byteLines(onDisk);
    QByteArray text;
    qsizetype at = 0;
    const auto copyUntil = [&](qsizetype end) {
        for (; at < end; at++) text += lines[at];
    };
    for (const Hunk& hunk : *hunks) {
        copyUntil(hunk.rightStart);
        for (int line = hunk.leftStart; line < hunk.leftEnd(); line++)
            text += withEndingOnDisk(storedLines[line], line, hunk, lines);
        at = hunk.rightEnd();
    }
    copyUntil(lines.size());
    return text;
}

}  // namespace qorv::Git
