// The window's groups and projects, one line each, with the less used ones at the end. Lines are dragged to another place, and
// across the divider.

#pragma once

#include "ui/controls/PlainButton.h"
#include "ui/sidebar/ProjectListLayout.h"
#include "view/view.h"

namespace qorv {

class AppStore;

struct ProjectList : Component {
    std::optional<QString> tabKey = {};            // only the lines of this tab
    QString query = {};                            // only the projects found by it, with what they stand under
    Provided<AppStore> store = {};
    State<std::optional<view::Id>> dragged = {};   // the entry that is being dragged
    State<ProjectDrop> drop = {};                  // where it would go
    State<bool> hasKeyboard = false;
    view::Scroller scroller = {};
    KeyOwner keyOwner = {};                        // with forty projects Tab would never come to an end

    View body();

   private:
    struct Content;
    Content content() const;
    View row(const ProjectListEntry&, const Content&) const;
    View line(const ProjectListEntry&, const Content&) const;
    View groupRow(const ProjectTree::Group&) const;
    View projectRow(const ProjectTree::Row&, const Content&) const;
    View dropLine() const;

    bool handleKey(const InputEvent&);
    void show(const ProjectTree::Line&);
    bool fold(const ProjectTree::Line&, bool open);
    QPointF menuPlace() const;

    bool drag(const view::Drag&);
    void finishDrag(const ProjectListEntry&);
};

// The lines of one tab of the window: a group or project with all that stands below it.
QList<ProjectTree::Line> linesOfTab(const QString& tabKey, const AppStore&);

}  // namespace qorv
