// Where a caret goes, and how far a deletion reaches, in plain lines of text. Rows are lines, columns UTF-16 units; no step
// ends inside a character.

#pragma once

#include "diff/TextPosition.h"

#include <QStringList>

namespace qorv::CaretSteps {

int lengthOf(const QStringList& lines, int row);
TextPosition endOfText(const QStringList& lines);

// By characters and by words. At the ends of a line they cross over to the next one; at the ends of the text they stay.
TextPosition before(const QStringList& lines, TextPosition at);
TextPosition after(const QStringList& lines, TextPosition at);
TextPosition wordBefore(const QStringList& lines, TextPosition at);
TextPosition wordAfter(const QStringList& lines, TextPosition at);

// To the first word of the line; from there to its very start.
TextPosition lineStart(const QStringList& lines, TextPosition at);
TextPosition lineEnd(const QStringList& lines, TextPosition at);

// What Backspace takes: spaces of the indentation go back to the stop before.
TextPosition indentBefore(const QStringList& lines, TextPosition at, const QString& indentUnit);

}  // namespace qorv::CaretSteps
