// When a document is committed, the pictures that were pasted into it have to come along: colleagues would see none.

#pragma once

namespace qorv {

class AppStore;
class Project;

namespace DocumentPictures {

// Ticks such pictures when their document is ticked, and unticks those that were taken out of it again. What the user has ticked
// or unticked stays so.
void tickWithTheirDocuments(AppStore&, Project&);

}  // namespace DocumentPictures
}  // namespace qorv
