// The user's own editor: a name to show and the command line that starts it.

#pragma once

#include <QString>

namespace qorv {

struct ExternalEditor {
    QString name, command;
    bool operator==(const ExternalEditor&) const = default;
};

}  // namespace qorv
