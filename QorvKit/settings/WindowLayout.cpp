/*
 * Turns a preset, the shown regions and the stored lengths into frames and dividers. `frames`
 * builds the preset's tree and hands it to an `Arrangement`, which measures it from the leaves up
 * with `leastLength` and lays it out from the root down with `place` and `placeSplit`. In each
 * split one child has no stored length and takes what the others leave; those shrink in proportion
 * when room is short. Hidden regions drop out of both passes, and so does a split with nothing
 * else in it.
 */
#include "settings/WindowLayout.h"

#include "platform/text/numbers.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace qorv::WindowLayout {

namespace {

constexpr double unlimited = std::numeric_limits<double>::infinity();
constexpr double besideTerminal = 280;             // the least width of the viewer there

// Bounds for a stored length. A region whose own least room is larger than `most` may still reach
// that, see `placeSplit`.
struct Limits {
    double usual, least, most;
};
// The rows stand in the order of `SizeKey`, whose value is the index. A new key needs its row at
// the same place: a missing last row would still compile and be all zeros.
const Limits& limits(SizeKey key) {
    static constexpr std::array<Limits, sizeKeys.size()> all{{
        {240, 200, 480},                           // sidebarWidth
        {300, 236, 620},                           // listWidth
        {260, 120, unlimited},                     // listHeight
        {280, 120, unlimited},                     // terminalHeight
        {460, 200, unlimited},                     // terminalWidth
        {320, 140, unlimited},                     // sidebarHeight
        {300, 236, 620},                           // columnWidth
    }};
    return all[size_t(key)];
}

// A region, or a split when it has children.
struct Node {
    // In a leaf only `region` counts, in a split only `axis` and `children`. Both may have a
    // `size`, as the left column of `compact` does.
    std::optional<SizeKey> size;                   // its stored length within its split; none: it takes what the others leave
    Region region = Region::viewer;
    Axis axis = Axis::row;
    std::vector<Node> children = {};
};

// In the order of `Preset`. If one of these texts changes, a preference that holds the old one is
// no longer found by `presetNamed`.
constexpr std::array<const char16_t*, presets.size()> presetNames{u"standard",  u"terminalBottom", u"terminalRight",
                                                                  u"listRight", u"listTop",        u"compact"};

Node leaf(Region region, std::optional<SizeKey> size = {}) { return {.size = size, .region = region}; }
Node split(Axis axis, std::vector<Node> children, std::optional<SizeKey> size = {}) {
    return {.size = size, .axis = axis, .children = std::move(children)};
}

// Each split here has exactly one child without a size key. `placeSplit` relies on that: it reads
// the key of every child but the one that takes the rest, and would find an empty optional in a
// second one without a key.
Node tree(Preset preset) {
    using enum Region;
    using enum SizeKey;
    const Node viewerAndTerminal = split(Axis::column, {leaf(viewer), leaf(terminal, terminalHeight)});
    switch (preset) {
        case Preset::standard:
            return split(Axis::row, {leaf(sidebar, sidebarWidth), leaf(list, listWidth), viewerAndTerminal});
        case Preset::terminalBottom:
            return split(Axis::column, {split(Axis::row, {leaf(sidebar, sidebarWidth), leaf(list, listWidth), leaf(viewer)}),
                                        leaf(terminal, terminalHeight)});
        case Preset::terminalRight:
            // The terminal shares a split of its own with the viewer, so making it wider takes
            // from the viewer and not from the sidebar or the list.
            return split(Axis::row, {leaf(sidebar, sidebarWidth), leaf(list, listWidth),
                                     split(Axis::row, {leaf(viewer), leaf(terminal, terminalWidth)})});
        case Preset::listRight:
            return split(Axis::row, {leaf(sidebar, sidebarWidth), viewerAndTerminal, leaf(list, listWidth)});
        case Preset::listTop:
            return split(Axis::row,
                         {leaf(sidebar, sidebarWidth),
                          split(Axis::column, {leaf(list, listHeight), leaf(viewer), leaf(terminal, terminalHeight)})});
        case Preset::compact:
            return split(Axis::row,
                         {split(Axis::column, {leaf(sidebar, sidebarHeight), leaf(list)}, columnWidth), viewerAndTerminal});
    }
    return {};
}

double along(Axis axis, QSizeF size) { return axis == Axis::row ? size.width() : size.height(); }

// The part of `rect` that begins at `from` and is `length` long.
QRectF slice(Axis axis, const QRectF& rect, double from, double length) {
    return axis == Axis::row ? QRectF(from, rect.y(), length, rect.height()) : QRectF(rect.x(), from, rect.width(), length);
}

// `least` starts as what `leastLength` gives; `placeSplit` adjusts it for the children that have a
// stored length.
struct Share {                                     // of a child in its split
    const Node* node;
    double least, most = 0, length = 0;            // the last two are not asked of the child that takes the rest
};

class Arrangement {
   public:
    Arrangement(const QSet<Region>& shown, const QMap<SizeKey, double>& sizes, const Least& least, Placement& placement)
        : shown(shown), sizes(sizes), least(least), placement(placement) {}

