#include "ui/controls/FileFilter.h"

#include "platform/text/language.h"
#include "ui/controls/EmptyListState.h"
#include "ui/controls/SearchBox.h"

namespace qorv {

View FileFilter::body() {
    return inBox({.text = text, .placeholder = say("Filter files", "筛选文件"), .symbol = "line.3.horizontal.decrease"}, focusRows);
}

View noFilesMatch() { return EmptyListState("line.3.horizontal.decrease.circle", say("No files match", "没有匹配的文件")); }

}  // namespace qorv
