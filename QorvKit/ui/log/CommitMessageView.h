// The text of a commit message, as high as it needs to be and scrolled beyond that. A long one is shown by a text field of Qt,
// which typesets only what is in sight.

#pragma once

#include "view/view.h"

namespace qorv {

struct CommitMessageView : Component {
    QString text;
    double room;                                   // the most that it may take
    Binding<double> wholeHeight;                   // of the text; without bound for a long one
    Binding<double> shownHeight;

    View body();

   private:
    View shortText() const;
    View longText() const;
};

bool isLongMessage(const QString&);

}  // namespace qorv
