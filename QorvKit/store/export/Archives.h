// A revision's files, packed into one file that the user names.

#pragma once

#include <QString>

namespace qorv {

class AppStore;
class Project;

namespace Archives {

// `label` names the revision to the user: "1a2b3c4", "origin/main".
void askExport(AppStore&, Project&, const QString& revision, const QString& label);

}  // namespace Archives
}  // namespace qorv
