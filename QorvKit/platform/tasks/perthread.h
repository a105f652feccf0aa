// Caches that each thread has for itself, because what they hold belongs to the thread that made it (fonts) or is not worth a
// lock (pictures). They go when the thread ends; the main thread's go with the application, before Qt closes its fonts.

#pragma once

#include <QCoreApplication>
#include <QThread>
#include <QThreadStorage>

namespace qorv {

template <class T>
T& perThread() {
    static QThreadStorage<T*> storage;
    if (!storage.hasLocalData()) {
        storage.setLocalData(new T);
        const auto* application = QCoreApplication::instance();
        if (application && application->thread() == QThread::currentThread()) {
            qAddPostRoutine([] { storage.setLocalData(nullptr); });
        }
    }
    return *storage.localData();
}

}  // namespace qorv
