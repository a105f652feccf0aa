// A TCP connection with blocking calls, for the relay that runs without Qt's event loop, and for workers.

#pragma once

#include "platform/processes/descriptor.h"
#include "platform/tasks/error.h"

#include <QByteArray>
#include <QString>

#include <chrono>

namespace qorv {

class Socket {
   public:
    static Socket connect(const QString& host, int port);              // tries the resolved addresses in order; throws `Error`
    explicit Socket(Descriptor connection) : connection(std::move(connection)) {}

    // Zero: no limit, as it is at first. Set one for a handshake and take it away afterwards.
    void setLimit(std::chrono::milliseconds);
    QByteArray read(qsizetype most);               // waits for the first byte; empty: the other side has ended
    void write(QByteArrayView);                    // all of it
    void endWriting();
    int handle() const { return connection.get(); }

   private:
    Descriptor connection;
};

// Moves bytes both ways, between the socket and the descriptors `in` and `out`, and passes on the end of each side by itself:
// it closes `out`. Returns when the other side of the socket has ended.
void carry(Socket&, int in, int out);

}  // namespace qorv
