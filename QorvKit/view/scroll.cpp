// Views larger than their frame: `Scroll` shows a part of any view, `List` makes only the rows in sight.

#include "view/currentrow.h"
#include "view/tree.h"

#include <unordered_map>

namespace qorv::view {

// What a Scroller, the node that scrolls and its bar share. Others write wishes and offsets here;
// the node's next layout brings them within the limits and writes back the lengths.
struct ScrollPosition {
    // Lengths along the scrolling direction, `content` with its insets. After a layout `offset`
    // lies between 0 and limit(); before it, moveTo() may have left it beyond the end.
    Observed<double> offset = 0, visible = 0, content = 0;
    // Null while no element uses this position; then moves and wishes simply wait for the first
    // layout.
    Element* element = nullptr;                    // that is scrolled by it

    struct Wish {                                  // for the next layout, which knows all lengths
        // A row number, which a `List` alone understands, or the id of a row or view.
        std::variant<int, Id> target;
        double where;
    };
    // There is room for one: a later wish replaces an earlier one that no layout has taken yet.
    std::optional<Wish> wish;

    CurrentRow current;
    double stays = 1;                              // the part of it that stays in sight; none: its user has left it
    bool isMoved = false;                          // by its user, since the last layout

    // 0 when the content is shorter than the frame, so the offset can't become negative.
    double limit() const { return std::max(0.0, content.peek() - visible.peek()); }
    void moveTo(double to) {
        offset.set(to);
        isMoved = true;
        if (element) element->changed();
    }
    void want(Wish next) {
        wish = std::move(next);
        if (element) element->changed();
    }
};

double Scroller::offset() const { return share()->offset; }
double Scroller::visibleLength() const { return share()->visible; }
double Scroller::contentLength() const { return share()->content; }
// Only the lower end is cut here. The upper one depends on lengths that may still change, so the
// next layout cuts it.
void Scroller::scrollTo(double offset) { share()->moveTo(std::max(0.0, offset)); }
void Scroller::scrollBy(double distance) { scrollTo(share()->offset.peek() + distance); }
void Scroller::reveal(int row, double where) { share()->want({row, where}); }
void Scroller::revealId(const Id& id, double where) { share()->want({id, where}); }
const std::shared_ptr<ScrollPosition>& Scroller::share() const { return position.share(); }

// Only stores it; the next layout reads it, and none is asked for here.
void keepInSight(const Scroller& scroller, CurrentRow current) { scroller.share()->current = std::move(current); }

namespace {

struct Kept : Memory {
    // The position can outlive the element, and another element may have taken it over meanwhile.
    // So the pointer is cleared only if it is still this one.
    ~Kept() override {
        if (position && position->element == element) position->element = nullptr;
    }
    std::shared_ptr<ScrollPosition> position;
    Element* element = nullptr;
    // Starts at 0, so a first layout at the very beginning reports nothing.
    double told = 0;                               // to onScroll
    Id seen;                                       // the current view of a `Scroll`, while all of it is in sight
};

// What both have in common: a frame that is filled, and content that is moved in it.
class Scrolling : public Node {
   public:
    Scrolling(std::shared_ptr<ScrollPosition> position, Qt::Orientation orientation, Edges insets,
              std::function<void(double)> onScroll, double notch = pointsOfNotch)
        : position(std::move(position)), upright(orientation == Qt::Vertical), insets(insets), onScroll(std::move(onScroll)),
          notch(notch) {}

    void update(Element& e, const Node*) const override {
        auto& kept = e.remembered<Kept>();
        // A rebuilt view may come with another position. The old one must let go of this element,
        // unless someone else has it already, or its moves would still end up here.
        if (kept.position && kept.position != position && kept.position->element == &e) kept.position->element = nullptr;
        kept.position = position;
        kept.element = position->element = &e;
    }

