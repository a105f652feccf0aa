// A line while `MarkdownStyler` works on it. All ranges count in the whole text.

#pragma once

#include "markdown/editor/MarkdownStyler.h"

namespace qorv {

struct MarkdownStyler::Draft {
    const int index;
    const MarkdownDocument::Line& line;
    const MarkdownReveal& reveal;
    int from;                                      // the first character that is shown

    TextLooks looks{0, nullptr};
    MarkdownLineLook look = {};
    TextFrame frame = {};
    Highlighter::State state = {};

    Range content() const { return {from, line.range.to}; }
    bool isRevealed() const { return reveal.shows(line.range); }

    // The looks are of a text that begins at `start`; a line's does, a table cell's somewhere inside.
    int start = 0;

    template <class Change>
    void change(const Range& range, Change change) {
        looks.change({range.from - start, range.to - start}, change);
    }
    void hide(const Range& range) {
        change(range, [](TextLook& look) { look.show = TextLook::Show::Nothing; });
    }
    void color(const Range& range, const QColor& color) {
        change(range, [&](TextLook& look) { look.colour = color; });
    }
    // All of the range becomes one box, which keeps the link and the size of what it stands for.
    void put(const Range& range, std::shared_ptr<const TextBox> box) {
        if (range.isEmpty()) return;
        auto look = std::make_shared<TextLook>(looks.at(range.from - start));
        look->show = TextLook::Show::Box;
        look->box = std::move(box);
        looks.set({range.from - start, range.to - start}, look);
    }
};

}  // namespace qorv
