#include "store/DialogRequest.h"

#include "platform/files/paths.h"

namespace qorv {

std::optional<QString> DialogRequest::Input::problemWith(const QString& typed) const {
    return problem ? problem(trimBlanks(typed).toString()) : std::nullopt;
}

DialogRequest::FileItems DialogRequest::fileItems(const QList<FileChange>& changes, int limit) {
    FileItems result;
    for (const auto& change : changes.first(qMin(qsizetype(limit), changes.size()))) {
        result.items.append({.title = shownPath(lastName(change.path)),
                             .detail = shownPath(parentPath(change.path)),
                             .path = change.path,
                             .kind = change.kind});
    }
    result.hidden = int(changes.size() - result.items.size());
    return result;
}

}  // namespace qorv
