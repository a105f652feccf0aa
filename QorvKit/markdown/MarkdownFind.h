// Finds what one reads in a line of a Markdown text where its source is written otherwise: over marks and links.

#pragma once

#include "diff/TextPosition.h"

#include <QList>
#include <QStringMatcher>
#include <QStringView>

namespace qorv {

// In paragraphs, headings, footnotes and table cells, in their order.
// Ranges of the whole text, which may hold marks.
QList<Range> shownOccurrences(QStringView text, const QStringMatcher& matcher);

}  // namespace qorv
