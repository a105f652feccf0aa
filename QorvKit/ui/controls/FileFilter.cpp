/*
 * Puts a search box above rows of files. `LongListFilter` decides whether a `FileFilter` is there
 * at all, and `filteredRows` stacks it on the rows.
 */
#include "ui/controls/FileFilter.h"

#include "platform/text/language.h"
#include "ui/controls/EmptyListState.h"
#include "ui/controls/SearchBox.h"

namespace qorv {

using namespace view;

View FileFilter::body() {
    return inBox({.text = text,
                  .placeholder = say("Filter files", "筛选文件"),
                  .symbol = "line.3.horizontal.decrease",
                  .onFocusChange = onFocusChange},
                 focusRows);
}

View LongListFilter::body() {
    constexpr int mostWithout = 8;
    // Eight files without a text get no field, nine do. A text keeps the field however short the
    // list is, or else rows would stay hidden with nothing there to clear.
    if (text.get().isEmpty() && count <= mostWithout && !*isBeingWritten) return nothing;
    const auto follow = [this](bool has) { *isBeingWritten = has; };
    return View(FileFilter{.text = text, .focusRows = focusRows, .onFocusChange = follow})
        .padding({.left = 8, .top = 8, .right = 8, .bottom = 2});
}

View filteredRows(LongListFilter filter, View rows) {
    return VStack({.spacing = 0}, {std::move(filter), std::move(rows)})
        .limits({.minHeight = 0, .maxHeight = unbounded, .align = Align::Top}).clip();
}

View noFilesMatch() { return EmptyListState("line.3.horizontal.decrease.circle", say("No files match", "没有匹配的文件")); }

}  // namespace qorv
