// The edits behind the commands for tables. Nothing is changed here: each function answers one replacement with the
// caret's place after it, or nothing where the table, row or cell does not exist.
//
// Row 0 is the header; the delimiter row below it has no number of its own.

#pragma once

#include "markdown/MarkdownDocument.h"

namespace qorv::MarkdownTables {

struct Edit {
    Range range;
    QString replacement;
    int caret = 0;                                     // in the text as it is then
    bool operator==(const Edit&) const = default;
};

// Typed or pasted text as it can stand in a cell: one line, pipes escaped.
QString cellText(QStringView typed, bool afterBackslash);
// Typing behind the text of a cell that reaches from pipe to pipe: one blank stays on either side. Others give way when the pipe
// shall stay where it is.
Edit typeInCell(QStringView text, const Range& cell, int caret, QStringView typed, bool keepsPipe);

// Where all other rows are lined up, they make room for a cell that has become too long. One edit for each, without a caret.
std::vector<Edit> widenColumn(QStringView text, const MarkdownDocument&, int table, int row, int column);

std::optional<Edit> insertRow(QStringView text, const MarkdownDocument&, int table, int after, int column);
std::optional<Edit> insertColumn(QStringView text, const MarkdownDocument&, int table, int row, int column, Side side);
std::optional<Edit> deleteColumn(QStringView text, const MarkdownDocument&, int table, int row,
                                 int column);  // never the only one

}  // namespace qorv::MarkdownTables
