// Which history is meant by what the viewer shows: of the file under the name that it has in some commit, and of the lines that
// stand there for the chosen ones. What was never committed has none.

#pragma once

#include "git/comparing/DiffRequest.h"
#include "model/HistoryFilter.h"

namespace qorv {

class Project;

bool isNotCommitted(const QString& path, const Project&);
std::optional<HistoryFilter> historyOfFile(const DiffRequest&, const Project&);

struct ChosenLines {                               // count from 0, the last one included
    Side side = Side::right;
    int first = 0, last = 0;
};
// Answers nothing for lines that only `historyOfWorkingLines` can find. `shown` is the document of the request, if there is one.
std::optional<HistoryFilter> historyOfLines(const ChosenLines&, const DiffRequest&, const DiffDocument* shown, const Project&);
// Whether the lines are those of the file on disk, and the viewer does not compare it with the last commit.
bool areWorkingLines(const ChosenLines&, const DiffRequest&);
// Compares the file with the last commit, where it is called `committedPath`. Blocks.
std::optional<HistoryFilter> historyOfWorkingLines(const ChosenLines&, const QString& path, const QString& committedPath,
                                                   const Location& repo);

QString committedPath(const QString& path, const Project&);      // what the last commit calls a file of the working tree

}  // namespace qorv
