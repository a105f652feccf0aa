/*
 * Decides which colour a shape finally has and how an error reads to the user. A paint holds a
 * role, a fixed colour or nothing until `color` is called with a theme, so one diagram can be
 * painted in several themes. Colours meant to lie behind text are toned down only then, because
 * the amount depends on the theme's background and text.
 */
#include "mermaid/MermaidDiagram.h"

#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>
#include <cmath>

namespace qorv {

quint32 MermaidTheme::color(MermaidRole role, int index) const {
    if (role != MermaidRole::series) return roles[size_t(role)];
    if (series.empty()) return color(MermaidRole::text);
    // The second `%` brings negative indices back into range: of 5 colours, -1 gives 4 and 7 gives
    // 2.
    const int count = int(series.size());
    return series[size_t((index % count + count) % count)];
}

double brightness(quint32 rgba) { return 0.299 * (rgba >> 24) + 0.587 * (rgba >> 16 & 0xff) + 0.114 * (rgba >> 8 & 0xff); }

namespace {

// Mixed with the background as far as the text needs it.
quint32 readableBehindText(quint32 rgba, const MermaidTheme& theme) {
    constexpr double least = 145;                  // the difference in brightness
    const quint32 paper = theme.color(MermaidRole::background);
    const double from = brightness(paper), text = brightness(theme.color(MermaidRole::text)), change = brightness(rgba) - from;
    // The brightness closest to the text that is still readable. White paper (255) with black text
    // (0) gives 145, so opaque black gets a part of 110 / 255 = 0.43 and becomes a grey of 145.
    const double limit = text > from ? text - least : text + least;
    const double part = change == 0 ? -1 : (limit - from) / change;
    // A negative part means that the colour leads away from the limit. Alpha already mixes with
    // the paper, so a colour that is faint enough stays translucent; a mixed one becomes opaque.
    if (part < 0 || part >= (rgba & 0xff) / 255.0) return rgba;
    quint32 mixed = 0xff;
    for (int shift : {8, 16, 24}) {
        const double own = rgba >> shift & 0xff, other = paper >> shift & 0xff;
        mixed |= quint32(std::round(part * own + (1 - part) * other)) << shift;
    }
    return mixed;
}

}  // namespace

MermaidPaint MermaidPaint::rgba(quint32 value) {
    MermaidPaint paint;
    paint.kind = Kind::fixed;
    paint.value = value;
    return paint;
}

std::optional<quint32> MermaidPaint::fixedColor() const { return kind == Kind::fixed ? std::optional(value) : std::nullopt; }

// Roles and empty paints come back unchanged.
MermaidPaint MermaidPaint::behindText() const {
    MermaidPaint paint = *this;
    if (kind == Kind::fixed) paint.kind = Kind::behindText;
    return paint;
}

std::optional<quint32> MermaidPaint::color(const MermaidTheme& theme) const {
    if (kind == Kind::behindText) return readableBehindText(value, theme);
    return kind == Kind::role ? theme.color(named, index) : fixedColor();
}

double MermaidBox::shownRadius() const { return std::max(0.0, std::min({radius, rect.width() / 2, rect.height() / 2})); }

QString MermaidError::sentence() const {
    if (kind == unreadable) return fill(say("%1 (line %2)", "%1（第 %2 行）"), text, line);
    if (text.isEmpty()) return say("Not a kind of Mermaid diagram Qorvel draws", "不是 Qorvel 能绘制的 Mermaid 图表类型");
    return fill(say("Qorvel doesn't draw this kind of Mermaid diagram yet: %1", "Qorvel 尚不能绘制此类 Mermaid 图表：%1"), text);
}

}  // namespace qorv
