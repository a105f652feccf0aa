/*
 * Turns the bytes of a file into lines and back, edits those lines and keeps the hunks of a
 * comparison in step with the edits. For editing, decode accepts a file only if encode gives back
 * the same bytes; for display, decodeString and decodeLines take the same strict path first and
 * then fall back to a tolerant reading. replace changes the lines in place and reports which of
 * them differ, in the form of a LineEdit as adjustHunks takes it, so hunks can follow an edit
 * without a new comparison. The remaining functions measure indentation, columns and words for the
 * editor.
 */
#include "diff/EditableText.h"

#include "diff/WordRuns.h"
#include "diff/splice.h"
#include "platform/text/text.h"

#include <QStringDecoder>

#include <algorithm>

namespace qorv {

namespace {

struct Mark {
    QByteArray bytes;
    Encoding encoding;
};

const QList<Mark>& byteOrderMarks() {
    static const QList<Mark> marks = {{"\xEF\xBB\xBF", Encoding::Utf8},
                                      {"\xFF\xFE", Encoding::Utf16LE},
                                      {"\xFE\xFF", Encoding::Utf16BE}};
    return marks;
}

// The pointer leads into a static list, so it stays valid after the call.
const Mark* markOf(const QByteArray& bytes) {
    for (const Mark& mark : byteOrderMarks())
        if (bytes.startsWith(mark.bytes)) return &mark;
    return nullptr;
}

QByteArray markFor(Encoding encoding) {
    for (const Mark& mark : byteOrderMarks())
        if (mark.encoding == encoding) return mark.bytes;
    return {};
}

struct Decoded {
    QString text;
    Encoding encoding;
    bool bom;
};

// Nearly every text in a European encoding is valid GB18030 too. But what it would then say consists of rare characters, while
// most of a Chinese text are the 3,755 common ones, letters and punctuation.
bool readsLikeChinese(QByteArrayView bytes) {
    qsizetype common = 0, rare = 0;
    for (qsizetype at = 0; at < bytes.size(); at++) {
        const uchar first = uchar(bytes[at]);
        if (first < 0x80) continue;
        const uchar second = ++at < bytes.size() ? uchar(bytes[at]) : 0;
        // The pair D6 D0 counts as common. An E9 before a space, as in a Latin-1 "café ", counts
        // as rare, since the second byte is below A1.
        const bool isCommon = second >= 0xA1 && ((first >= 0xA1 && first <= 0xA9) || (first >= 0xB0 && first <= 0xD7));
        // A digit as second byte marks a sequence of four bytes, which counts for neither side.
        // Two more are skipped here and the loop steps over the last.
        if (second < '0' || second > '9') ++(isCommon ? common : rare);
        else at += 2;                              // one of four bytes
    }
    return common >= rare;
}

// The order matters. A byte order mark settles the encoding, and if the rest does not fit it,
// nothing else is tried. UTF-8 comes next because its rules are strict; GB18030 accepts so much
// that it is tried last, and only when the bytes read like Chinese.
std::optional<Decoded> decodeStrictly(const QByteArray& bytes) {
    if (const Mark* mark = markOf(bytes)) {
        auto text = decode(QByteArrayView(bytes).sliced(mark->bytes.size()), mark->encoding);
        if (!text) return {};
        return Decoded{std::move(*text), mark->encoding, true};
    }
    if (auto text = decode(bytes, Encoding::Utf8)) return Decoded{std::move(*text), Encoding::Utf8, false};
    if (!readsLikeChinese(bytes)) return {};
    if (auto text = decode(bytes, Encoding::Gb18030)) return Decoded{std::move(*text), Encoding::Gb18030, false};
    return {};
}

// Cut off, or written on in another encoding, as a shell does that appends to such a file.
QString decodeDamagedUTF16(const QByteArray& bytes) {
    // The bytes go in with their mark, since this converter learns the byte order from it.
    QStringDecoder decoder(QStringConverter::Utf16, QStringConverter::Flag::Stateless);
    const QString text = decoder(bytes);
    return QString::fromStdU32String(text.toStdU32String());       // exchanges halves of pairs that stand alone
}

// Serves only to reserve memory; a wrong guess changes no result.
constexpr qsizetype typicalLineLength = 32;

bool isASCII(QByteArrayView bytes) {
    char all = 0;
    for (const char byte : bytes) all |= byte;     // many at once
    return !(all & 0x80);
}

// Decoded text, or bytes that are plain ASCII.
QString asString(QStringView text) { return text.toString(); }
QString asString(QByteArrayView ascii) { return QString::fromLatin1(ascii); }

// Hands on each line without the CR and LF at its end, and whether they were there. An empty text has none.
template <class View>
void eachLine(View text, const auto& take) {
    // A line feed at the very end leaves an empty rest and so adds no further line: "a\n" gives
    // one line, "a\n\nb" gives three.
    while (!text.isEmpty()) {
        const qsizetype feed = text.indexOf(u'\n');
        const View line = feed < 0 ? text : text.first(feed);
        const bool hasReturn = !line.isEmpty() && line.back() == u'\r';
        take(asString(line.chopped(hasReturn)), hasReturn, feed >= 0);
        text = feed < 0 ? View() : text.sliced(feed + 1);
    }
}

template <class View>
QStringList split(View text) {
    QStringList lines;
    lines.reserve(text.size() / typicalLineLength + 1);
    eachLine(text, [&](QString line, bool, bool) { lines.append(std::move(line)); });
    return lines;
}

// None: it has a CR that ends no line, which editing would lose or double.
template <class View>
std::optional<EditableText> cut(View text) {
    EditableText result;
    result.lines.reserve(text.size() / typicalLineLength + 1);
    QList<bool> flags;
    flags.reserve(text.size() / typicalLineLength + 1);
    qsizetype breaks = 0, crlfCount = 0;
    eachLine(text, [&](QString line, bool hasReturn, bool hasFeed) {
        result.lines.append(std::move(line));
        flags.append(hasReturn && hasFeed);
        breaks += hasFeed;
        crlfCount += flags.last();
    });
    // Counts every CR against those that stand before a line feed. "a\rb" has one CR and no such
    // pair, so it is refused.
    if (std::count(text.begin(), text.end(), u'\r') != crlfCount) return {};
    // Only the last line can lack a line feed, so equal counts mean that the text ends with one.
    result.format.finalNewline = breaks > 0 && breaks == flags.size();
    if (flags.isEmpty()) {                         // somewhere to write
        result.lines.append(QString());
        flags.append(false);
    }
    // The more frequent ending becomes the one for new lines; on a tie the format keeps its
    // default.
    if (crlfCount > breaks - crlfCount) result.format.newline = QStringLiteral("\r\n");
    // Flags are kept only for mixed endings. With 2 CRLF in 3 breaks the newline is CRLF and the
    // flags still tell which line differs; a uniform text needs the newline alone.
    if (crlfCount > 0 && crlfCount < breaks) result.crlf = std::move(flags);
    return result;
}

}  // namespace

std::optional<EditableText> EditableText::decode(const QByteArray& bytes) {
    if (isASCII(bytes)) return cut(QByteArrayView(bytes));          // reads the same in every encoding, and comes back as it was
    const auto decoded = decodeStrictly(bytes);
    auto result = decoded ? cut(QStringView(decoded->text)) : std::nullopt;
    if (!result) return {};
    result->format.encoding = decoded->encoding;
    result->format.bom = decoded->bom;
    // Decoders may read two byte sequences as the same character: only what comes back as it was may be edited.
    if (encode(result->lines, result->format, result->crlf) != bytes) return {};
    return result;
}

std::optional<QByteArray> EditableText::encode(const QStringList& lines, const TextFormat& format,
                                               const std::optional<QList<bool>>& crlf) {
    qsizetype length = 0;
    for (const QString& line : lines) length += line.size() + 2;
    QString text;
    text.reserve(length);
    for (qsizetype i = 0; i < lines.size(); ++i) {
        text += lines[i];
        // Without a final newline the last line gets no ending, whatever its flag says. This also
        // turns the single empty line made for an empty file back into no bytes.
        if (i == lines.size() - 1 && !format.finalNewline) break;
        // Lines beyond the end of the flags take the format's newline.
        if (crlf && i < crlf->size())
            text += crlf->at(i) ? QStringLiteral("\r\n") : QStringLiteral("\n");
        else
            text += format.newline;
    }
    auto bytes = qorv::encode(text, format.encoding);
    // The mark was cut off before decoding and is not part of the lines, so it has to be put back.
    if (bytes && format.bom) bytes->prepend(markFor(format.encoding));
    return bytes;
}

// Unlike decode it always gives a text: a mark still decides how damaged bytes are read, and
// without one the choice is between UTF-8 and Latin-1.
QString EditableText::decodeString(const QByteArray& bytes) {
    if (auto decoded = decodeStrictly(bytes)) return decoded->text;
    const Mark* mark = markOf(bytes);
    if (mark && mark->encoding == Encoding::Utf8) return qorv::decode(QByteArrayView(bytes).sliced(mark->bytes.size()));
    if (mark) return decodeDamagedUTF16(bytes);
    // A damaged text in UTF-8 still has more whole characters than broken ones.
    QString text = qorv::decode(bytes);
    const auto broken = text.count(QChar::ReplacementCharacter);
    // The replacement character is itself above 0x80, so it has to be taken off again. A lone
    // Latin-1 "é" gives 0 whole against 1 broken and is read as Latin-1; a tie stays UTF-8.
    const auto whole = std::ranges::count_if(text, [](QChar c) { return c.unicode() >= 0x80; }) - broken;
    return whole >= broken ? text : QString::fromLatin1(bytes);
}

QStringList EditableText::decodeLines(const QByteArray& bytes) {
    if (isASCII(bytes)) return split(QByteArrayView(bytes));
    const QString text = decodeString(bytes);
    return split(QStringView(text));
}

// A line before the first gives the start, a line after the last gives the end of the text;
// otherwise only the column is moved.
LinePosition EditableText::clampPosition(LinePosition position, const QStringList& lines) {
    if (position.line < 0 || lines.isEmpty()) return {};
    if (position.line >= lines.size()) return {int(lines.size()) - 1, int(lines.last().size())};
    return {position.line, std::clamp(position.column, 0, int(lines[position.line].size()))};
}

QString EditableText::textBetween(const QStringList& lines, LinePosition from, LinePosition to) {
    if (lines.isEmpty()) return {};
    if (to < from) std::swap(from, to);
    from = clampPosition(from, lines);
    to = clampPosition(to, lines);
    if (from.line == to.line) return lines[from.line].mid(from.column, to.column - from.column);

    qsizetype length = to.column;
    for (int i = from.line; i < to.line; ++i) length += lines[i].size() + 1;
    QString result;
    result.reserve(length);
    result += QStringView(lines[from.line]).sliced(from.column);
    for (int i = from.line + 1; i < to.line; ++i) result += u'\n' + lines[i];
    result += u'\n' + lines[to.line].first(to.column);
    return result;
}

// As nearly every key does it.
static Replacement replaceInLine(QStringList& lines, LinePosition from, int end, const QString& text) {
    QString& line = lines[from.line];
    const int length = end - from.column;
    // If the text is already there, the line is left alone and the edit reported is empty, which
    // adjustHunks returns from at once.
    const bool isSame = QStringView(line).sliced(from.column, length) == text;
    if (!isSame) line.replace(from.column, length, text);
    return {{from.line, from.column + int(text.size())},
            {from.line, 1, 1},
            isSame ? LineEdit{from.line + 1, 0, 0} : LineEdit{from.line, 1, 1}};
}

Replacement EditableText::replace(QStringList& lines, LinePosition from, LinePosition to, const QString& text) {
    if (lines.isEmpty()) lines.append(QString());
    if (to < from) std::swap(from, to);
    from = clampPosition(from, lines);
    to = clampPosition(to, lines);
    if (from.line == to.line && !text.contains(u'\n') && !text.contains(u'\r'))
        return replaceInLine(lines, from, to.column, text);

    QStringList fresh;
    for (QStringView part : qorv::lines(text, Breaks::Text)) fresh.append(part.toString());
    // Has to be taken before the rest of the last line is appended. Replacing from column 2 of
    // "abcd" to column 1 of "efgh" by "X" gives "abXfgh" with the end at 1 + 2 = 3; with several
    // parts the last one starts at column 0.
    int endColumn = int(fresh.last().size()) + (fresh.size() == 1 ? from.column : 0);
    fresh.first().prepend(QStringView(lines[from.line]).first(from.column));
    fresh.last().append(QStringView(lines[to.line]).sliced(to.column));

    // Copied before the splice overwrites these lines, as the comparison below needs them.
    QStringList old = lines.mid(from.line, to.line - from.line + 1);
    splice(lines, from.line, old.size(), fresh);

    int removed = int(old.size()), inserted = int(fresh.size()), shorter = std::min(removed, inserted);
    // Equal lines at both ends are left out of the edit. A line break typed at the end of "a"
    // turns it into "a" and an empty line, so only one inserted line is reported. The limit
    // `shorter - before` keeps a line from being counted at both ends.
    int before = 0, after = 0;
    while (before < shorter && old[before] == fresh[before]) ++before;
    while (after < shorter - before && old[removed - 1 - after] == fresh[inserted - 1 - after]) ++after;
    return {{from.line + inserted - 1, endColumn},
            {from.line, removed, inserted},
            {from.line + before, removed - before - after, inserted - before - after}};
}

// Expects the hunks in order and without overlap, with right lines numbered as before the edit.
// All hunks touched become one, and those behind it move by the growth.
QList<Hunk> EditableText::adjustHunks(QList<Hunk> hunks, const LineEdit& edit) {
    if (edit.removed <= 0 && edit.inserted <= 0) return hunks;
    const int start = edit.start, end = edit.start + edit.removed, growth = edit.inserted - edit.removed;

    const auto touches = [&](const Hunk& hunk) {
        int from = hunk.rightStart, to = hunk.rightEnd();
        if (hunk.rightCount > 0 && edit.removed > 0) return from < end && start < to;
        // An insertion touches a hunk only strictly inside it. At its edge the two stay apart here
        // and may be joined further down.
        if (hunk.rightCount > 0) return from < start && start < to;
        if (edit.removed > 0) return start < from && from < end;
        return from == start;
    };
    // Those touched lie between those before the edit and those after it.
    const auto isBefore = [&](const Hunk& hunk) { return !touches(hunk) && start >= hunk.rightEnd(); };
    auto first = std::ranges::partition_point(hunks, isBefore);
    auto after = std::find_if_not(first, hunks.end(), touches);
    const Hunk* before = first == hunks.begin() ? nullptr : &first[-1];
    const bool touchesAny = first != after;

    // Unchanged lines keep the distance the previous hunk left behind: if that ends at left 5 and
    // right 6, an edit at right 10 begins at left 9.
    Hunk merged{.leftStart = before ? start + before->leftEnd() - before->rightEnd() : start,
                .leftCount = edit.removed, .rightStart = start, .rightCount = edit.inserted};
    if (touchesAny) {
        const Hunk& last = after[-1];
        if (start >= first->rightStart) merged.leftStart = first->leftStart;
        merged.rightStart = std::min(start, first->rightStart);
        merged.rightCount = std::max(end, last.rightEnd()) - merged.rightStart + growth;
        // Adds the unchanged lines the edit removes behind the last hunk. With a hunk of left 4, 1
        // line, and right 4, 2 lines, replacing right 5 to 7 by one line gives 5 + 2 - 4 = 3 left
        // lines and 8 - 4 - 2 = 2 right ones.
        merged.leftCount = last.leftEnd() + std::max(0, end - last.rightEnd()) - merged.leftStart;
    }
    merged.leftCount = std::max(0, merged.leftCount);
    merged.rightCount = std::max(0, merged.rightCount);

    // Has to come before the hunk behind is compared with `merged`, which already counts in the
    // new numbering.
    for (auto hunk = after; growth && hunk != hunks.end(); ++hunk) hunk->rightStart += growth;
    // Happens when inserted lines are deleted again: the change is gone, and so is its hunk.
    if (merged.leftCount == 0 && merged.rightCount == 0) {
        hunks.erase(first, after);
        return hunks;
    }
    // Line after line typed at one place is one change. But what is known of words in the others stays.
    const auto isOneChange = [](const Hunk& one, const Hunk& next) {
        const bool knowsWords = !one.leftInline.isEmpty() || !one.rightInline.isEmpty() ||
                                !next.leftInline.isEmpty() || !next.rightInline.isEmpty();
        return one.leftEnd() == next.leftStart && one.rightEnd() == next.rightStart && !knowsWords;
    };
    if (before && isOneChange(*before, merged)) {
        merged = {before->leftStart, before->leftCount + merged.leftCount,
                  before->rightStart, before->rightCount + merged.rightCount};
        // The previous hunk is now part of `merged`, so the splice must replace it too.
        --first;
    }
    if (after != hunks.end() && isOneChange(merged, *after)) {
        merged.leftCount += after->leftCount;
        merged.rightCount += after->rightCount;
        ++after;
    }
    splice(hunks, first - hunks.begin(), after - first, QList<Hunk>{merged});
    return hunks;
}

QString EditableText::indentUnit(const QStringList& lines) {
    constexpr qsizetype looked = 4000;
    constexpr int steps[] = {2, 3, 4, 8};
    int votes[std::size(steps)] = {};
    int tabbed = 0, spaced = 0, previous = 0;
    for (qsizetype i = 0; i < std::min(looked, lines.size()); ++i) {
        const QString& line = lines[i];
        if (line.startsWith(u'\t')) {
            ++tabbed;
            continue;
        }
        int indent = int(std::find_if(line.begin(), line.end(), [](QChar c) { return c != u' '; }) - line.begin());
        if (indent == line.size()) continue;       // empty or only spaces
        if (indent > 0) ++spaced;
        // Only steps inward vote, since a step outward may close several levels at once. Indents
        // of 0, 4, 8 and 4 give two votes for 4.
        for (size_t k = 0; k < std::size(steps); ++k) votes[k] += indent - previous == steps[k];
        previous = indent;
    }
    if (tabbed > spaced) return QStringLiteral("\t");
    const int* most = std::max_element(std::begin(votes), std::end(votes));
    // On a tie max_element gives the first, so the smaller step wins; without any vote it is 4
    // spaces.
    return QString(*most > 0 ? steps[most - votes] : 4, u' ');
}

// Tabs reach to the next multiple of 4: in "a\tb" the column 2 is shown at 4, as the tab fills 3
// places.
int EditableText::displayColumn(const QString& line, int column) {
    int result = 0;
    for (QChar c : QStringView(line).first(std::clamp<qsizetype>(column, 0, line.size())))
        result += c == u'\t' ? 4 - result % 4 : 1;
    return result;
}

int wordBoundary(const QString& line, int from, bool forward) {
    const int length = int(line.size()), step = forward ? 1 : -1;
    int at = std::clamp(from, 0, length);
    const auto ended = [&] { return forward ? at >= length : at <= 0; };
    // The index of the character about to be passed, which going backward is the one before `at`.
    // At the end of the way there is none, so `ended` has to be asked first.
    const auto next = [&] { return forward ? at : at - 1; };
    while (!ended() && wordClassOf(line[next()]) == WordClass::Blank) at += step;
    if (ended()) return at;
    const Range word = wordRunAt(line, next());
    return forward ? word.to : word.from;
}

// Gives the whole line if it holds nothing but spaces and tabs.
QString leadingIndentation(const QString& line) {
    auto end = std::find_if(line.begin(), line.end(), [](QChar c) { return c != u' ' && c != u'\t'; });
    return line.first(end - line.begin());
}

}  // namespace qorv
