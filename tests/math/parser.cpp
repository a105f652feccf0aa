/*
 * Turns the trees that the parser builds into short text and compares them with what is expected,
 * then checks the messages and ranges of refused formulas. A visitor and the function shown call
 * each other, from a list over its nodes to the lists inside these, so a whole tree becomes one
 * line. Enum values appear as bare numbers, so a new order of an enum changes the expected texts.
 * Sources that should fail go through a helper that turns the exception into a value.
 */
#include "math/MathParser.h"

#include <gtest/gtest.h>

#include <random>

namespace qorv {
namespace {

// A tree as text: atoms as they are (with their class, when it is none of "ord"), everything else as name(parts).
QString shown(const MathList& list);

// std::visit needs an overload for each alternative of the node, so a new kind of node doesn't
// compile here until it has one.
struct Shown {
    // A list that is absent shows as -, one that is present but empty as nothing.
    static QString part(const std::optional<MathList>& list) { return list ? shown(*list) : "-"; }
    QString operator()(const MathAtom& atom) const {
        // Indexed by the value of the kind, so the order has to be that of the enum.
        static const char* classes[] = {"", ":op", ":bin", ":rel", ":open", ":close", ":punct", ":inner"};
        return atom.text + classes[int(atom.kind)];
    }
    QString operator()(const MathGroup& group) const { return "{" + shown(group.body) + "}"; }
    QString operator()(const MathAlphabet& node) const {
        return QString("alphabet%1(%2)").arg(int(node.variant)).arg(shown(node.body));
    }
    QString operator()(const MathClassed& node) const { return QString("class%1(%2)").arg(int(node.kind)).arg(shown(node.body)); }
    QString operator()(const MathText& text) const { return QString("text%1\"%2\"").arg(int(text.variant)).arg(text.text); }
    QString operator()(const MathScripts& node) const {
        // Subscript first, whatever the order in the source: x_1^2 and x^2_1 both give scripts(x;
        // 1; 2).
        return "scripts(" + shown(node.base) + "; " + part(node.sub) + "; " + part(node.sup) + ")";
    }
    QString operator()(const MathOperator& op) const {
        return QString("op(%1 %2%3)").arg(op.text).arg(int(op.limits)).arg(op.isSymbol ? "s" : "");
    }
    QString operator()(const MathFraction& node) const {
        // Both parts go in with a single arg call, because a second call would also replace a
        // marker such as %3 inside the text just inserted.
        return QString("frac%1(%2; %3)").arg(int(node.kind)).arg(shown(node.num), shown(node.den));
    }
    QString operator()(const MathRoot& node) const { return "root(" + part(node.index) + "; " + shown(node.body) + ")"; }
    QString operator()(const MathFenced& node) const {
        return "fenced(" + node.left + "; " + shown(node.body) + "; " + node.right + ")";
    }
    QString operator()(const MathMiddle& middle) const { return "middle" + middle.delimiter; }
    QString operator()(const MathBig& big) const {
        // \Biggl\langle gives big44⟨: size 4, kind 4, then the delimiter, with nothing between
        // them.
        return QString("big%1%2%3").arg(big.size).arg(int(big.kind)).arg(big.delimiter);
    }
    QString operator()(const MathAccented& node) const {
        return QString("accent%1(%2)").arg(int(node.accent)).arg(shown(node.body));
    }
    QString operator()(const MathStack& node) const {
        return "stack(" + part(node.over) + "; " + part(node.under) + "; " + shown(node.base) +
               (node.isRelation ? "; rel)" : ")");
    }
    // Widths count in eighteenths of an em: \hspace{1em} gives space18.
    QString operator()(const MathSpace& space) const { return "space" + QString::number(space.width); }
    QString operator()(const MathStyled& node) const { return QString("style%1(%2)").arg(int(node.level)).arg(shown(node.body)); }
    QString operator()(const MathColored& node) const {
        // The mask drops the alpha, and leading zeros aren't written: #00f is 0000ff and shows as
        // ff. A color that isn't known shows as -.
        return "color" + (node.color ? QString::number(*node.color & 0xFFFFFF, 16) : "-") + "(" + shown(node.body) + ")";
    }
    QString operator()(const MathArray& array) const {
        QStringList rows, lines;
        for (const auto& row : array.rows) {
            QStringList cells;
            for (const auto& cell : row) cells += shown(cell);
            rows += cells.join(" & ");
        }
        // One count of \hline for above the first row and one for below each row, so two rows give
        // three numbers. An empty matrix still shows two.
        for (const int count : array.lines) lines += QString::number(count);
        QString columns;
        // The enum values index this text, so left, centre, right and rule have to keep that
        // order: {|c|l|} gives |c|l|.
        for (const MathColumn column : array.columns) columns += "lcr|"[int(column)];
        return array.env + columns + "(" + rows.join(" / ") + "; " + lines.join(" ") + ")";
    }
    QString operator()(const MathPhantom& node) const { return "phantom(" + shown(node.body) + ")"; }
    QString operator()(const MathBoxed& node) const { return "boxed(" + shown(node.body) + ")"; }
    QString operator()(const MathTag& tag) const {
        return QString(tag.hasParentheses ? "tag" : "tag*") + "(" + shown(tag.body) + ")";
    }
    QString operator()(const MathUnknown& unknown) const { return "unknown" + unknown.text; }
};

QString shown(const MathList& list) {
    QStringList nodes;
    for (const MathNode& node : list) nodes += std::visit(Shown(), static_cast<const MathNode::variant&>(node));
    return nodes.join(" ");
}

TEST(MathParser, ReadsFormulas) {
    // Without braces a script takes one character, so in x^23 the 3 stays outside. A script
    // without a base gets an empty group, primes join a following superscript in one list, and a
    // row break at the end of a matrix opens no further row.
    const struct { QString source, tree; } cases[] = {
        {" % nothing", ""},
        {"xy-3.14", "x y −:bin 3.14"},
        {"3. .5", "3 . . 5"},
        {"x^23", "scripts(x; -; 2) 3"},
        {"x^{23}", "scripts(x; -; 23)"},
        {"x_1^2", "scripts(x; 1; 2)"},
        {"x^2_1", "scripts(x; 1; 2)"},
        {"^2", "scripts({}; -; 2)"},
        {"x''^2", "scripts(x; -; ′ ′ 2)"},
        {"x_1'", "scripts(x; 1; ′)"},
        {"x % note\n+ y", "x +:bin y"},
        {"a \\\\ [2pt] b \\\\ [0, 1]", "lines(a / b / [:open 0 ,:punct 1 ]:close; 0 0 0 0)"},
        {"\\frac12 \\sqrt[3]{x} \\sqrt x", "frac0(1; 2) root(3; x) root(-; x)"},
        {"\\left( a \\middle| b \\right.", "fenced((; a middle| b; .)"},
        {"\\sum\\limits_{i} ∫ x\\limits", "scripts(op(∑ 1s); i; -) op(∫ 2s) x"},
        {"\\operatorname*{arg\\,max}_x \\liminf", "scripts(op(arg max 0); x; -) op(lim inf 0)"},
        {"a\\bmod b \\pmod{n}", "a {space5 text0\"mod\" space5} b {space12 (:open text0\"mod\" space6 n ):close}"},
        {"\\begin{matrix}a&b\\\\c&d\\\\\\end{matrix}", "matrix(a & b / c & d; 0 0 0)"},
        {"\\begin{array}{|c|l|}\\hline a&b\\\\\\hline\\end{array}", "array|c|l|(a & b; 1 1)"},
        {"\\begin{matrix}\\end{matrix}", "matrix(; 0 0)"},
        {"\\begin{array}{@{\\hspace{1cm}}l@{}r}a&b\\end{array}", "arraylr(a & b; 0 0)"},
        {"\\begin{alignat*}{2}a&b\\end{alignat*}", "align*(a & b; 0 0)"},
        {"\\begin{array}[t]{l}a\\end{array}", "arrayl(a; 0 0)"},
        {"\\begin{aligned}[b]a\\end{aligned}", "aligned(a; 0 0)"},
        {"a\\nonumber\\label{eq:1}\\hspace{1em}b", "a space18 b"},
        {"a\\xrightarrow[u]{f}b", "a stack(f; u; ⟶:rel; rel) b"},
        {"\\begin{eqnarray}a&=&b\\end{eqnarray}", "arrayrcl(a & =:rel & b; 0 0)"},
        {"\\sum_{\\substack{i\\\\j}}", "scripts(op(∑ 0s); lines(i / j; 0 0 0); -)"},
        {"{\\bf ab} c \\mathbb R", "{alphabet2(a b)} c alphabet6(R)"},
        {"\\text{a  $x^2$ b--c~\\ldots d\\textbf{e}}", "{text0\"a \" scripts(x; -; 2) text0\" b–c\u00a0…d\" text2\"e\"}"},
        {"\\not= \\not\\in \\not x \\not\\foo", "≠:rel ∉:rel x\u0338 \u0338:rel unknown\\foo"},
        {"\\textcolor{#00f}{x}\\color{nope} y", "colorff(x) color-(y)"},
        {"x \\tag{1} + y", "x +:bin y tag(text0\"1\")"},
        {"\\Biggl\\langle \\overset{a}{=} \\stackrel ab", "big44⟨ stack(a; -; =:rel) stack(a; -; b; rel)"},
        {"𝑥 \\", "𝑥 unknown\\"},
        {"- \\cdot \\cdotp ⋅ |", "−:bin ⋅:bin ⋅:punct ⋅:bin |"},
    };
    for (const auto& one : cases) {
        // Caught for each case, so one refused formula is reported with its source and the others
        // still run.
        try {
            EXPECT_EQ(shown(MathParser::parse(one.source, true)), one.tree) << one.source.toStdString();
        } catch (const MathError& error) {
            ADD_FAILURE() << one.source.toStdString() << ": " << error.message.toStdString();
        }
    }
}

std::optional<MathError> errorOf(const QString& source, bool isDisplay = true) {
    try {
        MathParser::parse(source, isDisplay);
        return {};
    } catch (const MathError& error) {
        return error;
    }
}

TEST(MathParser, TellsWhatIsWrongAndWhere) {
    // Ranges run from the first position to the one behind the last, counted in UTF-16 units as in
    // a QString: in 😀x^ the face takes 0 and 1, x is 2, and ^ is {3, 4}. For something left open
    // the range is that of the opening sign, not the end of the source.
    const struct { QString source, message; Range range; } cases[] = {
        {"x^", "Missing argument for ^", {1, 2}},
        {"{x^}", "Missing argument for ^", {2, 3}},
        {" \\frac{a}", "Missing argument for \\frac", {1, 6}},
        {"x^1^2", "Double superscript", {3, 4}},
        {"x^2'", "Double superscript", {3, 4}},
        {"x_1_2", "Double subscript", {3, 4}},
        {"a {x", "Missing } for this {", {2, 3}},
        {"x}", "Unmatched }", {1, 2}},
        {"a $ b", "$ inside mathematics", {2, 3}},
        {"a & b", "& outside an array", {2, 3}},
        {"\\right)", "\\right without \\left", {0, 6}},
        {"a \\middle|", "\\middle outside \\left…\\right", {2, 9}},
        {"\\hline", "\\hline outside an array", {0, 6}},
        {"\\end{matrix}", "\\end without \\begin", {0, 4}},
        {"\\left( x", "Missing \\right for this \\left", {0, 5}},
        {"\\left x", "Missing delimiter after \\left", {0, 5}},
        {"\\sqrt[3{x}", "Missing ] for this [", {5, 6}},
        {"\\begin{foo}", "Unknown environment foo", {0, 11}},
        {"\\begin{matrix}a\\end{pmatrix}", "\\begin{matrix} ended by \\end{pmatrix}", {15, 28}},
        {"\\begin{matrix}a", "Missing \\end{matrix}", {0, 6}},
        {"\\begin{matrix}a\\hline b\\end{matrix}", "\\hline must start a row", {15, 21}},
        {"\\text{a $x", "Missing $ for this $", {8, 9}},
        {"\\text{a", "Missing } for this {", {5, 6}},
        {"\\tag{1}\\tag{2}", "Only one \\tag in a formula", {7, 11}},
        {"😀x^", "Missing argument for ^", {3, 4}},
    };
    // An empty optional is unequal to any error, so a formula that is accepted fails here too.
    for (const auto& one : cases) EXPECT_EQ(errorOf(one.source), (MathError{one.message, one.range})) << one.source.toStdString();
    EXPECT_EQ(errorOf("x \\tag{1}", false), (MathError{"\\tag works only in displayed formulas", {2, 6}}));
    const auto nested = [](int count) { return QString("{").repeated(count) + 'x' + QString("}").repeated(count); };
    // 99 levels are the most that is accepted. The 100th brace stands at 99, and the empty range
    // {100, 100} lies right behind it.
    EXPECT_FALSE(errorOf(nested(99)));
    EXPECT_EQ(errorOf(nested(100)), (MathError{"Formula nested too deeply", {100, 100}}));
    // So deep a source has to be stopped by the limit, as recursion without one could use up the
    // stack.
    EXPECT_EQ(errorOf(nested(100'000))->message, "Formula nested too deeply");
}

}  // namespace
}  // namespace qorv
