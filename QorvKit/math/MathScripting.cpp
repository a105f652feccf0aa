// What stands above and below: exponents and indices, limits, fractions, roots. Numbers are parts of an em.

#include "math/MathTypesetter.h"

#include "math/MathShapes.h"

namespace qorv {

namespace {

// Decides whether scripts go above and below the base instead of beside it. A brace takes them so
// only if there is no script on its open side; with both, they go to the side. The base must not
// be empty.
bool hasLimits(const MathScripts& scripts, MathLevel level) {
    const MathNode& base = scripts.base.front();
    if (const auto* op = base.as<MathOperator>())
        return op->limits == MathLimits::always || (op->limits == MathLimits::display && level == MathLevel::display);
    const auto* accented = base.as<MathAccented>();
    return accented && ((accented->accent == MathAccent::overBrace && !scripts.sub) ||
                        (accented->accent == MathAccent::underBrace && !scripts.sup));
}

}  // namespace

// Lays out the base, then either hands over to limits or sets the scripts at the side. There, up
// and down are the distances of the script baselines from that of the base, both counted as
// positive.
MathTypesetter::Box MathTypesetter::scripts(const MathScripts& node, const Style& style) const {
    Box base = this->node(node.base.front(), style);
    const auto* op = node.base.front().as<MathOperator>();
    if (hasLimits(node, style.level)) {
        std::optional<Box> over, under;
        if (node.sup) over = list(*node.sup, style.scripts());
        if (node.sub) under = list(*node.sub, style.scripts().cramped());
        return limits(std::move(base), std::move(over), std::move(under), op ? Around::op : Around::other, style);
    }
    if (!node.sup && !node.sub) return base;

    const double unit = em(style);
    Box sup, sub;
    // A single character starts from 0 and gets its shift from the minimums below. A tall base
    // carries its scripts to its corners: with an em of 10 and a height of 20, the superscript
    // starts 17.7 up.
    double up = base.isCharacter ? 0 : base.height - 0.23 * unit;
    double down = base.isCharacter || base.isAccentedCharacter ? 0 : base.depth + 0.16 * unit;
    if (node.sup) {
        sup = superscript(*node.sup, style);
        // The second minimum keeps the bottom of a deep superscript 0.12 em above the baseline.
        up = std::max({up, (style.isCramped ? 0.252 : 0.36) * unit, sup.depth + 0.12 * unit});
    }
    if (node.sub) {
        sub = list(*node.sub, style.scripts().cramped());
        down = std::max(down, 0.21 * unit);
        // Without a superscript to push it down, a tall subscript must still keep its top within
        // 0.368 em above the baseline.
        if (!node.sup) down = std::max(down, sub.height - 0.368 * unit);
    }
    if (node.sup && node.sub) {                        // they keep a distance, at first by lowering the subscript
        const double gap = (up - sup.depth) - (sub.height - down), missing = 0.15 * unit - gap;
        if (missing > 0) {
            down += missing;
            // Lifting both by the same amount keeps the gap just made. With an em of 10, up 3.6,
            // down 2.1, a superscript without depth and a subscript 4.5 high, the gap is 1.2; down
            // grows to 2.4, then the lift of 0.2 gives 3.8 and 2.2, and the gap is 1.5.
            const double lift = std::max(0.0, 0.38 * unit - (up - sup.depth));
            up += lift;
            down -= lift;
        }
    }

    const bool isSymbol = op && op->isSymbol;          // the lower limit of an integral stands under its slant
    // In both cases the superscript starts further right than the subscript by the italic amount;
    // what differs is which of them stands at the full width.
    const double supLeft = isSymbol ? base.width : base.width + base.italic,
                 subLeft = isSymbol ? base.width - base.italic : base.width;
    // The measures are copied before base is moved into the result. In place, y grows downwards,
    // so a negative shift raises a box.
    Box whole{.width = base.width, .height = base.height, .depth = base.depth};
    whole.place(std::move(base), 0, 0);
    if (node.sup) {
        whole.width = std::max(whole.width, supLeft + sup.width);
        whole.height = std::max(whole.height, up + sup.height);
        whole.place(std::move(sup), supLeft, -up);
    }
    if (node.sub) {
        whole.width = std::max(whole.width, subLeft + sub.width);
        whole.depth = std::max(whole.depth, down + sub.depth);
        whole.place(std::move(sub), subLeft, down);
    }
    whole.width += 0.04 * unit;
    return whole;
}

// Primes at its front hang lower than the rest.
MathTypesetter::Box MathTypesetter::superscript(Nodes nodes, const Style& style) const {
    // Only primes before the first other node count; a later one is set with the rest. An empty
    // list gives a count of 0 and goes straight to list.
    const auto first = std::ranges::find_if_not(nodes, [](const MathNode& node) {
        const auto* atom = node.as<MathAtom>();
        return atom && atom->text == u"′";
    });
    const Style inner = style.scripts();
    const size_t count = first - nodes.begin();
    if (count == 0) return list(nodes, inner);
    Box primes = list(nodes.first(count), inner);
    const double drop = 0.18 * em(inner);
    Box whole{.width = primes.width, .height = primes.height - drop, .depth = primes.depth};
    whole.place(std::move(primes), 0, drop);
    if (count == nodes.size()) return whole;
    Box rest = list(nodes.subspan(count), inner);
    whole.height = std::max(whole.height, rest.height);
    whole.depth = std::max(whole.depth, rest.depth);
    const double left = whole.width;
    whole.width += rest.width;
    whole.place(std::move(rest), left, 0);
    return whole;
}

// Centres the boxes over and under the base, for scripts as well as stack. Around an operator,
// half the slant moves the upper box right and the lower one left.
MathTypesetter::Box MathTypesetter::limits(Box&& base, std::optional<Box> over, std::optional<Box> under, Around around,
                                           const Style& style) const {
    const double unit = em(style), lean = around == Around::op ? base.italic / 2 : 0;
    const bool isOperator = around == Around::op;
    const double margin = isOperator ? 0.1 * unit : 0;
    const double width = std::max({base.width, over ? over->width : 0, under ? under->width : 0});
    const double overLeft = over ? (width - over->width) / 2 + lean : 0,
                 underLeft = under ? (width - under->width) / 2 - lean : 0;
    // With a base 10 wide, both limits 14 wide and a lean of 1, the lower one starts at -1 and the
    // upper one ends at 15. Everything then moves right by 1, and the whole is 16 wide.
    const double left = std::min({0.0, overLeft, underLeft});                  // the slant may push a limit over the edge
    const double right = std::max({width, over ? overLeft + over->width : 0, under ? underLeft + under->width : 0});
    Box whole{.width = right - left, .height = base.height, .depth = base.depth};
    if (over) {
        // For an operator the baseline of the upper limit is at least 0.3 em above the base, and
        // its bottom at least 0.135 em. With an em of 10, a depth of 0 gives 3 and a depth of 2.5
        // gives 3.85.
        const double up =
            base.height + (isOperator ? std::max(0.135 * unit, 0.3 * unit - over->depth) : 0.1 * unit) + over->depth;
        whole.height = up + over->height + margin;
        whole.place(std::move(*over), overLeft - left, -up);
    }
    if (under) {
        const double down =
            base.depth + (isOperator ? std::max(0.135 * unit, 0.67 * unit - under->height) : 0.1 * unit) + under->height;
        whole.depth = down + under->depth + margin;
        whole.place(std::move(*under), underLeft - left, down);
    }
    // The base goes in last, since its height, depth and width are needed until here.
    const double baseLeft = (width - base.width) / 2 - left;
    whole.place(std::move(base), baseLeft, 0);
    return whole;
}

MathTypesetter::Box MathTypesetter::stack(const MathStack& node, const Style& style) const {
    std::optional<Box> over, under;
    if (node.over) over = list(*node.over, style.scripts());
    if (node.under) under = list(*node.under, style.scripts().cramped());
    return limits(list(node.base, style), std::move(over), std::move(under), Around::other, style);
}

MathTypesetter::Box MathTypesetter::fraction(const MathFraction& node, const Style& outer) const {
    using enum MathFracKind;
    const MathFracKind kind = node.kind;
    const bool isBinomial = kind == binom || kind == dbinom || kind == tbinom;
    Style style = outer;
    // Plain frac and binom follow the style around them. The other kinds force their level and
    // drop the cramping.
    if (kind != frac && kind != binom) {
        style.level = kind == tfrac || kind == tbinom ? MathLevel::text : MathLevel::display;
        style.isCramped = false;
    }
    const bool isLarge = style.level == MathLevel::display;
    const double unit = em(style);
    // The parts of a cfrac keep the full style, so nested ones do not shrink; otherwise they go
    // one step down.
    const Style inner = kind == cfrac ? style : isLarge ? style.at(MathLevel::text) : style.scripts();
    Box num = list(node.num, inner), den = list(node.den, inner.cramped());
    if (kind == cfrac) {
        // Minimum height and depth, so that low and tall numerators of a cfrac take similar room.
        num.height = std::max(num.height, 0.85 * unit);
        num.depth = std::max(num.depth, 0.35 * unit);
    }

    double up, down;
    if (isBinomial) {
        up = (isLarge ? 0.78 : 0.47) * unit;
        down = (isLarge ? 0.69 : 0.385) * unit;
        // With no line between them, the parts only need a distance from each other, and what is
        // missing is shared equally by both shifts.
        const double missing = (isLarge ? 0.3 : 0.15) * unit - ((up - num.depth) - (den.height - down));
        if (missing > 0) {
            up += missing / 2;
            down += missing / 2;
        }
    } else {
        const double gap = (isLarge ? 0.15 : 0.068) * unit;
        // The line is centred on the axis, so its upper edge is at axis + rule / 2. The
        // numerator's bottom must clear that by gap, as the denominator's top must clear the lower
        // edge.
        up = std::max((isLarge ? 0.64 : 0.42) * unit, gap + num.depth + (axis + rule / 2) * unit);
        down = std::max((isLarge ? 0.64 : 0.36) * unit, gap + den.height - (axis - rule / 2) * unit);
    }
    const double margin = isBinomial ? 0 : 0.12 * unit, width = std::max(num.width, den.width);
    Box whole{.width = width + 2 * margin, .height = up + num.height, .depth = down + den.depth};
    const double numLeft = (width - num.width) / 2 + margin, denLeft = (width - den.width) / 2 + margin;
    whole.place(std::move(num), numLeft, -up);
    whole.place(std::move(den), denLeft, down);
    if (isBinomial) return fence("(", ")", std::move(whole), style);
    whole.add(MathRule{{margin, -(axis + rule / 2) * unit, width, rule * unit}, style.color});
    return whole;
}

MathTypesetter::Box MathTypesetter::root(const MathRoot& node, const Style& style) const {
    const double unit = em(style), thick = rule * unit;
    Box body = list(node.body, style.cramped());
    double gap = (style.level == MathLevel::display ? 0.17 : 0.085) * unit;
    const double tall = std::max(body.height + body.depth + gap + thick, 1.08 * unit),
                 spare = tall - thick - (body.height + body.depth) - gap;
    gap += spare / 2;                                  // a sign taller than needed has its content in the middle
    const double top = body.height + gap + thick;
    const auto sign = MathShapes::radical(tall, unit);

    Box whole{.height = top + 0.078 * unit, .depth = std::max(body.depth, tall - top)};
    double left = 0;
    if (node.index) {
        Style small = style.at(MathLevel::scriptScript);
        small.isCramped = false;
        Box index = list(*node.index, small);
        // Puts the bottom of the index 55% of the sign's height above the sign's foot, so it rises
        // with a taller root.
        const double baseline = (tall - top) - 0.55 * tall - index.depth;
        // The index may reach 0.335 em into the sign. With an em of 10, an index 4 wide pushes the
        // sign 1.3 to the right; one up to 2.7 wide does not move it.
        left = std::max(0.0, 0.065 * unit + index.width - 0.335 * unit);
        whole.height = std::max(whole.height, index.height - baseline);
        whole.place(std::move(index), 0.065 * unit, baseline);
    }
    // The line starts slightly inside the sign, so that no seam shows where the two meet.
    const double overlap = 0.01 * unit, start = left + sign.width;
    whole.width = start + body.width;
    whole.add(outline(sign, {left, -top}, style));
    whole.add(MathRule{{start - overlap, -top, body.width + overlap, thick}, style.color});
    whole.place(std::move(body), start, 0);
    return whole;
}

}  // namespace qorv
