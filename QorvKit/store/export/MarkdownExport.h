// Saves the Markdown text in the viewer as a web page or PDF file, as it stands there: with what was typed and not yet saved.

#pragma once

#include "markdown/MarkdownMode.h"
#include "platform/tasks/job.h"
#include "platform/tasks/observe.h"

#include <optional>

namespace qorv {

class AppStore;

namespace MarkdownExport {

bool isPossible(const AppStore*);                  // the viewer shows a Markdown text
void ask(AppStore&, MarkdownExportFormat);         // for the file, and writes it

// Long documents take seconds to print. The one begun last, in whichever window.
struct Printing {
    QString title;                                 // "Exporting guide.pdf…"
    Job job;
};
Observed<std::optional<Printing>, Always>& printing();

}  // namespace MarkdownExport
}  // namespace qorv
