// A place on this computer or on a host reached over SSH. User, host, port and path stay exactly as written:
// letter case of the host counts, since it may be an alias in the user's ssh configuration.

#pragma once

#include <QHash>
#include <QString>
#include <QStringList>

#include <optional>

namespace qorv {

class Location;

struct SSHTarget {
    std::optional<QString> user;
    QString host;
    std::optional<int> port;

    QString address() const;                       // "me@server:2222"
    QStringList sshArguments() const;              // {"-p", "2222", "me@server"}
    Location location(const QString& absolutePath) const;
    bool operator==(const SSHTarget&) const = default;
};

class Location {
   public:
    Location() = default;                          // the empty local path: no place
    static Location folder(QString path);
    static Location fromProjectKey(const QString&);                // "ssh://…" with a usable target, else a local path

    std::optional<SSHTarget> sshTarget() const;    // none: local
    bool isRemote() const { return target.has_value(); }
    QString path() const { return place; }         // decoded, as written
    QString projectKey() const;                    // the text that is stored; equal texts = same place
    Location child(const QString& path) const;
    QString name() const;                          // the last component
    bool operator==(const Location&) const = default;

   private:
    friend struct SSHTarget;
    std::optional<SSHTarget> target;
    QString place;
};

size_t qHash(const Location&, size_t seed = 0);

}  // namespace qorv
