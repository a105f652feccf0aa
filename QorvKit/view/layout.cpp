// Who gets how much room. A parent offers, the child answers, the parent places it; answers are final, a child that is larger
// than offered overflows. All arithmetic is in fractions of a point: only painting rounds.

#include "view/tree.h"

#include <QVarLengthArray>

namespace qorv::view {

namespace {

using List = QVarLengthArray<Element*, 16>;

// The children that are there, those of groups among them.
void collect(const Element& e, List& list) {
    // A group is entered instead of being listed, to any depth, so its members count as children
    // of the container around it: A, Group(B, C), D gives A, B, C, D. Empty slots and absent
    // children are left out, so an index in the list is no index in e.children.
    for (auto& child : e.children) {
        if (!child) continue;
        if (child->joins) {
            collect(*child, list);
        } else if (!child->absent) {
            list.append(child.get());
        }
    }
}
List laidOut(const Element& e) {
    List list;
    collect(e, list);
    return list;
}

// A group that collect() has opened gets no place of its own. It is told the size of the container
// its members lie in, inner groups before outer ones.
void surroundGroups(const Element& e, QSizeF size) {
    for (auto& child : e.children) {
        if (!child || !child->joins) continue;
        surroundGroups(*child, size);
        child->surround(size);
    }
}


// ---------------------------------------------------------------------------------------------------- Around one view

struct Padding : Wrapper {
    Padding(View child, Edges edges) : Wrapper(std::move(child)), edges(edges) {}
    double across() const { return edges.left + edges.right; }
    double down() const { return edges.top + edges.bottom; }
    // size() and place() both go through here; otherwise the child would be placed with another
    // offer than the one it was measured with. With 10 on the left and on the right, a child 80
    // wide makes 100.
    Proposal inner(Proposal offer) const { return {less(offer.w, across()), less(offer.h, down())}; }
    QSizeF size(Element& e, Proposal offer) const override {
        if (!e.only()) return {0, 0};
        QSizeF child = e.only()->measure(inner(offer));
        // Edges may be negative, but the size does not fall below zero: a child 20 wide with -15
        // on both sides gives 0, not -10.
        return {std::max(0.0, child.width() + across()), std::max(0.0, child.height() + down())};
    }
    void place(Element& e, Proposal offer, QSizeF) const override {
        if (e.only()) e.only()->place({edges.left, edges.top}, inner(offer));
    }
    Edges edges;
};

// A number that changes in an animated turn is on its way for a while.
double shown(const Element& e, Number number, double target) { return e.tree.motions.shown(e, number, target); }

struct Frame : Wrapper {
    Frame(View child, Extent extent, Align align) : Wrapper(std::move(child)), extent(extent), align(align) {}
    void update(Element& e, const Node* older) const override {
        if (older) {
            auto& before = static_cast<const Frame&>(*older).extent;
            // A motion starts only where a side was fixed before and still is; between a number
            // and none there is nothing to count through.
            if (before.width && extent.width) e.tree.motions.change(e, Number::Width, *before.width, *extent.width);
            if (before.height && extent.height) e.tree.motions.change(e, Number::Height, *before.height, *extent.height);
        }
        Wrapper::update(e, older);
    }
    // The numbers on their way are used for the layout too, so the views around move along. size()
    // and place() ask here and not `extent`, or the two would disagree during a motion.
    Extent now(const Element& e) const {
        Extent result = extent;
        if (extent.width) result.width = shown(e, Number::Width, *extent.width);
        if (extent.height) result.height = shown(e, Number::Height, *extent.height);
        return result;
    }
    QSizeF size(Element& e, Proposal offer) const override {
        auto [width, height] = now(e);
        // With both sides fixed the child has no influence on the size and is not asked; place()
        // measures it for the alignment.
        if (width && height) return {*width, *height};
        QSizeF child = e.only() ? e.only()->measure({width.value_or(offer.w), height.value_or(offer.h)}) : QSizeF(0, 0);
        return {width.value_or(child.width()), height.value_or(child.height())};
    }
    void place(Element& e, Proposal offer, QSizeF size) const override {
        if (!e.only()) return;
        auto [width, height] = now(e);
        offer = {width.value_or(offer.w), height.value_or(offer.h)};
        // The child is offered the fixed sides but may answer otherwise. In a frame of 100, one 30
        // wide is aligned in the spare 70, and one 130 wide overflows.
        e.only()->place(aligned(align, e.only()->measure(offer), size), offer);
    }
    Extent extent;
    Align align;
};

struct LimitsNode : Wrapper {
    LimitsNode(View child, Limits limits) : Wrapper(std::move(child)), limits(limits) {}

