/*
 * Keeps the ownership of nodes and the small arithmetic of layout and style. A View counts itself
 * in the node it points to, and modifiers go through `changeable`, which writes to a node only if
 * the view in hand is its sole holder.
 */
#include "view/node.h"

#include <QHash>

namespace qorv::view {

// ---------------------------------------------------------------------------------------------------- Ownership

View::View(Node* node) : node(node) {
    // The count is a plain int, so views of one node must stay on one thread.
    if (node) node->holders++;
}

View::View(const View& other) : View(other.node) {}

void View::release() {
    if (--node->holders == 0) delete node;
}

Node& Node::changeable(View& view) {
    // If a stored view is used twice and one use gets an id, the id goes on a new wrapper and the
    // other use stays as it was.
    if (view.node->holders > 1) view = View(new Wrapper(std::move(view)));
    return *view.node;
}

View Component::id(this View self, Id id) {
    if (self) Node::changeable(self).id = std::move(id);
    return self;
}

size_t Id::hash() const {
    return std::visit([](auto& v) -> size_t {
        if constexpr (std::same_as<std::decay_t<decltype(v)>, std::monostate>) {
            return 0;
        } else {
            return qHash(v);
        }
    }, value);
}

// ---------------------------------------------------------------------------------------------------- Small values

double horizontally(Align align) {
    switch (align) {
        case Align::Left: case Align::TopLeft: case Align::BottomLeft: return 0;
        case Align::Right: case Align::TopRight: case Align::BottomRight: return 1;
        default: return 0.5;
    }
}

double vertically(Align align) {
    switch (align) {
        case Align::Top: case Align::TopLeft: case Align::TopRight: return 0;
        case Align::Bottom: case Align::BottomLeft: case Align::BottomRight: return 1;
        default: return 0.5;
    }
}

QPointF aligned(Align align, QSizeF inner, QSizeF box) {
    // An inner width of 20 in a box of 100 gives x 80 at the right and 40 in the middle; 120 gives
    // -10, so it sticks out evenly.
    return {(box.width() - inner.width()) * horizontally(align), (box.height() - inner.height()) * vertically(align)};
}

// `natural` is a mark, not a length, and must not be reduced; less(5, 8) gives 0.
double less(double side, double by) { return side == natural ? natural : std::max(0.0, side - by); }

QSizeF filled(Proposal offer) {
    constexpr double leftAlone = 10;               // small enough to be noticed, large enough to be seen
    return {offer.w == natural ? leftAlone : offer.w, offer.h == natural ? leftAlone : offer.h};
}

TextStyle TextStyle::over(const TextStyle& around) const {
    // The optionals are tested for being set, so a `strike` of false said here wins over true
    // around it.
    return {.font = font ? font : around.font,
            .color = color.isValid() ? color : around.color,
            .lines = lines ? lines : around.lines,
            .elide = elide ? elide : around.elide,
            .align = align ? align : around.align,
            .strike = strike ? strike : around.strike,
            .upperCase = upperCase ? upperCase : around.upperCase,
            .strikeColor = strikeColor.isValid() ? strikeColor : around.strikeColor,
            .letterSpacing = letterSpacing ? letterSpacing : around.letterSpacing};
}

}  // namespace qorv::view
