// Diagrams on the screen and in pages.

#pragma once

#include "mermaid/Mermaid.h"
#include "view/figure.h"

#include <optional>

namespace qorv::MermaidRender {

const MermaidTextMeasure& measure();               // by the fonts that draw

Figure figure(const MermaidDiagram&);              // sharp at any scale of the painter
MermaidTheme theme(const FigureColours&);

// For a page that shows one of them by the reader's appearance: two drawings, of the classes "diagram-light" and
// "diagram-dark". None when the text has no drawing.
std::optional<QString> pageDrawings(const QString& text);
const MermaidTheme& lightPage();
const MermaidTheme& darkPage();

}  // namespace qorv::MermaidRender
