/*
 * Provides the line between two regions and the handles that resize by it. The grip reports how
 * far the pointer has moved, or nothing once a drag ends; a handle adds that to the length at the
 * drag's start, limits it to its range and writes it to its binding.
 */
#include "ui/controls/DividerGrip.h"

#include "platform/text/language.h"
#include "themes/ChromeColors.h"

namespace qorv {

using namespace view;

Cursor resizeCursor(ResizeAxis axis) { return axis == ResizeAxis::columns ? Cursor::ResizeColumn : Cursor::ResizeRow; }

View DividerGrip::body() {
    bool upright = axis == ResizeAxis::columns;
    auto across = [&](double thickness) { return upright ? Extent{.width = thickness} : Extent{.height = thickness}; };

    // Any state but a move counts as the end, which takes the highlight off and reports no
    // distance.
    auto pull = [this, upright](const Drag& drag) {
        bool ends = drag.state != Drag::Moved;
        dragging = !ends;
        onDrag(ends ? std::nullopt : std::optional(upright ? drag.moved().x() : drag.moved().y()));
    };
    auto press = [this](const Click& click) {
        if (click.count == 2 && onDoubleClick) onDoubleClick();
        else onDrag({});
    };
    QColor light = hovering || dragging ? faded(chrome().accent, 0.6) : QColor(Qt::transparent);
    // Floating, since the neighbours may be real widgets. A hand that trembles during a double click does not drag.
    View strip = ZStack({Fill(Qt::transparent), Fill(light).frame(across(3))})
        .frame(across(9)).cursor(resizeCursor(axis)).onHover(hovering).onDrag(pull, {.least = 3}).onClick(press)
        .label(say("Divider", "分隔线"));
    // The line takes 1 of the layout's room, while the strip that can be grasped is 9 wide.
    return Fill(color).frame(across(1)).overlay(Floating(strip));
}

std::optional<double> draggedLength(State<std::optional<double>>& start, double shown, std::optional<double> moved, double way) {
    if (!moved) {
        start = std::nullopt;
        return {};
    }
    // The length is kept from the first move on, because `shown` changes during the drag. From
    // 240, a move of 15 gives 255, or 225 when `way` is -1.
    if (!start.peek()) start = shown;
    return *start.peek() + way * *moved;
}

static void resize(const Binding<double>& length, std::optional<double> wanted, LengthRange range) {
    // Without a wanted length, as at the end of a drag, the last one set stays. If the range is
    // crossed, `least` wins.
    if (wanted) length.set(std::max(range.least, std::min(range.most, *wanted)));
}

View ResizeHandle::body() {
    return DividerGrip{
        .axis = ResizeAxis::columns,
        .color = color,
        .onDrag = [this](std::optional<double> right) {
            resize(width, draggedLength(startWidth, width.get(), right), range);
        },
        .onDoubleClick = onDoubleClick,
    };
}

View HorizontalResizeHandle::body() {
    return DividerGrip{
        .axis = ResizeAxis::rows,
        .color = chrome().hairline,
        .onDrag = [this](std::optional<double> down) {
            // The -1 makes the height shrink as the pointer goes down.
            resize(height, draggedLength(startHeight, height.get(), down, -1), range);
        },
        .onDoubleClick = onDoubleClick,
    };
}

}  // namespace qorv
