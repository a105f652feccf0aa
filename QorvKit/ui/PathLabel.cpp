/*
 * Shows a file's name, followed in lesser text by its former name and its folder, with the full
 * paths in a tool tip. The file's own name has priority; the others shrink and are cut first.
 */
#include "ui/PathLabel.h"

#include "platform/language.h"
#include "platform/numbers.h"
#include "platform/paths.h"
#include "platform/text.h"
#include "themes/ChromeColors.h"
#include "ui/ChangeMark.h"

namespace qorv {

using namespace view;

namespace {

// Takes only the room that the others leave, and never makes the header more compact.
View modest(const QString& text, Qt::TextElideMode elide) {
    // Asked for its natural width it answers 0, so the text never asks for room. Given a width, it
    // takes what the text needs of it. The height is always that of the unconstrained text.
    auto size = [](Children& c, Proposal offer) { return QSizeF(offer.w == natural ? 0 : c.size(0, offer).width(), c.size(0).height()); };
    auto place = [](Children& c, QSizeF box) { c.place(0, {0, 0}, {box.width(), natural}); };
    return Layout(size, place, {Text(text).font(pt(11.5)).color(chrome().textTertiary).lines(1).elide(elide)});
}

}  // namespace

View PathLabel::body() {
    const auto& former = request.oldPath;
    const QString folder = shownPath(parentPath(request.path));
    QString help = shownPath(former ? *former + " → " + request.path : request.path);
    // A time of 0 or less adds no line.
    if (milliseconds > 0) help += '\n' + fill(say("Loaded in %1 ms", "加载用时 %1 ms"), fixed(milliseconds, 0));
    // The former name is cut at its end, the folder at its start, which keeps the folders nearest
    // to the file readable.
    return HStack({.spacing = 6}, {
        Text(shownPath(lastName(request.path))).font(pt(13), Semibold).lines(1).priority(2)
            .color(request.kind ? changeColor(*request.kind) : chrome().textPrimary),
        former && *former != request.path ? modest("← " + shownPath(lastName(*former)), Qt::ElideRight) : nothing,
        folder.isEmpty() ? nothing : modest(folder, Qt::ElideLeft),
    }).toolTip(help);
}

}  // namespace qorv