    // A natural side stays natural, whatever the limits; inner() looks after its maximum. If the
    // minimum is above the maximum, the minimum wins, because max() is applied last.
    static double clamped(double side, std::optional<double> least, std::optional<double> most) {
        if (side == natural) return natural;
        return std::max(least.value_or(0), std::min(side, most.value_or(unbounded)));
    }
    // A limit that is not given is replaced by the child's own size. With only a maximum of 200
    // and a child of 80, an offer of 150 gives 150, one of 300 gives 200, one of 50 gives 80, and
    // a natural one gives 80.
    static double answer(double offer, double child, std::optional<double> least, std::optional<double> most) {
        return std::max(least.value_or(child), std::min(offer == natural ? child : offer, most.value_or(child)));
    }
    // A child that likes to be larger than it may is asked again with what it may be.
    Proposal inner(Element& e, Proposal offer) const {
        Proposal within{clamped(offer.w, limits.minWidth, limits.maxWidth),
                        clamped(offer.h, limits.minHeight, limits.maxHeight)};
        // The additional question is put only where a natural side has a maximum. A text that
        // likes to be 500 wide with a maximum of 300 is then offered 300 and can break its lines.
        // The child is used without a test, so callers make sure there is one.
        if ((within.w == natural && limits.maxWidth) || (within.h == natural && limits.maxHeight)) {
            QSizeF child = e.only()->measure(within);
            if (within.w == natural && child.width() > limits.maxWidth.value_or(unbounded)) within.w = *limits.maxWidth;
            if (within.h == natural && child.height() > limits.maxHeight.value_or(unbounded)) within.h = *limits.maxHeight;
        }
        return within;
    }
    QSizeF size(Element& e, Proposal offer) const override {
        if (!e.only()) return {0, 0};
        QSizeF child = e.only()->measure(inner(e, offer));
        return {answer(offer.w, child.width(), limits.minWidth, limits.maxWidth),
                answer(offer.h, child.height(), limits.minHeight, limits.maxHeight)};
    }
    void place(Element& e, Proposal offer, QSizeF size) const override {
        if (!e.only()) return;
        // Worked out again from the outer offer, so that the child is placed with the same numbers
        // that size() measured it with.
        offer = inner(e, offer);
        e.only()->place(aligned(limits.align, e.only()->measure(offer), size), offer);
    }
    Limits limits;
};

// Keeps the offer for the chosen sides from the child, which is asked for its natural size there
// and may overflow the room the parent has.
struct Rigid : Wrapper {
    Rigid(View child, bool width, bool height) : Wrapper(std::move(child)), width(width), height(height) {}
    Proposal inner(Proposal offer) const { return {width ? natural : offer.w, height ? natural : offer.h}; }
    QSizeF size(Element& e, Proposal offer) const override { return Wrapper::size(e, inner(offer)); }
    void place(Element& e, Proposal offer, QSizeF size) const override { Wrapper::place(e, inner(offer), size); }
    bool width, height;
};

// Only the place is changed and size() is not overridden, so the views around stay where they
// would be without the offset.
struct Offset : Wrapper {
    Offset(View child, QPointF by) : Wrapper(std::move(child)), by(by) {}
    void update(Element& e, const Node* older) const override {
        if (older) {
            QPointF before = static_cast<const Offset&>(*older).by;
            e.tree.motions.change(e, Number::X, before.x(), by.x());
            e.tree.motions.change(e, Number::Y, before.y(), by.y());
        }
        Wrapper::update(e, older);
    }
    void place(Element& e, Proposal offer, QSizeF) const override {
        if (e.only()) e.only()->place({shown(e, Number::X, by.x()), shown(e, Number::Y, by.y())}, offer);
    }
    QPointF by;
};

// A view with another one behind or above it, which gets the size of the first.
struct Layered : Container {
    Layered(View content, View other, bool above, Align align)
        : Container(above ? Views{std::move(content), std::move(other)} : Views{std::move(other), std::move(content)}),
          align(align) {
        // The index of the content among the children: 0 when the other view comes after it, 1
        // when the other comes first. `1 - subject` is then the other view.
        subject = above ? 0 : 1;
    }
    bool wraps() const override { return true; }
    void place(Element& e, Proposal offer, QSizeF size) const override {
        Container::place(e, offer, size);
        // The other view is offered the finished size of the content and has no say in it. If it
        // answers with less or more it is aligned, and may stick out.
        Proposal same{size.width(), size.height()};
        if (auto& other = e.children[1 - subject]) other->place(aligned(align, other->measure(same), size), same);
    }
    Align align;
};

// ---------------------------------------------------------------------------------------------------- Stacks

struct Stack : Container {
    Stack(bool horizontal, StackOptions options, Views views)
        : Container(std::move(views)), horizontal(horizontal), spacing(options.spacing), align(options.align) {}

