// What an address of the program's own scheme asks for: "qorvel://main", or "qorvel://open/1F0C-…", which names a file in which
// another program has left the path of a folder.

#pragma once

#include <QString>

#include <optional>

namespace qorv {

struct OpenRequest {
    std::optional<QString> folder;                 // to be opened in a window of its own; none: the main window is wanted
    bool operator==(const OpenRequest&) const = default;
};

QString handOffFolder();                           // private to the user

// Nothing: the address means nothing to us. The file has gone once it was read, so it counts only once.
std::optional<OpenRequest> parseOpenURL(const QString& address, const QString& handOffFolder);

}  // namespace qorv