    // The order counts: lengths first, because limit() is made of them, then the wish, then the
    // clamping, and placing last. `offset` and onScroll hold the target, while the content is
    // placed where the running motion shows it.
    void place(Element& e, Proposal, QSizeF size) const override {
        auto& at = *position;
        at.visible.set(upright ? size.height() : size.width());
        at.content.set(lengthFor(e, size));
        // Taken out even when nothing is found, so a wish for a missing row is dropped and doesn't
        // take effect by surprise later.
        if (auto wish = std::exchange(at.wish, {})) {
            if (auto part = find(e, size, *wish)) reveal(e, part->first, part->second, wish->where);
        }
        // Also catches content that became shorter: with 500 of content, 200 visible and an offset
        // of 450, it becomes 300.
        double target = std::clamp(at.offset.peek(), 0.0, at.limit());
        if (target != at.offset.peek()) at.offset.set(target);
        placeContent(e, size, e.tree.motions.shown(e, Number::Offset, target));

        auto& kept = e.remembered<Kept>();
        // Told later and not in the middle of a layout, since the handler may change what is being
        // laid out. It carries its own copies of the function and the value, so it doesn't depend
        // on this node.
        if (std::exchange(kept.told, target) != target && onScroll) {
            e.tree.hooks.later(Hooks::Frame, e, [fn = onScroll, target] { fn(target); });
        }
    }

    bool scrolls() const override { return true; }
    // A positive distance goes towards the beginning. The answer is false when nothing moved, as
    // at either end.
    bool scroll(Element& e, QPointF distance) const override {
        double way = upright ? distance.y() : distance.x();
        auto* input = currentEvent();
        // Notches of a wheel, or a call without an event, as opposed to the exact distances of a
        // touchpad. Just these are scaled by `notch`: twice pointsOfNotch doubles each step.
        bool turned = !input || input->type != InputEvent::Wheel || !input->precise;
        // A wheel has one direction only; a touchpad that moves up and down means the view around.
        if (!upright && way == 0 && turned) way = distance.y();
        if (turned) way *= notch / pointsOfNotch;
        // Goes on from what is seen now, not from the target, so turning the wheel during a motion
        // doesn't jump.
        double now = e.tree.motions.shown(e, Number::Offset, position->offset.peek());
        double to = std::clamp(now - way, 0.0, position->limit());
        if (to == now || way == 0) return false;
        e.tree.motions.change(e, Number::Offset, now, to);
        position->moveTo(to);
        return true;
    }

    bool clips() const override { return true; }
    bool isSolid(const Element&) const override { return true; }       // the wheel turns it wherever it is
    void paint(const Element& e, const Canvas& canvas) const override {
        paintInFrame(e, canvas);
    }

   protected:
    virtual double lengthFor(Element&, QSizeF) const = 0;
    virtual void placeContent(Element&, QSizeF, double offset) const = 0;
    // Begin and length of what a wish names, in the content.
    virtual std::optional<std::pair<double, double>> find(Element&, QSizeF, const ScrollPosition::Wish&) const = 0;

    std::shared_ptr<ScrollPosition> position;
    bool upright;
    Edges insets;
    std::function<void(double)> onScroll;
    double notch;

   private:
    // `where` is the share of the free space that goes before the part. With 200 visible, a part
    // of 20 at 500 and 0.5, the offset is 500 - 180 * 0.5 = 410.
    void reveal(Element& e, double begin, double length, double where) const {
        double now = position->offset.peek(), visible = position->visible.peek();
        double to = begin - (visible - length) * where;
        // Moves no farther than needed. For the same part an offset of 0 becomes 320, 400 stays,
        // and 600 becomes 500. A part longer than the frame shows its beginning, because `begin`
        // is the smaller value.
        if (where == Scroller::Least) to = std::min(begin, std::max(now, begin + length - visible));
        to = std::clamp(to, 0.0, position->limit());
        e.tree.motions.change(e, Number::Offset, now, to);
        // Set directly and not by moveTo(): this isn't the user's doing, so `isMoved` must stay as
        // it is, and the layout is already under way.
        position->offset.set(to);
    }
};

// ---------------------------------------------------------------------------------------------------- Scroll

class ScrollNode : public Scrolling {
   public:
    ScrollNode(View content, const ScrollOptions& options, std::shared_ptr<ScrollPosition> position)
        : Scrolling(std::move(position), options.orientation, options.insets, options.onScroll, options.notch),
          content(std::move(content)),
          hugs(options.hugsContent), most(options.most) {}

    std::span<const View> children() const override { return {&content, 1}; }
    std::unique_ptr<Memory> remember(Element&) const override { return std::make_unique<Kept>(); }
    void update(Element& e, const Node* older) const override {
        Scrolling::update(e, older);
        e.matchChildren(children());
    }

