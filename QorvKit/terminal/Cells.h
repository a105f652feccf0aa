// What a terminal's screen is made of. Cells are small: what they look like, and texts of more than one code point, are kept
// in pools and named by number.

#pragma once

#include <QHashFunctions>
#include <QString>

#include <functional>
#include <utility>
#include <vector>

namespace qorv {

struct Cell {
    static constexpr quint32 Wide = 1u << 30;      // takes this cell and the next …
    static constexpr quint32 Tail = 1u << 29;      // … which is this one and has no text of its own
    static constexpr quint32 Cluster = 1u << 31;   // the number of a text in the pool, not a code point
    static constexpr quint32 Value = Tail - 1;

    quint32 text = 0;                              // 0: nothing was ever written here
    quint32 look = 0;
    bool operator==(const Cell&) const = default;
};

struct Colour {
    enum Kind : quint32 { Default = 0, Palette = 1u << 24, Rgb = 2u << 24 };
    quint32 value = Default;                       // a kind, and a number of the palette or 0xRRGGBB

    Kind kind() const { return Kind(value & 0xFF000000); }
    quint32 number() const { return value & 0xFFFFFF; }
    bool operator==(const Colour&) const = default;
};

struct Mark {
    enum : quint32 {
        Bold = 1, Dim = 2, Italic = 4, Blinking = 8, Inverse = 16, Hidden = 32, Struck = 64, Overlined = 128,
        Protected = 256,                           // from selective erasing
    };
};
enum class Underline : quint32 { None, Single, Double, Curly, Dotted, Dashed };

struct Look {
    Colour text, ground, underline;
    quint32 marks = 0;                             // of `Mark`, and the underline above them
    quint32 link = 0;                              // number of an address

    Underline line() const { return Underline(marks >> 16); }
    void setLine(Underline line) { marks = (marks & 0xFFFF) | quint32(line) << 16; }
    bool operator==(const Look&) const = default;
};
inline size_t qHash(const Look& look, size_t seed = 0) { return qHashBits(&look, sizeof look, seed); }
static_assert(sizeof(Look) == 20);                 // without gaps, or equal looks would hash differently

// Only cells that were written. Behind them the row is blank and looks like `rest`, so erasing is cutting.
struct Row {
    std::vector<Cell> cells;
    quint64 changed = 0;                           // the screen's time at its last change
    quint32 rest = 0;
    bool wraps = false;                            // its text ran over the edge and goes on in the next row

    Cell at(int column) const { return size_t(column) < cells.size() ? cells[column] : Cell{0, rest}; }
};

// Values that many share, each kept once and known by a number. Number 0 is the default value.
template <class T>
class Pool {
   public:
    Pool() { number(T()); }

    const T& operator[](quint32 number) const { return values[number]; }
    size_t size() const { return values.size(); }

    quint32 number(const T& value) {
        if (slots.size() <= 2 * values.size()) spread(std::max<size_t>(64, 4 * values.size()));
        for (size_t i = qHash(value, 0);; i++) {
            quint32& slot = slots[i & (slots.size() - 1)];
            if (slot == 0) {
                values.push_back(value);
                slot = quint32(values.size());
                return slot - 1;
            }
            if (values[slot - 1] == value) return slot - 1;
        }
    }

    // Twice as many as were left by the last sweep: time for another.
    bool isFull() const { return values.size() > 2 * kept + 4096; }

    // Forgets all that are not in use, and changes the others. The answer tells the new number of each old one.
    template <class Change = std::identity>
    std::vector<quint32> sweep(const std::vector<bool>& used, Change change = {}) {
        std::vector<quint32> numbers(values.size());
        std::vector<T> old = std::exchange(values, {});
        slots.clear();
        number(T());
        for (size_t i = 1; i < old.size(); i++) {
            if (used[i]) numbers[i] = number(change(std::move(old[i])));
        }
        kept = values.size();
        return numbers;
    }

   private:
    void spread(size_t least) {
        size_t size = 64;
        while (size < least) size *= 2;
        slots.assign(size, 0);
        for (size_t value = 0; value < values.size(); value++) {
            size_t i = qHash(values[value], 0);
            while (slots[i & (size - 1)] != 0) i++;
            slots[i & (size - 1)] = quint32(value + 1);
        }
    }

    std::vector<T> values;
    std::vector<quint32> slots;                    // one more than a number, or 0; a power of two of them
    size_t kept = 0;
};

}  // namespace qorv
