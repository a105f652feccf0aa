#pragma once

#include "platform/files/location.h"
#include "view/view.h"

namespace qorv {

// What stands in the middle of a list without rows; `detail` may be empty.
View EmptyListState(const QString& symbol, const QString& title, const QString& detail = {});
View UnreadableState(const QString& error, const Location& repository);
QString unreadableTip(const QString& error, const Location& repository);             // the same, for a small mark
View UnreadPart(const QString& problem);            // beside what could be read

}  // namespace qorv
