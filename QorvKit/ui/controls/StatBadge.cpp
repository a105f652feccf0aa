/*
 * Draws two counts in one row, each with its own sign and colour; a count that is missing, zero or
 * negative adds nothing, so the row may be empty.
 */
#include "ui/controls/StatBadge.h"

#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

View StatBadge(std::optional<int> additions, std::optional<int> deletions, double size) {
    auto count = [](const char* sign, std::optional<int> lines, const QColor& color) {
        return lines.value_or(0) > 0 ? Text(QString::fromUtf8(sign) + QString::number(*lines)).color(color) : nothing;
    };
    return HStack({.spacing = 5}, {count("+", additions, chrome().added), count("−", deletions, chrome().removed)})
        .font(pt(size), Medium, Design::Mono).lines(1).rigid();
}

}  // namespace qorv
