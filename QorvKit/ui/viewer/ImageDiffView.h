// Two versions of a picture side by side, each fitted into its pane over a checkerboard.

#pragma once

#include "platform/drawing/images.h"
#include "platform/tasks/tasks.h"
#include "view/view.h"

#include <optional>

namespace qorv {

struct ImageDiffView : Component {
    std::optional<QByteArray> oldImage, newImage;  // none: there is no such side
    QString leftTitle, rightTitle;

    View body();
};

struct ImagePane : Component {
    QByteArray data;
    QString title;
    QColor tint;
    State<std::optional<QImage>> image = {};       // as soon as it is decoded; null when it cannot be

    View body();

   private:
    Task<> decode();
    View picture(QSizeF room, QSize pixels);
    View caption(QSize pixels);
};

}  // namespace qorv
