// A text that a diagram shows: lines of runs, each in one style.

#pragma once

#include <QString>

#include <vector>

namespace qorv::Mermaid {

struct Span {
    QString text;
    bool bold = false, italic = false;
    bool operator==(const Span&) const = default;
};
using LabelLine = std::vector<Span>;

struct Label {
    std::vector<LabelLine> lines;                  // neither begins nor ends with an empty one
    bool isEmpty() const { return lines.empty(); }
    bool operator==(const Label&) const = default;
};

// With `<br>`, `\n`, `<b>`, `<i>`, `&amp;`, `#9829;`, and **Markdown** between backticks.
Label parseLabel(QStringView);
Label plainLabel(QStringView);                     // exactly as written
Label italicized(Label);

}  // namespace qorv::Mermaid
