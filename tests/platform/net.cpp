/*
 * Tests downloads and blocking sockets against servers on this machine. Downloads run as tasks on
 * the same event loop as the server, so every wait has to keep that loop turning. The socket tests
 * use plain blocking calls; where the other side needs the loop, the socket moves to a thread of
 * its own.
 */
#include "platform/desktop/net.h"

#include "platform/desktop/socket.h"
#include "platform/testing/fakes.h"
#include "support/application.h"

#include <QTcpServer>
#include <QTcpSocket>

#include <gtest/gtest.h>

#include <thread>
#include <unistd.h>

namespace qorv {
namespace {

using namespace std::chrono_literals;
using test::application;
using test::waitFor;

// Answers each path with what was prepared for it; an unknown one never.
struct Server : QTcpServer {
    // Holds whole responses as raw bytes, status line and headers included, so broken or odd ones
    // can be prepared too.
    QMap<QByteArray, QByteArray> answers;
    QList<QByteArray> requests;
    // Requests whose connection still stands, and the highest number of them at one time.
    int open = 0, most = 0;

    Server() {
        listen(QHostAddress::LocalHost);
        connect(this, &QTcpServer::newConnection, this, [this] {
            auto* client = nextPendingConnection();
            connect(client, &QTcpSocket::readyRead, this, [this, client] {
                QByteArray request = client->readAll();
                requests += request;
                most = std::max(most, ++open);
                connect(client, &QTcpSocket::disconnected, this, [this] { open--; });
                // In "GET /ok HTTP/1.1" the second word is the path. A line without one gives an
                // empty path.
                QByteArray path = request.split(' ').value(1);
                if (answers.contains(path)) answer(client, answers[path]);
            });
        });
    }
    void answer(QTcpSocket* client, const QByteArray& bytes) {
        client->write(bytes);
        // Closes only after the pending bytes are written. For answers without a length this close
        // marks the end of the body.
        client->disconnectFromHost();
    }
    QString address(const char* path) const { return u"http://127.0.0.1:%1%2"_qs.arg(serverPort()).arg(QLatin1String(path)); }
};

struct Downloads : testing::Test {
    QApplication& loop = application();            // before the server, which needs it
    Server server{};
    // The bytes, or the error's text after "! ".
    QByteArray get(const QString& address, Fetch asked) {
        std::optional<QByteArray> result;
        // The task refers to locals of this function, so the wait below has to last until it has
        // stored its result.
        spawn([&]() -> Task<> {
            try {
                result = co_await fetch(address, asked);
            } catch (const Error& error) {
                result = "! " + error.text.toUtf8();
            }
        });
        EXPECT_TRUE(waitFor([&] { return result.has_value(); }));
        return *result;
    }
};

TEST_F(Downloads, GiveTheBytesOrSayWhyNot) {
    const QByteArray ok = "HTTP/1.1 200 OK\r\nConnection: close\r\n";
    server.answers = {{"/ok", ok + "Content-Type: image/png\r\nSet-Cookie: a=b\r\n\r\nbytes"},
                      {"/moved", "HTTP/1.1 302 Found\r\nLocation: /ok\r\nContent-Length: 0\r\n\r\n"},
                      {"/away", "HTTP/1.1 302 Found\r\nLocation: file:///etc/passwd\r\nContent-Length: 0\r\n\r\n"},
                      {"/announced", ok + "Content-Length: 5000\r\n\r\n"},
                      {"/endless", ok + "\r\n" + QByteArray(5000, 'x')},
                      {"/empty", ok + "Content-Length: 0\r\n\r\n"},
                      {"/page", ok + "Content-Type: text/html; charset=utf-8\r\n\r\n<html>"},
                      {"/missing", "HTTP/1.1 404 Not Found\r\nContent-Length: 4\r\n\r\ngone"}};
    // An empty list of types accepts everything. The short deadline keeps the silent case quick.
    const Fetch picture{.mostBytes = 1000, .deadline = 5s, .types = {u"image/"_qs}}, any{.mostBytes = 1000, .deadline = 300ms};
    EXPECT_EQ(get(server.address("/ok"), picture), "bytes");
    EXPECT_EQ(get(server.address("/moved"), picture), "bytes");
    // The last request is the one for /ok after the redirect. The cookie set by the first answer
    // must not come back with it.
    EXPECT_FALSE(server.requests.last().contains("Cookie"));
    EXPECT_TRUE(get(server.address("/away"), any).startsWith("! "));
    // Here the announced length is enough to refuse, as no body follows. The next case announces
    // nothing, so the bytes have to be counted as they arrive.
    EXPECT_EQ(get(server.address("/announced"), any), "! The download is too large");
    EXPECT_EQ(get(server.address("/endless"), any), "! The download is too large");
    EXPECT_EQ(get(server.address("/empty"), any), "! The server sent nothing");
    // The charset parameter is left out of the message.
    EXPECT_EQ(get(server.address("/page"), picture), "! The server sent something else: text/html");
    EXPECT_EQ(get(server.address("/missing"), any), "! The server answered with status 404");
    EXPECT_EQ(get(server.address("/silence"), any), "! The server took too long");
    EXPECT_EQ(get(u"file:///etc/passwd"_qs, any), "! Not an address on the web: file:///etc/passwd");
}

TEST_F(Downloads, FourAtOnceAndACancelledOneGivesItsPlaceOn) {
    QList<Job> jobs;
    int ended = 0;
    // Four of the seven take the places and three wait, as /silence is never answered.
    for (int i = 0; i < 7; i++) {
        jobs += spawn([&]() -> Task<> {
            co_await fetch(server.address("/silence"), {.mostBytes = 10});
            ended++;
        });
    }
    ASSERT_TRUE(waitFor([&] { return server.requests.size() == 4; }));
    jobs[4].cancel();                              // one that waits
    // Only this one frees a place, since the other cancelled job held none. So exactly one more
    // request arrives and makes five.
    jobs[0].cancel();
    ASSERT_TRUE(waitFor([&] { return server.requests.size() == 5; }));
    for (auto& job : jobs) job.cancel();
    // The jobs end before the server notices the closed connections, so both are waited for.
    ASSERT_TRUE(waitFor([&] { return std::ranges::none_of(jobs, &Job::running) && server.open == 0; }));
    EXPECT_EQ(server.most, 4);
    // A cancelled task does not go on behind its co_await.
    EXPECT_EQ(ended, 0);
    server.answers["/ok"] = "HTTP/1.1 200 OK\r\nContent-Length: 1\r\n\r\nx";
    EXPECT_EQ(get(server.address("/ok"), {.mostBytes = 10}), "x") << "all places are free again";
}

TEST(Sockets, CarryBothWaysUntilBothHaveEnded) {
    application();
    QTcpServer server;
    server.listen(QHostAddress::LocalHost);
    int in[2], out[2];
    ASSERT_EQ(pipe(in) | pipe(out), 0);
    // The port is read here, before the thread starts, so the thread never touches the server
    // object.
    std::thread relay([&, port = server.serverPort()] {
        Socket socket = Socket::connect(u"localhost"_qs, port);
        carry(socket, in[0], out[1]);
    });
    ASSERT_TRUE(waitFor([&] { return server.hasPendingConnections(); }));
    auto* other = server.nextPendingConnection();
    ASSERT_EQ(write(in[1], "question", 8), 8);
    // The relay sees the end of its input and passes it on, while the way back stays open.
    close(in[1]);
    QByteArray heard;
    // The bytes may come in several pieces, so they are gathered over the rounds of the wait.
    ASSERT_TRUE(waitFor([&] { return heard += other->readAll(), heard == "question"; }));
    other->write("answer after your end");         // one side has ended, the other goes on
    other->disconnectFromHost();
    EXPECT_TRUE(waitFor([&] { return other->state() == QAbstractSocket::UnconnectedState; }));
    relay.join();
    char bytes[100];
    EXPECT_EQ(QByteArray(bytes, read(out[0], bytes, sizeof bytes)), "answer after your end");
    // The test does not close out[1] itself, so this end of file shows that carry has closed it.
    EXPECT_EQ(read(out[0], bytes, sizeof bytes), 0);
    close(in[0]);
    close(out[0]);
}

TEST(Sockets, WaitForASilentServerOnlyAsLongAsTold) {
    QTcpServer server;
    server.listen(QHostAddress::LocalHost);
    // The system completes the connection for a listening port although nobody accepts it, so no
    // event loop is needed.
    Socket socket = Socket::connect(u"127.0.0.1"_qs, server.serverPort());
    socket.setLimit(50ms);
    EXPECT_THROW(socket.read(1), Error);
    server.close();
    // A closed server reports port 0, in which case port 1 is tried.
    EXPECT_THROW(Socket::connect(u"127.0.0.1"_qs, server.serverPort() ? server.serverPort() : 1), Error);
}

}  // namespace
}  // namespace qorv
