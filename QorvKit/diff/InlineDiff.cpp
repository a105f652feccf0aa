/*
 * Finds the words that differ between the two sides of a hunk and stores their ranges in it. Both
 * sides are cut into hashed tokens and compared as a whole; the shared words show which lines
 * belong together, and each such pair is then compared on its own. Where a limit is passed or no
 * pair is similar enough, the hunk keeps the inline lists it came with. Stretches of hunks may run
 * at the same time, each writing only to its own hunks.
 */
#include "diff/InlineDiff.h"

#include "diff/SequenceDiff.h"
#include "platform/tasks/parallel.h"

#include <span>

namespace qorv::InlineDiff {

namespace {

using Lines = std::span<const QString>;

struct Words {
    QList<QList<Range>> left, right;               // the ranges of each line
};

// Lines and tokens are counted for one side of a hunk, edits for one call of commonElements.
constexpr int mostLines = 200, mostTokens = 3000, mostEdits = 600;
constexpr qsizetype fewHunks = 200;                  // for one thread
constexpr quint64 hashStart = 0xCBF29CE484222325, hashFactor = 0x100000001B3;
constexpr quint64 breakHash = 0x9E3779B97F4A7C15;

// A word, a run of blanks, one sign, or the break between two lines (start -1).
struct Token {
    int line, start, length;
    quint64 hash;
    bool isSpace;