    double along(QSizeF size) const { return horizontal ? size.width() : size.height(); }
    double across(QSizeF size) const { return horizontal ? size.height() : size.width(); }
    double along(Proposal offer) const { return horizontal ? offer.w : offer.h; }
    double across(Proposal offer) const { return horizontal ? offer.h : offer.w; }
    Proposal offered(double along, double across) const { return horizontal ? Proposal{along, across} : Proposal{across, along}; }
    QSizeF sized(double along, double across) const { return horizontal ? QSizeF(along, across) : QSizeF(across, along); }

    // A spacer is not measured. It takes its least when asked naturally, otherwise the offer but
    // no less than its least, and nothing across the stack. A negative `spacer` marks an ordinary
    // child.
    QSizeF ask(Element* child, double offer, double side) const {
        double least = child->node().spacer;
        if (least < 0) return child->measure(offered(offer, side));
        return sized(offer == natural ? least : std::max(least, offer), 0);
    }
    double length(Element* child, double offer, double side) const { return along(ask(child, offer, side)); }

    // What each child was offered along the stack when it was last asked for its size.
    struct Shares : Memory {
        // The offer that `offers` was worked out for. place() compares it before relying on them.
        Proposal offer;
        QVarLengthArray<double, 12> offers;
    };
    std::unique_ptr<Memory> remember(Element&) const override { return std::make_unique<Shares>(); }

    // One child while the room is shared: its least length, how much it can grow beyond that, and
    // its index in the list. Within a priority the least flexible comes first, so that what it
    // leaves over goes to those that can use it. The index settles ties, which keeps the result
    // the same from one layout to the next.
    struct Part {
        double least, give, priority;
        int index;
        bool operator<(const Part& other) const {  // served first
            if (priority != other.priority) return priority > other.priority;
            return give != other.give ? give < other.give : index < other.index;
        }
    };
    void share(const List& list, Proposal offer, QVarLengthArray<double, 12>& offers) const {
        double room = along(offer);
        offers.resize(list.size());
        // At first each child is offered the whole room, and it stays so where there is nothing to
        // divide: natural, 0 and unbounded. The questions for least and most below use 0 and
        // unbounded, so a stack directly inside this one answers them without sharing in its turn.
        std::ranges::fill(offers, room);
        if (room == natural || room == 0 || room == unbounded || list.isEmpty()) return;

        // Asking a row with its real height would multiply the questions at every level of nested stacks.
        double side = horizontal ? natural : across(offer);
        QVarLengthArray<Part, 12> parts;
        double leastOfRest = 0;
        for (int i = 0; i < list.size(); i++) {
            auto& node = list[i]->node();
            // Asked with 0 a child tells its least, asked with unbounded its most. Spacers are put
            // behind the ordinary priorities, so they get what the views leave.
            double least = length(list[i], 0, side), most = length(list[i], unbounded, side);
            parts.append({least, most - least, node.spacer >= 0 ? -unbounded : node.priority, i});
            leastOfRest += least;
        }
        std::ranges::sort(parts, std::less());

        // The gaps come off first. Spacers are in the list as well, so they have gaps like other
        // children.
        double left = room - spacing * double(list.size() - 1);
        // Each round serves one rank of equal priority. Example: 300 of room, gaps of 10, and
        // children of fixed 50, of 40 to 100, and of 0 to unbounded. `left` starts at 280. The
        // first is offered 280 / 3 = 93.3 and takes 50, the second is offered 230 / 2 = 115 and
        // takes 100, and the last gets 130. With the two gaps that makes 300.
        for (int i = 0; i < parts.size();) {
            int end = i;
            double leastOfRank = 0, mostOfRank = 0;
            for (; end < parts.size() && parts[end].priority == parts[i].priority; end++) {
                leastOfRank += parts[end].least;
                mostOfRank += parts[end].least + parts[end].give;
            }
            // What the lower ranks need at least is held back, so a high priority cannot push them
            // below it while there is room.
            double leastOfLower = leastOfRest - leastOfRank;
            // Example with 130 left, one child of 100 to 110 and one of 0 to 20: half is 65, which
            // would keep the first at 100. As 110 and 20 fit together, it is offered 110 and the
            // other gets 20. The 0.01 allows for rounding in the sums.
            bool isAmple = mostOfRank <= left - leastOfLower + 0.01;         // equal shares could still cut the largest one
            for (; i < end; i++) {
                auto& part = parts[i];
                leastOfRest -= part.least;
                double equal = (left - leastOfLower) / (end - i);
                double wanted = isAmple ? std::max(equal, part.least + part.give) : equal;
                // A child is not offered less than its least, even if the stack then overflows.
                // Otherwise the offer ends where the ones still waiting would lose their least.
                offers[part.index] = std::max(part.least, std::min(wanted, left - leastOfRest));
                // What the child takes is subtracted, not what it was offered, so the rest passes
                // to the next ones. Here it is asked with the real offer across, in a row too,
                // since its length may depend on it.
                left -= length(list[part.index], offers[part.index], across(offer));
            }
        }
    }

