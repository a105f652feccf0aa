// What somebody has asked for with one key or click, and when that was. The tasks that come of it inherit it, and so do their
// workers and whatever these start. So a question that comes late knows that its user has gone on to something else.

#pragma once

#include <QString>

#include <atomic>
#include <memory>

namespace qorv {

class Errand {
   public:
    Errand();                                      // asked for now
    static Errand unasked();                       // nobody waits for it
    static Errand current();                       // of the running code, in any thread; outside of tasks a new one

    double askedAt() const { return *asked; }      // in `seconds()`
    void renew() const;                            // its user has just answered a question that came of it, and waits for more
    bool isSameAs(const Errand& other) const { return asked == other.asked; }      // or a part of it

    // Who reports the same from the same place makes the older report untrue.
    struct Matter {
        QString place, work;                       // the key of a repository; "Pulling…"
        bool operator==(const Matter&) const = default;
    };
    Matter matter;
    Errand about(Matter) const;                    // a part of it

   private:
    std::shared_ptr<std::atomic<double>> asked;
};

// What runs while it lives, and whatever that starts, belongs to the errand.
class ErrandScope {
   public:
    explicit ErrandScope(Errand);
    ~ErrandScope();
    ErrandScope(const ErrandScope&) = delete;
    ErrandScope& operator=(const ErrandScope&) = delete;

   private:
    const Errand errand;
    const Errand* const outer;
};

}  // namespace qorv
