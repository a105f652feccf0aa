// Why the next commit of a project cannot be made now. None: nothing is in its way.

#pragma once

#include "platform/tasks/error.h"

#include <QString>

#include <optional>

namespace qorv {

class Project;

std::optional<QString> operationInTheWay(const Project&);
std::optional<QString> nothingToCommit(const Project&);
QString nothingPicked(const Project&);             // where no file is ticked or staged
std::optional<QString> adviceOnSigning(const Error&);        // what to do about a signature that failed
std::optional<QString> missingMessage(const Project&);
std::optional<QString> unreadable(const Project&);     // the last refresh failed: nobody knows what has changed

bool canHaveCommit(const Project&);                // a merge wants one even when it has changed nothing
bool amends(const Project&);                       // while an operation is under way the switch does not count

}  // namespace qorv
