// Plane geometry of routes and outlines. A route runs from the start of a line to its end, an outline is a closed polygon.

#pragma once

#include <QPointF>
#include <QRectF>

#include <vector>

namespace qorv::Mermaid {

using Points = std::vector<QPointF>;

Points corners(const QRectF&);
Points roundedCorners(const QRectF&, double radius);
Points ellipsePoints(QPointF center, double rx, double ry);

Points clipped(Points route, const Points& startOutline, const Points& endOutline);    // what lies inside the outlines goes
Points shortened(Points route, double atStart, double atEnd);      // by at most nine tenths of the first and last part
QPointF direction(QPointF from, QPointF to);       // of length 1; downwards when both are the same
bool touches(QPointF from, QPointF to, const QRectF&);             // a line and a box, its border included

// The smallest box around points and boxes, empty ones too.
class Extent {
   public:
    void add(QPointF);
    void add(const QRectF&);
    bool isEmpty() const { return left > right; }
    QRectF rect() const { return isEmpty() ? QRectF() : QRectF(left, top, right - left, bottom - top); }

   private:
    double left = 1e300, top = 1e300, right = -1e300, bottom = -1e300;
};

}  // namespace qorv::Mermaid
