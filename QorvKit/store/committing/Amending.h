// The next commit takes the place of the last one.

#pragma once

namespace qorv {

class AppStore;
class Project;

namespace Amending {

void setAmend(AppStore&, bool on, Project* = nullptr);                   // none: the selected one

}  // namespace Amending
}  // namespace qorv