    // Along the scrolling direction the content is asked for its natural length; across it, it has
    // to do with the frame less the insets.
    Proposal inner(Proposal offer) const {
        return upright ? Proposal{less(offer.w, insets.left + insets.right), natural}
                       : Proposal{natural, less(offer.h, insets.top + insets.bottom)};
    }
    QSizeF wholeSize(Element& e, Proposal offer) const {
        QSizeF size = e.only() ? e.only()->measure(inner(offer)) : QSizeF(0, 0);
        return {size.width() + insets.left + insets.right, size.height() + insets.top + insets.bottom};
    }
    QSizeF size(Element& e, Proposal offer) const override {
        // With both lengths offered the content needn't be measured at all.
        if (!hugs && offer.w != natural && offer.h != natural) return {offer.w, offer.h};
        QSizeF whole = wholeSize(e, offer);
        QSizeF answer(offer.w == natural ? whole.width() : offer.w, offer.h == natural ? whole.height() : offer.h);
        // Hugging takes the least of the offer, the content and `most`. Content of 90 in an offer
        // of 300 with `most` 200 gives 90; content of 400 gives 200.
        if (hugs && upright) answer.setHeight(std::min({answer.height(), whole.height(), most}));
        if (hugs && !upright) answer.setWidth(std::min({answer.width(), whole.width(), most}));
        return answer;
    }

    // Its neighbours may grow, and so may the window shrink.
    void place(Element& e, Proposal offer, QSizeF size) const override {
        // The current view is kept in sight only if all of it was there after the last layout. If
        // its user has moved the content since, or another wish waits, nothing is done for it, and
        // whether it is still `seen` is decided anew below.
        auto& at = *position;
        const Id current = at.current.id ? at.current.id() : Id();
        // Must come before the layout below: find() places the content at offset 0 to measure it,
        // and Scrolling::place puts it back where it belongs.
        const auto part = current.isEmpty() ? std::nullopt : find(e, size, {current, Scroller::Least});
        Id& seen = e.remembered<Kept>().seen;
        const bool isMoved = std::exchange(at.isMoved, false);
        if (part && seen == current && !isMoved && !at.wish) at.wish = {current, Scroller::Least};
        Scrolling::place(e, offer, size);
        // Without a part this is -1, which fails the first test below, so `part` isn't read when
        // it is empty.
        const double begin = part ? part->first - at.offset.peek() : -1;
        constexpr double nearly = 0.01;            // lengths of texts are fractions, and their sums not exact
        seen = begin >= -nearly && begin + part->second <= at.visible.peek() + nearly ? current : Id();
    }

   protected:
    double lengthFor(Element& e, QSizeF size) const override {
        QSizeF whole = wholeSize(e, {size.width(), size.height()});
        return upright ? whole.height() : whole.width();
    }
    void placeContent(Element& e, QSizeF size, double offset) const override {
        if (!e.only()) return;
        QPointF at(insets.left, insets.top);
        // Scrolling shifts the whole content the other way; it starts after the insets at offset
        // 0.
        e.only()->place(at - (upright ? QPointF(0, offset) : QPointF(offset, 0)), inner({size.width(), size.height()}));
    }
    std::optional<std::pair<double, double>> find(Element& e, QSizeF size, const ScrollPosition::Wish& wish) const override {
        auto* id = std::get_if<Id>(&wish.target);
        // There are no rows here, so a wish by number finds nothing.
        if (!id || !e.only()) return {};
        placeContent(e, size, 0);                  // the view may be as new as the wish
        // Depth first, so the first in tree order wins if an id occurs twice. Children that
        // weren't placed have no position to scroll to and are passed over with all that is in
        // them.
        auto search = [&](auto& search, Element& in) -> Element* {
            if (in.node().id == *id) return &in;
            for (auto& child : in.children) {
                if (auto* found = child && child->placed ? search(search, *child) : nullptr) return found;
            }
            return nullptr;
        };
        auto* found = search(search, *e.only());
        if (!found) return {};
        // As the content stands at offset 0, this distance is already a place in the content,
        // insets included.
        QPointF at = found->origin() - e.origin();
        return upright ? std::pair(at.y(), found->size.height()) : std::pair(at.x(), found->size.width());
    }

