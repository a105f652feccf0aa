/*
 * Opens TCP connections by host name, reads and writes them with blocking calls, and relays
 * between a socket and two descriptors. Failures become an Error with a sentence for people and a
 * code. Limits from `setLimit` act inside the system's calls and come back as EAGAIN, which `read`
 * and `write` turn into a timeout. `carry` serves both directions on the calling thread until each
 * has ended.
 */
#include "platform/socket.h"

#include "platform/language.h"
#include "platform/text.h"

#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <cstring>
#include <memory>

namespace qorv {

namespace {

[[noreturn]] void fail(const QString& sentence, int code) {
    throw Error{sentence + QStringLiteral(": ") + QString::fromLocal8Bit(strerror(code)), code};
}

[[noreturn]] void failBroken(int code) {
    // On a blocking socket this is how a passed limit shows. The code becomes ETIMEDOUT, so
    // callers can tell silence from a broken connection.
    if (code == EAGAIN) throw Error{say("The other side does not answer", "对方没有响应"), ETIMEDOUT};
    fail(say("The connection broke", "连接中断"), code);
}

// One call may take only a part, so it goes on with the rest. False leaves the reason in errno for
// the caller. MSG_NOSIGNAL turns a vanished reader into an error instead of a SIGPIPE; plain
// `write` has no such flag.
bool writeAll(int out, QByteArrayView bytes, bool toSocket) {
    while (!bytes.isEmpty()) {
        ssize_t written = toSocket ? send(out, bytes.data(), bytes.size(), MSG_NOSIGNAL) : ::write(out, bytes.data(), bytes.size());
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) return false;
        bytes = bytes.sliced(written);
    }
    return true;
}

}  // namespace

Socket Socket::connect(const QString& host, int port) {
    addrinfo wanted{};
    // The family stays open, so IPv4 and IPv6 addresses both come; naming the type keeps each
    // address from being listed once per type.
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    if (int problem = getaddrinfo(host.toUtf8().constData(), QByteArray::number(port).constData(), &wanted, &found)) {
        // This code is one of getaddrinfo's own numbers, not an errno, and so needs
        // `gai_strerror`.
        throw Error{fill(say("Could not find %1: %2", "找不到 %1：%2"), host, gai_strerror(problem)), problem};
    }
    std::unique_ptr<addrinfo, decltype(&freeaddrinfo)> addresses(found, freeaddrinfo);
    int problem = 0;
    for (auto* address = found; address; address = address->ai_next) {
        Descriptor connection(::socket(address->ai_family, address->ai_socktype | SOCK_CLOEXEC, address->ai_protocol));
        if (connection && ::connect(connection.get(), address->ai_addr, address->ai_addrlen) == 0) {
            int now = 1;                           // keystrokes must not wait for more to send
            setsockopt(connection.get(), IPPROTO_TCP, TCP_NODELAY, &now, sizeof now);
            return Socket(std::move(connection));
        }
        // Taken while `connection` still exists, since its end could change errno. Each failure
        // replaces the one before, so the last address's is told.
        problem = errno;
    }
    fail(fill(say("Could not connect to %1", "无法连接 %1"), host), problem);
}

void Socket::setLimit(std::chrono::milliseconds limit) {
    // 1500 ms become 1 s and 500000 µs; 0 means no limit. It applies to each single call, not to a
    // whole transfer.
    timeval time{.tv_sec = limit.count() / 1000, .tv_usec = limit.count() % 1000 * 1000};
    setsockopt(handle(), SOL_SOCKET, SO_RCVTIMEO, &time, sizeof time);
    setsockopt(handle(), SOL_SOCKET, SO_SNDTIMEO, &time, sizeof time);
}

// Returns as soon as something is there, often less than `most`. If `most` is above 0, an empty
// result means that the other side has ended its writing.
QByteArray Socket::read(qsizetype most) {
    QByteArray bytes(most, Qt::Uninitialized);
    ssize_t count;
    do {
        count = recv(handle(), bytes.data(), most, 0);
    } while (count < 0 && errno == EINTR);
    if (count < 0) failBroken(errno);
    bytes.truncate(count);
    return bytes;
}

void Socket::write(QByteArrayView bytes) {
    if (!writeAll(handle(), bytes, true)) failBroken(errno);
}

// Closes one direction only: the other side sees the end, and its reply can still be read.
void Socket::endWriting() { shutdown(handle(), SHUT_WR); }

// Closes `out` when the socket has nothing more for it, so the caller must not use or close that
// number afterwards. `in` is left open.
void carry(Socket& socket, int in, int out) {
    struct Way {
        int from, to;
        bool toSocket;
        bool open = true;
    };
    std::array ways{Way{in, socket.handle(), true}, Way{socket.handle(), out, false}};
    std::array<char, 65536> buffer;
    while (ways[0].open || ways[1].open) {
        // A descriptor below zero is skipped.
        std::array polls{pollfd{ways[0].open ? in : -1, POLLIN, 0}, pollfd{ways[1].open ? socket.handle() : -1, POLLIN, 0}};
        // An interrupted poll leaves `revents` at 0, so the loop below does nothing and the wait
        // starts again.
        if (poll(polls.data(), polls.size(), -1) < 0 && errno != EINTR) fail(say("The connection broke", "连接中断"), errno);
        for (size_t i = 0; i < ways.size(); i++) {
            Way& way = ways[i];
            // Hang-ups and errors count too: the read then gives what is left, the end or the
            // error.
            if (!way.open || !polls[i].revents) continue;
            ssize_t count = ::read(way.from, buffer.data(), buffer.size());
            if (count < 0 && (errno == EINTR || errno == EAGAIN)) continue;
            if (count > 0 && writeAll(way.to, {buffer.data(), count}, way.toSocket)) continue;
            // The end, a failed read and a failed write all lead here and stop this direction
            // only. When `in` ends, the other side is told so, while its answer still flows to
            // `out`.
            way.open = false;
            if (way.toSocket) {
                socket.endWriting();
            } else {
                close(way.to);
            }
        }
    }
}

}  // namespace qorv
