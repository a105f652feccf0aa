// A formula ready to be drawn. Immutable and cheap to copy; made on any thread, drawn on the main thread.

#pragma once

#include "math/MathLayout.h"
#include "math/MathNode.h"
#include "view/figure.h"

namespace qorv {

class MathRender {
   public:
    // `isDisplay`: it stands by itself, not in a line of text. Throws MathError.
    static MathRender make(const QString& source, bool isDisplay, double size);

    QSizeF size;
    double baseline = 0;                               // from the top
    std::shared_ptr<const MathRender> tag;             // the equation's number, drawn by the view that places it

    void draw(QPointF at, const QColor&, QPainter&) const;                     // from its upper left corner
    Figure figure() const;                             // without the tag

   private:
    explicit MathRender(std::shared_ptr<const MathLayout>);
    std::shared_ptr<const MathLayout> layout;
};

}  // namespace qorv
