// The author's own HTML in a Markdown text.

#pragma once

#include <QString>

#include <functional>
#include <optional>

namespace qorv {

// As it goes into an exported page: without tags that would swallow the rest of it,
// and with the pictures that `picture` has found.
QString pageHtml(const QString& html, const std::function<std::optional<QString>(const QString& address)>& picture);

}  // namespace qorv
