/*
 * Looks first for a trace of each bus, an environment variable or its socket file, and lets Qt
 * connect only if there is one.
 */
#include "platform/desktop/bus.h"

#include "platform/files/files.h"

#include <QDBusConnection>

namespace qorv {

bool hasSessionBus() {
    bool told = qEnvironmentVariableIsSet("DBUS_SESSION_BUS_ADDRESS");
    return (told || files::exists(qEnvironmentVariable("XDG_RUNTIME_DIR") + QStringLiteral("/bus"))) &&
           QDBusConnection::sessionBus().isConnected();
}

bool hasSystemBus() {
    return files::exists(QStringLiteral("/run/dbus/system_bus_socket")) && QDBusConnection::systemBus().isConnected();
}

}  // namespace qorv
