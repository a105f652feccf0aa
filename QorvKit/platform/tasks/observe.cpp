#include "platform/tasks/observe.h"

namespace qorv {

// One reader that has read one source. Stands in the list of its source and in that of its reader.
struct Subscription {
    Reader* reader;
    Subscription* nextOfReader;
    Subscription* nextOfSource;
    Subscription** link;                           // what points to us in the source's list; null once the source is gone
};

namespace {

Subscription* freeList = nullptr;

Subscription* takeSubscription() {
    if (!freeList) {
        static std::vector<std::unique_ptr<Subscription[]>> blocks;      // kept for ever: every window build needs thousands
        constexpr int blockSize = 256;
        auto& block = blocks.emplace_back(new Subscription[blockSize]);
        for (int i = 0; i < blockSize; i++) block[i].nextOfReader = std::exchange(freeList, &block[i]);
    }
    return std::exchange(freeList, freeList->nextOfReader);
}

void unlinkFromSource(Subscription* s) {
    if (!s->link) return;
    *s->link = s->nextOfSource;
    if (s->nextOfSource) s->nextOfSource->link = s->link;
}

}  // namespace

void Reader::forget() {
    while (auto* s = subscriptions) {
        subscriptions = s->nextOfReader;
        unlinkFromSource(s);
        s->nextOfReader = std::exchange(freeList, s);
    }
}

Source::~Source() {
    for (auto* s = subscribers; s; s = s->nextOfSource) s->link = nullptr;
}

void Source::subscribeReader() const {
    Q_ASSERT(isMainThread());
    auto* reader = Reader::current;
    if (!reader) return;
    // New subscriptions go to the front, so a value that is read in a loop is found here.
    if (subscribers && subscribers->reader == reader) return;
    auto* s = takeSubscription();
    *s = {reader, std::exchange(reader->subscriptions, s), subscribers, &subscribers};
    if (subscribers) subscribers->link = &s->nextOfSource;
    subscribers = s;
}

void Source::tell() {
    Q_ASSERT(isMainThread());
    Q_ASSERT_X(!Reader::current, "Observed", "written while a view is built");
    // A list of our own: a reader may subscribe again, and even this source may go, while it is worked through.
    auto* told = std::exchange(subscribers, nullptr);
    if (told) told->link = &told;
    while (told) {
        auto* reader = told->reader;
        reader->forget();
        reader->stale();
    }
}

}  // namespace qorv
