/*
 * Draws one row of the search results: the matching line with its match highlighted, then the
 * project name if one is given, the file name and the line number. FindHitRow lays out the row,
 * and lineOf cuts the line into coloured runs for it.
 */
#include "platform/files/paths.h"
#include "platform/text/text.h"
#include "themes/ChromeColors.h"
#include "themes/CodeFont.h"
#include "ui/popups/FindInPathView.h"

namespace qorv {

using namespace view;

// The match on a ground that is the same in every theme; what lies far behind it is left out.
static StyledText lineOf(const FindInPathModel::Hit& hit) {
    constexpr qsizetype behind = 200, without = 240;
    constexpr QColor mark(232, 179, 57, 97);
    auto& c = chrome();
    const QString& text = hit.text;
    // A match that reaches past the end of the text is treated like none, because first() and
    // sliced() below need ranges that lie inside it.
    if (!hit.match || hit.match->end() > text.size()) {
        const qsizetype end = text.size() > without ? characterStart(text, without) : text.size();
        return {{.text = text.first(end), .color = c.textPrimary}};
    }
    // Text before the match is kept whole. In a line of 1000 characters with a match at 10 of
    // length 5, the cut is made around 215.
    const qsizetype end = hit.match->end(), last = end + behind < text.size() ? characterStart(text, end + behind) : text.size();
    return {
        {.text = text.first(hit.match->at), .color = c.textSecondary},
        {.text = text.sliced(hit.match->at, hit.match->length), .color = c.textPrimary, .background = mark},
        {.text = text.sliced(end, last - end), .color = c.textSecondary},
    };
}

View FindHitRow(const FindInPathModel::Hit& hit, const std::optional<QString>& projectName) {
    auto& c = chrome();
    return HStack({.spacing = 10}, {
        Text(lineOf(hit)).font(codeTextFont(12)).lines(1),
        Spacer(8),
        projectName ? Text(*projectName).font(pt(10.5)).color(c.textTertiary).lines(1).rigid() : nothing,
        Text(shownPath(lastName(hit.path))).font(pt(11.5)).color(c.textSecondary).lines(1).elide(Qt::ElideMiddle)
            .limits({.maxWidth = 240, .align = Align::Right}),
        Text(QString::number(hit.line.shown())).font(codeTextFont(11)).color(c.textTertiary).rigid()
            .limits({.minWidth = 34, .align = Align::Right}),
    }).toolTip(shownPath(hit.path));
}

}  // namespace qorv
