/*
 * Builds a short title from the path's last component and the lines; a range of one line shows a
 * single number.
 */
#include "model/HistoryFilter.h"

#include "platform/files/paths.h"
#include "platform/text/text.h"

namespace qorv {

QString HistoryFilter::title() const {
    const QString name = shownPath(lastName(path));
    if (!lines) return name;
    if (lines->first == lines->last) return fill("%1:%2", name, lines->first.shown());
    return fill("%1:%2-%3", name, lines->first.shown(), lines->last.shown());
}

}  // namespace qorv
