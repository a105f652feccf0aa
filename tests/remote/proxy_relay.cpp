#include "platform/desktop/socket.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"
#include "remote/ProxyRelay.h"
#include "support/repository.h"
#include "support/sshd.h"

#include <gmock/gmock.h>

#include <netinet/in.h>
#include <sys/socket.h>

#include <thread>

namespace qorv {
namespace {

using testing::HasSubstr;

// The program itself, as `ssh` starts it: without a display.
process::Output relay(const QStringList& arguments, const QString& proxy) {
    return process::run({.program = join(parentPath(parentPath(programPath())), "Qorv/qorvel"),
                         .args = QStringList("--proxy-relay") + arguments,
                         .environment = {{"QORVEL_PROXY_RELAY", proxy}, {"QT_QPA_PLATFORM", "none"}}});
}

test::Server tinyproxy(const test::Folder& folder, const QByteArray& settings = {}) {
    return test::Server([&](const QString& port) {
        folder.write("settings", "Listen 127.0.0.1\nPort " + port.toUtf8() + '\n' + settings);
        return process::Spawn{.program = "/usr/bin/tinyproxy", .args = {"-d", "-c", folder.path("settings")}};
    });
}

test::Server microsocks(const QStringList& login = {}) {
    return test::Server([&](const QString& port) {
        return process::Spawn{.program = "/usr/bin/microsocks", .args = QStringList{"-i", "127.0.0.1", "-p", port} + login};
    });
}

TEST(ProxyRelay, LeadsGitThroughRealProxies) {
    const test::Host host;
    const test::Repository repo;
    repo.commit("first");
    const test::Folder open, closed;
    const test::Server http = tinyproxy(open), guardedHttp = tinyproxy(closed, "BasicAuth me s3cret\n");
    const test::Server socks = microsocks(), guardedSocks = microsocks({"-u", "me", "-P", "s3:cret"});
    const test::Server tunnel([&](const QString& port) {           // `ssh` itself knows the fourth version
        return process::Spawn{.program = "/usr/bin/ssh",
                              .args = QStringList{"-F", host.settings(), "-N", "-D", "127.0.0.1:" + port} +
                                      host.target().sshArguments()};
    });

    const QString program = join(parentPath(parentPath(programPath())), "Qorv/qorvel");
    const auto listing = [&](const QString& proxy) {
        Environment environment = processEnvironment();
        environment["QORVEL_PROXY_RELAY"] = proxy;
        environment["GIT_SSH_COMMAND"] = ProxyRelay::proxyCommand(program) + " -F " + host.settings();
        return process::run({.program = "/usr/bin/git",
                             .args = {"ls-remote", host.location(repo.path()).projectKey(), "main"},
                             .environment = environment});
    };
    for (const QString& proxy :
         {fill("127.0.0.1:%1", http.port()), fill("http://me:s%33cret@127.0.0.1:%1", guardedHttp.port()),
          fill("socks5h://127.0.0.1:%1", socks.port()), fill("socks://me:s3%3acret@127.0.0.1:%1/", guardedSocks.port()),
          fill("socks4a://127.0.0.1:%1", tunnel.port())}) {
        const process::Output output = listing(proxy);
        EXPECT_EQ(output.out, repo.head().toUtf8() + "\trefs/heads/main\n")
            << proxy.toStdString() << ": " << output.err.constData();
    }
    const QString wrong = fill("me:wrong@127.0.0.1:%1", guardedSocks.port());
    const QString refused = fill("Qorvel: could not reach 127.0.0.1:%1 through the proxy socks5://127.0.0.1:%2: "
                                 "the proxy did not take the user name and password\n",
                                 *host.target().port, guardedSocks.port());
    EXPECT_THAT(listing("socks5://" + wrong).err.toStdString(), HasSubstr(refused.toStdString()));
}

// Says its piece to one client, keeps what it hears, and hangs up.
class FakeProxy {
   public:
    explicit FakeProxy(const QByteArray& speech) : listener(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        listen(listener.get(), 1);
        sockaddr_storage address;
        socklen_t length = sizeof address;
        getsockname(listener.get(), reinterpret_cast<sockaddr*>(&address), &length);
        port = ntohs(reinterpret_cast<sockaddr_in&>(address).sin_port);
        thread = std::thread([this, speech] {
            Socket client(Descriptor(accept(listener.get(), nullptr, nullptr)));
            try {
                client.write(speech);
                client.endWriting();
                for (QByteArray more = client.read(1000); !more.isEmpty(); more = client.read(1000)) heard += more;
            } catch (const Error&) {
                // The relay has given up.
            }
        });
    }
    ~FakeProxy() { hang(); }
    QByteArray hang() {
        if (thread.joinable()) thread.join();
        return heard;
    }

