/*
 * Brings a window to the user through raw XCB requests. It reads the window's workspace, asks the
 * desktop to switch there, then asks it to activate the window. Both are messages to the window
 * manager, and nothing here waits for their effect.
 */
#include "platform/windows/workspace.h"

#include <QWidget>

#include <QtGui/private/qtx11extras_p.h>

#include <cstdlib>
#include <memory>

namespace qorv {

namespace {

// XCB allocates replies with `malloc`, so `free` must release them. A null reply is never passed
// to it.
template <class Reply>
std::unique_ptr<Reply, decltype(&std::free)> owned(Reply* reply) { return {reply, &std::free}; }

xcb_atom_t atom(std::string_view name) {
    auto* connection = QX11Info::connection();
    const auto request = xcb_intern_atom(connection, false, name.size(), name.data());
    const auto reply = owned(xcb_intern_atom_reply(connection, request, nullptr));
    return reply ? reply->atom : xcb_atom_t(XCB_ATOM_NONE);
}

// None when the property is missing or malformed, or when the window is on all workspaces: then
// there is nothing to switch to.
std::optional<quint32> workspaceOf(xcb_window_t window) {
    auto* connection = QX11Info::connection();
    const auto request = xcb_get_property(connection, false, window, atom("_NET_WM_DESKTOP"), XCB_ATOM_CARDINAL, 0, 1);
    const auto reply = owned(xcb_get_property_reply(connection, request, nullptr));
    if (!reply || reply->format != 32 || reply->value_len != 1) return std::nullopt;
    const auto workspace = *static_cast<const quint32*>(xcb_get_property_value(reply.get()));
    constexpr quint32 all = 0xFFFFFFFF;
    return workspace == all ? std::nullopt : std::optional(workspace);
}

void askDesktop(xcb_window_t window, std::string_view what, quint32 value) {
    xcb_client_message_event_t message{};
    message.response_type = XCB_CLIENT_MESSAGE;
    message.format = 32;
    message.window = window;
    message.type = atom(what);
    message.data.data32[0] = value;
    // Sent to the root window, where the window manager listens, while `message.window` says which
    // window is meant.
    xcb_send_event(QX11Info::connection(), false, QX11Info::appRootWindow(),
                   XCB_EVENT_MASK_SUBSTRUCTURE_NOTIFY | XCB_EVENT_MASK_SUBSTRUCTURE_REDIRECT,
                   reinterpret_cast<const char*>(&message));
}

}  // namespace

void goToWorkspaceOf(const QWidget& widget) {
    if (!QX11Info::isPlatformX11()) return;
    const auto window = xcb_window_t(widget.winId());
    // The switch is asked for first, so that the window is activated on a workspace already in
    // front.
    if (const auto workspace = workspaceOf(window)) askDesktop(QX11Info::appRootWindow(), "_NET_CURRENT_DESKTOP", *workspace);
    constexpr quint32 byUser = 2;
    askDesktop(window, "_NET_ACTIVE_WINDOW", byUser);
    // XCB only buffers requests: without this they could stay unsent.
    xcb_flush(QX11Info::connection());
}

}  // namespace qorv
