// A formula that has been laid out: what is drawn where. The baseline is y = 0 and y grows downwards; all lengths are points.

#pragma once

#include <QColor>
#include <QPainterPath>
#include <QString>

#include <memory>
#include <variant>
#include <vector>

namespace qorv {

enum class MathFace : uchar { math, italic, bold, boldItalic };        // of the math font, or of the text font

// Without a colour they are drawn in that of the text around.
struct MathGlyphRun { QString text; MathFace face; double size; QPointF at; std::optional<QRgb> color; };
struct MathRule { QRectF rect; std::optional<QRgb> color; };
struct MathOutline { QPainterPath path; QPointF at; double stroke; std::optional<QRgb> color; };       // stroke 0: filled
using MathItem = std::variant<MathGlyphRun, MathRule, MathOutline>;

struct MathLayout {
    double width = 0, ascent = 0, descent = 0;
    std::vector<MathItem> items;
    std::shared_ptr<const MathLayout> tag;             // the equation's number, which stands at the edge of the page
};

}  // namespace qorv
