// SSH through the user's network proxy: this program serves `ssh` as its proxy command. Started with "--proxy-relay", a host
// and a port, it finds the proxy in QORVEL_PROXY_RELAY, where whoever starts Git puts it, out of everybody's sight.

#pragma once

#include <QString>

#include <optional>

namespace qorv::ProxyRelay {

enum class Kind { http, socks5, socks4 };
struct Address {
    Kind kind = Kind::http;
    QString host;
    quint16 port = 1080;
    std::optional<QString> user = {};
    std::optional<QString> password = {};
    bool operator==(const Address&) const = default;
};

std::optional<Address> parseAddress(const QString& text);          // "socks5://me:secret@proxy:1080"; nothing: no proxy address
QString proxyCommand(const QString& executable);                   // for `core.sshCommand`

}  // namespace qorv::ProxyRelay
