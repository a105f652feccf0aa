#include "model/Fuzzy.h"

#include "platform/tasks/parallel.h"
#include "platform/text/text.h"

#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <cstring>

namespace qorv::Fuzzy {

namespace {

constexpr int unreachable = -1'000'000'000;
constexpr qsizetype worthAThread = 4096;           // candidates

bool isCapital(char c) { return c >= 'A' && c <= 'Z'; }
bool separates(char c) { return c == ' ' || c == '-' || c == '.' || c == '/' || c == '_'; }

// A text in UTF-8, as it is and in lower case. Both are equally long, so that a place in one is the same place in the other:
// a letter whose small form takes more or fewer bytes stays as it is.
struct Bytes {
    std::string shown, folded;

    void assign(QStringView text) {
        const size_t size = size_t(text.size());
        shown.resize(size);
        folded.resize(size);
        const char16_t* const in = text.utf16();
        char *const as = shown.data(), *const small = folded.data();
        char16_t all = 0;
        for (size_t i = 0; i < size; ++i) {
            all |= in[i];
            as[i] = char(in[i]);
            small[i] = char(isCapital(char(in[i])) ? in[i] | 0x20 : in[i]);
        }
        if (all >= 0x80) assignCharacters(text);
    }

   private:
    void assignCharacters(QStringView text) {
        shown.clear();
        folded.clear();
        for (qsizetype i = 0; i < text.size();) {
            char32_t c;
            U16_NEXT(text.utf16(), i, text.size(), c);
            if (U_IS_SURROGATE(c)) c &= 0x7FF;     // a byte of a path that is no text; Utf8Map counts two bytes for it
            const char32_t small = QChar::toLower(c);
            append(shown, c);
            append(folded, U8_LENGTH(small) == U8_LENGTH(c) ? small : c);
        }
    }

    static void append(std::string& bytes, char32_t c) {
        char encoded[U8_MAX_LENGTH];
        int length = 0;
        U8_APPEND_UNSAFE(encoded, length, c);
        bytes.append(encoded, size_t(length));
    }
};

std::string prepare(const QString& query) {
    Bytes bytes;
    bytes.assign(query);
    std::erase(bytes.folded, ' ');
    return bytes.folded;
}

// Compares one candidate after the other with the query, in memory that it keeps.
class Matcher {
   public:
    explicit Matcher(const std::string& query) : query(query) {}

    int length() const { return int(text.folded.size()); }

    // None: the candidate does not hold the query.
    std::optional<int> score(QStringView candidate) {
        text.assign(candidate);
        if (!holdsQuery(0)) return {};
        const size_t slash = text.folded.rfind('/');
        const int name = slash == std::string::npos ? 0 : int(slash) + 1;
        if (holdsQuery(name)) return bestFrom(name) + 1000 - std::min(length() - name, 400);
        return bestFrom(0) - std::min(length(), 300);
    }

    // Where the last scored candidate holds the query.
    QList<int> positions() const {
        QList<int> positions(qsizetype(query.size()));
        int at = end;
        for (size_t typed = query.size(); typed-- > 0;) {
            positions[qsizetype(typed)] = start + at;
            if (typed > 0) at = steps[typed * row.size() + size_t(at)];
        }
        return positions;
    }

   private:
    bool holdsQuery(int from) const {
        const char *at = text.folded.data() + from, *const textEnd = text.folded.data() + length();
        for (const char c : query) {
            at = static_cast<const char*>(std::memchr(at, c, size_t(textEnd - at)));
            if (!at) return false;
            ++at;
        }
        return true;
    }

    // What a place is worth for standing at the beginning of a word.
    int wordBonus(int at) const {
        const char before = text.shown[size_t(at) - 1];
        if (separates(before)) return 30;
        return isCapital(text.shown[size_t(at)]) && !isCapital(before) ? 28 : 0;
    }

    // The score of the best way to find the query, which is there, from `from` on. `row` holds the best score for each place
    // that the last typed byte looked at may have; `steps` tells which place of the byte before led there.
    int bestFrom(int from) {
        start = from;
        const char* const folded = text.folded.data() + from;
        const int size = length() - from;
        row.resize(size_t(size));
        if (steps.size() < query.size() * row.size()) steps.resize(query.size() * row.size());
        for (int at = 0; at < size; ++at) {
            row[size_t(at)] = unreachable;
            if (folded[at] == query[0]) row[size_t(at)] = (at == 0 ? 50 : 10 + wordBonus(from + at)) - std::min(at, 20);
        }
        for (size_t typed = 1; typed < query.size(); ++typed) advance(typed, folded, size);
        const auto best = std::max_element(row.begin() + qsizetype(query.size()) - 1, row.end());
        end = int(best - row.begin());
        return *best;
    }

    void advance(size_t typed, const char* folded, int size) {
        int* const step = steps.data() + typed * row.size();
        int before = row[typed - 1];               // of the place directly before
        int best = unreachable, bestAt = -1;       // of all places before that
        for (int at = int(typed); at < size; ++at) {
            const int old = row[size_t(at)];
            int score = unreachable;
            if (folded[at] == query[typed] && std::max(before, best) > unreachable) {
                const int besides = before + 45, apart = best > unreachable ? best + 8 + wordBonus(start + at) : unreachable;
                score = std::max(besides, apart);
                step[at] = besides >= apart ? at - 1 : bestAt;
            }
            row[size_t(at)] = score;
            if (before > best) {
                best = before;
                bestAt = at - 1;
            }
            before = old;
        }
    }

    const std::string& query;
    Bytes text;
    std::vector<int> row, steps;
    int start = 0, end = 0;
};

struct Found {
    int score, length;
    qsizetype index;

    bool operator<(const Found& other) const {
        return std::tuple(-score, length, index) < std::tuple(-other.score, other.length, other.index);
    }
};

void keepBest(std::vector<Found>& found, int limit) {
    const auto end = found.begin() + std::min<qsizetype>(qsizetype(found.size()), std::max(limit, 0));
    std::partial_sort(found.begin(), end, found.end());
    found.erase(end, found.end());
}

}  // namespace

QList<Ranked> rank(const QString& query, const QStringList& candidates, int limit) {
    Shield shield;
    return rankCancellable(query, candidates, limit);
}

QList<Ranked> rankCancellable(const QString& query, const QStringList& candidates, int limit) {
    const std::string typed = prepare(query);
    if (typed.empty()) return {};

    const auto stretches = inStretches(candidates.size(), worthAThread, [&](qsizetype from, qsizetype to) {
        Matcher matcher(typed);
        std::vector<Found> found;
        for (qsizetype i = from; i < to; ++i) {
            if (i % 1024 == 0 && stopRequested()) break;
            if (const auto score = matcher.score(candidates.at(i))) found.push_back({*score, matcher.length(), i});
        }
        keepBest(found, limit);
        return found;
    });
    if (stopRequested()) return {};

    std::vector<Found> best;
    for (const auto& found : stretches) best.insert(best.end(), found.begin(), found.end());
    keepBest(best, limit);

    QList<Ranked> ranked;
    Matcher matcher(typed);
    for (const Found& found : best) {
        const QString& candidate = candidates.at(found.index);
        matcher.score(candidate);
        ranked.append({candidate, found.score, matcher.positions()});
    }
    return ranked;
}

}  // namespace qorv::Fuzzy
