// Which cell of a table holds a place in the source.

#pragma once

#include "markdown/MarkdownDocument.h"
#include "markdown/editor/MarkdownReveal.h"
#include "markdown/editor/MarkdownStep.h"

#include <optional>

namespace qorv {

class MarkdownLayout;

std::optional<int> tableOfLine(const MarkdownDocument& document, int line);
int tableRowOfLine(const MarkdownDocument& document, int line);            // the delimiter counts as the header
int lineOfTableRow(const MarkdownDocument& document, int table, int row);

// The source lines that are in sight between two heights of the column. The rows of a table count as lines, too.
Range linesBetween(const MarkdownLayout& layout, double top, double bottom);

// The cell that holds both ends of a selection. None where they stand in several, in the delimiter line or in a cell beyond the
// last column, which the table does not show. Its text reaches as far as the selection, but not over the pipes.
std::optional<MarkdownReveal::Cell> cellHolding(const MarkdownDocument& document, QStringView text, const Range& selection);
// What lies between the pipes around a cell, with all blanks.
Range roomOfCell(const MarkdownDocument& document, QStringView text, int table, int row, int column);
// The pipes that the first or last cell of a row needs when `gone` was all that it held: without them the cell would vanish.
QString pipesOfEmptied(const MarkdownDocument& document, QStringView text, const MarkdownReveal::Cell& cell, const Range& gone);
// Whether somebody has lined up the column here: the cell is as wide as its heading, with all blanks. In the header itself the
// line below counts.
bool isLinedUp(const MarkdownDocument& document, QStringView text, const MarkdownReveal::Cell& cell);
// An edit in such a cell that leaves the pipe behind it where it is, as long as there is room.
MarkdownStep linedUp(const MarkdownDocument& document, QStringView text, const MarkdownReveal::Cell& cell, MarkdownStep step);
// A pipe inside of a cell is written "\|". A place between the two signs moves on to the next one.
int offEscapedPipe(QStringView text, int offset, bool isForward);

}  // namespace qorv