    // Along a split's own axis the children add up, with one pixel for each divider; across it the
    // largest counts. With the default `Least` and all regions shown, the standard preset needs
    // 200 + 236 + 280 + 2 = 718 in width and max(140, 120, 39 + 120 + 1) = 160 in height.
    double leastLength(const Node& node, Axis axis) const {
        if (node.children.empty()) return shown.contains(node.region) ? along(axis, leastSize(node.region)) : 0;
        double sum = 0, largest = 0;
        const auto children = shownChildren(node);
        for (const Node* child : children) {
            const double length = leastLength(*child, axis);
            sum += length;
            largest = std::max(largest, length);
        }
        // Without the check for empty, `size() - 1` would wrap round to a huge unsigned number.
        return node.axis == axis && !children.empty() ? sum + double(children.size() - 1) : largest;
    }

    void place(const Node& node, const QRectF& rect) {
        if (node.children.empty()) {
            if (shown.contains(node.region)) placement.frames.append({node.region, rect});
            return;
        }
        std::vector<Share> shares;
        for (const Node* child : shownChildren(node)) shares.push_back({child, leastLength(*child, node.axis)});
        // A lone child gets the whole rectangle: its stored length is left aside, and there is no
        // divider.
        if (shares.size() == 1) return place(*shares[0].node, rect);
        if (!shares.empty()) placeSplit(node.axis, std::move(shares), rect);
    }

   private:
    bool isShown(const Node& node) const {
        if (node.children.empty()) return shown.contains(node.region);
        return std::ranges::any_of(node.children, [this](auto& child) { return isShown(child); });
    }

    // The pointers lead into `node`, so the tree must outlive them; `frames` holds it until the
    // layout is done.
    std::vector<const Node*> shownChildren(const Node& node) const {
        std::vector<const Node*> children;
        for (const Node& child : node.children) {
            if (isShown(child)) children.push_back(&child);
        }
        return children;
    }

    QSizeF leastSize(Region region) const {
        switch (region) {
            case Region::sidebar: return least.sidebar;
            case Region::list: return least.list;
            case Region::viewer: return least.viewer;
            case Region::terminal: return least.terminal;
        }
        return {};
    }

    double wanted(SizeKey key) const {
        constexpr double absurd = 1e6;             // what the preferences hold may be any number
        const auto stored = sizes.find(key);
        // The cap keeps lengths finite for keys without a maximum. Those that are too small,
        // negative ones too, are raised by the clamp to `minimum` in `placeSplit`.
        return stored == sizes.end() ? defaultValue(key) : std::min(absurd, rounded(*stored));
    }

