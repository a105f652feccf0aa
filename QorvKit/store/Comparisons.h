// Comparing revisions with each other or with the working tree.

#pragma once

#include "model/Comparison.h"

#include <QList>
#include <QSet>
#include <QString>

#include <optional>

namespace qorv {

class AppStore;
struct Commit;
class Project;

namespace Comparisons {

void compare(AppStore&, const QString& target, const QString& title, bool forkPoint, Project&);  // with the working tree
void compareCommits(AppStore&, const Commit& lower, const Commit& upper, Project&);
// The lower and the upper commit, when exactly two are selected.
std::optional<std::pair<Commit, Commit>> selectedPair(const QSet<QString>& selection, const QList<Commit>& list);
void startComparison(AppStore&, const Comparison&, Project&);
void endComparison(AppStore&, Project* = nullptr);                       // none: of the selected one
void showComparisonCommits(AppStore&, bool otherSide, Project&);         // the commits that only one side has, in the log
void clearLogRange(AppStore&, Project&);           // back to the whole log

}  // namespace Comparisons
}  // namespace qorv
