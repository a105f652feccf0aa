// Labels, measured and broken into lines. The host measures: on screen by the same fonts that draw, in tests by a fixed rule.

#pragma once

#include "mermaid/DiagramLabel.h"

#include <functional>
#include <optional>

namespace qorv {

struct MermaidTextMeasure {                        // called from the thread that makes the diagram
    std::function<double(const QString& text, double size, bool bold)> width;
    std::function<double(double size)> lineHeight;
};

namespace Mermaid {

struct Run {
    Span span;
    double width = 0;
};

struct BlockLine {
    std::vector<Run> runs;
    double width = 0;
};

struct Block {
    std::vector<BlockLine> lines;
    double width = 0, height = 0;
    double size = 0, lineHeight = 0;
    bool isEmpty() const { return lines.empty(); }
};

class Fonts {
   public:
    Fonts(const MermaidTextMeasure& measure, double size) : size(size), measure(measure) {}

    const double size;                             // of ordinary text; the drawings are multiples of it
    double width(const QString&, double size, bool bold = false) const;
    double lineHeight(double size) const;
    // A line wider than `maxWidth` becomes several of about the same width.
    Block block(const Label&, double size, std::optional<double> maxWidth = {}, bool bold = false) const;

   private:
    const MermaidTextMeasure& measure;
};

}  // namespace Mermaid
}  // namespace qorv
