// The commits of the chosen branches in rows of one line, with the lines that join them.

#pragma once

#include "ui/log/RefLabels.h"
#include "view/view.h"

#include <QHash>

namespace qorv {

class AppStore;
class CommitLog;
struct InputEvent;

struct CommitGraphList : Component {
    double width;
    Provided<AppStore> store = {};
    view::Own<QHash<int, RefChipFrames>> chips = {};       // by row, as far as they were shown

    View body();

   private:
    View rows(const std::shared_ptr<CommitLog>&);
    View row(const CommitLog&, int index, bool selected, bool focused);
    View emptyState(const CommitLog&) const;
    void open(const CommitLog&, int row, QPointF place) const;
    bool handleKey(const InputEvent&, const CommitLog&, std::optional<int> row) const;
};

}  // namespace qorv
