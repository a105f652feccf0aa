/*
 * Makes a uniquely named folder, reads and writes files by names relative to it, and removes the
 * whole tree at the end.
 */
#include "support/folder.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"

#include <gtest/gtest.h>

#include <chrono>
#include <cstdlib>
#include <thread>

namespace qorv::test {

Folder::Folder() {
    const char* chosen = getenv("TMPDIR");         // a benchmark of many files wants one in memory
    QByteArray name = QByteArray(chosen && *chosen ? chosen : "/tmp") + "/qorvel-test-XXXXXX";
    // mkdtemp replaces the six X in place, so `name` holds the real path only after this call.
    if (!mkdtemp(name.data())) throw Error{"no folder in " + pathFromBytes(name)};
    place = pathFromBytes(name);
}

// Something that the test began may still write there.
Folder::~Folder() {
    // Fifty tries 20 ms apart make about a second; after that the folder stays, since a destructor
    // must not throw.
    for (int tries = 0; tries < 50; tries++) {
        try {
            files::removeItem(place);
            return;
        } catch (const Error&) {
            std::this_thread::sleep_for(std::chrono::milliseconds(20));
        }
    }
}

QString Folder::path(const QString& name) const { return join(place, name); }

void Folder::write(const QString& name, const QByteArray& bytes) const {
    files::makeFolders(parentPath(path(name)));
    files::writeAtomic(path(name), bytes);
}

QByteArray Folder::read(const QString& name) const {
    const files::Contents contents = files::read(path(name), 1 << 30);
    // The test fails but goes on, so the caller still gets whatever bytes there are.
    EXPECT_EQ(contents.state, files::ReadState::Read) << qPrintable(shownPath(name));
    return contents.bytes;
}

bool Folder::has(const QString& name) const { return files::info(path(name)).has_value(); }

void Folder::remove(const QString& name) const { files::removeItem(path(name)); }

}  // namespace qorv::test
