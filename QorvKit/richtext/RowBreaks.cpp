/*
 * Measures where the characters of a text stand and cuts the text into rows that fit a width.
 * addPlaces appends sums where summedPlaces gives them, and otherwise goes word by word through a
 * cache of each thread. rowBreaks and widestWord then work on the text and these places without
 * shaping anything. Both use one index for text and places, so the list needs one value more than
 * the text has characters.
 */
#include "richtext/RowBreaks.h"

#include "platform/tasks/perthread.h"
#include "platform/text/text.h"

#include <QCache>
#include <QTextBoundaryFinder>

#include <algorithm>

namespace qorv {

namespace {

constexpr Shaping asMeasured{.tabs = 4, .ligatures = false};

// Words whose characters depend on each other, with their places. A text repeats them all the time.
struct WordKey {
    QString word;
    Font font;
    bool operator==(const WordKey&) const = default;
};
// Takes size and weight of the font. Fonts that differ elsewhere share a hash and are told apart
// by comparing whole keys.
size_t qHash(const WordKey& key, size_t seed = 0) { return qHashMulti(seed, key.word, key.font.size, int(key.font.weight)); }

struct KnownWords {
    QCache<WordKey, std::vector<double>> places{20000};
};

std::vector<double> shapedPlaces(QStringView word, const Font& font) {
    const TextLine line(word, font, {}, asMeasured);
    std::vector<double> places{0};
    for (qsizetype i = 1; i <= word.size(); ++i) {
        const double reached = i == word.size() ? line.width() : std::abs(line.x(i) - line.x(0));
        // Places must not fall from one character to the next, since addRows searches them by
        // halving.
        places.push_back(std::clamp(reached, places.back(), std::max(places.back(), line.width())));
    }
    return places;
}

void addWord(std::vector<double>& places, QStringView word, const Font& font) {
    auto& known = perThread<KnownWords>().places;
    // Borrows the letters, so a lookup copies nothing. The key gets its own string before it is
    // inserted, because the cache outlives the text.
    WordKey key{QString::fromRawData(word.data(), word.size()), font};
    const std::vector<double>* found = known.object(key);
    std::vector<double> made;
    if (!found) {
        const auto summed = summedPlaces(word, font, asMeasured);
        made = summed ? *summed : shapedPlaces(word, font);
        found = &made;
    }
    const double start = places.back();
    for (size_t i = 1; i < found->size(); ++i) places.push_back(start + (*found)[i]);
    if (found == &made && word.size() < 64) {
        key.word = word.toString();
        known.insert(key, new std::vector(std::move(made)));
    }
}

constexpr int window = 64;

bool isPlain(QChar c) { return (c >= u'a' && c <= u'z') || (c >= u'A' && c <= u'Z') || (c >= u'0' && c <= u'9'); }

// The last place up to `limit` where Unicode allows a break; `from` when there is none. Looks back in steps, since to look at
// all of a long text would take too long.
int lastBreak(QStringView text, int from, int limit) {
    int end = limit;
    while (end > from && isPlain(text[end - 1]) && isPlain(text[end])) --end;
    // Behind a space and before a plain letter or digit a break is certain, which spares the
    // slower finder.
    if (end == from || (text[end - 1] == u' ' && isPlain(text[end]))) return end;
    for (int reached = end; reached > from;) {
        const int start = std::max(from, reached - window), context = std::max(from, start - 8);
        const int behind = std::min(int(text.size()), reached + 8);
        QTextBoundaryFinder finder(QTextBoundaryFinder::Line, text.sliced(context, behind - context));
        finder.setPosition(reached - context);
        if (!finder.isAtBoundary()) finder.toPreviousBoundary();
        const int found = context + int(finder.position());
        // A break at `start` or before it is left to the next step, which sees more of the text in
        // front of it.
        if (found > start) return found;
        reached = start;
    }
    return from;
}

// A character stays whole, however long it is.
int characterEdge(QStringView text, int from, int limit) {
    const int context = std::max(from, limit - window);
    const QStringView around = text.sliced(context, std::min(int(text.size()), limit + window) - context);
    const int edge = context + int(characterStart(around, limit - context));
    if (edge > from) return edge;
    // Goes forward when nothing fits, so that a row takes at least one character and addRows moves
    // on.
    return from + int(characterEnd(text.sliced(from, std::min(int(text.size()) - from, 4 * window)), 0));
}

// A text without line breaks, but for one at its end.
void addRows(std::vector<Range>& rows, QStringView text, int from, const std::vector<double>& places, double room) {
    const int length = int(text.size());
    while (places[length] - places[from] > room + 0.01) {
        // With places 0, 10, 20, 30 and room for 25, the first place beyond 25.01 is 30 at index
        // 3, so `end` becomes 2 and two characters fit. The loop condition makes sure that such a
        // place exists at `length` or before, so text[end] can be read.
        const auto beyond = std::upper_bound(places.begin() + from, places.end(), places[from] + room + 0.01);
        int end = std::max(from, int(beyond - places.begin()) - 1);
        const int fitting = end;
        while (end < length && (isBlank(text[end].unicode()) || text[end] == rowEndMark)) ++end;
        if (end == length) break;
        if (end == fitting || end == from) {
            end = lastBreak(text, from, fitting);
            if (end == from) end = characterEdge(text, from, fitting);
        }
        rows.push_back({from, end});
        from = end;
        if (from == length) return;
    }
    rows.push_back({from, length});
}

}  // namespace

void addPlaces(std::vector<double>& places, QStringView text, const Font& font) {
    if (places.empty()) places.push_back(0);
    if (auto summed = summedPlaces(text, font, asMeasured)) {
        if (places.capacity() < summed->size() && places.size() == 1 && places.front() == 0) return places.swap(*summed);
        const double start = places.back();
        for (size_t i = 1; i < summed->size(); ++i) places.push_back(start + (*summed)[i]);
        return;
    }
    for (qsizetype at = 0; at < text.size();) {
        const qsizetype space = text.indexOf(u' ', at), end = space < 0 ? text.size() : space + 1;
        addWord(places, text.sliced(at, end - at), font);
        at = end;
    }
}

std::vector<Range> rowBreaks(QStringView text, const std::vector<double>& places, double room) {
    std::vector<Range> rows;
    // A mark at the very end leaves an empty row behind it: "a" and a mark give the rows 0 to 2
    // and 2 to 2.
    for (int from = 0;;) {
        const auto mark = int(text.indexOf(rowEndMark, from));
        addRows(rows, mark < 0 ? text : text.first(mark + 1), from, places, room);
        if (mark < 0) return rows;
        from = mark + 1;
    }
}

double widestWord(QStringView text, const std::vector<double>& places) {
    double widest = 0;
    const QString spaced = u' ' + text.toString(); // Qt parts "1,234" where nothing stands before it
    QTextBoundaryFinder finder(QTextBoundaryFinder::Line, spaced);
    finder.setPosition(1);
    // Indices in `spaced` are one ahead of `places`. For "ab cd" the first word goes from 1 to 4,
    // loses its blank and is measured as places[2] - places[0].
    for (qsizetype from = 1, next = finder.toNextBoundary(); next > from; from = next, next = finder.toNextBoundary()) {
        qsizetype end = next;
        while (end > from && isBlank(spaced[end - 1].unicode())) --end;
        widest = std::max(widest, places[size_t(end - 1)] - places[size_t(from - 1)]);
    }
    return widest;
}

}  // namespace qorv
