// The language that a word behind a code fence names: "python3", "c++", "shell".

#pragma once

#include "diff/LanguageSpec.h"

namespace qorv {

const LanguageSpec& fenceLanguage(const QString& word);        // plain text when unknown

}  // namespace qorv
