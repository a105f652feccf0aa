/*
 * Collects what views want to be told and calls them after the layout. Each modifier adds a trait
 * to its view, and a trait that is new on an element usually starts a watcher in the tree's Hooks.
 * `run` lets every watcher look; those that find news queue a call with `later`, and the queue is
 * then run by kind. Value changes need no watcher, since the old and the new trait are compared
 * during the update. For an element that goes, `leave` has to come before `forget`, which destroys
 * the watchers.
 */
#include "view/hooks.h"

#include "platform/tasks/taskslot.h"
#include "view/tree.h"

namespace qorv::view {

// An element counts as inside itself. The climb ends at null when `outer` is not among the
// ancestors.
bool isInside(const Element& inner, const Element& outer) {
    auto* e = &inner;
    while (e && e != &outer) e = e->parent;
    return e;
}

namespace {

struct SpaceTrait : TraitOf<SpaceTrait> {
    explicit SpaceTrait(Id name) : name(std::move(name)) {}
    Id name;
};

// Called only when there was no older trait, so that later updates of the same element don't add a
// second watcher.
template <class W, class... A>
void startWatching(Element& e, A&&... arguments) {
    e.tree.hooks.watch(std::make_unique<W>(e, std::forward<A>(arguments)...));
}

// ---------------------------------------------------------------------------------------------------- Appearing

struct AppearTrait : TraitOf<AppearTrait> {
    AppearTrait(Action appear, Action disappear) : appear(std::move(appear)), disappear(std::move(disappear)) {}
    void updated(Element&, const Trait* older) const override;
    Action appear, disappear;
};

// Tells of the first time the element is shown. Being hidden later doesn't reset `appeared`, so
// the element neither appears twice nor disappears before it is removed.
struct AppearWatcher : Hooks::Watcher {
    explicit AppearWatcher(Element& e) : Watcher(Hooks::Appear, e) {}
    void look(Hooks& hooks) override {
        if (appeared || !element.isShown()) return;
        appeared = true;
        // The action is empty if only `onDisappear` was asked for; `later` drops it then.
        hooks.later(kind, element, element.node().trait<AppearTrait>()->appear);
    }
    void leave() override {
        auto* trait = element.node().trait<AppearTrait>();
        // Called directly, since a queued call would be dropped by `forget`. An element that was
        // never shown has nothing to take back, and a second `leave` does nothing.
        if (std::exchange(appeared, false) && trait->disappear) call(trait->disappear);
    }
    bool appeared = false;
};

void AppearTrait::updated(Element& e, const Trait* older) const {
    if (!older) startWatching<AppearWatcher>(e);
}

// ---------------------------------------------------------------------------------------------------- Tasks

struct TaskTrait : TraitOf<TaskTrait> {
    TaskTrait(Id key, std::function<Task<void>()> fn) : key(std::move(key)), fn(std::move(fn)) {}
    void updated(Element&, const Trait* older) const override;
    Id key;
    std::function<Task<void>()> fn;
};

struct TaskWatcher : Hooks::Watcher {              // its end cancels the task
    explicit TaskWatcher(Element& e) : Watcher(Hooks::Appear, e) {}
    void look(Hooks&) override {
        auto* trait = element.node().trait<TaskTrait>();
        // Starts when the element is first shown and again when the key differs: from "a" to "b"
        // starts anew, while a new `fn` under the same key is ignored. A key that changes while
        // the element is hidden waits until it is shown.
        if (!trait || key == trait->key || !element.isShown()) return;
        key = trait->key;
        slot.replace(trait->fn);
    }
    // None until the first start, so that even an empty key differs from it.
    std::optional<Id> key;
    TaskSlot slot;
};

void TaskTrait::updated(Element& e, const Trait* older) const {
    if (!older) startWatching<TaskWatcher>(e);
}

// ---------------------------------------------------------------------------------------------------- Frames

struct FrameTrait : TraitOf<FrameTrait> {
    FrameTrait(std::function<void(QRectF)> fn, Id space) : fn(std::move(fn)), space(std::move(space)) {}
    void updated(Element&, const Trait* older) const override;
    std::function<void(QRectF)> fn;
    Id space;
};

struct FrameWatcher : Hooks::Watcher {
    explicit FrameWatcher(Element& e) : Watcher(Hooks::Frame, e) {}
    void look(Hooks& hooks) override {
        auto* trait = element.node().trait<FrameTrait>();
        if (!trait || !element.isShown()) return;
        // A frame at (120, 80) in a space that starts at (100, 50) is told as (20, 30). If both
        // move by the same distance, nothing is told.
        QRectF frame = element.frameInWindow().translated(-originOfSpace(element, trait->space));
        // `told` takes the new frame and yields the old one in a single step. It is none at first,
        // so the first frame is news in any case.
        if (std::exchange(told, frame) == frame) return;
        hooks.later(kind, element, [fn = trait->fn, frame] { fn(frame); });
    }
    std::optional<QRectF> told;
};

void FrameTrait::updated(Element& e, const Trait* older) const {
    if (!older) startWatching<FrameWatcher>(e);
}

// ---------------------------------------------------------------------------------------------------- Marks

struct MarkTrait : TraitOf<MarkTrait> {
    explicit MarkTrait(detail::Value value) : value(std::move(value)) {}
    void updated(Element&, const Trait* older) const override;
    detail::Value value;
};

// Its entry in the list is what lets MarksWatcher reach the element. The value is read from the
// trait at that moment, so a changed mark needs no call of its own.
struct MarkWatcher : Hooks::Watcher {              // is only found by the readers
    explicit MarkWatcher(Element& e) : Watcher(Hooks::Marks, e) {}
    void look(Hooks&) override {}
};

void MarkTrait::updated(Element& e, const Trait* older) const {
    if (!older) startWatching<MarkWatcher>(e);
}

using FoundMarks = std::vector<Marked<detail::Value>>;

struct MarksTrait : TraitOf<MarksTrait> {
    // Keeps the address, since a type_info can't be copied.
    MarksTrait(const std::type_info& type, std::function<void(const FoundMarks&)> fn) : wanted(&type), fn(std::move(fn)) {}
    void updated(Element&, const Trait* older) const override;
    const std::type_info* wanted;
    std::function<void(const FoundMarks&)> fn;
};

struct MarksWatcher : Hooks::Watcher {
    explicit MarksWatcher(Element& e) : Watcher(Hooks::Marks, e) {}
    void look(Hooks& hooks) override {
        auto* trait = element.node().trait<MarksTrait>();
        if (!trait || !element.isShown()) return;
        FoundMarks found;
        for (auto& watcher : hooks.all()) {
            // Readers are of the same kind as marks; they are skipped here unless their element
            // has a mark too.
            auto* mark = watcher->kind == kind ? watcher->element.node().trait<MarkTrait>() : nullptr;
            if (!mark || !mark->value.is(*trait->wanted) || !isInside(watcher->element, element)) continue;
            if (watcher->element.isShown()) {
                // Relative to the reader's own corner, so marks that move along with it are no
                // news. The list follows the order in which the marks were registered, not their
                // place on the screen.
                found.push_back({mark->value, watcher->element.frameInWindow().translated(-element.origin())});
            }
        }
        // The first look tells even an empty list, because `told` is still none.
        if (told == found) return;
        told = found;
        hooks.later(kind, element, [fn = trait->fn, found = std::move(found)] { fn(found); });
    }
    std::optional<FoundMarks> told;
};

void MarksTrait::updated(Element& e, const Trait* older) const {
    if (!older) startWatching<MarksWatcher>(e);
}

// ---------------------------------------------------------------------------------------------------- Changes

struct ChangeTrait : TraitOf<ChangeTrait> {
    ChangeTrait(detail::Value value, std::function<void(const detail::Value&)> fn) : value(std::move(value)), fn(std::move(fn)) {}
    void updated(Element& e, const Trait* older) const override {
        // The first value is only the starting point and not a change.
        if (!older) return;
        auto& before = static_cast<const ChangeTrait*>(older)->value;
        if (before == value) return;
        // Copies the old value, as the older trait need not live until the call. Going from 1 to 2
        // and then to 3 before the next run makes two calls, with 1 and with 2.
        e.tree.hooks.later(Hooks::Change, e, [fn = fn, before] { fn(before); });
    }
    detail::Value value;
    std::function<void(const detail::Value&)> fn;
};

}  // namespace

// Starts at the element itself, and the nearest space of that name wins. An empty name, or one
// that no ancestor has, yields (0, 0), the corner of the window.
QPointF originOfSpace(const Element& element, const Id& name) {
    if (name.isEmpty()) return {};
    for (auto* e = &element; e; e = e->parent) {
        auto* space = e->node().trait<SpaceTrait>();
        if (space && space->name == name) return e->origin();
    }
    return {};
}

// ---------------------------------------------------------------------------------------------------- The list

void Hooks::watch(std::unique_ptr<Watcher> watcher) {
    // `known` marks an element that watchers or calls refer to; `later` sets it too, even for an
    // empty action.
    watcher->element.known = true;
    watchers.push_back(std::move(watcher));
}

void Hooks::later(Kind kind, Element& element, Action run) {
    element.known = true;
    if (run) calls.push_back({kind, &element, std::move(run)});
}

void Hooks::run(bool laidOut) {
    if (laidOut) {
        // By index, since a watcher added during a look may move the vector's storage.
        for (size_t i = 0; i < watchers.size(); i++) watchers[i]->look(*this);
    }
    // Follows the order of Kind: Change, Frame, Appear become Appear, Frame, Change. Being stable,
    // it keeps calls of one kind in the order they were queued.
    std::ranges::stable_sort(calls, {}, &Call::kind);
    while (!calls.empty()) {
        // Takes the queue out before running it, since an action may queue more calls. Those run
        // in the next pass, in the order they came, until a pass adds none.
        auto now = std::exchange(calls, {});
        for (auto& call : now) call.run();
    }
}

void Hooks::leave(Element& removed) {
    // Collected first, because the actions run by `leave` may change the list of watchers.
    std::vector<Watcher*> leaving;
    for (auto& watcher : watchers) {
        if (isInside(watcher->element, removed)) leaving.push_back(watcher.get());
    }
    for (auto* watcher : leaving) watcher->leave();
}

void Hooks::forget(Element& element) {
    // Covers this element alone, not those inside it. Destroying a TaskWatcher ends its task along
    // with it.
    std::erase_if(watchers, [&](auto& watcher) { return &watcher->element == &element; });
    std::erase_if(calls, [&](auto& call) { return call.element == &element; });
}

// ---------------------------------------------------------------------------------------------------- Vocabulary

View Component::onAppear(this View self, Action fn) { return with<AppearTrait>(std::move(self), std::move(fn), Action()); }
// Uses the same trait as `onAppear`, with the other action left empty.
View Component::onDisappear(this View self, Action fn) { return with<AppearTrait>(std::move(self), Action(), std::move(fn)); }
View Component::onFrame(this View self, std::function<void(QRectF)> fn, Id space) {
    return with<FrameTrait>(std::move(self), std::move(fn), std::move(space));
}
View Component::task(this View self, Id key, std::function<Task<void>()> fn) {
    return with<TaskTrait>(std::move(self), std::move(key), std::move(fn));
}
View Component::space(this View self, Id name) { return with<SpaceTrait>(std::move(self), std::move(name)); }
View Component::changeOf(View self, detail::Value value, std::function<void(const detail::Value&)> fn) {
    return with<ChangeTrait>(std::move(self), std::move(value), std::move(fn));
}
View Component::markOf(View self, detail::Value value) { return with<MarkTrait>(std::move(self), std::move(value)); }
View Component::marksOf(View self, const std::type_info& type, std::function<void(const FoundMarks&)> fn) {
    return with<MarksTrait>(std::move(self), type, std::move(fn));
}

}  // namespace qorv::view
