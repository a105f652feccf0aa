// By what a text is indented, a level at a time.

#pragma once

#include <QStringList>

namespace qorv {

struct LanguageSpec;

// A tab or some spaces, guessed from the text. Where that has no indentation yet, its language decides.
QString indentUnit(const QStringList& lines, const LanguageSpec& language);

}  // namespace qorv
