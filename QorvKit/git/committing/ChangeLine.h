// One changed line of a file, as the user picks it for a commit or leaves it out.

#pragma once

#include <QHashFunctions>
#include <QString>

namespace qorv {

struct ChangeLine {
    bool removed = false;                          // a line of the old side; else of the new one
    int line = 0;                                  // in its side, from 0
    QString text = {};                             // without its line break; finds the line again after an edit

    bool operator==(const ChangeLine&) const = default;
};

inline size_t qHash(const ChangeLine& line, size_t seed = 0) { return qHashMulti(seed, line.removed, line.line, line.text); }

}  // namespace qorv
