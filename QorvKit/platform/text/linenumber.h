// A line as people read and type it, from 1. Places in a text count from 0: they become a `LineNumber` where somebody reads them.

#pragma once

#include <compare>

namespace qorv {

class LineNumber {
   public:
    constexpr LineNumber() = default;              // the first
    constexpr explicit LineNumber(int number) : number(number) {}
    static constexpr LineNumber ofIndex(int line) { return LineNumber(line + 1); }

    constexpr int index() const { return number - 1; }
    constexpr int shown() const { return number; }
    constexpr auto operator<=>(const LineNumber&) const = default;

   private:
    int number = 1;
};

}  // namespace qorv
