#include "mermaid/MermaidDiagram.h"

#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv {

quint32 MermaidTheme::color(MermaidRole role, int index) const {
    if (role != MermaidRole::series) return roles[size_t(role)];
    if (series.empty()) return color(MermaidRole::text);
    const int count = int(series.size());
    return series[size_t((index % count + count) % count)];
}

MermaidPaint MermaidPaint::rgba(quint32 value) {
    MermaidPaint paint;
    paint.kind = Kind::fixed;
    paint.value = value;
    return paint;
}

std::optional<quint32> MermaidPaint::fixedColor() const { return kind == Kind::fixed ? std::optional(value) : std::nullopt; }

std::optional<quint32> MermaidPaint::color(const MermaidTheme& theme) const {
    return kind == Kind::role ? theme.color(named, index) : fixedColor();
}

double MermaidBox::shownRadius() const { return std::max(0.0, std::min({radius, rect.width() / 2, rect.height() / 2})); }

QString MermaidError::sentence() const {
    if (kind == unreadable) return fill(say("%1 (line %2)", "%1（第 %2 行）"), text, line);
    if (text.isEmpty()) return say("Not a kind of Mermaid diagram Qorvel draws", "不是 Qorvel 能绘制的 Mermaid 图表类型");
    return fill(say("Qorvel doesn't draw this kind of Mermaid diagram yet: %1", "Qorvel 尚不能绘制此类 Mermaid 图表：%1"), text);
}

}  // namespace qorv
