// The log of a project: its commits, what narrows them down, and what the selected ones changed.

#pragma once

#include "view/view.h"

#include <memory>

namespace qorv {

class AppStore;
class Project;
struct LogAuthor;

struct LogPanel : Component {
    std::shared_ptr<Project> project;
    Provided<AppStore> store = {};
    State<std::optional<double>> detailsWidthStart = {};

    View body();

   private:
    View header() const;
    View historyChip() const;
    View authorChip() const;
    View refsChip() const;
    View content();
    View emptyState() const;
    View list() const;
    Views detailsBelow(QSizeF size);
    Views detailsBeside(QSizeF size);
    void resizeDetails(std::optional<double> right, double shown, double most);
    void showBranchMenu() const;
    void pickAuthor(const std::optional<LogAuthor>&) const;
    void begin() const;
};

}  // namespace qorv
