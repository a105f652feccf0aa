#include "markdown/editor/MarkdownBoxes.h"

#include "platform/drawing/shapes.h"
#include "platform/text/text.h"

#include <cmath>

namespace qorv {

MarkdownBoxes::Box MarkdownBoxes::picture(const Picture& wanted, double room) {
    QString name = trimBlanks(wanted.alternative).toString();
    if (name.isEmpty()) name = wanted.address.section(u'/', -1);
    if (name.size() > 60) name = firstCharacters(name, 59) + u'…';
    const Font small = font(11.5);
    const double width = std::min(std::ceil(widthOf(name, small)) + 34, room);
    const auto paint = [=, colors = theme](QPainter& painter, const QRectF& rect) {
        fillShape(painter, rect, 5, colors.chipBackground);
        const TextLine line(cut(name, small, rect.width() - 13, Cut::Tail), small);
        line.draw(painter, {rect.left() + 7, rect.center().y() + (line.ascent() - line.descent()) / 2}, colors.secondary);
    };
    return std::make_shared<const TextBox>(TextBox{.size = {width, 22}, .drop = 5, .paint = paint});
}

MarkdownBoxes::Box MarkdownBoxes::formula(const QString&, bool, const Font&) { return nullptr; }
MarkdownBoxes::Box MarkdownBoxes::formulaBlock(const QString&, double) { return std::make_shared<const TextBox>(TextBox{.size = {100, 40}}); }
MarkdownBoxes::Box MarkdownBoxes::diagram(const QString&, double) { return std::make_shared<const TextBox>(TextBox{.size = {300, 200}}); }

}  // namespace qorv
