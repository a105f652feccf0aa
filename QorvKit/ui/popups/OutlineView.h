// The headings of the Markdown file in the viewer: type some words, Return goes there.

#pragma once

#include "model/MarkdownOutline.h"
#include "model/ViewerModel.h"
#include "view/focustoken.h"
#include "view/view.h"

namespace qorv {

class AppStore;

struct OutlineView : Component {
    Provided<AppStore> store = {};
    State<QString> query = QString();
    State<QList<OutlineEntry>> headings = QList<OutlineEntry>();
    State<int> selected = 0;
    State<FocusToken> focus = FocusToken();

    View body();

   private:
    QList<OutlineEntry> matches() const;
    View row(const OutlineEntry& heading) const;
    void read();
    void readAgain();                              // another program has changed the file
    void move(int step);
    void open(int row);
};

}  // namespace qorv
