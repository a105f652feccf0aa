/*
 * Builds the gallery pages that show how the containers of the view library lay out their
 * children. Each page is a function that returns a set of captioned samples, most of them made of
 * small tiles or lines of text in a bordered frame, so that the space a container gives or
 * withholds can be seen. The functions keep no state, and containers() hands them out under a key
 * and a title without calling them.
 */
#include "Gallery.h"

#include "themes/ChromeColors.h"

namespace qorv::gallery {

using namespace view;

namespace {

// A block of a known size. As tiles do not follow their content, differences between samples come
// from the container.
View tile(const QString& text, double width = 40, double height = 26) {
    return Text(text).font(pt(11), Medium).color(chrome().onAccent).frame({width, height}).background(chrome().accent, 5);
}

View stacks() {
    auto& c = chrome();
    // The border shows the room that is offered, which the content alone would not. The width is
    // the point of some samples: FirstThatFits gets the same two tiles of 120 and 50 in 140, where
    // the long one has room, and in 80, where only the short one has.
    auto frame = [&](View view, double width = 260) { return view.frame({.width = width}).border(c.border); };
    View long_ = Text("a long name").lines(1), path = Text("some/folder/in/which/it/stands").lines(1);
    return samples({
        sample("HStack: top, centre, bottom", HStack({.spacing = 20}, {
            HStack({.align = Align::Top}, {tile("1"), tile("2", 40, 40), tile("3")}),
            HStack({tile("1"), tile("2", 40, 40), tile("3")}),
            HStack({.align = Align::Bottom}, {tile("1"), tile("2", 40, 40), tile("3")}),
        })),
        sample("Spacer", frame(HStack({tile("1"), Spacer(), tile("2"), tile("3")}))),
        sample("priority: the name keeps its width", frame(HStack({long_.priority(1), path}), 180)),
        sample("rigid: the count is never shortened", frame(HStack({path, Text("1234").rigid()}), 180)),
        sample("ZStack", ZStack(Align::BottomRight, {tile("under", 90, 60), Fill(c.removed, Shape::Ellipse).frame({14, 14})})),
        sample("Grid: equal columns, fixed columns", HStack({.spacing = 20}, {
            Grid({.columns = 3}, {tile("1"), tile("2"), tile("3"), tile("4"), tile("5")}).frame({.width = 200}),
            Grid({.widths = {30, 80}}, {tile("1", 30), tile("2", 80), tile("3", 30), tile("4", 80)}),
        })),
        sample("FirstThatFits", HStack({.spacing = 20}, {
            frame(FirstThatFits(Qt::Horizontal, {tile("a long label", 120), tile("short", 50)}), 140),
            frame(FirstThatFits(Qt::Horizontal, {tile("a long label", 120), tile("short", 50)}), 80),
        })),
        sample("SizeReader", frame(SizeReader([](QSizeF size) {
            return Text(QString("%1 × %2").arg(size.width()).arg(size.height()));
        }).frame({.height = 30}))),
        sample("Layout: two columns of one third and two thirds", frame(Layout(
            [](Children&, Proposal offer) { return QSizeF(std::max(0.0, offer.w), 26); },
            [](Children& c, QSizeF box) {
                // The children are counted in the order of the list below. In a box 260 wide the
                // first gets 86.7, and the second starts there with 173.3, so that together they
                // fill the width without a gap.
                c.place(0, {0, 0}, {box.width() / 3, box.height()});
                c.place(1, {box.width() / 3, 0}, {box.width() * 2 / 3, box.height()});
            },
            {Fill(c.accent), Fill(c.added)}))),
    }).color(c.textPrimary).font(pt(12.5));
}

View scrolling() {
    auto& c = chrome();
    Views column, row;
    // Enough to run over the frames below: 20 tiles of 40 are 800 wide even without spacing, in a
    // frame of 200.
    for (int i = 1; i <= 20; i++) {
        column.push_back(Text(QString("Line %1").arg(i)));
        row.push_back(tile(QString::number(i)));
    }
    auto frame = [&](View view, Extent size) { return view.frame(size).border(c.border); };
    // The row functions capture nothing and ask chrome() themselves, so they do not depend on the
    // locals of this call. Rows count from 0 and their labels from 1. In the last list, rows 0, 3,
    // 6 and so on are 36 high and the others 20, so "Row 1" and "Row 4" are tall and three rows
    // take 76.
    return samples({
        sample("Scroll: upright with its bar, sideways, hugging its content", HStack({.spacing = 20, .align = Align::Top}, {
            frame(Scroll(VStack({.align = Align::Left}, column).padding(8), {.bars = Bars::Always}), {140, 140}),
            frame(Scroll(HStack(row).padding(8), {.orientation = Qt::Horizontal}), {200, 60}),
            Scroll(VStack({.align = Align::Left}, {column[0], column[1]}).padding(8), {.hugsContent = true}).border(c.border),
        })),
        sample("List of 100,000 rows", frame(List({
            .count = 100'000,
            .height = len(22),
            .row = [](int row) { return Text(QString("Row %1").arg(row + 1)).color(chrome().textPrimary).padding(8, 0); },
        }), {220, 180})),
        sample("List with rows of several heights", frame(List({
            .count = 1000,
            .row = [](int row) { return Text(QString("Row %1").arg(row + 1)).color(chrome().textPrimary).padding(8, 0); },
            .heightOf = [](int row) { return row % 3 ? 20.0 : 36.0; },
        }), {220, 140})),
    }).color(c.textPrimary).font(pt(12.5));
}

}  // namespace

// The key comes first, then the title, then the function that builds the page.
std::vector<Page> containers() { return {{"stacks", "Stacks and Layouts", stacks}, {"scrolling", "Scrolling", scrolling}}; }

}  // namespace qorv::gallery
