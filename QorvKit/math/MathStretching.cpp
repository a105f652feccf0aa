// What grows with its content: delimiters, accents and frames. Numbers are parts of an em.

#include "math/MathTypesetter.h"

#include "math/MathGlyphs.h"
#include "math/MathShapes.h"

#include "platform/text/text.h"

namespace qorv {

// Delimiters may end a little short of a tall content, measured from the height of a minus sign.
double MathTypesetter::reach(double height, double depth, double em) {
    // The sign is centred on the axis, so the side that reaches further from it counts twice. Up
    // to about 5.05 em the factor decides, and 2 em gives 1.802 em; beyond that the fixed
    // shortfall does, and 10 em gives 9.5 em.
    const double half = std::max(height - axis * em, depth + axis * em);
    return std::max(2 * half * 0.901, 2 * half - 0.5 * em);
}

// The font's glyph is kept while its ink, with 1% added, is tall enough; beyond that a drawn shape
// replaces it. A sign with no known ink counts as 0 high, and one without a shape falls back to
// its glyph.
MathTypesetter::Box MathTypesetter::delimiter(const QString& text, double height, const Style& style) const {
    const double unit = em(style);
    if (text == u".") return {.width = 0.12 * unit};
    const auto ink = text.isEmpty() ? std::nullopt : MathGlyphs::ink(scalars(text).front(), false);
    const double natural = ink ? (ink->height + ink->depth) * unit * 1.01 : 0;
    const auto shape = height > natural ? MathShapes::delimiter(text, height, unit) : std::nullopt;
    if (!shape) {
        Box glyph = run(text, MathFace::math, text, false, unit, style.color);
        glyph.isCharacter = glyph.isCharacter && height > natural;
        return glyph;
    }
    // Centres the sign on the axis, with height / 2 + axis above the baseline and height / 2 -
    // axis below. The shape begins at y = 0 and runs down, so it is moved up by top.
    const double top = height / 2 + axis * unit;
    Box box{.width = shape->width, .height = top, .depth = height - top};
    box.add(outline(*shape, {0, -top}, style));
    return box;
}

MathTypesetter::Box MathTypesetter::fence(const QString& left, const QString& right, Box&& body, const Style& style) const {
    // This has to be read before body is moved into parts.
    const double height = reach(body.height, body.depth, em(style));
    Box whole;
    Box parts[] = {delimiter(left, height, style), std::move(body), delimiter(right, height, style)};
    for (Box& part : parts) {
        whole.height = std::max(whole.height, part.height);
        whole.depth = std::max(whole.depth, part.depth);
        const double width = part.width;
        whole.place(std::move(part), whole.width, 0);
        whole.width += width;
    }
    return whole;
}

// Each "\middle" is as tall as the pair around it, so the others are laid out first.
MathTypesetter::Box MathTypesetter::fenced(const MathFenced& node, const Style& style) const {
    Pieces pieces;
    std::vector<std::pair<size_t, QString>> middles;
    for (const MathNode& child : node.body) {
        // The index is that of the next piece and not of the child, since a styled child may add
        // several pieces and a tag none. The middle itself adds an empty box, which does not
        // affect the heights below.
        if (const auto* middle = child.as<MathMiddle>()) middles.emplace_back(pieces.size(), middle->delimiter);
        append({&child, 1}, style, pieces);
    }
    double height = 0, depth = 0;
    for (const Piece& piece : pieces) {
        height = std::max(height, piece.box.height);
        depth = std::max(depth, piece.box.depth);
    }
    for (const auto& [place, text] : middles) pieces[place].box = delimiter(text, reach(height, depth, em(style)), style);
    return fence(node.left, node.right, pack(std::move(pieces)), style);
}

MathTypesetter::Box MathTypesetter::accented(const MathAccented& node, const Style& style) const {
    const double unit = em(style), thick = rule * unit, gap = 0.13 * unit;
    Box body = list(node.body, style.cramped());
    Box whole{.width = body.width, .height = body.height, .depth = body.depth, .isAccentedCharacter = body.isCharacter};
    switch (node.accent) {
        case MathAccent::overline:
            // The rule lies gap above the body, and the box grows by one thickness more than the
            // rule takes up, which stays free above it.
            whole.add(MathRule{{0, -(body.height + gap + thick), body.width, thick}, style.color});
            whole.height += gap + 2 * thick;
            break;
        case MathAccent::underline:
            whole.add(MathRule{{0, body.depth + gap, body.width, thick}, style.color});
            whole.depth += gap + 2 * thick;
            whole.isAccentedCharacter = false;
            break;
        case MathAccent::overRightArrow:
        case MathAccent::overLeftArrow: {
            const auto arrow = MathShapes::overArrow(node.accent == MathAccent::overRightArrow, body.width, unit);
            // Lower bodies count as 0.48 em high, so arrows over short letters stand at one
            // height.
            const double up = 0.1 * unit + std::max(body.height, 0.48 * unit);
            whole.add(outline(arrow, {0, -up}, style));
            whole.width = std::max(body.width, 0.5 * unit);
            whole.height = up + arrow.height;
            break;
        }
        case MathAccent::overBrace:
        case MathAccent::underBrace: {
            const bool isAbove = node.accent == MathAccent::overBrace;
            const auto brace = MathShapes::brace(isAbove, body.width, unit);
            (isAbove ? whole.height : whole.depth) += 0.1 * unit + brace.height;
            // The box has grown by now, so -whole.height is the top of the brace; before that step
            // it would put an upper brace onto the body.
            whole.add(outline(brace, {0, isAbove ? -whole.height : body.depth + 0.1 * unit}, style));
            whole.isAccentedCharacter = false;
            break;
        }
        default: {
            const auto accent = MathShapes::accent(node.accent, body.width, unit);
            const double up = 0.05 * unit + std::max(body.height, 0.48 * unit);
            // Centred over the body, then shifted by its skew. Over a narrow letter x can be
            // negative, as the box keeps the width of the body.
            whole.add(outline(accent, {body.width / 2 + body.skew - accent.width / 2, -up}, style));
            whole.height = std::max(body.height, up + accent.height);
        }
    }
    whole.place(std::move(body), 0, 0);
    return whole;
}

MathTypesetter::Box MathTypesetter::framed(const MathBoxed& node, const Style& style) const {
    // The margin includes the line, so 0.3 em stays free inside: at an em of 20 the line is 1 and
    // the margin 7.
    const double unit = em(style), line = 0.05 * unit, margin = 0.3 * unit + line;
    Style inner = style.at(MathLevel::display);
    inner.isCramped = false;
    Box body = list(node.body, inner);
    Box whole{.width = body.width + 2 * margin, .height = body.height + margin, .depth = body.depth + margin};
    const double tall = whole.height + whole.depth;
    whole.add(MathRule{{0, -whole.height, whole.width, line}, style.color});
    whole.add(MathRule{{0, whole.depth - line, whole.width, line}, style.color});
    whole.add(MathRule{{0, -whole.height, line, tall}, style.color});
    whole.add(MathRule{{whole.width - line, -whole.height, line, tall}, style.color});
    whole.place(std::move(body), margin, 0);
    return whole;
}

}  // namespace qorv
