// Measures without fonts, so that drawings are the same on every machine.

#pragma once

#include "mermaid/DiagramFonts.h"

namespace qorv::Mermaid {

inline const MermaidTextMeasure evenMeasure = {
    [](const QString& text, double size, bool) { return 0.6 * size * double(text.size()); },
    [](double size) { return 1.2 * size; }};

}  // namespace qorv::Mermaid
