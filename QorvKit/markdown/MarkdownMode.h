// How the viewer shows a Markdown file, and what the file can be exported as.

#pragma once

namespace qorv {

enum class MarkdownMode { source, split, rendered };
enum class MarkdownExportFormat { html, pdf };

}  // namespace qorv
