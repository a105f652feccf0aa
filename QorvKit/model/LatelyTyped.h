// What was last typed into files and saved, in any window. When one of them is opened again while a script has stashed its
// changes for a moment, the user goes on in that text. Main thread only.

#pragma once

#include "editing/EditorSession.h"

#include <functional>
#include <optional>

namespace qorv {

struct LatelyTyped {
    Location root;
    QString path;
    QByteArray contents;                           // of the file
    double time = 0;                               // when they were saved, in `seconds()`

    static void note(const EditorSession& saved);
    static std::optional<LatelyTyped> find(const Location& root, const QString& path);
    // Git has worked there for this program: what it has stashed stays so.
    static void forget(const std::function<bool(const Location& root)>& isMeant);
};

}  // namespace qorv
