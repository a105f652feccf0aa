// Lays out a formula by the rules of TeX, with the measures of the font that comes with the program. Any thread.
//
// Four sources: lists and runs of characters (MathTypesetter); scripts, fractions and roots (MathScripting); delimiters, accents
// and frames, which grow with their content (MathStretching); rows and columns (MathArrays).

#pragma once

#include "math/MathLayout.h"
#include "math/MathNode.h"

#include <span>

namespace qorv {

namespace MathShapes { struct Shape; }

class MathTypesetter {
   public:
    static MathLayout layout(MathList, bool isDisplay, double size);           // a tag may be its last node

   private:
    using Color = std::optional<QRgb>;

    // What holds for everything inside a node.
    struct Style {
        MathLevel level = MathLevel::display;
        bool isCramped = false;                        // below a rule: exponents stand lower
        std::optional<MathVariant> variant = {};       // none: as each character is usually set
        Color color = {};
        Style at(MathLevel) const;
        Style cramped() const;
        Style scripts() const;                         // the next smaller level
    };
    struct Box {
        double width = 0, height = 0, depth = 0;       // above and below the baseline
        std::vector<MathItem> items = {};
        double italic = 0;                             // how far it leans over its right edge
        double skew = 0;                               // how far right of its middle an accent belongs
        bool isCharacter = false;                      // scripts then stand at their usual heights
        bool isAccentedCharacter = false;              // only subscripts do

        void place(Box&&, double dx, double dy);       // the size stays
        void add(MathItem);
    };
    struct Piece {
        Box box;                                       // of a space only its width
        bool isSpace = false;
        MathClass kind = MathClass::ord;
        MathLevel level = MathLevel::text;
    };
    using Pieces = std::vector<Piece>;

    explicit MathTypesetter(double size) : size(size) {}
    double em(MathLevel) const;
    double em(const Style& style) const { return em(style.level); }

    // MathTypesetter.cpp
    using Nodes = std::span<const MathNode>;
    void append(Nodes, const Style&, Pieces&) const;
    Box pack(Pieces&&) const;
    Box list(Nodes, const Style&) const;
    Box node(const MathNode&, const Style&) const;
    Box characters(const QString&, std::optional<MathVariant>, bool isText, double em, Color) const;
    Box run(const QString& shown, MathFace, const QString& source, bool isSlanted, double em, Color) const;
    Box largeOperator(const QString&, const Style&) const;

    // MathScripting.cpp
    Box scripts(const MathScripts&, const Style&) const;
    Box superscript(Nodes, const Style&) const;
    enum class Around { op, other };
    Box limits(Box&& base, std::optional<Box> over, std::optional<Box> under, Around, const Style&) const;
    Box stack(const MathStack&, const Style&) const;
    Box fraction(const MathFraction&, const Style&) const;
    Box root(const MathRoot&, const Style&) const;

    // MathStretching.cpp
    static double reach(double height, double depth, double em);               // of the delimiters around it
    Box delimiter(const QString&, double height, const Style&) const;
    Box fence(const QString& left, const QString& right, Box&& body, const Style&) const;
    Box fenced(const MathFenced&, const Style&) const;
    Box accented(const MathAccented&, const Style&) const;
    Box framed(const MathBoxed&, const Style&) const;

    // MathArrays.cpp
    struct Grid;
    Grid cells(const MathArray&, const Style&) const;
    Box array(const MathArray&, const Style&) const;

    static MathOutline outline(const MathShapes::Shape&, QPointF at, const Style&);
    static constexpr double axis = 0.258, rule = 0.068;                        // height of the fraction line, and its thickness

    const double size;
};

// How wide the space between two neighbours is: 0, or 3, 4, 5 parts of 18 of an em. Some exist only outside of scripts.
struct MathGap { int width; bool inScripts; };
MathGap mathGap(MathClass left, MathClass right);

}  // namespace qorv
