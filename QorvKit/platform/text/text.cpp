#include "platform/text/text.h"

#include <QRegularExpression>

#include <unicode/uchar.h>
#include <unicode/unorm2.h>
#include <unicode/ustring.h>

#include <atomic>

namespace qorv {

namespace {

template <class Condition>
QStringView trimWhile(QStringView text, Condition condition) {
    qsizetype from = 0, to = text.size();
    while (from < to && condition(text[from].unicode())) from++;
    while (to > from && condition(text[to - 1].unicode())) to--;
    return text.sliced(from, to - from);
}

template <class IsBreak>
QList<QStringView> cut(QStringView text, bool joinCrLf, IsBreak isBreak) {
    QList<QStringView> result;
    qsizetype from = 0;
    for (qsizetype i = 0; i < text.size(); i++) {
        const char16_t c = text[i].unicode();
        if (!isBreak(c)) continue;
        result.append(text.sliced(from, i - from));
        if (joinCrLf && c == '\r' && i + 1 < text.size() && text[i + 1] == u'\n') i++;
        from = i + 1;
    }
    result.append(text.sliced(from));
    return result;
}

QList<QStringView> cutAtLineFeeds(QStringView text) {
    QList<QStringView> result;
    qsizetype from = 0;
    for (qsizetype end; (end = text.indexOf(u'\n', from)) >= 0; from = end + 1) result.append(text.sliced(from, end - from));
    result.append(text.sliced(from));
    return result;
}

char16_t lowerAscii(char16_t c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; }

// One code point without its accents, width and case. Marks go, so their order after the decomposition does not matter.
void appendFolded(QString& folded, UChar32 c) {
    static const UNormalizer2* const decomposition = [] {
        UErrorCode status = U_ZERO_ERROR;
        return unorm2_getNFKDInstance(&status);
    }();
    UErrorCode status = U_ZERO_ERROR;
    UChar parts[32];
    int length = unorm2_getDecomposition(decomposition, c, parts, int(std::size(parts)), &status);
    if (length < 0 || U_FAILURE(status)) {
        length = 0;
        U16_APPEND_UNSAFE(parts, length, c);
    }
    for (int i = 0; i < length;) {
        UChar32 part;
        U16_NEXT(parts, i, length, part);
        if (U_GET_GC_MASK(part) & U_GC_M_MASK) continue;
        UChar one[2], lowered[8];
        int size = 0;
        U16_APPEND_UNSAFE(one, size, part);
        status = U_ZERO_ERROR;
        size = u_strFoldCase(lowered, int(std::size(lowered)), one, size, U_FOLD_CASE_DEFAULT, &status);
        folded.append(reinterpret_cast<const QChar*>(lowered), size);
    }
}

}  // namespace

QStringView trimBlanks(QStringView text) {
    return trimWhile(text, [](char32_t c) { return isBlank(c); });
}
QStringView trim(QStringView text) {
    return trimWhile(text, [](char32_t c) { return isWhite(c); });
}
QString trimmedText(QByteArrayView bytes) { return trim(decode(bytes)).toString(); }
QString dropLineEnd(QString text) {
    if (text.endsWith(u'\n')) text.chop(1);
    return text;
}

QList<QStringView> lines(QStringView text, Breaks breaks) {
    switch (breaks) {
        case Breaks::Lf: return cutAtLineFeeds(text);
        case Breaks::Text: return cut(text, true, [](char16_t c) { return c == '\n' || c == '\r'; });
        case Breaks::All: return cut(text, true, isLineBreak);
        case Breaks::Each: return cut(text, false, isLineBreak);
    }
    return {};
}

QList<QByteArrayView> byteLines(QByteArrayView bytes) {
    QList<QByteArrayView> result;
    qsizetype from = 0;
    for (qsizetype end; (end = bytes.indexOf('\n', from)) >= 0; from = end + 1) {
        result.append(bytes.sliced(from, end + 1 - from));
    }
    if (from < bytes.size()) result.append(bytes.sliced(from));
    return result;
}

QString lower(QStringView text) { return text.toString().toLower(); }
QString upper(QStringView text) { return text.toString().toUpper(); }

QString foldForSearch(QStringView text) {
    if (!containsNonASCII(text)) {
        QString folded(text.size(), Qt::Uninitialized);
        auto* const out = reinterpret_cast<char16_t*>(folded.data());
        const char16_t* const in = text.utf16();
        for (qsizetype i = 0; i < text.size(); i++) out[i] = lowerAscii(in[i]);
        return folded;
    }
    // What single units become, noted as they turn up: asking the tables of Unicode each time takes fifty times as long.
    static std::atomic<char16_t> known[0x10000];
    QString folded;
    folded.reserve(text.size());
    for (qsizetype i = 0; i < text.size();) {
        const char16_t unit = text[i].unicode();
        if (const char16_t one = known[unit].load(std::memory_order_relaxed)) {
            folded += QChar(one);
            i++;
            continue;
        }
        UChar32 c;
        U16_NEXT(text.utf16(), i, text.size(), c);
        const qsizetype before = folded.size();
        appendFolded(folded, c);
        const bool isSingle = c < 0x10000 && !U_IS_SURROGATE(c) && folded.size() == before + 1;
        if (isSingle) known[unit].store(folded.back().unicode(), std::memory_order_relaxed);
    }
    return folded;
}


QString quoteShell(QStringView text) { return u'\'' + text.toString().replace(u'\'', u"'\\''"_qs) + u'\''; }

QString maskPassword(const QString& text) {
    static const QRegularExpression password(u"(://[^/\\s:@]*:)[^/\\s]*@"_qs);
    // A name that stands alone may be a token: those are long, names of people are not.
    static const QRegularExpression token(u"://[^/\\s:@]{20,}@"_qs);
    return QString(text).replace(password, u"\\1•••@"_qs).replace(token, u"://•••@"_qs);
}

bool canBeTyped(QStringView text) {
    return std::none_of(text.begin(), text.end(), [](QChar c) { return isControl(c.unicode()); });
}

QString fillFrom(QStringView pattern, const QStringList& arguments) {
    QString result;
    result.reserve(pattern.size() + 32);
    for (qsizetype i = 0; i < pattern.size(); i++) {
        const int number = pattern[i] == u'%' && i + 1 < pattern.size() ? pattern[i + 1].unicode() - '0' : 0;
        if (number >= 1 && number <= std::min<qsizetype>(9, arguments.size())) {
            result += arguments[number - 1];
            i++;
        } else {
            result += pattern[i];
        }
    }
    return result;
}

}  // namespace qorv
