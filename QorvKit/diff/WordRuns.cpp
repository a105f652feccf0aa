#include "diff/WordRuns.h"

#include <unicode/ubrk.h>

#include <algorithm>
#include <memory>

namespace qorv {

namespace {

// The dictionary lacks many words of our trade, 链接 among them, and leaves their signs alone. Side by side they are one word,
// but for those that are words by themselves.
bool isPartOfWord(QStringView piece) {
    const bool isIdeograph = piece.size() == 1 && piece[0] >= QChar(0x3400) && piece[0] <= QChar(0x9FFF);
    return isIdeograph && !QStringView(u"的了是在和与或也都就还又已会把被很不没有我你他她它这那吗呢吧").contains(piece[0]);
}

// Only of a run: in a whole line it would join "don't" and "a.b".
Range wordInRun(QStringView run, int column) {
    struct Close {
        void operator()(UBreakIterator* iterator) const { ubrk_close(iterator); }
    };
    thread_local const std::unique_ptr<UBreakIterator, Close> words = [] {
        UErrorCode status = U_ZERO_ERROR;
        return std::unique_ptr<UBreakIterator, Close>(ubrk_open(UBRK_WORD, "", nullptr, 0, &status));
    }();
    const int size = int(run.size());
    UErrorCode status = U_ZERO_ERROR;
    if (words) ubrk_setText(words.get(), run.utf16(), size, &status);
    if (!words || U_FAILURE(status)) return {0, size};
    const auto isPart = [run](int from, int to) { return isPartOfWord(run.sliced(from, to - from)); };
    int end = ubrk_following(words.get(), column), start = ubrk_previous(words.get());
    if (start == UBRK_DONE || end == UBRK_DONE) return {0, size};
    if (!isPart(start, end)) return {start, end};
    for (int at; (at = ubrk_previous(words.get())) != UBRK_DONE && isPart(at, start);) start = at;
    ubrk_following(words.get(), end - 1);
    for (int at; (at = ubrk_next(words.get())) != UBRK_DONE && isPart(end, at);) end = at;
    return {start, end};
}

}  // namespace

WordClass wordClassOf(QChar c) {
    const char16_t unit = c.unicode();
    if (unit >= 0x80) return c.isSpace() ? WordClass::Blank : c.isPunct() ? WordClass::Other : WordClass::Word;
    if (unit == ' ' || unit == '\t') return WordClass::Blank;
    return unit == '_' || c.isLetterOrNumber() ? WordClass::Word : WordClass::Other;
}

Range wordRunAt(const QString& line, int column) {
    if (line.isEmpty()) return {};
    column = std::clamp(column, 0, int(line.size()) - 1);
    const WordClass kind = wordClassOf(line[column]);
    Range run{column, column + 1};
    while (run.from > 0 && wordClassOf(line[run.from - 1]) == kind) --run.from;
    while (run.to < line.size() && wordClassOf(line[run.to]) == kind) ++run.to;
    const QStringView text = QStringView(line).sliced(run.from, run.length());
    if (kind != WordClass::Word || std::ranges::all_of(text, [](QChar c) { return c.unicode() < 0x80; })) return run;
    const Range word = wordInRun(text, column - run.from);
    return {run.from + word.from, run.from + word.to};
}

}  // namespace qorv
