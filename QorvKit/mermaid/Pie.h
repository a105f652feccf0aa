// Pie charts.

#pragma once

#include "mermaid/DiagramText.h"
#include "mermaid/Drawing.h"

namespace qorv::Mermaid::Pie {

struct Slice {
    QString label;
    double value = 0;
    bool operator==(const Slice&) const = default;
};

struct Chart {
    std::optional<QString> title;
    bool showsValues = false;
    // In the order of the text, each label once. The drawing sorts a copy of its own, so wedges
    // and legend can stand in another order.
    std::vector<Slice> slices;
};

Chart read(const NumberedLines&);                  // throws MermaidError
Drawing draw(const Chart&, const Fonts&);

}  // namespace qorv::Mermaid::Pie
