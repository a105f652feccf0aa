// Where the four regions of a window lie. A preset is a tree of splits; together with the regions that are shown, the stored
// lengths and a rectangle it gives a frame for each region and a divider between neighbours. Pure functions: any thread.

#pragma once

#include <QList>
#include <QMap>
#include <QRectF>
#include <QSet>
#include <QString>

#include <array>
#include <optional>
#include <utility>

namespace qorv::WindowLayout {

enum class Region { sidebar, list, viewer, terminal };
enum class Preset { standard, terminalBottom, terminalRight, listRight, listTop, compact };
enum class SizeKey { sidebarWidth, listWidth, listHeight, terminalHeight, terminalWidth, sidebarHeight, columnWidth };
enum class Axis { row, column };                   // side by side, or one below the other

inline constexpr std::array regions{Region::sidebar, Region::list, Region::viewer, Region::terminal};
inline constexpr std::array presets{Preset::standard,  Preset::terminalBottom, Preset::terminalRight,
                                    Preset::listRight, Preset::listTop,        Preset::compact};
inline constexpr std::array sizeKeys{SizeKey::sidebarWidth,  SizeKey::listWidth,     SizeKey::listHeight, SizeKey::terminalHeight,
                                     SizeKey::terminalWidth, SizeKey::sidebarHeight, SizeKey::columnWidth};

// The names under which preferences keep a preset.
QString name(Preset);
std::optional<Preset> presetNamed(const QString&);

double defaultValue(SizeKey);
double minimum(SizeKey);
double maximum(SizeKey);                           // infinite for most heights
bool growsWithText(SizeKey);                       // its region is full of it

// The room that the others leave a region, as long as they have any to give. Its user may want less.
struct Least {
    QSizeF sidebar{200, 140}, list{236, 120}, viewer{280, 39}, terminal{200, 120};
};

struct Divider {
    SizeKey key;                                   // the stored length that dragging changes
    QRectF line;                                   // one pixel thick
    Axis axis;                                     // of its split: in a row it is dragged sideways
    double sign;                                   // a drag by d towards larger coordinates changes the length by sign × d
    double length, least, most;
    bool operator==(const Divider&) const = default;
};
using Frames = QList<std::pair<Region, QRectF>>;
struct Placement {
    QRectF bounds;
    Frames frames;                                 // of the shown regions, as they stand in the tree
    QList<Divider> dividers;
};

// Missing lengths take their defaults. Where the preset has too little room, such as for a terminal at the right, the regions lie
// as in the standard one, if that needs less. In a rectangle that is too small the frames run past its far edge.
Placement frames(Preset, const QSet<Region>& shown, const QMap<SizeKey, double>& sizes, const QRectF& bounds, const Least& = {});

std::optional<QRectF> frame(Region, const Frames&);
std::optional<Region> topTrailingRegion(const Frames&, const QRectF& bounds);

}  // namespace qorv::WindowLayout
