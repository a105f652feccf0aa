/*
 * Builds ignore patterns from paths and adds lines to the contents of an ignore file.
 * ignorePattern escapes what Git would read as a wildcard; appendingIgnoreLines compares whole
 * lines as bytes and only appends.
 */
#include "git/files/IgnoreFile.h"

#include "platform/files/paths.h"

#include <QSet>

namespace qorv {

QString ignorePattern(const QString& path, bool isDirectory) {
    // The slash ties the pattern to the top folder, keeps a leading "#" or "!" literal, and stops
    // the loop over spaces below.
    QString pattern = "/";
    for (const QChar c : path) {
        // A line break would make two lines, of which the second may hide anything. No escape stands for it, "?" at least fits.
        if (c == u'\n' || c == u'\r') {
            pattern += u'?';
            continue;
        }
        if (QStringView(u"\\*?[").contains(c)) pattern += u'\\';
        pattern += c;
    }
    qsizetype end = pattern.size();
    while (pattern[end - 1] == u' ') end--;
    const qsizetype spaces = pattern.size() - end;
    pattern.truncate(end);
    return pattern + QString("\\ ").repeated(spaces) + (isDirectory ? "/" : "");
}

namespace Git {

std::optional<QByteArray> appendingIgnoreLines(const QStringList& lines, const QByteArray& contents) {
    QSet<QByteArray> known = {QByteArray()};
    for (QByteArray line : contents.split('\n')) {
        if (line.endsWith('\r')) line.chop(1);
        known.insert(line);
    }
    const QByteArray lineBreak = contents.contains("\r\n") ? "\r\n" : "\n";
    QByteArray added;
    for (const QString& text : lines) {
        const QByteArray line = pathToBytes(text);
        if (known.contains(line)) continue;
        known.insert(line);
        added += line + lineBreak;
    }
    if (added.isEmpty()) return {};
    // Without the extra break, "b" added to a file that ends in "a" would give "ab" instead of two
    // lines.
    const bool isOpen = !contents.isEmpty() && !contents.endsWith('\n');
    return contents + (isOpen ? lineBreak : QByteArray()) + added;
}

}  // namespace Git
}  // namespace qorv
