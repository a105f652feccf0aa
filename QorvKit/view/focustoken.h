// A wish for the keyboard. The list or field that is given a new one takes it.
//
//     Observed<FocusToken> listFocusToken;         // wishes nothing
//     listFocusToken.set(FocusToken::next());
//
// Who is only made later, with the page it stands on, takes the keyboard too, as long as the wish is open: until there is a
// newer one, or somebody else has got the keyboard by a key or a click, or keeps it by a click. What is pressed more than half
// a second later ends it as well: its user has gone on without it.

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
