// The symbols of the interface, by the names that the code uses (resources/symbols.txt), embedded in the program: nothing
// depends on a desktop theme.

#pragma once

#include "platform/drawing/fonts.h"

#include <QColor>
#include <QIcon>
#include <QImage>
#include <QPainter>
#include <QString>

namespace qorv {

// A square as large as the shorter side of `box`, centred in it. An unknown name draws a hollow square.
void drawSymbol(QPainter&, const QRectF& box, const QString& name, Weight, const QColor&);
// For menus and drags; the picture carries its pixel ratio.
QImage symbolImage(const QString& name, double size, Weight, const QColor&, double ratio = 1);

QImage applicationIcon(int pixels);
QIcon applicationIcon();                           // in the sizes that desktops ask for

}  // namespace qorv
