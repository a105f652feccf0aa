/*
 * Shows the headings of the viewer's document and jumps to the one chosen. read() fills the list
 * when the popup appears, matches() narrows it by the query, and the selection is an index into
 * that narrowed list, not into all headings. Typing therefore sets it back to 0, and readAgain()
 * finds it anew when the document changes.
 */
#include "ui/popups/OutlineView.h"

#include "model/MarkdownOutline.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "store/AppStore.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PickList.h"
#include "ui/controls/SearchBox.h"
#include "ui/popups/Hint.h"

#include <algorithm>

namespace qorv {

using namespace view;

View OutlineView::body() {
    const auto found = matches();
    const QString none = headings->isEmpty() ? say("No headings in this file", "这个文件里没有标题")
                                             : say("No heading matches", "没有匹配的标题");
    const View search = SearchBox{
        .text = query,
        .placeholder = say("Go to heading", "跳到标题"),
        .symbol = "list.bullet.indent",
        .size = 15,
        .focusToken = focus,
        .onMove = [this](int step) { move(step); },
        .onSubmit = [this] { open(selected); },
        .onCancel = [this] { store->closePopup(true); },
    };
    const View list = PickList{
        .count = int(found.size()),
        .rowHeight = 28,
        .selected = selected,
        .of = query.get(),
        .content = [this, found](int index, bool) { return row(found[index]); },
        .onClick = [this](int index, const Click&) { open(index); },
    };
    return VStack({.spacing = 0}, {
        search.padding(16, 0).frame({.height = len(48)}),
        Fill(chrome().hairline).frame({.height = 1}),
        found.isEmpty() ? Text(none).font(pt(12.5)).color(chrome().textTertiary).frame({.height = len(64)}).expandWidth() : list,
        hintsFoot({Hint("↑↓", say("Navigate", "选择")), Hint("↩", say("Go to", "跳转"))},
                  counted(headings->size(), say("1 heading", "1 个标题"), say("%1 headings", "%1 个标题"))),
    }).onAppear([this] { read(); })
        .onChange(query.get(), [this] { selected = 0; })
        .onChange(*store->viewer->document, [this] { readAgain(); });
}

// The selection starts at the viewer's current heading, or at the first if there is none.
void OutlineView::read() {
    const auto outline = outlineOf(*store->viewer);
    headings = outline.headings;
    selected = outline.current.value_or(0);
    focus = FocusToken::next();
}

void OutlineView::readAgain() {
    // The anchor has to be taken before the headings are replaced, for afterwards the index may
    // mean another heading. If the anchor was in row 4 and is now in row 6, the selection becomes
    // 6; if it is gone, 0.
    const QString chosen = matches().value(selected).anchor;
    headings = outlineOf(*store->viewer).headings;
    const auto found = matches();
    const auto same = std::ranges::find(found, chosen, &OutlineEntry::anchor);
    selected = same == found.end() ? 0 : int(same - found.begin());
}

// All typed words, in any order and place.
QList<OutlineEntry> OutlineView::matches() const {
    // "set up" finds "Upgrade settings", since each word may be a part of a longer one. An empty
    // query has no words, so all headings pass.
    const QStringList words = lower(query.get()).split(u' ', Qt::SkipEmptyParts);
    QList<OutlineEntry> found;
    for (const auto& heading : headings.get()) {
        const QString title = lower(heading.title);
        if (std::ranges::all_of(words, [&](const QString& word) { return title.contains(word); })) found.append(heading);
    }
    return found;
}

View OutlineView::row(const OutlineEntry& heading) const {
    auto& c = chrome();
    // The minimum needs a list that is not empty, which holds because rows are drawn from
    // matches(). In a file whose highest heading is an H2, an H4 is indented by 2 steps.
    const auto outermost = std::ranges::min(headings.get(), {}, &OutlineEntry::level).level;
    // A query can leave out the parents of a heading, so its matches are listed flush.
    const int indent = trimBlanks(query.get()).isEmpty() ? std::min(heading.level - outermost, 5) : 0;
    const bool isHigh = heading.level <= 2, isNamed = !heading.title.isEmpty();
    return HStack({.spacing = 8}, {
        Text("H" + QString::number(heading.level)).font(pt(9.5), Semibold, Design::Rounded).color(c.textTertiary)
            .frame({.width = len(20)}, Align::Left),
        Text(isNamed ? heading.title : say("(untitled)", "（无标题）")).font(pt(13), isHigh ? Medium : Regular)
            .color(!isNamed ? c.textTertiary : isHigh ? c.textPrimary : c.textSecondary).lines(1),
        Spacer(6),
    }).padding({.left = indent * len(16)});
}

void OutlineView::move(int step) {
    const int count = int(matches().size());
    // The selection stops at both ends and does not wrap around.
    if (count > 0) selected = std::clamp(selected + step, 0, count - 1);
}

void OutlineView::open(int row) {
    const auto found = matches();
    // Return on an empty list arrives here with row 0 and must leave the popup open.
    if (row < 0 || row >= found.size()) return;
    store->closePopup(false);
    goToHeading(*store->viewer, found[row]);
    store->viewer->focus();
}

}  // namespace qorv
