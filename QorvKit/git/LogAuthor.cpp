/*
 * Matches log authors by email where both have one, and by name otherwise.
 */
#include "git/LogAuthor.h"

#include "platform/text.h"

namespace qorv {

// The trailing " <" ends the name, so "Ann <" does not match "Anna <".
QString LogAuthor::authorPattern() const { return email.isEmpty() ? name + " <" : '<' + email + '>'; }

bool LogAuthor::isSame(const LogAuthor& other) const {
    if (email.isEmpty() || other.email.isEmpty()) return name == other.name;
    return lower(email) == lower(other.email);
}

}  // namespace qorv
