#include "remote/ProxyRelay.h"

#include "platform/text/numbers.h"
#include "platform/text/text.h"

#include <algorithm>

namespace qorv::ProxyRelay {

namespace {

std::optional<Kind> kindOfScheme(const QString& scheme) {
    if (scheme == "http" || scheme == "https") return Kind::http;
    if (scheme == "socks" || scheme == "socks5" || scheme == "socks5h") return Kind::socks5;
    if (scheme == "socks4" || scheme == "socks4a") return Kind::socks4;
    return {};
}

QString decoded(const QString& text) {
    const std::optional<QByteArray> bytes = percentDecode(text);
    return bytes ? decode(*bytes, Encoding::Utf8).value_or(text) : text;
}

}  // namespace

std::optional<Address> parseAddress(const QString& text) {
    const qsizetype schemeEnd = text.indexOf("://");
    const QString scheme = schemeEnd < 0 ? "http" : lower(text.first(schemeEnd));
    const std::optional<Kind> kind = kindOfScheme(scheme);
    if (!kind) return {};
    Address address{.kind = *kind, .encrypted = scheme == "https"};

    const QString authority = (schemeEnd < 0 ? text : text.sliced(schemeEnd + 3)).section('/', 0, 0);
    const qsizetype userEnd = authority.lastIndexOf('@');
    if (userEnd >= 0) {
        const QString login = authority.first(userEnd);
        const qsizetype colon = login.indexOf(':');
        address.user = decoded(login.first(colon < 0 ? login.size() : colon));
        if (colon >= 0) address.password = decoded(login.sliced(colon + 1));
    }

    address.host = authority.sliced(userEnd + 1);
    if (std::ranges::any_of(address.host, [](QChar c) { return isWhite(c.unicode()); })) return {};
    const qsizetype colon = address.host.lastIndexOf(':');
    if (colon > 0 && address.host[colon - 1] != ':') {                       // "::1" ends in no port
        const auto port = parseInt(address.host.sliced(colon + 1));
        if (port && *port >= 0 && *port <= 65535) {
            address.port = quint16(*port);
            address.host.truncate(colon);
        }
    }
    if (address.host.startsWith('[') && address.host.endsWith(']')) address.host = address.host.sliced(1).chopped(1);
    if (address.host.isEmpty()) return {};
    return address;
}

// Three readers take the text apart one after another: the shell that Git starts, `ssh` with its "%" marks, and the shell
// that `ssh` starts.
QString proxyCommand(const QString& executable) {
    const QString command = quoteShell(QString(executable).replace('%', "%%")) + " --proxy-relay %h %p";
    QString escaped;
    for (const QChar c : command) {
        if (QStringView(u"\\\"$`").contains(c)) escaped += '\\';
        escaped += c;
    }
    return "ssh -o \"ProxyCommand=" + escaped + '"';
}

}  // namespace qorv::ProxyRelay