   private:
    View content;
    bool hugs;
    double most;
};

// ---------------------------------------------------------------------------------------------------- List

class ListNode : public Scrolling {
   public:
    ListNode(ListOptions given, std::shared_ptr<ScrollPosition> position)
        : Scrolling(std::move(position), Qt::Vertical, given.margin, given.onScroll), options(std::move(given)) {
        // The tops are running sums: heights of 20, 30 and 10 give 0, 20, 50, 60. The extra entry
        // makes top(count) the end, and top(i + 1) - top(i) the height of every row. The height of
        // each row is asked for whenever the list is built, in sight or not.
        if (!options.heightOf) return;
        tops.reserve(options.count + 1);
        tops.push_back(0);
        for (int i = 0; i < options.count; i++) tops.push_back(tops.back() + options.heightOf(i));
    }

    // Each row hears for itself of what it has read; rows that stay in sight are not built again by scrolling.
    struct Row {
        // What the row has read has changed: it is marked, and the next placeContent() builds it
        // again and leaves the others. The function holds `this`, so a Row must not move in
        // memory; hence the unique_ptr.
        explicit Row(Element& e) : reader([this, &e] {
            stale = true;
            e.tree.rebuildLater(e);
        }) {}
        View view;
        Reader reader;
        bool stale = false;
    };
    struct Rows : Kept {
        std::unordered_map<int, std::unique_ptr<Row>> rows;
        struct Seen {
            Id id;
            double top;
        };
        std::vector<Seen> seen;                    // the rows in sight, and the one above them
        // The row number of seen[0], as of the last layout.
        int firstSeen = 0;
        bool isNew = false;                        // the list was built anew since
        Id current, of;                            // see CurrentRow
        QSet<QString> folded;
        bool hasCurrent = false;                   // it is among the rows
    };

    std::unique_ptr<Memory> remember(Element&) const override { return std::make_unique<Rows>(); }
    void update(Element& e, const Node* older) const override {
        Scrolling::update(e, older);
        // A new node may make other rows of the same numbers, so none is kept. `seen` stays,
        // because keepInPlace() needs it to find the old rows among the new.
        e.remembered<Rows>().rows.clear();
        e.remembered<Rows>().isNew = true;
    }
    void place(Element& e, Proposal offer, QSizeF size) const override {
        // Leaves before the flags below are used up, so they still count in the first layout that
        // has a height.
        if (size.height() <= 0) return Scrolling::place(e, offer, size);         // nothing can be in sight
        auto& kept = e.remembered<Rows>();
        auto& at = *position;
        const bool isNew = std::exchange(kept.isNew, false), isMoved = std::exchange(at.isMoved, false);
        // Must be read before Scrolling::place writes the new height.
        const bool isResized = at.visible.peek() != size.height();
        // Another `of` means other contents: they start at the top, and the old rows are no guide
        // to them.
        if (std::exchange(kept.of, at.current.of) != at.current.of) beginAnew(kept);
        else if (isNew) keepInPlace(kept);

        const Id current = at.current.id ? at.current.id() : Id();
        const bool isOther = std::exchange(kept.current, current) != current;
        // The new set is stored in any case, because the exchange stands before the &&.
        const bool isFolded = std::exchange(kept.folded, at.current.folded) != at.current.folded && kept.hasCurrent;
        // One that isn't there is not looked for among all rows at each step of a wheel.
        const auto row = isNew || isOther || kept.hasCurrent ? placeOf(current) : std::nullopt;
        // True for a current row that is another one, or that was missing until now, for example
        // while its rows were still loading. Such a row is brought wholly into sight.
        const bool comes = !std::exchange(kept.hasCurrent, row.has_value()) || isOther;
        // Becomes 1 for another current row, and 0 when the same one was scrolled or folded. A
        // wish that is already there goes first below.
        if (isOther || isMoved || isFolded) at.stays = isOther;                  // else its user looks elsewhere
        if (row && at.stays > 0 && !at.wish && (comes || isNew || isResized))
            follow(kept, *row, size.height(), comes ? 1 : at.stays);
        Scrolling::place(e, offer, size);
        if (row && (comes || isNew || isMoved)) {
            const double part = partInSight(*row, size.height());
            // Scrolling that leaves at least half of the row in sight keeps it followed by that
            // part: with 0.7 in sight, a smaller window scrolls until 0.7 is there again. With
            // less than half it is let go.
            at.stays = part >= 0.5 ? part : 0;
        }
        // Whoever emptied the list hasn't looked away from anything, so the rows that come next
        // are followed again.
        if (options.count == 0) at.stays = 1;
    }
    // Nothing is built here; the layout that follows builds the stale rows.
    void rebuild(Element& e) const override { e.changed(); }
    QSizeF size(Element&, Proposal offer) const override {
        // The natural height is that of the whole list, found without building a row.
        return {filled(offer).width(), offer.h == natural ? insets.top + top(options.count) + insets.bottom : offer.h};
    }

