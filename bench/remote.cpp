// What a host costs beyond the way there and back, and what the proxy relay carries beside `socat`.

#include "platform/desktop/socket.h"
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/text.h"
#include "remote/HostFiles.h"
#include "remote/SSHSession.h"

#include "support/sshd.h"

#include <benchmark/benchmark.h>

#include <netinet/in.h>
#include <sys/socket.h>

#include <thread>

using namespace qorv;

namespace {

test::Host& host() {
    static test::Host one;
    return one;
}

void askHost(benchmark::State& state) {
    SSHSession::run("true", host().target());
    for (auto _ : state) benchmark::DoNotOptimize(SSHSession::run("true", host().target()));
}

void read100Files(benchmark::State& state) {
    const test::Folder folder;
    QStringList names;
    for (int i = 0; i < 100; i++) {
        names.append(QString::number(i));
        folder.write(names.last(), QByteArray(2000, 'x'));
    }
    for (auto _ : state) {
        if (HostFiles::readTogether(names, host().location(folder.path())).size() != 100) state.SkipWithError("files are missing");
    }
}

void survey1000Files(benchmark::State& state) {
    const test::Folder folder;
    QStringList names;
    for (int i = 0; i < 1000; i++) {
        names.append(QString::number(i));
        folder.write(names.last(), "line\n");
    }
    for (auto _ : state) {
        if (HostFiles::survey(names, host().location(folder.path())).size() != 1000) state.SkipWithError("files are missing");
    }
}

void write1Megabyte(benchmark::State& state) {
    const test::Folder folder;
    const QByteArray bytes(1'000'000, 'x');
    for (auto _ : state) HostFiles::writeInPlace(bytes, host().location(folder.path("file")), HostFiles::Expected::any());
}

// Opens every tunnel at once and sends so many bytes through it.
class GenerousProxy {
   public:
    explicit GenerousProxy(qint64 bytes) : listener(socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0)) {
        listen(listener.get(), 1);
        sockaddr_in address;
        socklen_t length = sizeof address;
        getsockname(listener.get(), reinterpret_cast<sockaddr*>(&address), &length);
        port = ntohs(address.sin_port);
        thread = std::thread([this, bytes] {
            Socket client(Descriptor(accept(listener.get(), nullptr, nullptr)));
            for (QByteArray request; !request.endsWith("\r\n\r\n");) request += client.read(1000);
            client.write("HTTP/1.0 200 OK\r\n\r\n");
            const QByteArray piece(1'000'000, 'x');
            for (qint64 sent = 0; sent < bytes; sent += piece.size()) client.write(piece);
        });
    }
    ~GenerousProxy() { thread.join(); }
    int port = 0;

   private:
    Descriptor listener;
    std::thread thread;
};

void carry(benchmark::State& state, const std::function<process::Spawn(int port)>& client) {
    constexpr qint64 bytes = 500'000'000;
    for (auto _ : state) {
        const GenerousProxy proxy(bytes);
        qint64 received = 0;
        process::stream(client(proxy.port), [&](QByteArrayView piece) {
            received += piece.size();
            return true;
        });
        if (received != bytes) state.SkipWithError("bytes are missing");
    }
    state.SetBytesProcessed(state.iterations() * bytes);
}

void carryByRelay(benchmark::State& state) {
    carry(state, [](int port) {
        return process::Spawn{.program = join(parentPath(parentPath(programPath())), "Qorv/qorvel"),
                              .args = {"--proxy-relay", "host", "22"},
                              .environment = {{"QORVEL_PROXY_RELAY", fill("http://127.0.0.1:%1", port)}}};
    });
}

void carryBySocat(benchmark::State& state) {
    carry(state, [](int port) {
        return process::Spawn{.program = "/usr/bin/socat", .args = {"-", fill("PROXY:127.0.0.1:host:22,proxyport=%1", port)}};
    });
}

}  // namespace

BENCHMARK(askHost)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(read100Files)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(survey1000Files)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(write1Megabyte)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(carryByRelay)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK(carryBySocat)->Unit(benchmark::kMillisecond)->UseRealTime();
BENCHMARK_MAIN();
