#include "ui/terminal/TerminalMarks.h"

#include "platform/text/language.h"
#include "store/AppStore.h"
#include "store/terminals/TerminalManager.h"
#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

View terminalSign(const Project& project, const AppStore& store) {
    if (!store.terminals->hasSessions(project)) return nothing;
    const bool calls = store.terminals->needsAttention(project);
    return Symbol(calls ? "terminal.fill" : "terminal", pt(10), Medium)
        .color(calls ? tones::orange.in(darkAppearance()) : chrome().textTertiary)
        .toolTip(calls ? say("A terminal here wants attention", "这里有终端在等你") : say("Has open terminals", "有打开的终端"));
}

View callDot(double side) { return Fill(tones::orange.in(darkAppearance()), side / 2).frame({side, side}); }

bool isCalledFromHiddenPanel(const AppStore& store) {
    const auto* project = store.selectedProject();
    return project && !store.terminals->isVisible && store.terminals->needsAttention(*project);
}

}  // namespace qorv
