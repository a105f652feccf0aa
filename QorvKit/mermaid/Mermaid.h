// The text of a diagram in, the drawing out: in milliseconds, from any thread, and the same for the same text.
//
// Kinds: flowcharts, sequences, classes, states, entities, Gantt charts, pies.

#pragma once

#include "mermaid/DiagramFonts.h"
#include "mermaid/MermaidDiagram.h"

namespace qorv::Mermaid {

MermaidDiagram render(const QString& text, const MermaidTextMeasure&, double fontSize);        // throws MermaidError

}  // namespace qorv::Mermaid