   protected:
    double top(int row) const { return options.heightOf ? tops[row] : options.height * row; }
    int rowAt(double y) const {                    // the nearest one there is
        // With tops 0, 20, 50, 60 a place of 20 belongs to row 1. The clamp turns -5 into row 0
        // and 60 into row 2, and gives 0 for an empty list.
        int row = options.heightOf ? int(std::ranges::upper_bound(tops, y) - tops.begin()) - 1
                                   : int(std::floor(y / options.height));
        return std::clamp(row, 0, std::max(0, options.count - 1));
    }
    // Without ids a row is known by its number alone, so it can't be recognised after others came
    // before it. That is why keepInPlace() does nothing then.
    Id idOf(int row) const { return options.id ? options.id(row) : Id(row); }
    int rowWith(const Id& id) const {              // the row count when there is none
        // Walks through the rows one by one and may ask for every id, so callers should avoid it
        // while scrolling.
        int row = 0;
        while (row < options.count && idOf(row) != id) row++;
        return row;
    }

    // When rows come or go above, those in sight stay where they are: somebody may be about to click there. At its upper end a
    // list shows what is new.
    void keepInPlace(const Rows& kept) const {
        constexpr int mostTries = 3;
        const double offset = position->offset.peek();
        if (!options.id || offset <= 0) return;
        // With firstSeen above 0, the first entry is the row above those in sight and serves only
        // as a neighbour.
        const size_t first = kept.firstSeen > 0 || kept.seen.empty() ? 1 : 0;
        for (size_t i = first; i < std::min(kept.seen.size(), first + mostTries); i++) {
            const auto row = rowNow(kept, i);
            // Shifts by as much as the row did: three rows of 20 added above move its top from 200
            // to 260, and an offset of 210 becomes 270.
            if (row) return position->offset.set(std::max(0.0, offset + top(*row) - kept.seen[i].top));
        }
    }
    // Where a row stands now that was seen before. One that has left both its neighbours was moved itself.
    std::optional<int> rowNow(const Rows& kept, size_t seen) const {
        constexpr int farthest = 1000;
        const auto is = [&](int row, size_t other) {
            // For seen 0 the caller's `seen - 1` wraps round to a huge number, which the first
            // test rejects.
            return other < kept.seen.size() && row >= 0 && row < options.count && idOf(row) == kept.seen[other].id;
        };
        const int before = kept.firstSeen + int(seen);
        // Searches outwards from the old number, so the nearest match wins and a small change
        // costs little. After two rows were added above row 12, it is found at 14 in the step with
        // `way` 2.
        for (int way = 0; way <= farthest; way++) {
            for (const int row : {before + way, before - way})
                if (is(row, seen) && (is(row - 1, seen - 1) || is(row + 1, seen + 1))) return row;
        }
        return {};
    }

