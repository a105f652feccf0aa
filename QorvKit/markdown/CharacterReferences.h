// Characters that are written by name or number, as in HTML: "&nbsp;", "&#160;", "&#xA0;".

#pragma once

#include <QStringView>

#include <optional>

namespace qorv {

qsizetype referenceLength(QStringView text);       // of one at the start of a text, be its name known or not; else 0
std::optional<char32_t> referredCharacter(QStringView reference);              // none: an unknown name, or it cannot be shown

}  // namespace qorv