    QSizeF size(Element& e, Proposal offer) const override {
        auto list = laidOut(e);
        auto& shares = e.remembered<Shares>();
        shares.offer = offer;
        share(list, offer, shares.offers);
        double sum = list.isEmpty() ? 0 : spacing * double(list.size() - 1), thickness = 0;
        for (int i = 0; i < list.size(); i++) {
            QSizeF size = ask(list[i], shares.offers[i], across(offer));
            sum += along(size);
            thickness = std::max(thickness, across(size));
        }
        // Negative spacing can outweigh the children, hence the zero.
        return sized(std::max(0.0, sum), thickness);
    }

    void place(Element& e, Proposal offer, QSizeF size) const override {
        auto list = laidOut(e);
        auto& shares = e.remembered<Shares>();
        // The last call of size() may have been for another offer, as a parent that shares its
        // room also asks with 0 and unbounded. The shares of that question would put the children
        // in the wrong places.
        if (shares.offer != offer || shares.offers.size() != list.size()) {
            shares.offer = offer;
            share(list, offer, shares.offers);
        }
        double at = 0, factor = horizontal ? vertically(align) : horizontally(align);
        for (int i = 0; i < list.size(); i++) {
            QSizeF child = ask(list[i], shares.offers[i], across(offer));
            // The child is moved by a part of the spare room across: in a stack 40 thick, a child
            // of 20 with a factor of 0.5 stands at 10. For a child thicker than the stack the
            // number is negative and it sticks out.
            double aside = (across(size) - across(child)) * factor;
            // A spacer only takes up length; its element is given no place.
            if (list[i]->node().spacer < 0) {
                list[i]->place(horizontal ? QPointF(at, aside) : QPointF(aside, at), offered(shares.offers[i], across(offer)));
            }
            at += along(child) + spacing;
        }
        surroundGroups(e, size);
    }

