#pragma once

#include <QString>

namespace qorv {

// How far an operation has come that has stopped at conflicts. `continues`: it ends by being continued, not by a commit.
QString conflictStatusText(int count, bool continues);

// Where no conflict has stopped it, but the user's own plan or something that failed.
QString pauseText();

// "↑3 only on main"
QString onlyOnText(bool newer, int count, const QString& name);

}  // namespace qorv
