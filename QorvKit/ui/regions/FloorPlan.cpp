/*
 * Draws miniatures of the window layouts. floorPlanRects lets WindowLayout place the regions in a
 * model window and scales the result to the picture; FloorPlanIcon and FloorPlanPicture only paint
 * those rectangles.
 */
#include "ui/regions/FloorPlan.h"

#include "platform/text/language.h"
#include "settings/WindowLayout.h"
#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;
using WindowLayout::Preset;
using WindowLayout::Region;

QString presetTitle(Preset preset) {
    switch (preset) {
        case Preset::standard: return say("Standard", "标准");
        case Preset::terminalBottom: return say("Full-Width Terminal", "终端通栏");
        case Preset::terminalRight: return say("Terminal Right", "终端在右");
        case Preset::listRight: return say("Changes Right", "变更在右");
        case Preset::listTop: return say("Changes on Top", "变更在上");
        case Preset::compact: return say("Compact", "紧凑");
    }
    return {};
}

WindowLayout::Frames floorPlanRects(Preset preset, const QSet<Region>& drawn, QSizeF size, double gap) {
    // A fixed size, so a picture looks the same whatever size the real window has.
    const QRectF window(0, 0, 1500, 940);
    auto frames = WindowLayout::frames(preset, drawn, {}, window).frames;

    // Edges on the outline of the window stay there, all others give way by half the gap.
    auto scaled = [&](double at, double whole, double length) {
        // With gap 2 and width 150, an edge at 300 of 1500 scales to 30. The region on its left
        // ends at 29, the one on its right starts at 31. The half unit of tolerance catches
        // rounded outline edges.
        double inward = at <= 0.5 ? 0 : at >= whole - 0.5 ? 0 : gap / 2;
        return std::pair(at * length / whole + inward, at * length / whole - inward);
    };
    for (auto& [region, frame] : frames) {
        double left = scaled(frame.left(), window.width(), size.width()).first;
        double top = scaled(frame.top(), window.height(), size.height()).first;
        double right = scaled(frame.right(), window.width(), size.width()).second;
        double bottom = scaled(frame.bottom(), window.height(), size.height()).second;
        // In a tiny picture the gap can exceed a region, which then gets size 0 instead of a
        // negative one.
        frame = {left, top, std::max(0.0, right - left), std::max(0.0, bottom - top)};
    }
    return frames;
}

View FloorPlanIcon::body() {
    // The component is copied, as painting happens after body() has returned.
    return Drawing([*this](QPainter& painter, QSizeF size) {
        for (const auto& [region, frame] : floorPlanRects(preset, drawn, size, 1.5)) {
            // Without a focus all regions keep the full colour.
            QColor ink = focus && focus != region ? faded(color, 0.4) : color;
            solid.contains(region) ? fillShape(painter, frame, 1.2, ink) : drawBorder(painter, frame, 1.2, ink);
        }
    });
}

View FloorPlanPicture(Preset preset) {
    // A region missing here would get shade 0, so a new region needs an entry.
    static const QMap<Region, double> shades{
        {Region::sidebar, 0.32}, {Region::list, 0.48}, {Region::viewer, 0.18}, {Region::terminal, 0.74}};
    return Drawing([preset, ink = chrome().textPrimary](QPainter& painter, QSizeF size) {
        for (const auto& [region, frame] : floorPlanRects(preset, allRegions, size, 2)) {
            // One more unit off each side makes the gap between neighbours 2 + 1 + 1 = 4 and keeps
            // the fills off the border.
            fillShape(painter, frame.adjusted(1, 1, -1, -1), 2.5, faded(ink, shades[region]));
        }
        drawBorder(painter, QRectF(QPointF(), size), 5, faded(ink, 0.55));
    });
}

}  // namespace qorv