    bool horizontal;
    double spacing;
    Align align;
};

struct Layers : Container {
    Layers(Align align, Views views) : Container(std::move(views)), align(align) {}
    QSizeF size(Element& e, Proposal offer) const override {
        QSizeF largest(0, 0);
        // Width and height are taken separately and may come from two children: 100 by 20 and 30
        // by 50 make 100 by 50.
        for (auto* child : laidOut(e)) largest = largest.expandedTo(child->measure(offer));
        return largest;
    }
    void place(Element& e, Proposal offer, QSizeF size) const override {
        for (auto* child : laidOut(e)) child->place(aligned(align, child->measure(offer), size), offer);
        surroundGroups(e, size);
    }
    Align align;
};

struct GroupNode : Layers {                        // alone it is a stack of layers
    explicit GroupNode(Views views) : Layers(Align::Center, std::move(views)) {}
    bool joins(const Element&) const override { return true; }
};

struct SpacerNode : Node {
    explicit SpacerNode(double least) { spacer = least; }
    // Stack works out the length of a spacer itself in ask(); this is the answer for other
    // containers.
    QSizeF size(Element&, Proposal offer) const override { return {std::max(spacer, offer.w), std::max(spacer, offer.h)}; }
};

struct GapNode : Node {
    explicit GapNode(QSizeF gap) : gap(gap) {}
    QSizeF size(Element&, Proposal) const override { return gap; }
    QSizeF gap;
};

// ---------------------------------------------------------------------------------------------------- Choosing and measuring

struct FirstThatFitsNode : Container {
    FirstThatFitsNode(Qt::Orientation orientation, Views views) : Container(std::move(views)), orientation(orientation) {}
    Element* choose(Element& e, Proposal offer) const {
        auto list = laidOut(e);
        for (auto* variant : list) {
            // A variant is judged by the size it likes to have, and only along `orientation`. Of
            // variants 400, 250 and 120 wide, an offer of 300 takes the second. The last one is
            // taken even if it is too large, so there is no choice only when there are no
            // variants.
            QSizeF size = variant->measure({});
            bool fits = orientation == Qt::Horizontal ? offer.w == natural || size.width() <= offer.w
                                                      : offer.h == natural || size.height() <= offer.h;
            if (fits || variant == list.back()) return variant;
        }
        return nullptr;
    }
    QSizeF size(Element& e, Proposal offer) const override {
        auto* chosen = choose(e, offer);
        return chosen ? chosen->measure(offer) : QSizeF(0, 0);
    }
    void place(Element& e, Proposal offer, QSizeF size) const override {
        auto* chosen = goOn(e, choose(e, offer));
        // Gathered after goOn(), which may have exchanged elements between the slots; a list from
        // before would not tell which element now stands for which variant.
        for (auto* variant : laidOut(e)) {
            if (variant != chosen) variant->putAway();
        }
        surroundGroups(e, size);
        if (chosen) chosen->place({0, 0}, offer);
    }
    // What is on the screen lives on, with the keyboard, the pointer and all that is open in it: when another variant fits, the
    // element that is shown takes over its description, and the spare one takes the old. For variants that are built alike.
    Element* goOn(Element& e, Element* chosen) const {
        const auto shown = std::ranges::find_if(e.children, [](auto& child) { return child && child->placed; });
        const auto next = std::ranges::find(e.children, chosen, &std::unique_ptr<Element>::get);
        // Nothing is taken over if no variant has been placed yet, if the choice is still the
        // same, or if the chosen one is a member of a group and so not in e.children itself.
        if (shown == e.children.end() || next == e.children.end() || shown == next) return chosen;
        const View& before = children()[shown - e.children.begin()];
        const View& now = children()[next - e.children.begin()];
        // Asked in both directions, as both elements are about to get the description of the
        // other.
        if (!(*shown)->continuedBy(now) || !(*next)->continuedBy(before)) return chosen;
        // Elements and descriptions belong together by index. With variant 0 on the screen and 1
        // chosen, the shown element moves to slot 1 and is updated to variant 1, while the spare
        // one goes to slot 0 with variant 0. The caller gets the element in slot 1.
        std::swap(*shown, *next);
        (*shown)->update(before);
        (*next)->update(now);
        return next->get();
    }
    Qt::Orientation orientation;
};

struct SizeReaderNode : Node {
    explicit SizeReaderNode(std::function<View(QSizeF)> content) : content(std::move(content)) {}

    struct Kept : Memory {
        // Runs when something the content has read changes. Emptying `builtFor` makes the content
        // be built again even if the size is the same.
        explicit Kept(Element& e) : reader([this, &e] {
            builtFor.reset();
            e.tree.rebuildLater(e);
        }) {}
        Reader reader;
        std::optional<QSizeF> builtFor;            // none: what it shows is out of date
    };
    std::unique_ptr<Memory> remember(Element& e) const override { return std::make_unique<Kept>(e); }

