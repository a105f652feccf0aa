// What a selection has to know of painted text.

#pragma once

#include "view/element.h"

namespace qorv::view {

bool isText(const Element&);

// For elements that are texts (`isText`).
qsizetype textIndexAt(const Element&, QPointF);    // the nearest position
void selectText(Element&, TextRange);              // nothing selected: no length
QString selectedText(const Element&);

}  // namespace qorv::view
