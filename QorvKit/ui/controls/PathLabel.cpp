#include "ui/controls/PathLabel.h"

#include "platform/files/paths.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"
#include "themes/ChromeColors.h"
#include "ui/controls/ChangeMark.h"

#include <algorithm>

namespace qorv {

using namespace view;

namespace {

// Never makes the header more compact for the sake of more than `claim`; what it needs beyond that, the others must leave over.
// It rather goes than be shorter than `least`.
View modest(const View& text, double claim, double least = 0) {
    auto size = [=](Children& c, Proposal offer) {
        const QSizeF whole = c.size(0);
        if (offer.w == natural) return QSizeF(std::min(whole.width(), claim), whole.height());
        return QSizeF(offer.w < std::min(least, whole.width()) ? 0 : c.size(0, offer).width(), whole.height());
    };
    auto place = [](Children& c, QSizeF box) { c.place(0, {0, 0}, {box.width(), natural}); };
    return Layout(size, place, {text});
}

View origin(const QString& text, Qt::TextElideMode elide) {
    return modest(Text(text).font(pt(11.5)).color(chrome().textTertiary).lines(1).elide(elide), 0, len(24));
}

}  // namespace

View PathLabel::body() {
    const auto& former = request.oldPath;
    const QString folder = shownPath(parentPath(request.path));
    QString help = shownPath(former ? *former + " → " + request.path : request.path);
    if (milliseconds > 0) help += '\n' + fill(say("Loaded in %1 ms", "加载用时 %1 ms"), fixed(milliseconds, 0));
    return HStack({.spacing = 6}, {
        modest(Text(shownPath(lastName(request.path))).font(pt(13), Semibold).lines(1).elide(Qt::ElideMiddle)
                   .color(request.kind ? changeColor(*request.kind) : chrome().textPrimary), len(160)).priority(2),
        former && *former != request.path ? origin("← " + shownPath(lastName(*former)), Qt::ElideRight) : nothing,
        folder.isEmpty() ? nothing : origin(folder, Qt::ElideLeft),
    }).toolTip(help);
}

}  // namespace qorv