    void beginAnew(Rows& kept) const {
        // Cleared so that the current row counts as another one in this same layout, even if its
        // id is the same as before.
        kept.current = {};
        kept.hasCurrent = false;
        kept.seen.clear();
        position->offset.set(0);
    }
    std::optional<int> placeOf(const Id& current) const {
        if (current.isEmpty()) return {};
        // A `place` that was given spares the search through the ids. A row number at or past the
        // end, as rowWith() gives for none, becomes no row.
        const auto row = position->current.place ? position->current.place() : rowWith(current);
        return row && *row < options.count ? row : std::nullopt;
    }
    // How much of a row is in sight, of what can be.
    double partInSight(int row, double height) const {
        // In a height of 100, a row of 40 at 80 gives 20 / 40 = 0.5. One of 300 that fills the
        // frame gives 1, though its ends are outside. Out of sight the result is 0 or negative.
        const double begin = insets.top + top(row) - position->offset.peek(), length = top(row + 1) - top(row);
        return (std::min(begin + length, height) - std::max(begin, 0.0)) / std::min(length, height);
    }
    // Its user stood on the first row, and all that was in sight still follows it.
    bool hasOnlyNews(const Rows& kept, int current) const {
        // `seen` is still that of the last layout here. If it was a, b, c and the list is now x,
        // y, a, b, c with a as the current row, rows 2 to 4 match and the answer is true.
        if (kept.firstSeen > 0 || kept.seen.empty() || position->offset.peek() > 0) return false;
        int row = current;
        return std::ranges::all_of(kept.seen, [&](const auto& seen) { return row < options.count && idOf(row++) == seen.id; });
    }
    // Brings the current row into sight: the next one as keys move on, one from farther away with what stands around it.
    void follow(const Rows& kept, int row, double height, double leastInSight) const {
        if (position->current.newestFirst && hasOnlyNews(kept, row)) return;
        constexpr double nearly = 0.01;            // places are sums of fractions
        if (partInSight(row, height) >= leastInSight - nearly) return;
        const double begin = insets.top + top(row) - position->offset.peek(), length = top(row + 1) - top(row);
        // With rows of 20 in a height of 200, a begin between -60 and 240 is near and is scrolled
        // just as far as needed. Anything farther goes to the middle. Scrolling::place takes the
        // wish right afterwards.
        const bool isNear = begin > -3 * length && begin < height + 2 * length;
        position->wish = {row, isNear ? Scroller::Least : Scroller::Middle};
    }

    double lengthFor(Element&, QSizeF) const override { return insets.top + top(options.count) + insets.bottom; }

    // Gets the offset that is shown, so during a motion the rows passing by are built. Rows of 20
    // at offset 50 in a height of 100, without a margin, give 2 up to but not including 8.
    void placeContent(Element& e, QSizeF size, double offset) const override {
        auto& kept = e.remembered<Rows>();
        double begin = offset - insets.top;
        int from = rowAt(begin);
        int to = options.count && size.height() > 0 ? rowAt(begin + size.height()) + 1 : from;
        // Rows out of sight are dropped with what they have read, and are built again when they
        // come back.
        std::erase_if(kept.rows, [&](auto& row) { return row.first < from || row.first >= to; });
        Views views;
        for (int i = from; i < to; i++) views.push_back(row(e, kept, i));
        e.matchChildren(views);
        kept.firstSeen = std::max(0, from - 1);
        kept.seen.clear();
        // Kept for the next time the list is built. It starts one row early so that the first row
        // in sight has a neighbour to be recognised by.
        for (int i = kept.firstSeen; options.id && i < to; i++) kept.seen.push_back({idOf(i), top(i)});
        for (int i = from; i < to; i++) {
            auto* child = e.children[i - from].get();
            // A row without a view still keeps its height, since places come from the tops and not
            // from the children.
            if (!child) continue;
            Proposal offer{std::max(0.0, size.width() - insets.left - insets.right), top(i + 1) - top(i)};
            QPointF inRow = aligned(Align::Left, child->measure(offer), {offer.w, offer.h});
            child->place(QPointF(insets.left, insets.top + top(i) - offset) + inRow, offer);
        }
    }
    std::optional<std::pair<double, double>> find(Element&, QSizeF, const ScrollPosition::Wish& wish) const override {
        auto* number = std::get_if<int>(&wish.target);
        int row = number ? *number : rowWith(std::get<Id>(wish.target));
        if (row < 0 || row >= options.count) return {};
        // The margin belongs to the first and last row, so that the ends of the list can be reached by them.
        double begin = row == 0 ? 0 : insets.top + top(row);
        // Three rows of 20 with margins of 8: row 0 reaches from 0 to 28, row 2 from 48 to 76,
        // which is the whole length.
        double end = insets.top + top(row + 1) + (row == options.count - 1 ? insets.bottom : 0);
        return std::pair(begin, end - begin);
    }

   private:
    View row(Element& e, Rows& kept, int index) const {
        auto& row = kept.rows[index];
        if (!row || row->stale) {
            // A fresh Row instead of the old one, so its reader knows just what this build reads.
            // The id lets matchChildren() recognise the row when scrolling gives it another index
            // among the children.
            row = std::make_unique<Row>(e);
            row->view = row->reader.track([&] { return options.row(index); }).id(idOf(index));
        }
        return row->view;
    }

