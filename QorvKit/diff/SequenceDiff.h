// The elements that two sequences have in common, after Myers' greedy algorithm.

#pragma once

#include <QStringList>

#include <optional>
#include <span>
#include <vector>

namespace qorv {

struct CommonElements {
    std::vector<bool> left, right;                 // the n-th true of one side is the n-th true of the other
};

// None when more than `mostEdits` elements would have to be removed and added. Time and memory grow with their square.
std::optional<CommonElements> commonElements(std::span<const quint64> left, std::span<const quint64> right, int mostEdits);
std::optional<CommonElements> commonLines(const QStringList& left, const QStringList& right, int mostEdits);

}  // namespace qorv
