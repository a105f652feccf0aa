// The whole graph of some commits, which the program lays out page by page.

#pragma once

#include "git/history/GraphLayout.h"

namespace qorv::test {

// As a log lists them: children before their parents.
inline QList<GraphRow> graphOf(const QList<Commit>& commits) {
    QList<GraphRow> rows;
    rows.reserve(commits.size());
    GraphLayout graph;
    for (const Commit& commit : commits) rows.append(graph.next(commit));
    return rows;
}

}  // namespace qorv::test
