#include "model/Fuzzy.h"

#include "platform/tasks/parallel.h"
#include "platform/text/text.h"

#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <cstring>

namespace qorv::Fuzzy {

namespace {

constexpr qsizetype worthAThread = 4096;           // candidates

bool isCapital(char c) { return c >= 'A' && c <= 'Z'; }
bool separates(char c) { return c == ' ' || c == '-' || c == '.' || c == '/' || c == '_'; }

// Appends a text in UTF-8, as it is and in lower case. Both are equally long, so that a place in one is the same place in the
// other: a letter whose small form takes more or fewer bytes stays as it is.
void appendText(QStringView text, std::string& shown, std::string& folded) {
    const size_t before = shown.size(), size = size_t(text.size());
    shown.resize(before + size);
    folded.resize(before + size);
    const char16_t* const in = text.utf16();
    char *const as = shown.data() + before, *const small = folded.data() + before;
    char16_t all = 0;
    for (size_t i = 0; i < size; ++i) {
        all |= in[i];
        as[i] = char(in[i]);
        small[i] = char(isCapital(char(in[i])) ? in[i] | 0x20 : in[i]);
    }
    if (all < 0x80) return;

    shown.resize(before);
    folded.resize(before);
    const auto append = [](std::string& bytes, char32_t c) {
        char encoded[U8_MAX_LENGTH];
        int length = 0;
        U8_APPEND_UNSAFE(encoded, length, c);
        bytes.append(encoded, size_t(length));
    };
    for (qsizetype i = 0; i < text.size();) {
        char32_t c;
        U16_NEXT(in, i, text.size(), c);
        if (U_IS_SURROGATE(c)) c &= 0x7FF;         // a byte of a path that is no text; Utf8Map counts two bytes for it
        const char32_t small = QChar::toLower(c);
        append(shown, c);
        append(folded, U8_LENGTH(small) == U8_LENGTH(c) ? small : c);
    }
}

// A bit for each letter and digit; all other bytes share the rest. What lacks one of the query's cannot hold the query.
quint64 lettersOf(std::string_view bytes) {
    quint64 letters = 0;
    for (const char c : bytes) {
        const auto byte = uchar(c);
        letters |= quint64(1) << (c >= 'a' && c <= 'z' ? byte - 'a' : c >= '0' && c <= '9' ? byte - '0' + 26 : byte % 28 + 36);
    }
    return letters;
}

struct Found {
    int score;
    bool isAsTyped;                                // also in its capitals
    qsizetype length, index;

    bool operator<(const Found& other) const {
        const auto rank = [](const Found& found) {
            return std::tuple(-found.score, !found.isAsTyped, found.length, found.index);
        };
        return rank(*this) < rank(other);
    }
};

// The best so far. `worst` is the score that the next one has to reach.
class Best {
   public:
    explicit Best(int limit) : limit(size_t(std::max(limit, 0))) {}

    void add(const Found& next) {
        found.push_back(next);
        if (found.size() >= 2 * limit + 16) cut();
    }
    const std::vector<Found>& cut() {
        const auto end = found.begin() + qsizetype(std::min(found.size(), limit));
        std::partial_sort(found.begin(), end, found.end());
        found.erase(end, found.end());
        if (limit > 0 && found.size() == limit) worst = found.back().score;
        return found;
    }

    int worst = std::numeric_limits<int>::min();

   private:
    size_t limit;
    std::vector<Found> found;
};

}  // namespace

Candidates::Candidates(QStringList list) : texts(std::move(list)) {
    places.reserve(size_t(texts.size()));
    for (const QString& text : texts) {
        const auto begin = folded.size();
        appendText(text, shown, folded);
        const std::string_view bytes = std::string_view(folded).substr(begin);
        const size_t slash = bytes.rfind('/');
        places.push_back({.begin = qsizetype(begin),
                          .name = qsizetype(slash == bytes.npos ? begin : begin + slash + 1),
                          .end = qsizetype(folded.size()),
                          .letters = lettersOf(bytes)});
    }
    shown.shrink_to_fit();
    folded.shrink_to_fit();
}

// Compares one candidate after the other with a query, in memory that it keeps.
class Matcher {
   public:
    Matcher(const Candidates& all, std::string_view query, std::string_view typed)
        : all(all), query(query), typed(typed), letters(lettersOf(query)), mostScore(50 + 45 * int(query.size() - 1)) {}

    // Those whose name holds the query, which nothing else can surpass; with `inFolders` those that hold
    // it only with their folders.
    void search(qsizetype from, qsizetype to, bool inFolders, Best& best) {
        for (qsizetype i = from; i < to; ++i) {
            if (i % 4096 == 0 && stopRequested()) return;
            const auto& text = all.places[size_t(i)];
            if ((text.letters & letters) != letters) continue;
            if (mostScore + bonus(text, !inFolders) < best.worst || holdsQuery(text.name, text.end) == inFolders) continue;
            if (inFolders && !holdsQuery(text.begin, text.end)) continue;
            best.add({score(text, !inFolders), isAsTyped(text), text.end - text.begin, i});
        }
    }

