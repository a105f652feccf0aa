// Steps to the next or previous change, and to that file of the list from which the shown one was opened.

#pragma once

#include <QString>

#include <optional>

namespace qorv {

class AppStore;

namespace Stepping {

struct FileStep {
    enum class List { tree, compare, changes, log, group };
    List list;                                 // the list
    QString rowID;
    QString path;
    bool operator==(const FileStep&) const = default;
};
// The file that `stepFile` would open; none: the list ends here.
std::optional<FileStep> nextFileStep(const AppStore&, int offset);
bool stepFile(AppStore&, int offset);              // false: there is none
void stepDifference(AppStore&, int direction);     // opens the selected file if none is open
void closeViewer(AppStore&);                       // saves first, and stays when that fails

}  // namespace Stepping
}  // namespace qorv