    void build(Element& e, QSizeF size) const {
        auto& kept = e.remembered<Kept>();
        kept.builtFor = size;
        e.matchChild(kept.reader.track([&] { return content(size); }));
    }
    // With a size from before the content is built now: it would be built twice if the layout found out.
    void update(Element& e, const Node*) const override {
        e.remembered<Kept>().builtFor.reset();
        // Before the first layout there is no size to build for; place() builds the content then.
        if (e.placed) build(e, e.size);
    }
    void rebuild(Element& e) const override {
        if (e.remembered<Kept>().builtFor) return; // by a parent in the same turn
        if (e.placed) build(e, e.size);
        e.changed();
    }
    // The answer comes from the offer alone, so measuring does not need the content, which can
    // only be built once the size is known.
    QSizeF size(Element&, Proposal offer) const override { return filled(offer); }
    void place(Element& e, Proposal, QSizeF size) const override {
        // An empty `builtFor` differs from any size, so this also covers the first layout and
        // content that is out of date.
        if (e.remembered<Kept>().builtFor != size) build(e, size);
        if (e.only()) e.only()->place({0, 0}, {size.width(), size.height()});
    }
    std::function<View(QSizeF)> content;
};

struct OwnLayout : Container {
    using Size = std::function<QSizeF(Children&, Proposal)>;
    using Place = std::function<void(Children&, QSizeF)>;
    OwnLayout(Size size, Place place, Views views)
        : Container(std::move(views)), ownSize(std::move(size)), ownPlace(std::move(place)) {}

