// To the next file of the list that is being gone through.

#pragma once

#include <QString>

#include <optional>

namespace qorv {

class AppStore;

namespace Stepping {

struct FileStep {
    enum class List { tree, compare, changes, log, group };
    List list;                                 // the one that is stepped through
    QString rowID;
    QString path;
    bool operator==(const FileStep&) const = default;
};
std::optional<FileStep> nextFileStep(const AppStore&, int offset);       // only looks
bool stepFile(AppStore&, int offset);              // false: there is none
void closeViewer(AppStore&);                       // saves first, and stays when that fails

}  // namespace Stepping
}  // namespace qorv
