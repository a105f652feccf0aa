#include "diff/SequenceDiff.h"

#include <algorithm>

namespace qorv {

namespace {

// How far each diagonal k (left minus right position) has come, for k from -edits to edits.
class Frontier {
   public:
    explicit Frontier(int edits) : reach(2 * edits + 1), edits(edits) {}
    int& operator[](int k) { return reach[k + edits]; }
    int operator[](int k) const { return k < -edits || k > edits ? 0 : reach[k + edits]; }

   private:
    std::vector<int> reach;
    int edits;
};

// Whether the best way onto diagonal k after `edits` steps comes down from k + 1 (an added element) rather than from k - 1.
bool comesFromAbove(const Frontier& before, int k, int edits) {
    return k == -edits || (k != edits && before[k - 1] < before[k + 1]);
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

    std::vector<Frontier> frontiers;               // after 0, 1, 2 … edits
    const int most = std::min(mostEdits, n + m);
    int edits = 0;
    for (bool arrived = false;; ++edits) {
        if (edits > most) return {};
        Frontier now(edits);
        for (int k = -edits; k <= edits && !arrived; k += 2) {
            int x = 0;
            if (edits > 0) x = comesFromAbove(frontiers.back(), k, edits) ? frontiers.back()[k + 1] : frontiers.back()[k - 1] + 1;
            while (x < n && x - k < m && left[start + x] == right[start + x - k]) ++x;
            now[k] = x;
            arrived = x >= n && x - k >= m;
        }
        frontiers.push_back(std::move(now));
        if (arrived) break;
    }

    for (int x = n, y = m; edits >= 0; --edits) {  // back along the path, marking its diagonal steps
        int k = x - y, fromX = 0, fromY = 0;
        if (edits > 0) {
            const Frontier& before = frontiers[edits - 1];
            int fromK = comesFromAbove(before, k, edits) ? k + 1 : k - 1;
            fromX = before[fromK];
            fromY = fromX - fromK;
        }
        while (x > fromX && y > fromY) mark(start + --x, start + --y);
        x = fromX;
        y = fromY;
    }
    return common;
}

}  // namespace qorv
