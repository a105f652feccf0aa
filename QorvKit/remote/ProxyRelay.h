// SSH through the user's network proxy: this program serves `ssh` as its proxy command. Started with "--proxy-relay", a host
// and a port, it finds the proxy in QORVEL_PROXY_RELAY, where the program that starts Git puts it, out of everybody's sight.

#pragma once

#include <QString>
#include <QStringList>

#include <optional>

namespace qorv::ProxyRelay {

// The whole mode: connects standard input and output with the host, until the connection ends. Answers with the status to exit
// with; nothing: this is an ordinary start. Needs neither a display nor a Qt application.
std::optional<int> main(const QStringList& arguments);

enum class Kind { http, socks5, socks4 };
struct Address {
    Kind kind = Kind::http;
    QString host;
    quint16 port = 1080;
    std::optional<QString> user = {};
    std::optional<QString> password = {};
    bool encrypted = false;                        // "https": the proxy itself is to be reached over TLS
    bool operator==(const Address&) const = default;
};

std::optional<Address> parseAddress(const QString& text);          // "socks5://me:secret@proxy:1080"; nothing: no proxy address
QString proxyCommand(const QString& executable);                   // for `core.sshCommand`

}  // namespace qorv::ProxyRelay
