// Learning what is new on the remotes.

#pragma once

namespace qorv {

class AppStore;
class Project;

namespace Fetching {

void fetch(AppStore&, Project&);                   // from all remotes; tells how much there is to pull

}  // namespace Fetching
}  // namespace qorv
