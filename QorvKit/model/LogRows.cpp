#include "model/LogRows.h"

#include <algorithm>

namespace qorv {

void LogRows::append(const Page& page) {
    if (page.isEmpty()) return;
    ends.append(size() + int(page.size()));
    all.append(page);
    for (const GraphRow& row : page) widest = std::max(widest, row.width);
}

const GraphRow& LogRows::row(int place) const {
    const auto page = std::ranges::upper_bound(ends, place) - ends.begin();
    return all[page][place - (page == 0 ? 0 : ends[page - 1])];
}

bool LogRows::operator==(const LogRows& other) const {
    if (size() != other.size()) return false;
    for (int i = 0; i < size(); i++) {
        if (row(i) != other.row(i)) return false;
    }
    return true;
}

QList<Commit> LogRows::first(int count) const {
    QList<Commit> commits;
    commits.reserve(count);
    for (int i = 0; i < std::min(count, size()); i++) commits.append((*this)[i]);
    return commits;
}

}  // namespace qorv
