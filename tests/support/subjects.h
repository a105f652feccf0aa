/*
 * Collects the subjects of commits in their order, for comparison with a list.
 */
#pragma once

#include <QStringList>

namespace qorv::test {

template <class Commits>
QStringList subjects(const Commits& commits) {
    QStringList all;
    for (const auto& commit : commits) all.append(commit.subject);
    return all;
}

}  // namespace qorv::test
