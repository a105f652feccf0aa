// Saves the Markdown text in the viewer as a web page or PDF file, as it stands there: with what was typed and not yet saved.

#pragma once

#include "markdown/MarkdownMode.h"

namespace qorv {

class AppStore;

namespace MarkdownExport {

bool isPossible(const AppStore*);                  // the viewer shows a Markdown text
void ask(AppStore&, MarkdownExportFormat);         // for the file, and writes it

}  // namespace MarkdownExport
}  // namespace qorv