    int port;

   private:
    Descriptor listener;
    QByteArray heard;
    std::thread thread;
};

TEST(ProxyRelay, SaysWhyAProxyWasOfNoUse) {
    const struct {
        const char* scheme;
        QByteArray speech;
        const char* description;
    } cases[] = {
        {"http://", "HTTP/1.1 407 Authentication Required\r\nX: y\r\n\r\n",
         "the proxy answered HTTP/1.1 407 Authentication Required"},
        {"http://", "SSH-2.0-x\n\n", "the proxy answered SSH-2.0-x"},
        {"http://", "HTTP/1.1 200 OK\r\n", "the proxy closed the connection"},
        {"http://", "HTTP/1.1 200 " + QByteArray(20'000, 'x'), "the proxy closed the connection"},
        {"socks5://", "\5\xFF", "the proxy asks for a login Qorvel cannot give"},
        {"socks5://", "\5\2", "the proxy asks for a login Qorvel cannot give"},
        {"socks5://", QByteArray("\5\0\5\5\0\1", 6), "the proxy could not connect (SOCKS5 reply 5)"},
        {"socks5://", QByteArray("\5\0\5\0\0\7", 6), "the proxy's reply made no sense"},
        {"socks4://", QByteArray("\0\x5B\0\0\0\0\0\0", 8), "the proxy could not connect (SOCKS4 reply 91)"},
    };
    for (const auto& [scheme, speech, description] : cases) {
        const FakeProxy proxy(speech);
        const process::Output output = relay({"host", "22"}, fill("%1127.0.0.1:%2", scheme, proxy.port));
        EXPECT_EQ(output.exit.status, 1);
        EXPECT_EQ(decode(output.err), fill("Qorvel: could not reach host:22 through the proxy %1127.0.0.1:%2: %3\n", scheme,
                                           proxy.port, description));
    }
}

TEST(ProxyRelay, RefusesWhatCannotWork) {
    const struct {
        QStringList arguments;
        QString proxy;
        int status;
        const char* message;
    } cases[] = {
        {{"host"}, "proxy", 2, "usage: Qorvel --proxy-relay <host> <port>\n"},
        {{"host", "70000"}, "proxy", 2, "usage: Qorvel --proxy-relay <host> <port>\n"},
        {{"host", "22"}, " ", 2, "Qorvel: no proxy in QORVEL_PROXY_RELAY\n"},
        {{"host", "22"}, "ftp://me:secret@proxy", 1, "not a proxy address (http://, socks5://, socks4://)\n"},
        {{"a\r\nX: y", "22"}, "http://127.0.0.1:1", 1, "the host name holds control characters\n"},
        {{"host", "22"}, "https://me:secret@127.0.0.1:1", 1, "use http://\n"},
        {{"host", "22"}, "me:secret@127.0.0.1:1", 1, "Connection refused\n"},
    };
    for (const auto& [arguments, proxy, status, message] : cases) {
        const process::Output output = relay(arguments, proxy);
        EXPECT_EQ(output.exit.status, status);
        EXPECT_THAT(output.err.toStdString(), testing::EndsWith(message));
        EXPECT_FALSE(output.err.contains("secret"));
    }
}

TEST(ProxyRelay, NamesAddressesSoThatTheirPortCanBeTold) {
    FakeProxy proxy("HTTP/1.0 200 Connection established\n\nhello");
    const process::Output output = relay({"2001:db8::1", "22"}, fill("http://127.0.0.1:%1", proxy.port));
    EXPECT_EQ(output.out, "hello");
    EXPECT_EQ(proxy.hang().toStdString(), "CONNECT [2001:db8::1]:22 HTTP/1.1\r\nHost: [2001:db8::1]:22\r\n\r\n");
}

}  // namespace
}  // namespace qorv
