#include "model/SpareCopy.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/hash.h"
#include "platform/text/text.h"

#include <QRandomGenerator>

namespace qorv {

namespace {

const QByteArray title = "Typed in Qorvel and not in its file yet. It comes back by itself.\n";
const QByteArray beforeTitle = "\n\n======== the file before ========\n", olderTitle = "was saving ", newerTitle = "saving ";
constexpr qint64 largest = 256 << 20;
constexpr qsizetype mostExpected = 8;

QString folder() { return join(dataFolder(), "Unsaved"); }

QString newName(const QString& path) {
    return join(folder(), lastName(path).left(60) + '-' + QString::number(QRandomGenerator::system()->generate64(), 36));
}

// In UTF-8, whatever the encoding of its file is.
QByteArray readable(const EditableText& text) {
    const TextFormat format{.newline = text.format.newline, .finalNewline = text.format.finalNewline};
    const auto bytes = EditableText::encode(text.lines, format, text.crlf);
    return bytes ? *bytes : text.lines.join('\n').toUtf8();
}

// The sizes come first, since a text may say anything.
QByteArray packed(const SpareText& text) {
    const QByteArray root = pathToBytes(text.root.projectKey()), path = pathToBytes(text.path), typed = readable(text.typed);
    QByteArray sizes;
    for (const qsizetype size : {root.size(), path.size(), typed.size(), text.before.size(), qsizetype(text.hasGivenWay)})
        sizes += QByteArray::number(size) + ' ';
    return title + sizes + '\n' + root + '\n' + path + "\n\n" + typed + beforeTitle + text.before + '\n';
}

std::optional<SpareCopy::Found> unpacked(const QByteArray& bytes) {
    qsizetype at = title.size();
    const auto next = [&](qsizetype size, const QByteArray& separator) {
        const QByteArray part = bytes.mid(at, size);
        at += size + separator.size();
        return part;
    };
    const auto sizes = next(bytes.indexOf('\n', at) - at, "\n").split(' ');
    if (!bytes.startsWith(title) || sizes.size() < 5) return {};
    const QByteArray root = next(sizes[0].toLongLong(), "\n"), path = next(sizes[1].toLongLong(), "\n\n");
    const QByteArray typed = next(sizes[2].toLongLong(), beforeTitle), before = next(sizes[3].toLongLong(), "\n");
    if (at > bytes.size()) return {};

    const auto asTyped = EditableText::decode(typed);
    EditableText text = asTyped ? *asTyped : EditableText{.lines = decode(typed).split('\n')};
    if (const auto old = EditableText::decode(before)) {
        text.format.encoding = old->format.encoding;
        text.format.bom = old->format.bom;
    }
    SpareCopy::Found found{
        .text = {Location::fromProjectKey(pathFromBytes(root)), pathFromBytes(path), text, before, sizes[4] == "1"}};
    for (const auto& line : bytes.sliced(at).split('\n')) {
        if (line.startsWith(olderTitle)) found.older.append(QByteArray::fromHex(line.sliced(olderTitle.size())));
        if (line.startsWith(newerTitle)) found.newer.append(QByteArray::fromHex(line.sliced(newerTitle.size())));
    }
    return found;
}

}  // namespace

SpareCopy::SpareCopy(const QString& path) : file(newName(path)) {}

bool SpareCopy::write(SpareText text) {
    text.typed.lines.detach();                     // otherwise the next key would copy all lines, since they are shared
    QByteArray bytes = packed(text);
    const std::lock_guard guard(writing);
    if (isOver || text.time < latest) return false;
    for (const auto& fingerprint : expected) bytes += olderTitle + fingerprint.toHex() + '\n';
    try {
        file.write(bytes);
        latest = text.time;
        return isWritten = true;
    } catch (const Error&) {
        return false;
    }
}

void SpareCopy::expect(const QByteArray& fingerprint) {
    const std::lock_guard guard(writing);
    expected.append(fingerprint);
    if (expected.size() > mostExpected) expected.removeFirst();
    if (isOver || !isWritten) return;
    try {
        file.append(newerTitle + fingerprint.toHex() + '\n');
    } catch (const Error&) {
        // At worst the next start tells of a conflict that is none.
    }
}

void SpareCopy::remove() {
    const std::lock_guard guard(writing);
    isOver = true;
    file.remove();
}

bool SpareCopy::Found::isIn(const QByteArray& file) const { return newer.contains(sha256Digest(file)); }

QList<SpareCopy::Found> SpareCopy::takeAbandoned() {
    QList<Found> all;
    for (HeldFile& file : HeldFile::takeAbandoned(folder())) {
        auto found = unpacked(files::read(file.path(), largest).bytes);
        if (!found) continue;
        if (const Location place = found->text.root.child(found->text.path); !place.isRemote()) {
            const QByteArray now = files::read(place.path(), largest).bytes;
            if (found->isIn(now)) {
                file.remove();
                continue;
            }
            if (found->older.contains(sha256Digest(now))) found->text.before = now;
        }
        found->copy = std::shared_ptr<SpareCopy>(new SpareCopy(std::move(file)));
        all.append(*found);
    }
    return all;
}

}  // namespace qorv