    bool isBreak() const { return start < 0; }
    bool hasText() const { return !isSpace; }
};

enum class Class { space, word, pair, sign };

// Letters beyond U+2E80 (CJK, kana, hangul) are signs: each may change alone.
Class classOf(char16_t unit) {
    if (unit == ' ' || unit == '\t') return Class::space;
    if (unit >= 0xD800 && unit <= 0xDBFF) return Class::pair;
    // The second half of a surrogate pair; as a word it can lengthen the token that the first half
    // opened.
    if (unit >= 0xDC00 && unit <= 0xDFFF) return Class::word;
    bool isWord = (unit >= '0' && unit <= '9') || (unit >= 'A' && unit <= 'Z') || (unit >= 'a' && unit <= 'z') || unit == '_' ||
                  (unit >= 0x80 && unit <= 0x2E7F);
    return isWord ? Class::word : Class::sign;
}

void tokenizeLine(const QString& text, int line, std::vector<Token>& tokens) {
    std::optional<Class> open;                     // of the token that the next unit may lengthen
    for (int i = 0; i < text.size(); ++i) {
        char16_t unit = text[i].unicode();
        Class found = classOf(unit);
        bool goesOn = open && found == *open && found != Class::sign;
        if (!goesOn) tokens.push_back({line, i, 0, hashStart, found == Class::space});
        Token& token = tokens.back();
        token.hash = (token.hash ^ unit) * hashFactor;
        ++token.length;
        // After a first half the token goes on as a word, so a pair is never cut in two. "x += 10"
        // gives six tokens: x, a blank, +, =, a blank and 10.
        open = found == Class::pair ? Class::word : found;
    }
}

std::optional<std::vector<Token>> tokenize(Lines lines) {
    std::vector<Token> tokens;
    for (int line = 0; line < int(lines.size()); ++line) {
        // Belongs to the line above it. It is added before `first` is taken, so its hash stays
        // breakHash and all breaks equal each other.
        if (line > 0) tokens.push_back({line - 1, -1, 0, breakHash, true});
        size_t first = tokens.size();
        tokenizeLine(lines[line], line, tokens);
        for (size_t i = first; i < tokens.size(); ++i) tokens[i].hash ^= quint64(tokens[i].length);
        if (tokens.size() > mostTokens) return {};
    }
    return tokens;
}

std::vector<quint64> hashes(std::span<const Token> tokens) {
    std::vector<quint64> result;
    result.reserve(tokens.size());
    for (const Token& token : tokens) result.push_back(token.hash);
    return result;
}

struct LinePair {
    int left, right;
};

// Lines that are each other's best match, by the length of the words they share.
std::vector<LinePair> pairLines(const std::vector<Token>& left, const std::vector<Token>& right, const CommonElements& common,
                                int leftCount, int rightCount) {
    std::vector<int> weights(size_t(leftCount) * rightCount);
    auto weight = [&](int l, int r) -> int& { return weights[size_t(l) * rightCount + r]; };
    for (size_t l = 0, r = 0; l < left.size(); ++l) {
        if (!common.left[l]) continue;
        while (!common.right[r]) ++r;              // the common elements of both sides follow each other alike
        // Blanks weigh nothing, or equal indentation alone would pair lines.
        if (left[l].hasText() && !right[r].isBreak()) weight(left[l].line, right[r].line) += left[l].length;
        ++r;
    }

    std::vector<int> bestRight(leftCount, -1), bestLeft(rightCount, -1);
    for (int l = 0; l < leftCount; ++l)
        for (int r = 0; r < rightCount; ++r) {
            if (weight(l, r) == 0) continue;
            // Strictly greater, so the first of several equally good lines stays the best.
            if (bestRight[l] < 0 || weight(l, r) > weight(l, bestRight[l])) bestRight[l] = r;
            if (bestLeft[r] < 0 || weight(l, r) > weight(bestLeft[r], r)) bestLeft[r] = l;
        }

    std::vector<LinePair> pairs;
    for (int l = 0; l < leftCount; ++l)
        if (bestRight[l] >= 0 && bestLeft[bestRight[l]] == l) pairs.push_back({l, bestRight[l]});
    return pairs;
}

// The tokens of each line, breaks left out.
std::vector<std::span<const Token>> byLine(const std::vector<Token>& tokens, int lineCount) {
    std::vector<std::span<const Token>> result(lineCount);
    for (size_t i = 0; i < tokens.size();) {
        size_t end = i;
        while (end < tokens.size() && !tokens[end].isBreak()) ++end;
        // An empty line has no tokens and keeps an empty span. The spans point into `tokens`,
        // which has to outlive them.
        if (end > i) result[tokens[i].line] = std::span(tokens).subspan(i, end - i);
        i = end + 1;
    }
    return result;
}

int textLength(std::span<const Token> tokens, const std::vector<bool>* only = nullptr) {
    int length = 0;
    for (size_t i = 0; i < tokens.size(); ++i)
        if (tokens[i].hasText() && (!only || (*only)[i])) length += tokens[i].length;
    return length;
}

// Joins neighbouring changed tokens into ranges. Between "return old value;" and "return new
// thing;" old opens {7, 10}, the unchanged blank leaves it open, value stretches it to {7, 16},
// and the shared semicolon closes it. Changed blanks before the first word are never marked, those
// further on only if whitespace counts.
QList<Range> changedRanges(std::span<const Token> tokens, const std::vector<bool>& common, bool ignoreWhitespace) {
    QList<Range> ranges;
    Range content{-1, -1};                         // from the first word to the last
    bool open = false;                             // the last range may still grow
    for (size_t i = 0; i < tokens.size(); ++i) {
        const Token& token = tokens[i];
        int end = token.start + token.length;
        if (token.hasText()) {
            if (content.from < 0) content.from = token.start;
            content.to = end;
            if (common[i]) {
                open = false;
                continue;
            }
        } else if (common[i] || ignoreWhitespace || content.from < 0) {
            continue;                              // unchanged blanks do not part two changed words
        }
        if (open)
            ranges.last().to = end;
        else
            ranges.append({token.start, end});
        open = true;
    }
    // One range over everything from the first word to the last would say no more than that the
    // line changed, so the line stays unmarked.
    bool whole = ranges.size() == 1 && ranges.first().from <= content.from && ranges.first().to >= content.to;
    if (whole) return {};
    return ranges;
}

std::optional<Words> compare(Lines left, Lines right, bool ignoreWhitespace) {
    auto leftTokens = tokenize(left), rightTokens = tokenize(right);
    // A side that is a single empty line has no tokens and nothing to compare.
    if (!leftTokens || !rightTokens || leftTokens->empty() || rightTokens->empty()) return {};
    auto common = commonElements(hashes(*leftTokens), hashes(*rightTokens), mostEdits);
    if (!common) return {};

    int leftCount = int(left.size()), rightCount = int(right.size());
    auto leftLines = byLine(*leftTokens, leftCount), rightLines = byLine(*rightTokens, rightCount);
    Words words{QList<QList<Range>>(leftCount), QList<QList<Range>>(rightCount)};
    bool anyPair = false;
    for (auto [l, r] : pairLines(*leftTokens, *rightTokens, *common, leftCount, rightCount)) {
        const bool isWholeHunk = leftCount == 1 && rightCount == 1;              // and compared already
        auto shared = isWholeHunk ? common : commonElements(hashes(leftLines[l]), hashes(rightLines[r]), mostEdits);
        if (!shared) continue;
        int same = textLength(leftLines[l], &shared->left);
        int all = textLength(leftLines[l]) + textLength(rightLines[r]);
        // The shared text must make up at least 0.4 of both lines. In the example at changedRanges
        // 7 of 15 units are shared on each side: 14 is not below 0.4 * 30 = 12, so the lines are
        // similar.
        if (same == 0 || 2.0 * same < 0.4 * all) continue;
        anyPair = true;
        words.left[l] = changedRanges(leftLines[l], shared->left, ignoreWhitespace);
        words.right[r] = changedRanges(rightLines[r], shared->right, ignoreWhitespace);
    }
    // With a pair, even one without ranges, the hunk gets one list a line; without any it counts
    // as not compared.
    if (!anyPair) return {};
    return words;
}

}  // namespace

void annotateHunks(QList<Hunk>& hunks, const QStringList& left, const QStringList& right, bool ignoreWhitespace) {
    const auto comparable = [](int start, int count, Lines lines) {
        return count >= 1 && count <= mostLines && start + count <= int(lines.size());
    };
    const Lines leftLines(left), rightLines(right);
    // Made before the stretches start: taking a writable span detaches the QList once, here, and
    // not in several threads at a time.
    const std::span<Hunk> all(hunks);
    inStretches(hunks.size(), fewHunks, [&](qsizetype from, qsizetype to) {
        for (Hunk& hunk : all.subspan(from, to - from)) {
            checkStop();
            // Leaves out pure insertions and deletions, whose count is 0 on one side, and hunks
            // that reach beyond the end of a text.
            if (!comparable(hunk.leftStart, hunk.leftCount, leftLines) ||
                !comparable(hunk.rightStart, hunk.rightCount, rightLines))
                continue;
            auto words = compare(leftLines.subspan(hunk.leftStart, hunk.leftCount),
                                 rightLines.subspan(hunk.rightStart, hunk.rightCount), ignoreWhitespace);
            if (!words) continue;
            hunk.leftInline = std::move(words->left);
            hunk.rightInline = std::move(words->right);
        }
        return true;
    });
}

}  // namespace qorv::InlineDiff
