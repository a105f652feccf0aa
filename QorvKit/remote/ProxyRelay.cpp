#include "remote/ProxyRelay.h"

#include "platform/desktop/socket.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>
#include <cerrno>
#include <csignal>
#include <cstdio>

#include <unistd.h>

namespace qorv::ProxyRelay {

namespace {

[[noreturn]] void fail(const QString& description) { throw Error{description}; }

struct Destination {
    QString host;
    quint16 port;

    QString text() const { return (host.contains(':') ? '[' + host + ']' : host) + ':' + QString::number(port); }
    QByteArray portBytes() const { return QByteArray(1, char(port >> 8)) + char(port); }
};

// What the proxy says until it has opened the tunnel. Never reads a byte further: the next ones belong to the tunnel.
class Talk {
   public:
    explicit Talk(Socket& socket) : socket(socket) { socket.setLimit(std::chrono::seconds(30)); }
    ~Talk() { socket.setLimit({}); }
    Talk(const Talk&) = delete;
    Talk& operator=(const Talk&) = delete;

    void say(const QByteArray& bytes) { socket.write(bytes); }
    QByteArray hear(qsizetype count) {
        QByteArray bytes;
        while (bytes.size() < count) {
            const QByteArray more = read(count - bytes.size());
            if (more.isEmpty()) fail("the proxy closed the connection");
            bytes += more;
        }
        return bytes;
    }

   private:
    QByteArray read(qsizetype most) {
        try {
            return socket.read(most);
        } catch (const Error& error) {
            if (error.code == ETIMEDOUT) fail("the proxy did not answer");
            throw;
        }
    }

    Socket& socket;
};

void connectOverHttp(Talk& proxy, const Address& address, const Destination& to) {
    QByteArray request = "CONNECT " + to.text().toUtf8() + " HTTP/1.1\r\nHost: " + to.text().toUtf8() + "\r\n";
    if (address.user) {
        const QString login = *address.user + ':' + address.password.value_or("");
        request += "Proxy-Authorization: Basic " + base64(login.toUtf8()) + "\r\n";
    }
    proxy.say(request + "\r\n");

    QByteArray header;
    while (!header.endsWith("\r\n\r\n") && !header.endsWith("\n\n")) {
        if (header.size() == 16384) fail("the proxy closed the connection");
        header += proxy.hear(1);
    }
    const QString status = trimmedText(header.first(header.indexOf('\n')));
    const QString code = status.split(' ', Qt::SkipEmptyParts).value(1);
    if (!status.startsWith("HTTP/1.") || !code.startsWith('2')) fail("the proxy answered " + status);
}

// A text behind its length, which is one byte.
QByteArray counted(const QString& text) {
    const QByteArray bytes = text.toUtf8();
    if (bytes.size() > 255) fail("a name or password is too long for this proxy");
    return char(bytes.size()) + bytes;
}

void logInToSocks5(Talk& proxy, const Address& address) {
    proxy.say(address.user ? QByteArray("\5\2\0\2", 4) : QByteArray("\5\1\0", 3));
    const QByteArray method = proxy.hear(2);
    if (method == QByteArray("\5\0", 2)) return;
    if (method != "\5\2" || !address.user) fail("the proxy asks for a login Qorvel cannot give");
    proxy.say('\1' + counted(*address.user) + counted(address.password.value_or("")));
    if (proxy.hear(2)[1] != 0) fail("the proxy did not take the user name and password");
}

void connectOverSocks5(Talk& proxy, const Address& address, const Destination& to) {
    const QByteArray request = QByteArray("\5\1\0\3", 4) + counted(to.host) + to.portBytes();
    logInToSocks5(proxy, address);
    proxy.say(request);
    const QByteArray reply = proxy.hear(4);
    if (reply[1] != 0) fail(fill("the proxy could not connect (SOCKS5 reply %1)", int(uchar(reply[1]))));
    switch (reply[3]) {                            // its own address and port, of no use to us
        case 1: proxy.hear(4 + 2); break;
        case 3: proxy.hear(uchar(proxy.hear(1)[0]) + 2); break;
        case 4: proxy.hear(16 + 2); break;
        default: fail("the proxy's reply made no sense");
    }
}

void connectOverSocks4(Talk& proxy, const Address& address, const Destination& to) {
    const QByteArray nameFollows("\0\0\0\1", 4);
    proxy.say("\4\1" + to.portBytes() + nameFollows + address.user.value_or("").toUtf8() + '\0' + to.host.toUtf8() + '\0');
    const QByteArray reply = proxy.hear(8);
    if (reply[1] != 90) fail(fill("the proxy could not connect (SOCKS4 reply %1)", int(uchar(reply[1]))));
}

Socket openTunnel(const QString& proxy, const Destination& to) {
    const auto address = parseAddress(proxy);
    if (!address) fail("not a proxy address (http://, socks5://, socks4://)");
    const bool isClean = std::ranges::none_of(to.host, [](QChar c) { return isControl(c.unicode()); });
    if (!isClean) fail("the host name holds control characters");
    if (address->encrypted && address->user) fail("Qorvel cannot encrypt the password for an https:// proxy; use http://");
    Socket socket = Socket::connect(address->host, address->port);
    Talk talk(socket);
    switch (address->kind) {
        case Kind::http: connectOverHttp(talk, *address, to); break;
        case Kind::socks5: connectOverSocks5(talk, *address, to); break;
        case Kind::socks4: connectOverSocks4(talk, *address, to); break;
    }
    return socket;
}

QString withoutLogin(const QString& proxy) {
    const qsizetype at = proxy.lastIndexOf('@'), scheme = proxy.indexOf("://");
    return at < 0 ? proxy : (scheme < 0 ? "" : proxy.first(scheme + 3)) + proxy.sliced(at + 1);
}

int end(int status, const QString& message) {
    fprintf(stderr, "%s\n", message.toUtf8().constData());
    return status;
}

}  // namespace

std::optional<int> main(const QStringList& arguments) {
    if (arguments.value(1) != "--proxy-relay") return {};
    bool isPort = false;
    const Destination to{arguments.value(2), arguments.value(3).toUShort(&isPort)};
    if (!isPort) return end(2, "usage: Qorvel --proxy-relay <host> <port>");
    const QString proxy = trimBlanks(qEnvironmentVariable("QORVEL_PROXY_RELAY")).toString();
    if (proxy.isEmpty()) return end(2, "Qorvel: no proxy in QORVEL_PROXY_RELAY");

    signal(SIGPIPE, SIG_IGN);
    setUsesChinese(false);                         // like `ssh`, between whose messages ours appear
    try {
        Socket tunnel = openTunnel(proxy, to);
        carry(tunnel, STDIN_FILENO, STDOUT_FILENO);
        return 0;
    } catch (const Error& error) {
        return end(1, fill("Qorvel: could not reach %1:%2 through the proxy %3: %4", to.host, int(to.port), withoutLogin(proxy),
                           error.text));
    }
}

}  // namespace qorv::ProxyRelay
