#include "diff/SequenceDiff.h"

#include <algorithm>
#include <cstdlib>
#include <iterator>

namespace qorv {

namespace {

// Elements that have no counterpart wherever it may stand: at least so many edits are needed.
int surplus(std::span<const quint64> left, std::span<const quint64> right) {
    std::vector<quint64> a(left.begin(), left.end()), b(right.begin(), right.end()), different;
    std::ranges::sort(a);
    std::ranges::sort(b);
    std::ranges::set_symmetric_difference(a, b, std::back_inserter(different));
    return int(different.size());
}

}  // namespace

std::optional<CommonElements> commonElements(std::span<const quint64> left, std::span<const quint64> right, int mostEdits) {
    CommonElements common{std::vector<bool>(left.size()), std::vector<bool>(right.size())};
    auto mark = [&](size_t l, size_t r) { common.left[l] = common.right[r] = true; };

    size_t start = 0, leftEnd = left.size(), rightEnd = right.size();
    for (; start < leftEnd && start < rightEnd && left[start] == right[start]; ++start) mark(start, start);
    for (; leftEnd > start && rightEnd > start && left[leftEnd - 1] == right[rightEnd - 1]; --leftEnd, --rightEnd)
        mark(leftEnd - 1, rightEnd - 1);
    const int n = int(leftEnd - start), m = int(rightEnd - start);
    if (n == 0 || m == 0) return common;
    if (n + m > mostEdits && surplus(left.subspan(start, n), right.subspan(start, m)) > mostEdits) return {};
    const quint64 *a = left.data() + start, *b = right.data() + start;

    // `reach` tells how far each diagonal k (left minus right position) has come. A path comes onto it from the diagonal above
    // by an added element or from the one below by a removed element, whichever got further; beyond the ends there is nothing.
    constexpr int nowhere = -2;
    const int most = std::min(mostEdits, n + m);
    std::vector<int> reaches(2 * most + 3, nowhere);
    int* reach = reaches.data() + most + 1;
    reach[1] = 0;
    std::vector<int> history;                      // what was reached after 0, 1, 2 … edits: 1, 3, 5 … diagonals
    auto reached = [&history](int edits, int k) { return std::abs(k) > edits ? nowhere : history[edits * edits + edits + k]; };

    int edits = 0;
    for (bool arrived = false; !arrived; ++edits) {
        if (edits > most) return {};
        for (int k = -edits; k <= edits && !arrived; k += 2) {
            int x = std::max(reach[k - 1] + 1, reach[k + 1]);
            while (x < n && x - k < m && a[x] == b[x - k]) ++x;
            reach[k] = x;
            arrived = x >= n && x - k >= m;
        }
        history.insert(history.end(), reach - edits, reach + edits + 1);
    }

    // Back along the path: its diagonal steps are what both sides have in common.
    int x = n, y = m;
    for (--edits; edits > 0; --edits) {
        int k = x - y, below = reached(edits - 1, k - 1), above = reached(edits - 1, k + 1);
        int fromX = below < above ? above : below, fromY = fromX - (below < above ? k + 1 : k - 1);
        while (x > fromX && y > fromY) mark(start + --x, start + --y);
        x = fromX;
        y = fromY;
    }
    while (x > 0 && y > 0) mark(start + --x, start + --y);
    return common;
}

std::optional<CommonElements> commonLines(const QStringList& left, const QStringList& right, int mostEdits) {
    const auto hashes = [](const QStringList& lines) {
        std::vector<quint64> result(size_t(lines.size()));
        std::ranges::transform(lines, result.begin(), [](const QString& line) { return qHash(line); });
        return result;
    };
    return commonElements(hashes(left), hashes(right), mostEdits);
}

}  // namespace qorv
