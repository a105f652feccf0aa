/*
 * Lays out a file's name, former name and folder in one row, the latter two giving way first, and
 * puts the full path into the tooltip.
 */
#include "ui/controls/PathLabel.h"

#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"
#include "themes/ChromeColors.h"
#include "ui/controls/ChangeMark.h"
#include "ui/controls/Modest.h"

namespace qorv {

using namespace view;

static View origin(const QString& text, Qt::TextElideMode elide) {
    // With a claim of 0 it shows only in room left over; below len(24), or its own width if that
    // is smaller, it goes.
    return Modest(Text(text).font(pt(11.5)).color(chrome().textTertiary).lines(1).elide(elide), 0, len(24));
}

View PathLabel::body() {
    const auto& former = request.oldPath;
    const QString folder = shownPath(parentPath(request.path));
    QString help = shownPath(former ? *former + " → " + request.path : request.path);
    if (milliseconds > 0) help += '\n' + fill(say("Loaded in %1 ms", "加载用时 %1 ms"), fixed(milliseconds, 0));
    // Whole paths are compared, so a move from a/x to b/x also shows "← x".
    return HStack({.spacing = 6}, {
        Modest(Text(shownPath(lastName(request.path))).font(pt(13), Semibold).lines(1).elide(Qt::ElideMiddle)
                   .color(request.kind ? changeColor(*request.kind) : chrome().textPrimary), len(160)).priority(2),
        former && *former != request.path ? origin("← " + shownPath(lastName(*former)), Qt::ElideRight) : nothing,
        folder.isEmpty() ? nothing : origin(folder, Qt::ElideLeft),
    }).toolTip(help);
}

}  // namespace qorv
