// Where the lines of the project list stand, and where something dragged among them would land. Heights follow the interface
// size.

#pragma once

#include "model/ProjectTree.h"
#include "view/state.h"

#include <QUuid>

#include <optional>

namespace qorv {

inline constexpr double projectLineSpacing = 2;
double projectLineHeight();
double setAsideDividerHeight();

struct ProjectListEntry {
    view::Id id;
    std::optional<ProjectTree::Line> line = {};    // none: the header of the less used ones
    bool aside = false;                            // it stands below that header
    QString key = {};                              // under which it is set aside
    QList<QUuid> projects = {};                    // that move with it

    double height() const;
    bool isNested() const;                         // below another project: it cannot be dragged
};

// Where dragged lines would go.
struct ProjectDrop {
    std::optional<QUuid> before = {};              // none: to the end of all projects
    bool aside = false;
    std::optional<double> lineY = {};              // where a line marks the place
    bool onDivider = false;                        // the header of the less used ones is the place
    bool operator==(const ProjectDrop&) const = default;
};

class ProjectListLayout {
   public:
    // `firstAside`: of the less used projects, also while they are folded away.
    ProjectListLayout(const QList<ProjectListEntry>& entries, bool isFolded, std::optional<QUuid> firstAside);

    ProjectDrop dropAt(double y) const;            // in the content of the list

   private:
    struct Root {                                  // a line that others can be dropped in front of
        double top;
        bool aside;
        QUuid first;                               // of its projects
    };
    bool isFolded;
    std::optional<QUuid> firstAside;
    QList<Root> roots;
    std::optional<double> dividerTop;
    double end = 0;
};

// The entry at a height; none in the gaps between them.
const ProjectListEntry* entryAt(double y, const QList<ProjectListEntry>& entries);

// How high the list stands above the file tree when the user has not said so: all its lines, but no more than a third of the
// sidebar. A longer list ends with half a line, which shows that there is more.
struct ProjectListRoom {
    int lines;
    double divider = 0;                            // height of the header of the less used ones, with its spacing
    double leastLines;                             // that may be seen however low the sidebar is
    double sidebar;                                // its height
    double most;                                   // what the tree leaves
};
double naturalListHeight(const ProjectListRoom&);

}  // namespace qorv
