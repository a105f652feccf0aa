// Web addresses in the text of a terminal, also those that run over the edge into the next rows.

#pragma once

#include "terminal/Screen.h"

#include <optional>

namespace qorv::TerminalLinks {

struct Span {
    int row = 0, column = 0, count = 0;            // of cells
    bool operator==(const Span&) const = default;
};
struct Link {
    QString address;
    QList<Span> spans;                             // one for each row
    bool operator==(const Link&) const = default;
};

// The one that covers a cell: what the program itself marked as a link, else an address in its text.
std::optional<Link> find(const Screen&, int row, int column);

QList<std::pair<qsizetype, qsizetype>> ranges(std::u32string_view);      // of all addresses in a text: begin and end

}  // namespace qorv::TerminalLinks
