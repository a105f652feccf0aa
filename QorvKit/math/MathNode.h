// The tree of a formula: what its text means, before anything has a size. MathParser makes it; the typesetter and the MathML
// writer read it.

#pragma once

#include "diff/TextPosition.h"

#include <QColor>
#include <QString>

#include <optional>
#include <variant>
#include <vector>

namespace qorv {

// What stands for what kind of word: the spaces between two symbols depend on their classes alone.
enum class MathClass : uchar { ord, op, bin, rel, open, close, punct, inner };
enum class MathLevel : uchar { display, text, script, scriptScript };
enum class MathVariant : uchar { normal, italic, bold, boldItalic, script, fraktur, doubleStruck, sansSerif, monospace };
enum class MathAccent : uchar {
    hat, check, tilde, acute, grave, dot, ddot, breve, bar, vec, ring, wideHat, wideTilde,
    overline, underline, overRightArrow, overLeftArrow, overBrace, underBrace,
};
enum class MathFracKind : uchar { frac, dfrac, tfrac, cfrac, binom, dbinom, tbinom };
enum class MathLimits : uchar { display, always, never };      // when scripts stand above and below an operator
enum class MathColumn : uchar { left, center, right, rule };   // a rule is a line between columns

struct MathNode;
using MathList = std::vector<MathNode>;

struct MathAtom { MathClass kind = MathClass::ord; QString text; };
struct MathGroup { MathList body; };
struct MathAlphabet { MathVariant variant; MathList body; };
struct MathClassed { MathClass kind; MathList body; };
struct MathText { MathVariant variant; QString text; };
struct MathScripts { MathList base; std::optional<MathList> sub, sup; };       // the base is exactly one node
struct MathOperator { QString text; bool isSymbol; MathLimits limits; };       // a sign such as ∑, or a word such as "sin"
struct MathFraction { MathFracKind kind; MathList num, den; };
struct MathRoot { std::optional<MathList> index; MathList body; };
struct MathFenced { QString left, right; MathList body; };                     // "." stands for no delimiter
struct MathMiddle { QString delimiter; };                                      // only directly in a MathFenced
struct MathBig { int size; MathClass kind; QString delimiter; };               // 1 to 4
struct MathAccented { MathAccent accent; MathList body; };
struct MathStack { std::optional<MathList> over, under; MathList base; bool isRelation = false; };
struct MathSpace { double width; };                                            // 18 to the em
struct MathStyled { MathLevel level; MathList body; };
struct MathColored { std::optional<QRgb> color; MathList body; };              // an unknown colour changes nothing
struct MathArray {
    QString env;                                       // "lines" for a formula of several lines
    std::vector<MathColumn> columns;                   // only of "array"
    std::vector<std::vector<MathList>> rows;
    std::vector<int> lines;                            // rules above each row, and below the last
};
struct MathPhantom { MathList body; };
struct MathBoxed { MathList body; };
struct MathTag { MathList body; bool hasParentheses; };                        // the number of an equation: only as the last node
struct MathUnknown { QString text; };                                          // a command that nobody knows, shown in red

struct MathNode
    : std::variant<MathAtom, MathGroup, MathAlphabet, MathClassed, MathText, MathScripts, MathOperator, MathFraction, MathRoot,
                   MathFenced, MathMiddle, MathBig, MathAccented, MathStack, MathSpace, MathStyled, MathColored, MathArray,
                   MathPhantom, MathBoxed, MathTag, MathUnknown> {
    using variant::variant;
    template <class Kind>
    const Kind* as() const { return std::get_if<Kind>(this); }
};

MathClass classOf(const MathNode&);
// A sign between two things needs both: "−" is a sign of its own in "−x" and "(−1)". The others keep their class.
std::vector<MathClass> settledClasses(std::vector<MathClass>);

// Why a text is no formula. English in every language of the interface; the view that shows it words the rest.
struct MathError {
    QString message;
    Range range;                                       // in the source
    bool operator==(const MathError&) const = default;
};

}  // namespace qorv
