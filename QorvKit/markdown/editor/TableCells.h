// Which cell of a table holds a place in the source.

#pragma once

#include "markdown/MarkdownDocument.h"
#include "markdown/editor/MarkdownReveal.h"

#include <optional>

namespace qorv {

class MarkdownLayout;

std::optional<int> tableOfLine(const MarkdownDocument& document, int line);
int tableRowOfLine(const MarkdownDocument& document, int line);            // the delimiter counts as the header
int lineOfTableRow(const MarkdownDocument& document, int table, int row);

// The source lines that show between two heights of the column, be they rows of a table.
Range linesBetween(const MarkdownLayout& layout, double top, double bottom);

// The cell that holds both ends of a selection. None where they stand in several, in the delimiter line or in a cell beyond the
// last column, which the table does not show. Its text reaches as far as the selection, but not over the pipes.
std::optional<MarkdownReveal::Cell> cellHolding(const MarkdownDocument& document, QStringView text, const Range& selection);
// What lies between the pipes around a cell, with all blanks.
Range roomOfCell(const MarkdownDocument& document, QStringView text, int table, int row, int column);
// The pipes without which the first or last cell of a row would vanish when nothing is left of it but `gone`.
QString pipesOfEmptied(const MarkdownDocument& document, QStringView text, const MarkdownReveal::Cell& cell, const Range& gone);
// The pipe behind it stands below that of the header, as in a table that is lined up; the header's above that of the line below.
bool isLinedUp(const MarkdownDocument& document, QStringView text, const MarkdownReveal::Cell& cell);
// A pipe in a cell and the backslash before it are one sign: a place between them moves on.
int offEscapedPipe(QStringView text, int offset, bool isForward);

}  // namespace qorv
