/*
 * Explains a change that the lines themselves do not show. unseenChange first makes sure that the
 * marked lines read the same on both sides, then decodes both files and compares line endings,
 * encoding, byte-order mark and final line feed. sideWithoutEnd works on the raw bytes alone and
 * needs no hunks.
 */
#include "git/comparing/UnseenChange.h"

#include "diff/EditableText.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

namespace {

QString endingsOf(const EditableText& text) {
    if (text.crlf) return say("mixed", "混合");
    return text.format.newline == QLatin1String("\r\n") ? QStringLiteral("CR LF") : QStringLiteral("LF");
}

QString encodingOf(const TextFormat& format) {
    switch (format.encoding) {
        case Encoding::Utf8: return QStringLiteral("UTF-8");
        case Encoding::Utf16LE: return QStringLiteral("UTF-16 LE");
        case Encoding::Utf16BE: return QStringLiteral("UTF-16 BE");
        case Encoding::Gb18030: break;
    }
    return QStringLiteral("GB 18030");
}

}  // namespace

std::optional<Side> sideWithoutEnd(const QByteArray& left, const QByteArray& right) {
    const auto hasEnd = [](const QByteArray& text) {
        // In UTF-16 LE a line feed is followed by a zero byte, so the length 2 is given explicitly
        // to keep that byte in the view. In UTF-16 BE the last byte is the line feed itself, which
        // the first test finds.
        return text.endsWith('\n') || (isUTF16(text) && text.endsWith(QByteArrayView("\n\0", 2)));
    };
    if (left.isEmpty() || right.isEmpty() || hasEnd(left) == hasEnd(right)) return {};
    return hasEnd(left) ? Side::right : Side::left;
}

std::optional<QString> unseenChange(const QByteArray& left, const QByteArray& right, const QList<Hunk>& hunks,
                                    const QStringList& leftLines, const QStringList& rightLines) {
    const bool areEqual = std::ranges::all_of(hunks, [&](const Hunk& hunk) {
        const auto first = leftLines.cbegin() + hunk.leftStart, other = rightLines.cbegin() + hunk.rightStart;
        // The counts are compared first, since std::equal reads as many lines on the right as the
        // left hunk has.
        return hunk.leftCount == hunk.rightCount && std::equal(first, first + hunk.leftCount, other);
    });
    // all_of is true for an empty list, so the case without hunks needs its own test.
    if (hunks.isEmpty() || !areEqual) return {};
    const auto before = EditableText::decode(left), after = EditableText::decode(right);
    if (!before || !after) return {};
    const TextFormat &was = before->format, &is = after->format;
    QStringList changes;
    // A file without a line feed has no line ending to compare, and the format's value would tell
    // of a change that is not there.
    const bool hasBreaks = left.contains('\n') && right.contains('\n');
    if (hasBreaks && endingsOf(*before) != endingsOf(*after))
        changes += fill(say("Line endings: %1 → %2", "换行符：%1 → %2"), endingsOf(*before), endingsOf(*after));
    // Another encoding already explains the change, so the mark is compared only when the encoding
    // has stayed. "a\r\nb\r\n" against "a\nb" gives two notes: line endings CR LF → LF, and no
    // line feed at the end any more.
    if (was.encoding != is.encoding) changes += fill(say("Encoding: %1 → %2", "编码：%1 → %2"), encodingOf(was), encodingOf(is));
    else if (was.bom != is.bom)
        changes += is.bom ? say("Byte-order mark added", "增加了 BOM") : say("Byte-order mark removed", "去掉了 BOM");
    if (was.finalNewline != is.finalNewline)
        changes += is.finalNewline ? say("Line feed added at the end", "文件末尾增加了换行符")
                                   : say("No line feed at the end any more", "文件末尾不再有换行符");
    return changes.isEmpty() ? std::nullopt : std::optional(changes.join(QStringLiteral(" · ")));
}

}  // namespace qorv
