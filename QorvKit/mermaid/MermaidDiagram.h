// What every kind of diagram ends as: shapes in the order in which they are painted, in a box that begins at (0, 0).
//
// Lengths are points, y grows downwards. Colours are 0xRRGGBBAA. Most shapes name a role instead of a colour, so that one
// diagram serves light and dark: the theme is looked up when the diagram is painted or written.

#pragma once

#include <QPointF>
#include <QRectF>
#include <QString>
#include <QStringList>

#include <algorithm>
#include <array>
#include <variant>
#include <vector>

namespace qorv {

enum class MermaidRole {
    background, text, secondaryText, nodeFill, nodeStroke, edge, edgeLabelBackground, clusterFill, clusterStroke,
    noteFill, noteStroke, noteText, actorFill, actorStroke, activationFill, activationStroke, grid, stripe,
    done, active, critical,
    series,                                        // with an index: the n-th colour of a row of data
};

struct MermaidTheme {
    std::array<quint32, size_t(MermaidRole::series)> roles = {};     // in the order of the roles
    std::vector<quint32> series;

    quint32 color(MermaidRole, int index = 0) const;       // the series begin again after the last one
    bool operator==(const MermaidTheme&) const = default;
};

double brightness(quint32 rgba);                   // 0 to 255

class MermaidPaint {
   public:
    MermaidPaint() = default;                      // paints nothing
    MermaidPaint(MermaidRole role, int index = 0) : kind(Kind::role), named(role), index(index) {}
    static MermaidPaint rgba(quint32 value);
    static MermaidPaint rgb(quint32 value) { return rgba(value << 8 | 0xff); }

    // For a large area with texts of the theme on it: fainter where they could not be read.
    MermaidPaint behindText() const;

    bool isNone() const { return kind == Kind::none; }
    std::optional<quint32> fixedColor() const;     // none when a theme decides
    std::optional<quint32> color(const MermaidTheme&) const;
    bool operator==(const MermaidPaint&) const = default;

   private:
    enum class Kind { none, role, fixed, behindText } kind = Kind::none;
    MermaidRole named = {};
    int index = 0;
    quint32 value = 0;
};

struct MermaidBox {
    QRectF rect;
    double radius = 0;                             // at most half the shorter side counts
    double shownRadius() const;
    bool operator==(const MermaidBox&) const = default;
};

struct MermaidEllipse {
    QPointF center;
    double rx = 0, ry = 0;
    bool operator==(const MermaidEllipse&) const = default;
};

struct MermaidPolygon {                            // closed
    std::vector<QPointF> points;
    bool operator==(const MermaidPolygon&) const = default;
};

struct MermaidStep {                               // of a path
    enum Kind { move, line, curve, close } kind = move;
    QPointF to = {};
    QPointF leaving = {}, arriving = {};           // the control points of a curve
    bool operator==(const MermaidStep&) const = default;
};

struct MermaidPath {
    std::vector<MermaidStep> steps;
    bool operator==(const MermaidPath&) const = default;
};

enum class MermaidAlign { start, middle, end };

struct MermaidText {                               // lines of one style
    QStringList lines;
    double x = 0;                                  // what the lines are aligned to
    double y = 0;                                  // top of the first line
    std::vector<double> widths;                    // of each line
    MermaidAlign align = MermaidAlign::start;
    double size = 0, lineHeight = 0;               // each line stands in the middle of its height
    bool bold = false, italic = false, underline = false;
    double width() const { return widths.empty() ? 0 : std::ranges::max(widths); }
    bool operator==(const MermaidText&) const = default;
};

using MermaidGeometry = std::variant<MermaidBox, MermaidEllipse, MermaidPolygon, MermaidPath, MermaidText>;

struct MermaidShape {
    MermaidGeometry geometry;
    MermaidPaint fill;                             // of a text: its letters
    MermaidPaint stroke = {};
    double strokeWidth = 0;                        // 0: no outline
    std::vector<double> dash = {};                 // drawn, skipped, drawn, …; empty: solid
    bool operator==(const MermaidShape&) const = default;
};
using MermaidShapes = std::vector<MermaidShape>;

struct MermaidDiagram {
    double width = 0, height = 0;
    MermaidShapes shapes;

    QString svg(const MermaidTheme&) const;        // one line, without a background
    bool operator==(const MermaidDiagram&) const = default;
};

// Why a text has no drawing.
struct MermaidError {
    enum Kind { unreadable, unsupported } kind = unreadable;
    QString text;                                  // English; of an unsupported diagram its keyword
    int line = 1;                                  // of the diagram's text, from 1

    QString sentence() const;                      // for the user
    bool operator==(const MermaidError&) const = default;
};

}  // namespace qorv
