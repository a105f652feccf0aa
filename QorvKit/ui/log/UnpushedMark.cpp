/*
 * Builds the small capsule with an upward arrow that marks an unpushed commit, with one text as
 * both its tooltip and its label.
 */
#include "ui/log/UnpushedMark.h"

#include "platform/text/language.h"
#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

View UnpushedMark() {
    const QColor accent = chrome().accent;
    const QString help = say("Not pushed: on no remote branch yet", "未推送：还不在任何远程分支上");
    return Symbol("arrow.up", pt(8.5), Bold).color(accent).frame({len(17), len(14)})
        .background(faded(accent, 0.15), Shape::Capsule).toolTip(help).label(help);
}

}  // namespace qorv
