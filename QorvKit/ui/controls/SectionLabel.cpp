/*
 * Styles a heading as small, semibold, widely spaced capitals in the tertiary text colour.
 */
#include "ui/controls/SectionLabel.h"

#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

View SectionLabel(const QString& text) {
    return Text(text).upperCase().font(pt(10.5), Semibold).letterSpacing(0.6).color(chrome().textTertiary);
}

}  // namespace qorv