    ListOptions options;
    std::vector<double> tops;                      // of rows of several heights, and the end of the last
};

// ---------------------------------------------------------------------------------------------------- Bar

struct ScrollBar : Component {
    std::shared_ptr<ScrollPosition> position;
    bool upright, always;
    State<bool> recent = false, hovering = false;
    State<std::optional<double>> draggedFrom = {};
    Own<Timer> resting = {};
    Alive alive = {};

    View body() {
        constexpr double thickness = 6, margin = 3, shortest = 24;
        double visible = position->visible, content = position->content, offset = position->offset;
        // Less than one point to scroll isn't worth a bar. It also keeps the divisor below at 1 or
        // more.
        if (content < visible + 1) return nothing;
        // The thumb is to the bar as the frame is to the content: 200 of 1000 gives 40, while 200
        // of 4000 would give 10 and gets 24. The inner min keeps the lower bound from exceeding
        // the upper, which std::clamp doesn't allow.
        double thumb = std::clamp(visible * visible / content, std::min(shortest, visible), visible);
        // With that thumb of 40, an offset of 400 of 800 puts it at 80 of its 160. The min is for
        // an offset beyond the end that no layout has cut yet.
        double at = std::min(1.0, offset / (content - visible)) * (visible - thumb);
        bool shown = always || recent || hovering || *draggedFrom;

        // How far the content goes for each point of the thumb: 800 / 160 = 5. The max avoids
        // dividing by zero in a frame so short that the thumb fills it.
        auto drag = [this, scale = (content - visible) / std::max(1.0, visible - thumb)](const Drag& drag) {
            if (!*draggedFrom) draggedFrom = position->offset.peek();
            double moved = upright ? drag.moved().y() : drag.moved().x();
            // Reckoned from the offset at the start and not step by step, so a pointer that went
            // past an end finds the thumb again on its way back.
            position->moveTo(std::max(0.0, **draggedFrom + moved * scale));
            if (drag.state != Drag::Moved) draggedFrom = std::nullopt;
        };
        // While it can't be seen, clicks go through to what lies under it.
        return Fill(QColor(128, 128, 128, 160), Shape::Capsule)
            .padding(upright ? margin : 0, upright ? 0 : margin)
            .frame(upright ? Extent{thickness + 2 * margin, thumb} : Extent{thumb, thickness + 2 * margin})
            .onHover(hovering).onDrag(drag, {.least = 0})
            .opacity(shown ? 1 : 0).clickThrough(!shown)
            .offset(upright ? 0 : at, upright ? at : 0)
            .onChange(offset, [this] { appear(); });
    }

    void appear() {
        // A new timer replaces the running one, so the bar fades 900 ms after the last change, not
        // the first.
        recent = true;
        *resting = after(std::chrono::milliseconds(900), alive([this] { animate([this] { recent = false; }); }));
    }
};

View withBar(View scrolling, std::shared_ptr<ScrollPosition> position, bool upright, Bars bars) {
    if (bars == Bars::Hidden) return scrolling;
    ScrollBar bar{.position = std::move(position), .upright = upright, .always = bars == Bars::Always};
    // Laid over the content, so it takes no width from it. Both corners are where the bar's own
    // offset starts to count.
    return std::move(scrolling).overlay(std::move(bar), upright ? Align::TopRight : Align::BottomLeft);
}

struct ScrollView : Component {
    View content;
    ScrollOptions options;
    Own<ScrollPosition> own = {};

    View body() {
        // The node and the bar must get the same position, or the bar wouldn't follow. Without a
        // scroller from outside the component uses its own.
        auto position = options.scroller.position ? options.scroller.position : own.share();
        View scroll(new ScrollNode(content, options, position));
        return withBar(std::move(scroll), position, options.orientation == Qt::Vertical, options.bars);
    }
};

struct ListView : Component {
    ListOptions options;
    Own<ScrollPosition> own = {};

    View body() {
        auto position = options.scroller.position ? options.scroller.position : own.share();
        return withBar(View(new ListNode(options, position)), position, true, options.bars);
    }
};

}  // namespace

View Scroll(View content, ScrollOptions options) {
    return ScrollView{.content = std::move(content), .options = std::move(options)};
}
View List(ListOptions options) { return ListView{.options = std::move(options)}; }

}  // namespace qorv::view
