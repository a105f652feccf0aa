/*
 * Scales lengths and font sizes by the chosen interface size, relative to 13.
 */
#include "platform/drawing/fonts.h"

#include "platform/tasks/observe.h"
#include "platform/text/numbers.h"

#include <QApplication>

namespace qorv {

namespace {
constexpr double usualSize = 13;

Observed<double>& chosenSize() {
    static Observed<double> size = usualSize;
    return size;
}
}  // namespace

double interfaceSize() { return chosenSize().get(); }
void setInterfaceSize(double size) {
    // Comes after the new size is stored, because `pt` reads it. Without an application there is
    // no font to set.
    chosenSize().set(size);
    // Menus, tips and file panels are Qt's own.
    if (qApp) QApplication::setFont(widgetFont(font(pt(usualSize))));
}
// At size 15 a length of 26 becomes 30. Lengths are rounded, while `pt` keeps fractions.
double len(double length) { return rounded(length * interfaceSize() / usualSize); }
double pt(double size) { return size * interfaceSize() / usualSize; }

}  // namespace qorv
