// What assistive tools are told of a terminal: the text in sight, and where the cursor is.

#pragma once

#include <QString>

namespace qorv {

class TerminalView;

void offerTerminalsToAssistiveTools();             // once is enough

// Tells what is different from `before`, and gives what is there now. Costs nothing while no such tool runs.
QString tellAssistiveTools(TerminalView&, const QString& before);

}  // namespace qorv
