// A word of a command line that people read and go on typing. What no one sees takes `quoteShell`.

#pragma once

#include <QString>

namespace qorv {

QString shellWord(const QString&);                 // quoted only where it must be

}  // namespace qorv
