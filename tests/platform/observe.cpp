/*
 * Tests values that tell others when they change. A Reader tracks what its build function reads
 * and is called once when any of that becomes stale; it has to track again to hear more. A Derived
 * value passes staleness on but computes only when read, while onWrite and Signal call their
 * listeners directly. Much here concerns changes made from within such a call.
 */
#include "platform/tasks/observe.h"

#include <QString>

#include <gtest/gtest.h>

#include <cmath>
#include <limits>

namespace qorv {
namespace {

// Builds again only when told to, and counts how often it became stale.
struct CountingReader {
    int stale = 0;
    Reader reader{[this] { stale++; }};
};

TEST(Observed, TellsItsReadersOnlyOfOtherValues) {
    Observed<QString> name = QString("a");
    Observed<double> width = std::numeric_limits<double>::quiet_NaN();
    Observed<QString, Always> hits = QString("a");
    CountingReader names, widths, allHits;
    names.reader.track([&] { return name->size() + name->size(); });
    widths.reader.track([&] { return double(width); });
    allHits.reader.track([&] { return *hits; });

    name.set("a");
    EXPECT_EQ(names.stale, 0);
    name.set("b");
    name.set("c");
    EXPECT_EQ(names.stale, 1) << "a stale reader hears no more until it has built again";
    // Peeking reads the value without making anybody its reader.
    width.set(width.peek());
    EXPECT_EQ(widths.stale, 1) << "NaN differs from itself";
    // With Always, even an equal value makes readers stale.
    hits.set("a");
    EXPECT_EQ(allHits.stale, 1);
}

TEST(Observed, ReadsOfTheLastBuildCount) {
    Observed<bool> open = true;
    Observed<int> inside = 1;
    CountingReader view;
    auto build = [&] { return open ? inside.get() : inside.peek(); };
    view.reader.track(build);
    open.set(false);
    // The second build replaces what the first one read. As open is now false, inside is only
    // peeked at, so its change goes unheard.
    view.reader.track(build);
    inside.set(2);
    EXPECT_EQ(view.stale, 1);
}

TEST(Observed, ReactsToEveryWriteBeforeSetReturns) {
    Observed<int> size = 5;
    QList<int> olds;
    int saved = 0;
    // The returned object keeps the listener registered, so it has to be held.
    const auto saving = size.onWrite([&](int) { saved = size.peek(); });
    const auto holding = size.onWrite([&](int old) {
        olds << old;
        size.set(std::min(size.peek(), 10));
    });
    size.set(5);
    size.set(50);
    EXPECT_EQ(size.peek(), 10);
    size.modify([](int& n) { n++; });
    // Three writes, three calls: the equal one counts too, and a listener is not called again for
    // its own write inside the call. For 50 the old value is 5, and for the increment it is 10.
    EXPECT_EQ(olds, (QList<int>{5, 5, 10}));
    EXPECT_EQ(saved, 10);                          // who listened first hears what the second has made of it
}

TEST(Observed, ReadersAndFieldsMayGoWhileAWriteIsTold) {
    auto field = std::make_unique<Observed<int>>(1);
    std::unique_ptr<Reader> second;
    int calls = 0;
    Reader third([&] { calls++; });
    Reader first([&] {
        calls++;
        // Destroys a reader that would be told of this very write.
        second.reset();
        first.track([&] { return field->get(); });                       // must not be told of the same write again
    });
    second = std::make_unique<Reader>([&] { ADD_FAILURE() << "told after its end"; });
    third.track([&] { return field->get(); });
    second->track([&] { return field->get(); });
    first.track([&] { return field->get(); });
    field->set(2);
    // One call each for third and first.
    EXPECT_EQ(calls, 2);
    field.reset();                                                       // before its readers
}

TEST(Derived, IsComputedWhenReadAndOnlyAfterAChange) {
    Observed<int> a = 1, b = 10;
    int computed = 0;
    Derived<int> sum = [&] {
        computed++;
        return a + b;
    };
    Derived<int> doubled = [&] { return 2 * sum; };
    CountingReader view;
    view.reader.track([&] { return doubled.get() + doubled.get(); });
    EXPECT_EQ(computed, 1);
    b.set(20);
    // The change reaches the view through both derived values, yet nothing is computed until the
    // next read.
    EXPECT_EQ(view.stale, 1);
    EXPECT_EQ(computed, 1);
    // 2 * (1 + 20), computed afresh on this read.
    EXPECT_EQ(*doubled, 42);
}

TEST(Signal, ListenersComeAndGoDuringAPost) {
    auto signal = std::make_unique<Signal<int>>();
    QList<int> heard;
    Listening second, late;
    auto first = signal->listen([&](int n) {
        heard << n;
        // Assigning an empty listening ends the registration, here in the middle of a post.
        second = {};
        late = signal->listen([&](int n) { heard << 100 + n; });
    });
    second = signal->listen([&](int) { ADD_FAILURE() << "unregistered"; });
    signal->post(1);
    first = {};
    signal->post(2);
    // The late listener misses the post during which it came and hears only the second, as 100 +
    // 2.
    EXPECT_EQ(heard, (QList<int>{1, 102}));
    signal.reset();                                                      // the listenings outlive it
}

}  // namespace
}  // namespace qorv