    // Offers the children to the two functions by index, with groups opened and absent ones left
    // out. It is made anew for each call, because its list holds bare pointers to elements that a
    // later update may remove.
    struct Those : Children {
        explicit Those(Element& e) : list(laidOut(e)) { count = int(list.size()); }
        QSizeF size(int i, Proposal offer) override { return list[i]->measure(offer); }
        void place(int i, QPointF at, Proposal offer) override { list[i]->place(at, offer); }
        List list;
    };
    QSizeF size(Element& e, Proposal offer) const override {
        Those those(e);
        return ownSize(those, offer);
    }
    void place(Element& e, Proposal, QSizeF size) const override {
        Those those(e);
        // The function gets the final size but not the offer, so it has to ask the children again
        // for what it needs, as Grid does.
        ownPlace(those, size);
        surroundGroups(e, size);
    }
    Size ownSize;
    Place ownPlace;
};

}  // namespace

// ---------------------------------------------------------------------------------------------------- Vocabulary

View HStack(StackOptions options, Views children) { return View(new Stack(true, options, std::move(children))); }
View HStack(Views children) { return HStack({}, std::move(children)); }
View VStack(StackOptions options, Views children) { return View(new Stack(false, options, std::move(children))); }
View VStack(Views children) { return VStack({}, std::move(children)); }
View ZStack(Align align, Views children) { return View(new Layers(align, std::move(children))); }
View ZStack(Views children) { return ZStack(Align::Center, std::move(children)); }
View Group(Views children) { return View(new GroupNode(std::move(children))); }
View Gap(double width, double height) { return View(new GapNode({width, height})); }
View Spacer(double least) { return View(new SpacerNode(least)); }
View FirstThatFits(Qt::Orientation orientation, Views variants) {
    return View(new FirstThatFitsNode(orientation, std::move(variants)));
}
View SizeReader(std::function<View(QSizeF)> content) { return View(new SizeReaderNode(std::move(content))); }
View Layout(std::function<QSizeF(Children&, Proposal)> size, std::function<void(Children&, QSizeF)> place, Views children) {
    return View(new OwnLayout(std::move(size), std::move(place), std::move(children)));
}

View Grid(GridOptions options, Views cells) {
    // Given widths also decide the number of columns, and options.columns is then ignored. At
    // least one column is needed, as the number is divided by below.
    int columns = options.widths.empty() ? std::max(1, options.columns) : int(options.widths.size());
    auto widthOf = [options, columns](Children& cells, int column, double whole) {
        if (!options.widths.empty()) return options.widths[column];
        // Equal columns from a definite width: 320 with three columns and a spacing of 10 gives
        // (320 - 20) / 3 = 100. If the gaps alone are wider than the grid, the columns are 0 wide.
        if (whole != natural && whole != unbounded) return std::max(0.0, (whole - options.spacing * (columns - 1)) / columns);
        double widest = 0;
        // Without a definite width every column is as wide as the widest cell of the whole grid.
        // The placing divides the resulting width by the same rule and comes to the same columns.
        for (int i = 0; i < cells.count; i++) widest = std::max(widest, cells.size(i).width());
        return widest;
    };
    auto heightOf = [widthOf, columns](Children& cells, int line, double whole) {
        double highest = 0;
        // The last line may be shorter: 7 cells in 3 columns make three lines, the third with cell
        // 6 only.
        for (int i = line * columns; i < std::min(cells.count, (line + 1) * columns); i++) {
            highest = std::max(highest, cells.size(i, {widthOf(cells, i % columns, whole), natural}).height());
        }
        return highest;
    };
    return Layout([=](Children& cells, Proposal offer) {
        double width = options.spacing * (columns - 1), height = 0;
        for (int column = 0; column < columns; column++) width += widthOf(cells, column, offer.w);
        for (int line = 0; line * columns < cells.count; line++) {
            // Line spacing stands between lines only, so the first adds none.
            height += heightOf(cells, line, offer.w) + (line ? options.lineSpacing : 0);
        }
        return QSizeF(width, height);
    }, [=](Children& cells, QSizeF box) {
        double y = 0;
        for (int line = 0; line * columns < cells.count; line++) {
            double x = 0, height = heightOf(cells, line, box.width());
            for (int i = line * columns; i < std::min(cells.count, (line + 1) * columns); i++) {
                QSizeF cell(widthOf(cells, i % columns, box.width()), height);
                // The cell is offered the full height of its line, so a view that fills its room
                // becomes as high as the highest one beside it; others are aligned in the cell.
                Proposal offer{cell.width(), cell.height()};
                cells.place(i, QPointF(x, y) + aligned(options.align, cells.size(i, offer), cell), offer);
                x += cell.width() + options.spacing;
            }
            y += height + options.lineSpacing;
        }
    }, std::move(cells));
}

View Component::padding(this View self, Edges edges) { return wrap<Padding>(std::move(self), edges); }
View Component::padding(this View self, double all) { return std::move(self).padding(Edges{all, all, all, all}); }
View Component::padding(this View self, double horizontal, double vertical) {
    return std::move(self).padding(Edges{horizontal, vertical, horizontal, vertical});
}
View Component::frame(this View self, Extent size, Align align) { return wrap<Frame>(std::move(self), size, align); }
View Component::limits(this View self, Limits limits) { return wrap<LimitsNode>(std::move(self), limits); }
View Component::atMost(this View self, Extent size) {
    // A minimum of 0 lets the view be smaller than its child: with a maximum of 100 and a child of
    // 80, an offer of 50 is answered with 50. Without it the answer would be 80. A side without a
    // limit gets no minimum either.
    auto least = [](std::optional<double> side) { return side ? std::optional(0.0) : std::nullopt; };
    return std::move(self).limits({least(size.width), size.width, least(size.height), size.height});
}
View Component::expand(this View self, Align align) {
    // No minimum is set, so the child's size remains the least: a child of 80 offered 300 makes
    // 300, offered 50 it stays at 80, and a natural offer leaves it at 80 too.
    return std::move(self).limits({.maxWidth = unbounded, .maxHeight = unbounded, .align = align});
}
View Component::expandWidth(this View self, Align align) {
    return std::move(self).limits({.maxWidth = unbounded, .align = align});
}
View Component::expandHeight(this View self, Align align) {
    return std::move(self).limits({.maxHeight = unbounded, .align = align});
}
View Component::rigid(this View self, bool width, bool height) { return wrap<Rigid>(std::move(self), width, height); }
View Component::offset(this View self, double x, double y) { return wrap<Offset>(std::move(self), QPointF(x, y)); }
View Component::background(this View self, View behind, Align align) {
    return wrap<Layered>(std::move(self), std::move(behind), false, align);
}
View Component::overlay(this View self, View above, Align align) {
    return wrap<Layered>(std::move(self), std::move(above), true, align);
}

View Component::priority(this View self, double priority) {
    // An empty view has no node to hold the number and is returned as it is. No wrapper is added;
    // share() reads the number from the node, and higher ones are served first.
    if (self) Node::changeable(self).priority = priority;
    return self;
}
View Component::zOrder(this View self, double order) {
    if (self) Node::changeable(self).zOrder = order;
    return self;
}

}  // namespace qorv::view
