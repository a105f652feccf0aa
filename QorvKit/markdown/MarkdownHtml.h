// Writes a Markdown document as HTML: the body of an exported page.

#pragma once

#include "markdown/MarkdownDocument.h"

#include <functional>

namespace qorv {

// What the page gets from elsewhere, as finished markup but for the address. A missing function or answer gives the
// plain form: the address as it was written, the source of a formula or diagram, code without colours.
struct MarkdownParts {
    std::function<std::optional<QString>(const QString& address)> picture;
    std::function<std::optional<QString>(const QString& source, bool isDisplay)> math;
    std::function<std::optional<QString>(const QString& source)> diagram;
    std::function<std::optional<QString>(const QString& language, const QString& code)> code;
};

// All blocks, then the footnotes. The author's own HTML goes into it as it is, but for tags that would swallow the
// rest of the page. Any thread.
QString markdownHtml(QStringView text, const MarkdownDocument&, const MarkdownParts& = {});

QString escapedHtml(QStringView);

}  // namespace qorv