    // Needs at least two shares, which `place` sees to. The stored lengths are brought within
    // their bounds, shrunk if they don't fit together, and what is left goes to the flexible
    // child; only then can frames and dividers be laid out.
    void placeSplit(Axis axis, std::vector<Share> shares, const QRectF& rect) {
        // The child that takes the rest; when it is hidden, the last one does.
        const auto flexible = std::ranges::find_if(shares, [](auto& share) { return !share.node->size; });
        const size_t flex = std::min(size_t(flexible - shares.begin()), shares.size() - 1);
        const double total = along(axis, rect.size()) - double(shares.size() - 1);
        // Whoever has pulled a terminal wide reads there.
        const bool isBesideTerminal = shares.back().node->size == SizeKey::terminalWidth;
        // What the children with stored lengths may take together. Beside a terminal at the right,
        // a viewer that asks for 400 has only 280 kept free for it. In a narrow rectangle this can
        // be negative.
        const double available = total - (isBesideTerminal ? std::min(shares[flex].least, besideTerminal) : shares[flex].least);

        double needed = 0, excess = 0;
        for (size_t i = 0; i < shares.size(); i++) {
            if (i == flex) continue;
            Share& share = shares[i];
            const SizeKey key = *share.node->size;
            share.most = std::max(maximum(key), share.least);
            share.length = std::clamp(wanted(key), minimum(key), share.most);
            // A sidebar that asks for 300 but is stored as 250 gets 250 as its least, so it isn't
            // widened against the user's choice.
            share.least = std::clamp(share.least, minimum(key), share.length);         // its user may want less
            needed += share.least;
            excess += share.length - share.least;
        }
        const double room = std::max(0.0, available - needed);
        double fixed = 0;
        for (size_t i = 0; i < shares.size(); i++) {
            if (i == flex) continue;
            Share& share = shares[i];
            // Each gives up the same fraction of what it has above its least. The standard preset
            // at a width of 800 has 798 without dividers, so 518 available; 200 + 236 are needed,
            // leaving room for 82 of the excess of 104. The sidebar goes from 240 to 231 and the
            // list from 300 to 286; the viewer gets 281. As `room` is never negative, `excess` is
            // above zero here.
            if (room < excess) share.length = std::floor((share.length - share.least) * room / excess + share.least);
            fixed += share.length;
        }
        // Zero when the others fill the rectangle by themselves. The pixels lost to `floor` end up
        // here, too.
        shares[flex].length = std::max(0.0, total - fixed);

        double at = axis == Axis::row ? rect.x() : rect.y();
        for (size_t i = 0; i < shares.size(); i++) {
            place(*shares[i].node, slice(axis, rect, at, shares[i].length));
            at += shares[i].length;
            if (i + 1 == shares.size()) break;
            // With `listRight` the first divider belongs to the sidebar and the second to the
            // list, whose sign is -1: a drag to the right makes it narrower.
            const Share& owner = shares[i < flex ? i : i + 1];         // always on the far side from the one that takes the rest
            // How long the owner can get while the others stay as they are. In the example above
            // the sidebar could reach 518 - 286 = 232. The lower end is the key's `minimum`, so a
            // drag may go below what the region asks for.
            const double reach = std::min(owner.most, available - (fixed - owner.length));
            placement.dividers.append({.key = *owner.node->size,
                                       .line = slice(axis, rect, at, 1),
                                       .axis = axis,
                                       .sign = i < flex ? 1.0 : -1.0,
                                       .length = owner.length,
                                       .least = minimum(*owner.node->size),
                                       .most = std::max(owner.least, reach)});
            at += 1;
        }
    }

    const QSet<Region>& shown;
    const QMap<SizeKey, double>& sizes;
    const Least& least;
    Placement& placement;
};

}  // namespace

QString name(Preset preset) { return QString::fromUtf16(presetNames[size_t(preset)]); }

std::optional<Preset> presetNamed(const QString& text) {
    // Compares with each preset's name in turn, exactly, so text in another case gives nothing.
    const auto found = std::ranges::find(presets, text, name);
    return found == presets.end() ? std::nullopt : std::optional(*found);
}

double defaultValue(SizeKey key) { return limits(key).usual; }
double minimum(SizeKey key) { return limits(key).least; }
double maximum(SizeKey key) { return limits(key).most; }
bool growsWithText(SizeKey key) {
    using enum SizeKey;
    return key == sidebarWidth || key == listWidth || key == listHeight || key == columnWidth;
}

Placement frames(Preset preset, const QSet<Region>& shown, const QMap<SizeKey, double>& sizes, const QRectF& bounds,
                 const Least& least) {
    Placement placement{.bounds = bounds, .frames = {}, .dividers = {}};
    Arrangement arrangement(shown, sizes, least, placement);
    const Node chosen = tree(preset), standard = tree(Preset::standard);
    // Both conditions matter: falling back helps only if the standard preset needs less. With the
    // default `Least`, `terminalRight` needs 919 in width, so at 900 the standard one with its 718
    // is used. `terminalBottom` needs 718 as well and stays, however narrow the window is.
    const auto lacksRoom = [&](Axis axis) {
        const double needed = arrangement.leastLength(chosen, axis);
        return needed > along(axis, bounds.size()) && needed > arrangement.leastLength(standard, axis);
    };
    arrangement.place(lacksRoom(Axis::row) || lacksRoom(Axis::column) ? standard : chosen, bounds);
    return placement;
}

std::optional<QRectF> frame(Region region, const Frames& frames) {
    const auto found = std::ranges::find(frames, region, &std::pair<Region, QRectF>::first);
    return found == frames.end() ? std::nullopt : std::optional(found->second);
}

// Takes the first match in tree order. Half a pixel of tolerance absorbs fractions in the bounds.
std::optional<Region> topTrailingRegion(const Frames& frames, const QRectF& bounds) {
    for (auto& [region, frame] : frames) {
        const QPointF distance = frame.topRight() - bounds.topRight();
        if (std::abs(distance.x()) < 0.5 && std::abs(distance.y()) < 0.5) return region;
    }
    return {};
}

}  // namespace qorv::WindowLayout
