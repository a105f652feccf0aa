// What a character is: properties by code point, and what a reader takes for one character.

#include "platform/text/text.h"

#include <unicode/ubrk.h>
#include <unicode/uchar.h>

namespace qorv {

bool isLineBreak(char32_t c) { return (c >= 0x0A && c <= 0x0D) || c == 0x85 || c == 0x2028 || c == 0x2029; }
bool isBlank(char32_t c) {
    if (c < 0x80) return c == ' ' || c == '\t';
    return u_charType(UChar32(c)) == U_SPACE_SEPARATOR;
}
bool isWhite(char32_t c) { return isBlank(c) || isLineBreak(c); }
bool isControl(char32_t c) { return c < 0x20 || (c >= 0x7F && c <= 0x9F); }
bool isAlphabetic(char32_t c) { return u_isUAlphabetic(UChar32(c)); }
QChar::Category category(char32_t c) { return QChar::category(c); }

int columnWidth(QStringView text) {
    // The two halves of a surrogate pair count one each.
    const auto isWideUnit = [](QChar c) { return c.unicode() >= 0x800 && !c.isSurrogate(); };
    int columns = int(text.size());
    bool hasTabs = false;
    for (const QChar c : text) {                   // many at once, since nothing depends on the one before
        columns += isWideUnit(c);
        hasTabs |= c == u'\t';
    }
    if (!hasTabs) return columns;
    columns = 0;
    for (const QChar c : text) columns += c == u'\t' ? 4 - columns % 4 : 1 + isWideUnit(c);
    return columns;
}

bool containsNonASCII(QStringView text) {
    char16_t all = 0;
    for (const QChar c : text) all |= c.unicode();
    return all >= 0x80;
}

namespace {

// Most units join neither what is before nor what comes after them, so that there is a boundary between any two of them.
bool standsAlone(QChar unit) {
    const char16_t c = unit.unicode();
    if (c < 0x300) return c != '\r';
    if (unit.isSurrogate()) return false;
    return u_getIntPropertyValue(c, UCHAR_GRAPHEME_CLUSTER_BREAK) == U_GCB_OTHER &&
           !u_hasBinaryProperty(c, UCHAR_EXTENDED_PICTOGRAPHIC);
}

// ICU's rules answer the rest, since QTextBoundaryFinder takes flags apart that follow a joined emoji. A thread has one set of
// rules, so that one walk must end before the next begins.
class Walk {
   public:
    explicit Walk(QStringView text) : text(text) {}

    qsizetype start(qsizetype at) {
        if (at <= 0 || isCertain(at)) return std::max<qsizetype>(at, 0);
        return at >= text.size() ? text.size() : ubrk_preceding(rules(), int(end(at)));
    }
    qsizetype end(qsizetype at) {
        if (at >= text.size() || isCertain(at + 1)) return std::min(at + 1, text.size());
        return ubrk_following(rules(), int(std::max<qsizetype>(at, 0)));
    }

   private:
    bool isCertain(qsizetype boundary) const {
        return boundary > 0 && boundary < text.size() && standsAlone(text[boundary - 1]) && standsAlone(text[boundary]);
    }

    UBreakIterator* rules() {
        struct Close {
            void operator()(UBreakIterator* rules) const { ubrk_close(rules); }
        };
        UErrorCode status = U_ZERO_ERROR;
        thread_local const std::unique_ptr<UBreakIterator, Close> shared(ubrk_open(UBRK_CHARACTER, "en", nullptr, 0, &status));
        if (!std::exchange(begun, true)) ubrk_setText(shared.get(), text.utf16(), int(text.size()), &status);
        return shared.get();
    }

    QStringView text;
    bool begun = false;
};

}  // namespace

qsizetype characterStart(QStringView text, qsizetype position) { return Walk(text).start(position); }
qsizetype characterEnd(QStringView text, qsizetype position) { return Walk(text).end(position); }

std::vector<TextRange> characters(QStringView text) {
    std::vector<TextRange> result;
    result.reserve(size_t(text.size()));
    Walk walk(text);
    for (qsizetype at = 0; at < text.size();) {
        const qsizetype end = walk.end(at);
        result.push_back({at, end - at});
        at = end;
    }
    return result;
}

qsizetype countCharacters(QStringView text) {
    qsizetype count = 0;
    Walk walk(text);
    for (qsizetype at = 0; at < text.size(); at = walk.end(at)) count++;
    return count;
}

QString firstCharacters(QStringView text, qsizetype count) {
    qsizetype end = 0;
    Walk walk(text);
    for (; count > 0 && end < text.size(); count--) end = walk.end(end);
    return text.first(end).toString();
}

QString lastCharacters(QStringView text, qsizetype count) {
    qsizetype start = text.size();
    Walk walk(text);
    for (; count > 0 && start > 0; count--) start = walk.start(start - 1);
    return text.sliced(start).toString();
}

}  // namespace qorv
