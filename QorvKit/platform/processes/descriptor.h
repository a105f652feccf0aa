// A file descriptor with an owner: closed when its owner goes.

#pragma once

#include <utility>

#include <unistd.h>

namespace qorv {

class Descriptor {
   public:
    Descriptor() = default;
    explicit Descriptor(int number) : number(number) {}
    Descriptor(Descriptor&& other) noexcept : number(std::exchange(other.number, -1)) {}
    // Swapping leaves the old descriptor with the other object, which closes it when it goes, so
    // none is lost here.
    Descriptor& operator=(Descriptor&& other) noexcept {
        std::swap(number, other.number);
        return *this;
    }
    ~Descriptor() { close(); }

    int get() const { return number; }
    explicit operator bool() const { return number >= 0; }
    int release() { return std::exchange(number, -1); }
    void close() {
        // The number is dropped as it is closed, so a later close cannot hit a descriptor that got
        // it anew.
        if (number >= 0) ::close(std::exchange(number, -1));
    }

   private:
    int number = -1;
};

}  // namespace qorv
