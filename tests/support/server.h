// Server programs that tests talk to.

#pragma once

#include "platform/processes/process.h"

#include <functional>

namespace qorv::test {

// Runs on a free port of 127.0.0.1 while it lives; it already listens when the constructor returns.
class Server {
   public:
    explicit Server(const std::function<process::Spawn(const QString& port)>& command);
    ~Server();

    int port() const { return number; }

   private:
    int number;
    process::Child child;
};

}  // namespace qorv::test
