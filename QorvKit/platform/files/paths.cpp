/*
 * Converts paths between bytes and text without loss, and takes them apart and joins them as text.
 * Bytes that are no UTF-8 become lone surrogates on the way in, and pathToBytes() must recognise
 * them to restore them. Only realPath() asks the disk; the other functions that cut, join or
 * compare look at the characters alone, so links and missing files make no difference to them.
 */
#include "platform/files/paths.h"

#include "platform/files/files.h"
#include "platform/text/shown.h"
#include "platform/text/text.h"
#include "platform/text/utf8.h"

#include <climits>
#include <cstdlib>

namespace qorv {

namespace {

// A byte that is no text, carried as a lone surrogate: U+DC80 to U+DCFF.
bool carriesByte(QStringView text, qsizetype at) {
    const char16_t unit = text[at].unicode();
    // Behind a high surrogate the same unit is the second half of an ordinary character, such as
    // an emoji.
    return unit >= 0xDC80 && unit <= 0xDCFF && (at == 0 || !text[at - 1].isHighSurrogate());
}

bool isAbsolute(const QString& path) { return path.startsWith(u'/'); }

// Without slashes at the end, except for the root.
QStringView trimSlashes(QStringView path) {
    while (path.size() > 1 && path.endsWith(u'/')) path.chop(1);
    return path;
}

}  // namespace

QString pathFromBytes(QByteArrayView bytes) {
    return utf8::decode(bytes, [](char16_t* out, const uchar* at, int length) {
        // Byte 0xE9 becomes U+DCE9.
        for (int i = 0; i < length; i++) *out++ = char16_t(0xDC00 + at[i]);
        return out;
    });
}

QByteArray pathToBytes(QStringView path) {
    if (!containsNonASCII(path)) return path.toLatin1();
    QByteArray bytes;
    // One UTF-16 unit takes at most 3 bytes in UTF-8; a surrogate pair takes 4 for its two units.
    bytes.reserve(path.size() * 3);
    qsizetype from = 0;
    for (qsizetype i = 0; i < path.size(); i++) {
        if (!carriesByte(path, i)) continue;
        // The text between two carried bytes is converted in one piece, since toUtf8 would not
        // give a lone surrogate its byte back.
        bytes += path.sliced(from, i - from).toUtf8();
        bytes += char(path[i].unicode() - 0xDC00);
        from = i + 1;
    }
    return bytes += path.sliced(from).toUtf8();
}

QString shownPath(QStringView path) {
    QString shown = path.toString();
    for (qsizetype i = 0; i < shown.size(); i++) {
        // Looks at `path`, not at `shown`, whose preceding unit may already have been replaced.
        shown[i] = carriesByte(path, i) ? QChar(QChar::ReplacementCharacter) : shownSign(path[i]);
    }
    return shown;
}

QString standardPath(const QString& path) {
    const bool absolute = isAbsolute(path);
    QList<QStringView> parts;
    for (const QStringView part : QStringView(path).split(u'/', Qt::SkipEmptyParts)) {
        if (part == u".") continue;
        // A ".." is kept only at the start of a relative path: "../a/../.." gives "../..", while
        // "/../a" gives "/a".
        if (part != u".." || (!absolute && (parts.isEmpty() || parts.last() == u".."))) {
            parts.append(part);
        } else if (!parts.isEmpty()) {
            parts.removeLast();
        }
    }
    QString result;
    result.reserve(path.size());
    for (const QStringView part : parts) {
        if (absolute || !result.isEmpty()) result += u'/';
        result += part;
    }
    // "a/.." ends as "." and "/.." as "/", but an empty path stays empty.
    if (result.isEmpty() && !path.isEmpty()) return absolute ? u"/"_qs : u"."_qs;
    return result;
}

// Cuts names off the end until realpath finds the rest. If /tmp/link leads to /srv and holds no
// "new", "/tmp/link/new/x" becomes "/srv/new/x".
QString realPath(const QString& path) {
    QString existing = path, missing;
    while (!existing.isEmpty()) {
        char resolved[PATH_MAX];
        if (realpath(pathToBytes(existing).constData(), resolved)) {
            const QString found = pathFromBytes(resolved);
            return missing.isEmpty() ? found : standardPath(join(found, missing));
        }
        if (existing == u"/") break;
        missing = missing.isEmpty() ? lastName(existing) : join(lastName(existing), missing);
        existing = parentPath(existing);
        // A bare name has no parent in its text; it is looked for in the working directory.
        if (existing.isEmpty() && !isAbsolute(path)) existing = u"."_qs;
    }
    return standardPath(path);
}

QString join(const QString& root, const QString& rest) {
    // An empty side adds no slash, so joining "" and "a" stays relative.
    if (root.isEmpty() || rest.isEmpty()) return root + rest;
    const bool rootEnds = root.endsWith(u'/'), restBegins = isAbsolute(rest);
    if (rootEnds && restBegins) return root + rest.sliced(1);
    return rootEnds || restBegins ? root + rest : root + u'/' + rest;
}

QString lastName(const QString& path) {
    const QStringView trimmed = trimSlashes(path);
    return trimmed == u"/" ? u"/"_qs : trimmed.sliced(trimmed.lastIndexOf(u'/') + 1).toString();
}

QString parentPath(const QString& path) {
    const QStringView trimmed = trimSlashes(path);
    const qsizetype slash = trimmed.lastIndexOf(u'/');
    if (slash < 0) return {};
    // At least one character is kept, so "/a" gives "/". The root is its own parent, and a loop
    // that climbs must stop there.
    return trimSlashes(trimmed.first(std::max<qsizetype>(slash, 1))).toString();
}

QString extension(const QString& path) {
    const QString name = lastName(path);
    const qsizetype dot = name.lastIndexOf(u'.');
    // ".bashrc" has none, and "name." gives an empty one, so stem() leaves both whole.
    return dot > 0 ? name.sliced(dot + 1) : QString();
}

QString stem(const QString& path) {
    const QString name = lastName(path), end = extension(name);
    return end.isEmpty() ? name : name.chopped(end.size() + 1);
}

bool isInside(const QString& path, const QString& folder) {
    // An empty folder stands for the root of relative paths.
    if (folder.isEmpty()) return !path.isEmpty() && !isAbsolute(path);
    const QStringView root = trimSlashes(folder);
    if (root == u"/") return path.size() > 1 && isAbsolute(path);
    // The slash is checked so that "srcs/a" is not inside "src"; the length rules out "src/"
    // itself.
    return path.size() > root.size() + 1 && path.startsWith(root) && path[root.size()] == u'/';
}

QString relativePath(const QString& path, const QString& folder) {
    const QList<QStringView> to = QStringView(path).split(u'/', Qt::SkipEmptyParts);
    const QList<QStringView> from = QStringView(folder).split(u'/', Qt::SkipEmptyParts);
    // From "/a/d" to "/a/b/c" only "a" is shared: one ".." for "d", then "b/c", gives "../b/c".
    const auto [differs, left] = std::mismatch(to.begin(), to.end(), from.begin(), from.end());
    QString result;
    const auto append = [&](QStringView part) {
        if (!result.isEmpty()) result += u'/';
        result += part;
    };
    for (auto climb = left; climb != from.end(); climb++) append(u"..");
    for (auto part = differs; part != to.end(); part++) append(*part);
    return result;
}

QStringList ancestorPaths(const QString& path) {
    QStringList folders;
    // A leading slash would yield an empty first entry, so the path should be relative.
    for (qsizetype slash = path.indexOf(u'/'); slash >= 0; slash = path.indexOf(u'/', slash + 1)) folders += path.first(slash);
    return folders;
}

QString expandHome(const QString& path) {
    // "~name" is left as it is.
    if (path != u"~" && !path.startsWith(u"~/")) return path;
    return join(homeFolder(), path.sliced(1));
}

}  // namespace qorv