    // Where a text holds the query.
    QList<int> positions(qsizetype index) {
        const auto& text = all.places[size_t(index)];
        const bool inName = holdsQuery(text.name, text.end);
        score(text, inName);
        QList<int> positions(qsizetype(query.size()));
        size_t step = end;
        for (size_t typed = query.size(); typed-- > 0; step = steps[step].before) {
            positions[qsizetype(typed)] = int(steps[step].at + (inName ? text.name - text.begin : 0));
        }
        return positions;
    }

   private:
    struct Step {                                  // a place that a typed byte may have
        int at, score;
        size_t before;                             // the step of the byte typed before it
    };

    static int bonus(const auto& text, bool inName) {
        return inName ? 1000 - int(std::min<qsizetype>(text.end - text.name, 400))
                      : -int(std::min<qsizetype>(text.end - text.begin, 300));
    }

    bool holdsQuery(qsizetype from, qsizetype to) const {
        const char *at = all.folded.data() + from, *const textEnd = all.folded.data() + to;
        for (const char c : query) {
            at = static_cast<const char*>(std::memchr(at, c, size_t(textEnd - at)));
            if (!at) return false;
            ++at;
        }
        return true;
    }

    bool isAsTyped(const auto& text) const {
        const std::string_view shown(all.shown.data() + text.begin, size_t(text.end - text.begin));
        return shown.find(typed) != shown.npos;
    }

    int score(const auto& text, bool inName) { return bestFrom(inName ? text.name : text.begin, text.end) + bonus(text, inName); }

    // What a place is worth for standing at the beginning of a word.
    int wordBonus(const char* shown, int at) const {
        if (separates(shown[at - 1])) return 30;
        return isCapital(shown[at]) && !isCapital(shown[at - 1]) ? 28 : 0;
    }

    // The score of the best way to find the query, which is there. Only places that hold a typed byte are looked at.
    int bestFrom(qsizetype from, qsizetype to) {
        const char *const folded = all.folded.data() + from, *const shown = all.shown.data() + from;
        const int size = int(to - from);
        const auto eachPlace = [&](char typed, int first, const auto& visit) {
            for (int at = first; at < size; ++at) {
                const auto* next = static_cast<const char*>(std::memchr(folded + at, typed, size_t(size - at)));
                if (!next) return;
                at = int(next - folded);
                visit(at);
            }
        };
        steps.clear();
        eachPlace(query[0], 0, [&](int at) {
            steps.push_back({at, (at == 0 ? 50 : 10 + wordBonus(shown, at)) - std::min(at, 20), 0});
        });
        size_t begin = 0;                          // of the steps of the byte before
        for (size_t typed = 1; typed < query.size(); ++typed) {
            const size_t last = steps.size();
            size_t next = begin, best = last;      // the best one that does not stand directly before; `last`: none
            eachPlace(query[typed], steps[begin].at + 1, [&](int at) {
                for (; next < last && steps[next].at < at - 1; ++next) {
                    if (best == last || steps[next].score > steps[best].score) best = next;
                }
                const bool follows = next < last && steps[next].at == at - 1;
                const int besides = follows ? steps[next].score + 45 : std::numeric_limits<int>::min();
                const int apart = best != last ? steps[best].score + 8 + wordBonus(shown, at) : std::numeric_limits<int>::min();
                steps.push_back({at, std::max(besides, apart), besides >= apart ? next : best});
            });
            begin = last;
        }
        end = begin;
        for (size_t step = begin; step < steps.size(); ++step) {
            if (steps[step].score > steps[end].score) end = step;
        }
        return steps[end].score;
    }

    const Candidates& all;
    const std::string_view query, typed;           // in lower case, and as it is
    const quint64 letters;
    const int mostScore;
    std::vector<Step> steps;
    size_t end = 0;
};

QList<Ranked> Candidates::rank(const QString& query, int limit) const {
    std::string typed, shownQuery;
    appendText(query, shownQuery, typed);
    std::erase(typed, ' ');
    if (typed.empty()) return {};

    const auto stretches = inStretches(texts.size(), worthAThread, [&](qsizetype from, qsizetype to) {
        Matcher matcher(*this, typed, shownQuery);
        Best best(limit);
        matcher.search(from, to, false, best);
        best.cut();
        matcher.search(from, to, true, best);
        return best.cut();
    });
    if (stopRequested()) return {};

    Best best(limit);
    for (const auto& found : stretches) {
        for (const Found& each : found) best.add(each);
    }
    QList<Ranked> ranked;
    Matcher matcher(*this, typed, shownQuery);
    for (const Found& found : best.cut())
        ranked.append({.path = texts.at(found.index), .score = found.score,
                       .positions = matcher.positions(found.index), .index = found.index});
    return ranked;
}

}  // namespace qorv::Fuzzy
