/*
 * Makes the small signs of a project's terminals: a symbol for its row, an orange dot, and the
 * test whether a hidden panel is being called from.
 */
#include "ui/terminal/TerminalMarks.h"

#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/terminals/TerminalManager.h"
#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

View terminalSign(const Project& project, const AppStore& store) {
    if (!store.terminals->hasSessions(project)) return nothing;
    if (!store.terminals->needsAttention(project))
        return Symbol("terminal", pt(10), Medium).color(chrome().textTertiary).toolTip(say("Has open terminals", "有打开的终端"));
    const QString calls = say("A terminal here wants attention", "这里有终端在等你");
    return Symbol("terminal.fill", pt(10), Medium).color(tones::orange.in(darkAppearance())).toolTip(calls).label(calls);
}

// A corner radius of half the side makes the square a circle.
View callDot(double side) { return Fill(tones::orange.in(darkAppearance()), side / 2).frame({side, side}); }

bool isCalledFromHiddenPanel(const AppStore& store) {
    const auto* project = store.selectedProject();
    // Without a selected project the answer is false, before its terminals are asked.
    return project && !store.terminals->isVisible && store.terminals->needsAttention(*project);
}

}  // namespace qorv
