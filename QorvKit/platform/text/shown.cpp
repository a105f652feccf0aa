/*
 * Prepares foreign text for display: control characters become visible, signs that turn the
 * direction are replaced and long lines are cut. `shownLine` and `shownText` both hand their lines
 * to `appendLine`, which cuts first and then maps sign by sign through `shownSign`.
 */
#include "platform/text/shown.h"

#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

static constexpr qsizetype longestLine = 1000, longestText = 100'000;

static bool turnsText(QChar sign) {
    const char16_t unit = sign.unicode();
    // The embeddings and overrides of Unicode's bidirectional algorithm, and then its isolates.
    return (unit >= 0x202A && unit <= 0x202E) || (unit >= 0x2066 && unit <= 0x2069);
}

QString withoutTurns(const QString& text) {
    if (std::ranges::none_of(text, turnsText)) return text;
    QString shown = text;
    std::ranges::replace_if(shown, turnsText, QChar(QChar::ReplacementCharacter));
    return shown;
}

QChar shownSign(QChar sign) {
    const char16_t unit = sign.unicode();
    // The pictures stand in the same order as the control characters: 0x09 becomes U+2409. Delete
    // has its own picture, U+2421.
    if (unit < 0x20) return QChar(0x2400 + unit);
    if (unit == 0x7F) return QChar(0x2421);
    return turnsText(sign) || (unit > 0x7F && isControl(unit)) ? QChar(QChar::ReplacementCharacter) : sign;
}

// Nearly every line is shown as it is, and a history has hundreds of thousands.
static bool isPlain(QChar sign) {
    const char16_t unit = sign.unicode();
    // May hold only for signs that `appendLine` leaves unchanged, because `shownLine` then returns
    // the text without calling it. A tab merely takes the slower way.
    return (unit >= 0x20 && unit < 0x7F) || (unit >= 0xA0 && unit != 0x2028 && unit != 0x2029 && !turnsText(sign));
}

static void appendLine(QStringView line, QString& text) {
    const bool isCut = line.size() > longestLine;
    if (isCut) {
        // A character that spans the limit is left out whole: an emoji at units 999 and 1000 moves
        // the cut to 999. The 20 units more let the search see such a character without walking
        // through an endless line.
        const qsizetype end = characterStart(line.first(qMin(line.size(), longestLine + 20)), longestLine);
        line = line.first(end > 0 ? end : longestLine);        // a single letter may have a thousand accents
    }
    for (const QChar sign : line) text += sign == u'\t' ? sign : isLineBreak(sign.unicode()) ? QChar(u' ') : shownSign(sign);
    if (isCut) text += u'…';
}

QString shownLine(QByteArrayView utf8) {
    constexpr qsizetype longestSign = 4;
    // UTF-8 takes at most 4 bytes a character, so 4,004 bytes of valid text give at least 1,001
    // units: enough to notice that a line is too long without decoding all of it.
    const QString whole = decode(utf8.first(qMin(utf8.size(), longestSign * (longestLine + 1))));
    if (whole.size() <= longestLine && std::ranges::all_of(whole, isPlain)) return whole;
    QString line;
    appendLine(whole, line);
    return line;
}

QString shownText(QStringView text) {
    QString shown;
    while (true) {
        const qsizetype end = text.indexOf(u'\n');
        QStringView line = end < 0 ? text : text.first(end);
        if (line.endsWith(u'\r')) line.chop(1);
        appendLine(line, shown);
        if (end < 0) return shown;
        shown += u'\n';
        // Tested only after a complete line, so the result may exceed the limit by about one line.
        if (shown.size() >= longestText) return shown += u'…';
        text = text.sliced(end + 1);
    }
}

}  // namespace qorv
