/*
 * Puts blocking socket calls behind a class that turns failures into Error and repeats interrupted
 * reads and writes, and relays bytes between a socket and two descriptors. The relay, carry, runs
 * copySome in two loops, one on a thread of its own and one on the caller's. The caller's loop
 * decides when it is over and then wakes the other.
 */
#include "platform/desktop/socket.h"

#include <netdb.h>
#include <netinet/in.h>
#include <netinet/tcp.h>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/socket.h>
#include <unistd.h>

#include <array>
#include <cerrno>
#include <cstring>
#include <memory>
#include <thread>

namespace qorv {

namespace {

[[noreturn]] void fail(int code) {
    if (code == EAGAIN) code = ETIMEDOUT;          // what a socket with a limit means by it
    throw Error{QString::fromLocal8Bit(strerror(code)), code};
}

// One call may take only part of the bytes, so the rest is offered again. send works on sockets
// alone, but its MSG_NOSIGNAL gives EPIPE where SIGPIPE could end the process.
bool writeAll(int out, QByteArrayView bytes, bool toSocket) {
    while (!bytes.isEmpty()) {
        ssize_t written = toSocket ? send(out, bytes.data(), bytes.size(), MSG_NOSIGNAL)
                                   : ::write(out, bytes.data(), bytes.size());
        if (written < 0 && errno == EINTR) continue;
        if (written < 0) return false;
        bytes = bytes.sliced(written);
    }
    return true;
}

// False at the end of either side.
bool copySome(int from, int to, bool toSocket) {
    char buffer[65536];
    const ssize_t count = ::read(from, buffer, sizeof buffer);
    // An interruption or a passed time limit is no end: the loops in carry just call again.
    if (count < 0) return errno == EINTR || errno == EAGAIN;
    return count > 0 && writeAll(to, {buffer, count}, toSocket);
}

}  // namespace

Socket Socket::connect(const QString& host, int port) {
    addrinfo wanted{};
    wanted.ai_socktype = SOCK_STREAM;
    addrinfo* found = nullptr;
    if (int problem = getaddrinfo(host.toUtf8().constData(), QByteArray::number(port).constData(), &wanted, &found)) {
        throw Error{QString::fromLocal8Bit(gai_strerror(problem)), problem};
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
        // Kept before the descriptor closes, which could change errno. When no address works, the
        // last one tried gives the error.
        problem = errno;
    }
    fail(problem);
}

void Socket::setLimit(std::chrono::milliseconds limit) {
    // 1500 ms become 1 s and 500000 µs.
    timeval time{.tv_sec = limit.count() / 1000, .tv_usec = limit.count() % 1000 * 1000};
    setsockopt(handle(), SOL_SOCKET, SO_RCVTIMEO, &time, sizeof time);
    setsockopt(handle(), SOL_SOCKET, SO_SNDTIMEO, &time, sizeof time);
}

QByteArray Socket::read(qsizetype most) {
    QByteArray bytes(most, Qt::Uninitialized);
    ssize_t count;
    do {
        count = recv(handle(), bytes.data(), most, 0);
    } while (count < 0 && errno == EINTR);
    if (count < 0) fail(errno);
    bytes.truncate(count);
    return bytes;
}

void Socket::write(QByteArrayView bytes) {
    if (!writeAll(handle(), bytes, true)) fail(errno);
}

void Socket::endWriting() { shutdown(handle(), SHUT_WR); }

void carry(Socket& socket, int in, int out) {
    // Wakes the sending thread when it waits for `in`, which may stay silent for good after the
    // connection has ended.
    const Descriptor over(eventfd(0, EFD_CLOEXEC));
    // A thread for each way, so that a side which does not read for a while never keeps the other one waiting.
    std::thread sending([&] {
        std::array ready{pollfd{in, POLLIN, 0}, pollfd{over.get(), POLLIN, 0}};
        do {
            while (poll(ready.data(), ready.size(), -1) < 0) {}
        } while (!ready[1].revents && copySome(in, socket.handle(), true));
        // Closes one direction only: the other side sees the end and can still answer.
        socket.endWriting();
    });
    while (copySome(socket.handle(), out, false)) {}
    close(out);
    // Frees a sender stuck in send, as the eventfd frees one in poll. Both must come before join,
    // which could otherwise wait forever.
    shutdown(socket.handle(), SHUT_RDWR);
    eventfd_write(over.get(), 1);
    sending.join();
}

}  // namespace qorv
