// The commands for the cell of a table that holds the caret.

#pragma once

#include "markdown/editor/MarkdownReveal.h"
#include "markdown/editor/MarkdownStep.h"
#include "markdown/MarkdownDocument.h"

#include <optional>

namespace qorv {

enum class TableCommand {
    alignLeft, alignCenter, alignRight,
    insertRowAbove, insertRowBelow, insertColumnLeft, insertColumnRight,
    deleteRow, deleteColumn
};

// Nothing where the command does not apply: the header has no row above it and stays, and so does the only column.
std::optional<MarkdownStep> tableStep(const MarkdownDocument& document, const QString& text, const MarkdownReveal::Cell& cell,
                                      const Range& selection, TableCommand command);

}  // namespace qorv
