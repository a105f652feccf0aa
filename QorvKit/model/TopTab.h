// A tab of the bar along the window's top: a repository with those nested in it, or a group of repositories.

#pragma once

#include <QList>
#include <QString>
#include <QUuid>

#include <variant>

namespace qorv {

class Project;

struct TopTab {
    struct OfProject {
        QUuid id;
        bool operator==(const OfProject&) const = default;
    };
    struct OfGroup {
        QString path;
        QList<int> members;                        // their places in the window's list of projects
        bool operator==(const OfGroup&) const = default;
    };
    using Kind = std::variant<OfProject, OfGroup>;

    // What was shown when the user left the tab, and is shown again when they come back.
    struct WholeGroup {
        bool operator==(const WholeGroup&) const = default;
    };
    using Pick = std::variant<OfProject, WholeGroup>;

    QString key;                                   // of the project, or the group's folder
    Kind kind;
    QList<QUuid> roots;                            // what moves with the tab: the project, or the group's members
    QList<Project*> projects;                      // the roots and all that are nested under them
    bool aside = false;                            // it belongs to the less used ones
};

}  // namespace qorv
