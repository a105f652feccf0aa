// One process per user: a later start hands over what it was asked to open, and ends.

#pragma once

#include "platform/tasks/error.h"

#include <QString>
#include <QStringList>

#include <functional>

namespace qorv {

// What a start of the program asks for. Without anything to open it asks for the main window.
struct StartRequest {
    QStringList arguments;                         // without the program's name and what belongs to Qt
    QString folder;                                // relative ones begin there
    QString activationToken = {};                  // lets the window come to the front
    QString display = {};                          // on which its windows would appear; empty: none, or it does not matter

    QStringList addresses() const;                 // "qorvel:…", as they are
    QStringList paths() const;                     // files and folders, absolute
    QStringList filePaths() const;                 // of "file:…" addresses
};

// True: we are the one. False: the one that runs has taken the request, and we may end. Throws when it does not answer, or shows
// its windows on another display, where nobody would see what was asked for.
// Needs no application object; what others ask for waits until somebody listens.
bool claim(const StartRequest&);
void onStartRequest(std::function<void(StartRequest)>);           // called on the main thread, from now on

// Starts the program anew once this process has ended.
void restart();

// SIGTERM, SIGINT, SIGHUP and the end of the desktop session: save and end without a question. On the main thread.
void onEndRequest(std::function<void()>);
// The desktop wants everything saved: before its session ends, but that can still be called off, or just because somebody asked.
// Or it is gone already, and the program ends right after.
void onSaveRequest(std::function<void()>);

}  // namespace qorv
