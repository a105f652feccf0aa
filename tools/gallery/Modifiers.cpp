/*
 * Shows what modifiers do to a view: the room it takes, how it looks, and how changes move. The
 * first two pages are plain functions that apply modifiers to one small box or word again and
 * again, which relies on each modifier giving a new view and leaving the old one as it was. The
 * third needs state, so it is a component whose buttons change two flags inside animate().
 */
#include "Gallery.h"

#include "themes/ChromeColors.h"

namespace qorv::gallery {

using namespace view;

namespace {

View room() {
    auto& c = chrome();
    View box = Fill(c.accent, 5).frame({40, 26});
    // The border is put on last and so shows the room that the view takes after the modifier. With
    // a padding of 8 the box of 40 by 26 is framed at 56 by 42, and with the lower limit at 70 by
    // 26.
    auto framed = [&](View view) { return view.border(c.border); };
    // The negative spacing makes neighbours overlap by 14, without which the order of depth could
    // not be seen.
    return samples({
        sample("padding 8; frame 80 × 50, top left; limits from 70; offset 10, 6", HStack({.spacing = 20}, {
            framed(box.padding(8)), framed(box.frame({80, 50}, Align::TopLeft)),
            framed(box.limits({.minWidth = 70})), framed(box.offset(10, 6))})),
        sample("expandWidth: left, centre, right", VStack({.spacing = 4}, {
            framed(box.expandWidth(Align::Left)), framed(box.expandWidth()), framed(box.expandWidth(Align::Right)),
        }).frame({.width = 220})),
        sample("zOrder: the first lies on top", HStack({.spacing = -14}, {
            box.border(c.textPrimary, 1, 5).zOrder(1), box.opacity(0.6), box.opacity(0.6)})),
        sample("hidden keeps its room", HStack({box, box.hidden(), box})),
    });
}

View look() {
    auto& c = chrome();
    View box = Fill(c.accent, 8).frame({70, 44});
    View word = Text("Word").font(pt(13), Semibold).color(c.textPrimary);
    // For the fading text, the clip first cuts the line at the width of 200, and the fade then
    // covers the last 50 of it, from 150 to 200. The disabled word has an empty click handler so
    // that there is something to disable.
    return samples({
        sample("background, overlay, border", HStack({.spacing = 20}, {
            word.padding(12, 6).background(c.chip, 8),
            word.padding(12, 6).overlay(Fill(c.removed, Shape::Ellipse).frame({8, 8}), Align::TopRight),
            word.padding(12, 6).border(c.accent, 1.5, Shape::Capsule)})),
        sample("clip, opacity, shadow, rotated", HStack({.spacing = 26}, {
            Fill(Gradient{c.accent, c.added}).frame({70, 44}).clip(Shape::Ellipse), box.opacity(0.4),
            box.shadow({.color = QColor(0, 0, 0, 110), .blur = 6, .offset = {0, 4}}), box.rotated(12)})),
        sample("fadeEdge", Text("A line that fades at its end instead of ending in dots").lines(1).color(c.textPrimary)
            .frame({.width = 200}, Align::Left).clip().fadeEdge(Qt::RightEdge, 50)),
        sample("disabled", HStack({word.padding(12, 6).background(c.chip, 8).onClick([] {}).disabled(true, 0.5)})),
    });
}

struct Moving : Component {
    // far switches the box between two sets of values, while there decides whether two other boxes
    // exist at all.
    State<bool> far = false, there = true;

    View body() {
        auto& c = chrome();
        auto word = [&](const char* text, Action run) {
            return Text(text).font(pt(12)).color(c.textPrimary).padding(10, 5).background(c.chip, 7).onClick(std::move(run));
        };
        // One flag drives width, opacity and offset together: 40 wide, half opaque and at 0, or 90
        // wide, opaque and at 200.
        View box = Fill(c.accent, 8).frame({far ? 90.0 : 40.0, 40}).opacity(far ? 1 : 0.5).offset(far ? 200 : 0, 0);
        // The flags are flipped inside the function given to animate(), as it is the changes made
        // there that move. The row with the transitions has a fixed height of 44, so the page does
        // not jump when both boxes of height 40 are gone.
        return samples({
            HStack({word("Move with a spring", [this] { animate([this] { far = !far; }); }),
                    word("Ease out", [this] { animate({.spring = false, .seconds = 0.4}, [this] { far = !far; }); }),
                    word("Come and go", [this] { animate([this] { there = !there; }); })}),
            sample("frame, opacity and offset", box),
            sample("transition: fade, rise", HStack({
                there ? Fill(c.added, 8).frame({60, 40}).transition(Transition::Fade) : nothing,
                there ? Fill(c.modified, 8).frame({60, 40}).transition(Transition::Rise) : nothing}).frame({.height = 44})),
        });
    }
};

}  // namespace

// Moving is wrapped in a function because a page holds something that makes a view, and the other
// two already are functions.
std::vector<Page> modifiers() {
    return {{"room", "Room", room}, {"look", "Look", look}, {"motion", "Motion", [] { return Moving{}; }}};
}

}  // namespace qorv::gallery
