// Styles that authors give to nodes and lines, written as in a style sheet: "fill:#f9f,stroke-width:4px". What cannot be read
// is as if it were not there.

#pragma once

#include "mermaid/MermaidDiagram.h"

#include <QMap>

#include <optional>

namespace qorv::Mermaid {

struct Style {                                     // what is not set comes from elsewhere
    std::optional<MermaidPaint> fill = {}, stroke = {}, color = {};      // `color` is the text's
    std::optional<double> strokeWidth = {};
    std::optional<std::vector<double>> dash = {};  // an empty one is a solid line
    std::optional<bool> bold = {}, italic = {};

    void merge(const Style& later);                // what it sets wins
    bool operator==(const Style&) const = default;
};

using ClassDefinitions = QMap<QString, Style>;     // a second definition of a name is merged into the first

Style parseStyle(QStringView);
std::optional<MermaidPaint> parsePaint(QStringView);
// First the class "default", then the element's own classes in their order, then its own style.
Style resolvedStyle(const QStringList& classes, const Style& own, const ClassDefinitions&);

}  // namespace qorv::Mermaid
