// A wish for the keyboard: the list or field that is given a new token takes it.
//
//     Observed<FocusToken> listFocusToken;         // wishes nothing
//     listFocusToken.set(FocusToken::next());
//
// A view that is only made later, with its page, takes the keyboard as well, as long as the wish is open. It ends with a newer
// wish, when the user gives the keyboard to another view, and with any key or click more than half a second later: the user has
// gone on without it.

#pragma once

#include <optional>

namespace qorv {

class FocusToken {
   public:
    FocusToken() = default;
    static FocusToken next();                      // differs from all others of the process

    bool isOpen() const;
    int number() const { return value; }           // 0: wishes nothing
    explicit operator bool() const { return value != 0; }
    bool operator==(const FocusToken&) const = default;

   private:
    int value = 0;
};

// Remembers the tokens that one widget was given.
class FocusWishes {
   public:
    bool asks(FocusToken now);                     // the widget is to take the keyboard

   private:
    std::optional<FocusToken> last;                // none: it has only just been made
};

}  // namespace qorv
