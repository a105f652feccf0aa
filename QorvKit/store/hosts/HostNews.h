// What a host tells that concerns all who work there.

#pragma once

#include <QList>

#include <functional>
#include <memory>

namespace qorv {

class AppStore;

namespace HostNews {

void listen(std::function<QList<std::shared_ptr<AppStore>>()> windows);      // that its disk is full

}  // namespace HostNews
}  // namespace qorv
