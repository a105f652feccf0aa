// What the user has asked for with one key or click, and when. Tasks hand it on to their workers and to all that these start. So
// a question that comes late can tell that its user has gone on to something else (store/LateDialogs.h).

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
    void renew() const;                            // its user has just answered a question of it, and waits for what follows
    bool isSameAs(const Errand& other) const { return asked == other.asked; }      // also where one is a part of the other

    // What it is about. A new report about the same matter makes an earlier one untrue.
    struct Matter {
        QString place, work;                       // the key of a repository; "Pulling…"
        bool operator==(const Matter&) const = default;
    };
    Matter matter;
    Errand about(Matter) const;                    // a part of it

   private:
    std::shared_ptr<std::atomic<double>> asked;
};

// All that runs or is started while this lives belongs to the errand.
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
