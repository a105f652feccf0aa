// Runs any bytes through a terminal and looks whether it still makes sense. A fuzzer can call this as well.

#pragma once

#include "terminal/shown.h"

namespace qorv::test {

// What is wrong; nothing when all is well. Bytes from F8 on mean another size.
inline const char* problemWith(QByteArrayView input) {
    // `whole` gets each stretch of bytes at once and `cut` gets it in small steps; at the end of a
    // stretch both must show the same.
    Emulator whole(10, 20, 30), cut(10, 20, 30);
    const char* problem = nullptr;
    for (auto* terminal : {&whole, &cut}) {
        terminal->answer = [&](QByteArray bytes) {
            for (char c : bytes) {
                // Carriage return, line feed, Control-C and Control-D. This is noted here but
                // returned only at the end, unless another problem comes first.
                if (c == '\r' || c == '\n' || c == 3 || c == 4) problem = "an answer that acts as a key";
            }
        };
    }
    qsizetype at = 0;
    while (at < input.size()) {
        const uchar size = uchar(input[at]);
        if (size >= 0xF8) {
            // FA at offset 40 gives 10 rows and 3 columns. F8 asks for 0 rows, and an offset
            // divisible by 37 for 0 columns, so `resize` has to bear both.
            for (auto* terminal : {&whole, &cut}) terminal->resize((size - 0xF8) * 5, at % 37);
            at++;
            continue;
        }
        qsizetype end = at;
        while (end < input.size() && uchar(input[end]) < 0xF8) end++;
        whole.feed(input.sliced(at, end - at));
        for (qsizetype i = at, step; i < end; i += step) {
            // One to seven bytes, depending on the byte itself, so the same input is always cut in
            // the same places.
            step = std::min<qsizetype>(end - i, 1 + uchar(input[i]) % 7);
            cut.feed(input.sliced(i, step));
        }
        at = end;

        const Screen& screen = whole.screen();
        const TextCursor& cursor = screen.cursor();
        if (cursor.row < 0 || cursor.row >= screen.rows() || cursor.column < 0 || cursor.column >= screen.columns())
            return "a lost cursor";
        for (int y = -screen.history(); y < screen.rows(); y++) {
            const Row& row = screen.row(y);
            if (int(row.cells.size()) > screen.columns()) return "too long a row";
            // Goes one past the last cell, so that a wide character without its second half is
            // also noticed at the end of a row.
            for (int x = 0; x <= int(row.cells.size()); x++) {
                const bool isBegun = x > 0 && row.at(x - 1).text & Cell::Wide;
                if (isBegun != bool(row.at(x).text & Cell::Tail)) return "half a wide character";
            }
        }
        if (rowsText(whole, -screen.history()) != rowsText(cut, -cut.screen().history()))
            return "another screen when cut elsewhere";
    }
    return problem;
}

}  // namespace qorv::test
