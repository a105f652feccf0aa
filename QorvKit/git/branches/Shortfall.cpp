/*
 * Sorts a failure of Git by what it left undone, and keeps its text as the reason.
 */
#include "git/branches/Shortfall.h"

#include "git/Said.h"
#include "platform/processes/helpers.h"

namespace qorv::Git {

Shortfall shortfallOf(const Failure& failure) {
    using Kind = Shortfall::Kind;
    const auto helpers = process::HelperScope::current();
    // Unwritten files come first, even if a hook was stopped too. A failed hook is what remains.
    const Kind kind = says(failure, Said::fileNotWritten)     ? Kind::filesNotWritten
                      : helpers && helpers->wereInterrupted() ? Kind::hookStopped
                                                              : Kind::hookFailed;
    return {kind, {.text = failure.text, .isOutput = failure.isOutput}};
}

}  // namespace qorv::Git
