// What the log can be narrowed down to.

#pragma once

#include "git/branches/GitRef.h"
#include "git/history/LogAuthor.h"
#include "platform/windows/menu.h"

#include <memory>

namespace qorv {

class CommitLog;
class Project;

Menu authorMenu(const QList<LogAuthor>& authors, const std::optional<LogAuthor>& me, const std::optional<LogAuthor>& current,
                const std::function<void(const std::optional<LogAuthor>&)>& pick);
// The same at the pointer, with the authors of a log. `owner` has the log.
void popUpAuthorMenu(const std::shared_ptr<void>& owner, CommitLog&, const std::optional<LogAuthor>& current,
                     const std::function<void(const std::optional<LogAuthor>&)>& pick);
Menu branchFilterMenu(const std::shared_ptr<Project>&, const QList<GitRef>& refs);

QString shownName(const LogAuthor&);               // the address of somebody without a name

}  // namespace qorv
