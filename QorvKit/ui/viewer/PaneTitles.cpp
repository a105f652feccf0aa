/*
 * Names both sides of a comparison in one strip: joined by an arrow when unified, otherwise apart,
 * with gaps as wide as the canvas's connector and ruler.
 */
#include "ui/viewer/PaneTitles.h"

#include "canvas/CodeCanvasView.h"
#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

View PaneTitles::body() {
    auto& c = chrome();
    auto title = [](const QString& text) { return Text(text).lines(1).padding(12, 0).expandWidth(Align::Left); };
    // Without a divider the left title shares the width with the right one.
    View first = dividerX ? title(left).frame({.width = std::max(0.0, *dividerX)}).clip() : title(left);
    View strip = unified ? title(left + " → " + right) : HStack({.spacing = 0}, {
        first,
        Gap(CodeCanvasView::connectorWidth),
        title(right),
        Gap(CodeCanvasView::rulerWidth),
    });
    return strip.font(pt(10.5), Medium).color(c.textTertiary).frame({.height = len(22)}).background(c.window)
        .overlay(Fill(faded(c.hairline, 0.6)).frame({.height = 1}), Align::Bottom);
}

}  // namespace qorv
