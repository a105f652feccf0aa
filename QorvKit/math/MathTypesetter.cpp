/*
 * Turns a tree of math nodes into boxes of positioned items, measured from the baseline with y
 * growing downward. layout() picks the size and starts list(), which has append() flatten the
 * nodes into pieces and pack() set them side by side with the gaps their classes ask for. append()
 * calls node() for a piece with content, node() chooses the method for its kind, and that often
 * calls list() again for what is inside. A style travels down and is copied before it is changed;
 * boxes travel up, and place() moves their items into the parent's coordinates.
 */
#include "math/MathTypesetter.h"

#include "math/MathFonts.h"
#include "math/MathGlyphs.h"
#include "math/MathShapes.h"

#include "platform/text/text.h"

namespace qorv {

MathLayout MathTypesetter::layout(MathList nodes, bool isDisplay, double size) {
    // A size that is not finite or not above 0 is replaced by 1.
    const MathTypesetter typesetter(std::isfinite(size) && size > 0 ? size : 1);
    const auto finished = [](Box&& box) {
        return MathLayout{box.width, std::max(0.0, box.height), std::max(0.0, box.depth), std::move(box.items), {}};
    };
    std::optional<MathTag> tag;
    // A tag counts only as the last node; append() drops it elsewhere. It is taken out before the
    // list is laid out and gets a layout of its own, so it adds nothing to the formula's width.
    if (!nodes.empty() && nodes.back().as<MathTag>()) {
        tag = std::get<MathTag>(std::move(nodes.back()));
        nodes.pop_back();
    }
    MathLayout whole = finished(typesetter.list(nodes, {isDisplay ? MathLevel::display : MathLevel::text}));
    whole.width = std::max(0.0, whole.width);
    if (tag) {
        if (tag->hasParentheses) {
            tag->body.insert(tag->body.begin(), MathText{MathVariant::normal, "("});
            tag->body.push_back(MathText{MathVariant::normal, ")"});
        }
        whole.tag = std::make_shared<MathLayout>(finished(typesetter.list(tag->body, {MathLevel::text})));
    }
    return whole;
}

// At a size of 20, script gets 14 and scriptScript 10, while the other levels share the full size.
double MathTypesetter::em(MathLevel level) const {
    return size * (level == MathLevel::scriptScript ? 0.5 : level == MathLevel::script ? 0.7 : 1);
}

MathTypesetter::Style MathTypesetter::Style::at(MathLevel other) const {
    Style style = *this;
    style.level = other;
    return style;
}
MathTypesetter::Style MathTypesetter::Style::cramped() const {
    Style style = *this;
    style.isCramped = true;
    return style;
}
// Relies on the order of MathLevel: what does not come after text goes to script, the rest to
// scriptScript, where the shrinking ends.
MathTypesetter::Style MathTypesetter::Style::scripts() const {
    return at(level <= MathLevel::text ? MathLevel::script : MathLevel::scriptScript);
}

void MathTypesetter::Box::add(MathItem item) { items.push_back(std::move(item)); }

// Shifts the items of other and takes them over, but leaves this box's width, height and depth
// alone; the caller has to update them. A new kind of item needs a branch here, as the last
// std::get would throw.
void MathTypesetter::Box::place(Box&& other, double dx, double dy) {
    const QPointF by(dx, dy);
    for (auto& item : other.items) {
        if (auto* run = std::get_if<MathGlyphRun>(&item)) run->at += by;
        else if (auto* rule = std::get_if<MathRule>(&item)) rule->rect.translate(by);
        else std::get<MathOutline>(item).at += by;
        items.push_back(std::move(item));
    }
}

// Widths are in eighteenths of an em, as pack() reads them. An entry of -4 gives a width of 4 that
// pack() leaves out in scripts; a 3 gives 3 at every level. Rows and columns follow the numeric
// order of MathClass, so enum and table have to change together.
MathGap mathGap(MathClass left, MathClass right) {
    // Rows are the left one's class; below 0: not in scripts.
    static constexpr signed char gaps[8][8] = {{0, 3, -4, -5, 0, 0, 0, -3},     {3, 3, 0, -5, 0, 0, 0, -3},
                                               {-4, -4, 0, 0, -4, 0, 0, -4},    {-5, -5, 0, 0, -5, 0, 0, -5},
                                               {0, 0, 0, 0, 0, 0, 0, 0},        {0, 3, -4, -5, 0, 0, 0, -3},
                                               {-3, -3, 0, -3, -3, -3, -3, -3}, {-3, 3, -4, -5, -3, 0, -3, -3}};
    const int gap = gaps[int(left)][int(right)];
    return {std::abs(gap), gap >= 0};
}

// Styles, colours and spaces belong to the list around them: what they hold is spaced with their neighbours.
void MathTypesetter::append(Nodes nodes, const Style& style, Pieces& pieces) const {
    for (const MathNode& node : nodes) {
        if (const auto* space = node.as<MathSpace>()) {
            pieces.push_back({.box = {.width = space->width * em(style) / 18}, .isSpace = true});
        } else if (const auto* styled = node.as<MathStyled>()) {
            Style inner = style.at(styled->level);
            inner.isCramped = false;
            append(styled->body, inner, pieces);
        } else if (const auto* colored = node.as<MathColored>()) {
            Style inner = style;
            if (colored->color) inner.color = colored->color;
            append(colored->body, inner, pieces);
        } else if (!node.as<MathTag>()) {
            // The level goes along because styled content has its own, and pack() measures the gap
            // before a piece by it.
            pieces.push_back({.box = this->node(node, style), .kind = classOf(node), .level = style.level});
        }
    }
}

MathTypesetter::Box MathTypesetter::pack(Pieces&& pieces) const {
    if (pieces.size() == 1 && !pieces.front().isSpace) {                       // it stays a character, if it is one
        // Returning the piece's own box keeps its skew and character marks, which the new box
        // built below would lose.
        Box only = std::move(pieces.front().box);
        only.height = std::max(0.0, only.height);
        only.depth = std::max(0.0, only.depth);
        return only;
    }
    std::vector<MathClass> classes;
    for (const Piece& piece : pieces)
        if (!piece.isSpace) classes.push_back(piece.kind);
    // One class is expected back for each piece that is not a space, in the same order, because
    // atom indexes the result.
    classes = settledClasses(std::move(classes));
    Box whole;
    size_t atom = 0;
    for (Piece& piece : pieces) {
        if (piece.isSpace) {
            // A space adds its width but is no atom, so the gap between its neighbours is still
            // added. The italic is cleared because the line no longer ends in a slanted letter.
            whole.width += piece.box.width;
            whole.italic = 0;
            continue;
        }
        if (atom > 0) {
            const MathGap gap = mathGap(classes[atom - 1], classes[atom]);
            // The right-hand piece decides whether the gap is used and how wide it is: a gap of 4
            // at an em of 18 adds 4.
            if (gap.inScripts || piece.level <= MathLevel::text) whole.width += gap.width * em(piece.level) / 18;
        }
        atom++;
        whole.height = std::max(whole.height, piece.box.height);
        whole.depth = std::max(whole.depth, piece.box.depth);
        whole.italic = piece.box.italic;
        const double width = piece.box.width;
        whole.place(std::move(piece.box), whole.width, 0);
        whole.width += width;
    }
    return whole;
}

MathTypesetter::Box MathTypesetter::list(Nodes nodes, const Style& style) const {
    Pieces pieces;
    pieces.reserve(nodes.size());
    append(nodes, style, pieces);
    return pack(std::move(pieces));
}

// std::visit picks the overload, so a new kind of node does not compile until it has one here.
MathTypesetter::Box MathTypesetter::node(const MathNode& node, const Style& style) const {
    struct Layout {
        const MathTypesetter& own;
        const Style& style;
        Box operator()(const MathAtom& atom) const {
            return own.characters(atom.text, style.variant, false, own.em(style), style.color);
        }
        Box operator()(const MathGroup& group) const { return own.list(group.body, style); }
        Box operator()(const MathAlphabet& alphabet) const {
            Style inner = style;
            inner.variant = alphabet.variant;
            return own.list(alphabet.body, inner);
        }
        Box operator()(const MathClassed& classed) const { return own.list(classed.body, style); }
        Box operator()(const MathText& text) const {
            return own.characters(text.text, text.variant, true, own.em(style), style.color);
        }
        Box operator()(const MathScripts& scripts) const { return own.scripts(scripts, style); }
        Box operator()(const MathOperator& op) const {
            if (op.isSymbol) return own.largeOperator(op.text, style);
            return own.run(op.text, MathFace::math, op.text, false, own.em(style), style.color);
        }
        Box operator()(const MathFraction& fraction) const { return own.fraction(fraction, style); }
        Box operator()(const MathRoot& root) const { return own.root(root, style); }
        Box operator()(const MathFenced& fenced) const { return own.fenced(fenced, style); }
        Box operator()(const MathMiddle&) const { return {}; }                 // filled in by the delimiters around
        Box operator()(const MathBig& big) const {
            // Heights in ems for the sizes 1 to 4; other sizes are clamped to the nearest, which
            // keeps the index within the array.
            static constexpr double heights[] = {1.2, 1.8, 2.4, 3.0};
            return own.delimiter(big.delimiter, heights[std::clamp(big.size, 1, 4) - 1] * own.em(style), style);
        }
        Box operator()(const MathAccented& accented) const { return own.accented(accented, style); }
        Box operator()(const MathStack& stack) const { return own.stack(stack, style); }
        Box operator()(const MathArray& array) const { return own.array(array, style); }
        Box operator()(const MathPhantom& phantom) const {
            Box box = own.list(phantom.body, style);
            // The box keeps its measures and loses its ink, so a phantom takes up room unseen.
            box.items.clear();
            return box;
        }
        Box operator()(const MathBoxed& boxed) const { return own.framed(boxed, style); }
        Box operator()(const MathUnknown& unknown) const {
            return own.run(unknown.text, MathFace::math, unknown.text, false, own.em(style), 0xFFCC0000);
        }
        Box operator()(const MathSpace&) const { return {}; }                  // these four are dealt with in their list
        Box operator()(const MathStyled&) const { return {}; }
        Box operator()(const MathColored&) const { return {}; }
        Box operator()(const MathTag&) const { return {}; }
    };
    // Handed in alone, these go through append(), which deals with them without calling node() for
    // them, so this cannot loop.
    if (node.as<MathSpace>() || node.as<MathStyled>() || node.as<MathColored>()) return list({&node, 1}, style);
    return std::visit(Layout{*this, style}, static_cast<const MathNode::variant&>(node));
}

// The math font has all alphabets as characters of their own; what it lacks comes from the text font.
MathTypesetter::Box MathTypesetter::characters(const QString& text, std::optional<MathVariant> asked, bool isText, double em,
                                               Color color) const {
    const std::u32string source = scalars(text);
    std::u32string shown;
    MathFace face = MathFace::math;
    bool isSlanted = false;
    for (const char32_t c : source) {
        const bool isItalic = MathGlyphs::isItalicLetter(c);
        const MathVariant variant = asked.value_or(isItalic ? MathVariant::italic : MathVariant::normal);
        const bool isStrong = variant == MathVariant::boldItalic && !isItalic;                 // digits and signs only get bold
        // In text the variants up to boldItalic stay ordinary characters and get their look from
        // the face chosen below; this relies on the order of MathVariant.
        const auto styled = isText && variant <= MathVariant::boldItalic
                                ? std::nullopt
                                : MathGlyphs::styled(c, isStrong ? MathVariant::bold : variant);
        shown += styled.value_or(c);
        face = MathFace::math;
        if (!styled) {
            const auto kind = category(c);
            const bool isWord = isAlphabetic(c) || kind == QChar::Number_DecimalDigit || kind == QChar::Number_Letter ||
                                kind == QChar::Number_Other;
            if (variant == MathVariant::italic && (isText || isAlphabetic(c))) face = MathFace::italic;
            if (variant == MathVariant::bold && (isText || isWord)) face = MathFace::bold;
            if (variant == MathVariant::boldItalic) face = isStrong && !isText ? MathFace::bold : MathFace::boldItalic;
        }
        isSlanted =
            isSlanted || (!isText && (variant == MathVariant::italic || variant == MathVariant::boldItalic) && isAlphabetic(c));
    }
    return run(qorv::text(shown), face, text, isSlanted, em, color);
}

// What is drawn, and the width, come from shown; source holds the characters before styling, and
// their ink is looked up by them. Where no ink is known, the measured height and depth stand in,
// held to 1 and 0.5 em.
MathTypesetter::Box MathTypesetter::run(const QString& shown, MathFace face, const QString& source, bool isSlanted, double em,
                                        Color color) const {
    if (shown.isEmpty()) return {};
    const MathMeasure measure = mathMeasure(shown, face);
    Box box{.width = measure.width * em};
    const std::u32string letters = scalars(source);
    for (const char32_t c : letters) {
        const auto ink =
            MathGlyphs::ink(c, isSlanted)
                .value_or(MathGlyphs::Ink{std::clamp(measure.height, 0.0, 1.0), std::clamp(measure.depth, 0.0, 0.5)});
        box.height = std::max(box.height, ink.height * em);
        box.depth = std::max(box.depth, ink.depth * em);
    }
    // characters() sets the flag only while going over a letter, so a slanted run has at least one
    // and back() is valid. The skew is kept for a single letter, over which accented() shifts its
    // accent.
    if (isSlanted) box.italic = MathGlyphs::italicCorrection(letters.back()) * em;
    if (isSlanted && letters.size() == 1) box.skew = MathGlyphs::skew(letters.front()) * em;
    // Counted in code points, so a letter stored as two UTF-16 units is still one character.
    box.isCharacter = letters.size() == 1;
    box.add(MathGlyphRun{shown, face, em, {}, color});
    return box;
}

MathTypesetter::Box MathTypesetter::largeOperator(const QString& text, const Style& style) const {
    const char16_t sign = text.isEmpty() ? u' ' : text[0].unicode();
    const bool isIntegral = sign >= u'∫' && sign <= u'∳', isLarge = style.level == MathLevel::display;
    const double unit = em(style);
    // Integrals are drawn as shapes in display alone; at the other levels they come from the font
    // like the other operators.
    if (isIntegral && isLarge) {
        const int signs = sign == u'∬' || sign == u'∯' ? 2 : sign == u'∭' || sign == u'∰' ? 3 : 1;
        const double height = 2.22 * unit, top = height / 2 + axis * unit;
        const auto integral = MathShapes::integral(signs, QStringView(u"∮∯∰∲∳").contains(QChar(sign)), height, unit);
        Box box{.width = integral.sign.width, .height = top, .depth = height - top, .italic = integral.italic};
        box.add(outline(integral.sign, {0, -top}, style));
        if (integral.ring) box.add(outline(*integral.ring, {0, -top}, style));
        return box;
    }
    const double drawn = isLarge ? 1.4 * unit : unit;
    Box glyph = run(text, MathFace::math, text, false, drawn, style.color);
    // The axis is taken at the surrounding em and not at the enlarged one, so the sign lines up
    // with its neighbours. With height 1, depth 0.2 and an axis of 0.25 the shift is 0.15, which
    // leaves 0.85 above and 0.35 below, and their middle is 0.25.
    const double down = (glyph.height - glyph.depth) / 2 - axis * unit;        // its middle stands at the height of a minus sign
    Box box{.width = glyph.width,
            .height = glyph.height - down,
            .depth = glyph.depth + down,
            .italic = isIntegral ? 0.23 * drawn : 0};
    box.place(std::move(glyph), 0, down);
    return box;
}

// The shape is already multiplied by em, so at has to be in the same units and nothing is scaled
// here.
MathOutline MathTypesetter::outline(const MathShapes::Shape& shape, QPointF at, const Style& style) {
    return {shape.path, at, shape.stroke, style.color};
}

}  // namespace qorv
