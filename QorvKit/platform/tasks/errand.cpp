/*
 * Each thread points to the errand of its innermost living scope, and each scope remembers the one
 * outside it, so scopes must end in reverse order, on the thread that opened them.
 */
#include "platform/tasks/errand.h"

#include "platform/tasks/timers.h"

#include <utility>

namespace qorv {

static thread_local const Errand* innermost = nullptr;

Errand::Errand() : asked(std::make_shared<std::atomic<double>>(seconds())) {}

Errand Errand::unasked() {
    Errand errand;
    *errand.asked = 0;
    return errand;
}

Errand Errand::current() { return innermost ? *innermost : Errand(); }

void Errand::renew() const { *asked = seconds(); }

// The copy shares `asked`, so renewing a part renews the whole.
Errand Errand::about(Matter now) const {
    Errand part = *this;
    part.matter = std::move(now);
    return part;
}

ErrandScope::ErrandScope(Errand whose) : errand(std::move(whose)), outer(std::exchange(innermost, &errand)) {}
ErrandScope::~ErrandScope() { innermost = outer; }

}  // namespace qorv
