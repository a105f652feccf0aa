/*
 * Puts the native TerminalView of a session into the view tree, with the font of the settings and
 * the current palette.
 */
#include "ui/terminal/TerminalHost.h"

#include "settings/TerminalSettings.h"
#include "terminal/TerminalView.h"
#include "themes/CodeFont.h"

namespace qorv {

using namespace view;

View terminalHost(const std::shared_ptr<TerminalSession>& session) {
    // Holds a shared pointer of its own, so the session lives at least as long as this maker.
    const auto make = [session] { return new TerminalView(session); };
    const auto dress = [](TerminalView& terminal) {
        const auto& settings = Settings::shared().terminals;
        terminal.setLook(CodeFont::makeFont(settings.terminalFontFamily, settings.terminalFontSize), currentTerminalPalette());
    };
    return Hosted<TerminalView>(make, dress).expand().id(session->id);
}

}  // namespace qorv
