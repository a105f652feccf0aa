// A document goes into a commit with the pictures that were pasted into it, or colleagues would see none.

#pragma once

namespace qorv {

class AppStore;
class Project;

namespace DocumentPictures {

// Ticks new ones as soon as their document is ticked and shows them, and unticks those that were taken out of it again. What the
// user ticks and unticks himself stays so.
void tickWithTheirDocuments(AppStore&, Project&);

}  // namespace DocumentPictures
}  // namespace qorv
