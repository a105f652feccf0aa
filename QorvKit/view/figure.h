// What is drawn inside a text: a formula or a diagram. The text around it knows nothing else of either.

#pragma once

#include <QColor>
#include <QSizeF>

#include <functional>

class QPainter;

namespace qorv {

struct FigureColours {
    QColor text, secondary, background, accent;
    bool dark = false;
    bool operator==(const FigureColours&) const = default;
};

struct Figure {
    QSizeF size;
    double baseline = 0;                           // from the top: stands on the baseline of the text around it
    std::function<void(QPainter&, const FigureColours&)> paint;        // from its upper left corner, in points
};

}  // namespace qorv
