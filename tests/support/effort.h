// How much a piece of work takes, whatever else runs on the machine.

#pragma once

#include <ctime>

namespace qorv::test {

// Of the processor, for this program alone.
class Effort {
   public:
    double seconds() const { return double(std::clock() - start) / CLOCKS_PER_SEC; }

   private:
    const std::clock_t start = std::clock();
};

}  // namespace qorv::test
