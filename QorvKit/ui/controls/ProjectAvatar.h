// The square picture of a project: its own icon, or its first letter on two colours that always are the same for a name.

#pragma once

#include "view/view.h"

#include <QImage>

#include <optional>

namespace qorv {

qint64 stableStringHash(const QString&);           // the same at every start
view::Gradient avatarColors(const QString& name);  // of projects and authors

struct ProjectAvatar : Component {
    QString name;
    std::optional<QImage> icon;
    double size;                                   // at interface size 13

    View body();
};

// In place of the picture, for a group or a worktree; both sizes at interface size 13.
View ProjectTile(const QString& symbol, double size, double symbolSize);

}  // namespace qorv
