// What real programs printed, and how another terminal showed it. `record` makes both anew.

#include "terminal/shown.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QFile>

using namespace qorv;

namespace {

// A file that cannot be opened reads as empty, so a missing `.screen` shows up as a difference in
// the comparison.
QByteArray contents(const QString& path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

}  // namespace

TEST(Recordings, LookAsInAnotherTerminal) {
    QDir folder(QStringLiteral(QORV_SOURCE_FOLDER "/tests/terminal/recordings"));
    QStringList names = folder.entryList({QStringLiteral("*.bytes")});
    // Without a least number the test would pass when the folder is not found and the loop has
    // nothing to do.
    EXPECT_GE(names.size(), 15);
    for (const QString& name : names) {
        Emulator terminal(24, 80);
        terminal.feed(contents(folder.filePath(name)));
        // Takes "bytes" off the name but leaves the dot. Spaces and empty rows at the end are then
        // removed, since `shown` does not give them either.
        QStringList expected = QString::fromUtf8(contents(folder.filePath(name.chopped(5) + "screen"))).split('\n');
        for (QString& row : expected) {
            while (row.endsWith(' ')) row.chop(1);
        }
        while (!expected.isEmpty() && expected.last().isEmpty()) expected.removeLast();
        EXPECT_EQ(test::shown(terminal), expected.join('\n')) << name.toStdString();
    }
}
