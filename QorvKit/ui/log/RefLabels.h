// The branches and tags at a commit, as coloured chips beside its subject.

#pragma once

#include "git/history/RefLabel.h"
#include "view/view.h"

namespace qorv {

// Where the chips of a row lie, and what each stands for: `.onMarks<QList<RefLabel>>(…)` on a view around them tells it.
using RefChipFrames = std::vector<view::Marked<QList<RefLabel>>>;
std::optional<QList<RefLabel>> refLabelsAt(QPointF, const RefChipFrames&);     // a little beside a chip still counts

View RefLabels(const QList<RefLabel>& labels, double spacing);                 // as many as fit, and how many more there are
View LabelsAndSubject(View labels, View subject, double spacing);              // the subject keeps half of the row if needed

}  // namespace qorv
