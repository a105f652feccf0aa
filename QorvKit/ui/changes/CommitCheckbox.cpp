/*
 * Draws a tick with three states, off, on and in part, and passes a click on to the action it was
 * given without changing the state itself.
 */
#include "ui/changes/CommitCheckbox.h"

#include "platform/text/language.h"
#include "themes/ChromeColors.h"
#include "ui/controls/PlainButton.h"

namespace qorv {

using namespace view;

// A tick in part counts as not off, so its help speaks of leaving out or unstaging.
static QString help(bool isOff, bool staging) {
    if (staging) return isOff ? say("Stage (Space)", "暂存 (空格)") : say("Unstage (Space)", "取消暂存 (空格)");
    return isOff ? say("Include in the commit (Space)", "提交 (空格)") : say("Leave out of the commit (Space)", "不提交 (空格)");
}

View CommitCheckbox::body() {
    auto& c = chrome();
    bool isOff = state == Inclusion::off;
    View box = isOff ? Stroke(faded(c.textTertiary, 0.9), 1.2, 3.5)
                     : Symbol(state == Inclusion::on ? "checkmark" : "minus", pt(7.5), Heavy).color(c.onAccent)
                           .expand().background(c.accent, 3.5);
    View face = box.frame({len(12), len(12)}).frame({len(18), len(18)});
    // In part has no truth value to report, hence the empty one.
    return PlainButton{.label = face, .name = help(isOff, staging), .shape = 3.5, .action = action}
        .checked(isOff ? std::optional(false) : state == Inclusion::on ? std::optional(true) : std::nullopt)
        .toolTip(help(isOff, staging));
}

}  // namespace qorv
