/*
 * Puts terminals under load, once with random input and once with costly sequences. The first test
 * mixes pieces of recordings and hand-picked sequences and leaves the judgement to `problemWith`;
 * the second measures the effort of many repeats.
 */
#include "terminal/hostile.h"

#include "support/effort.h"

#include <gtest/gtest.h>

#include <QDir>
#include <QElapsedTimer>
#include <QFile>

#include <random>

using namespace qorv;

// What real programs print, torn to pieces and put together by chance, with odd numbers and other sizes in between.
TEST(Hostile, OutputNeverBreaksTheScreen) {
    // The bytes F8, FA and FF are not text here: `problemWith` takes them for a change of size.
    QList<QByteArray> pieces{"\x1b[", "\x1b]", "\x1bP", "\x1b\\", "\x1b[?69h", "\x1b[3;7s", "\x1b[2;5r", "\x1b[4h",
                             "\x1b[?1049h", "\x1b[?1049l", "中", "e\u0301", "👍🏽", "65535", ";", ":", "\t", "\b", "\r",
                             "\n", "\x1b[b", "\x1b[?6h", "\xF8", "\xFA", "\xFF"};
    QDir folder(QStringLiteral(QORV_SOURCE_FOLDER "/tests/terminal/recordings"));
    for (const QString& name : folder.entryList({QStringLiteral("*.bytes")})) {
        QFile file(folder.filePath(name));
        ASSERT_TRUE(file.open(QFile::ReadOnly));
        // Splitting removes the ESC, so it is put back before each part.
        for (const QByteArray& part : file.readAll().split('\x1b')) pieces += '\x1b' + part;
    }
    // With a fixed seed the inputs come in the same order on each run; the time only decides how
    // many are tried.
    std::mt19937 random(1);
    QElapsedTimer timer;
    timer.start();
    while (timer.elapsed() < 5000) {
        QByteArray input;
        for (int i = random() % 60; i >= 0; i--) {
            QByteArray piece = pieces[random() % pieces.size()];
            // About one piece in eight gets a random byte somewhere.
            if (random() % 8 == 0 && !piece.isEmpty()) piece[random() % piece.size()] = char(random());
            input += piece;
        }
        const char* problem = test::problemWith(input);
        ASSERT_EQ(problem, nullptr) << problem << "\n" << input.toPercentEncoding().constData();
    }
}

// However much is asked at once, a frame is not far.
TEST(Hostile, SequencesTakeNoLongTime) {
    for (const QByteArray piece :
         {"\x1b[65535b", "\x1b[65535L", "\x1b[65535S", "\x1b[65535T", "\x1b[65535@", "\x1b[41m\x1b[2J", "\x1b[3J",
          "\x1b[?1049h\x1b[?1049l", "\x1b[65535Z", "\x1b[?45h\x1b[65535D", "\x1b[?69h\x1b[2;50s\x1b[65535S"}) {
        Emulator terminal(50, 160);
        terminal.feed(QByteArray(100'000, 'x'));
        const test::Effort effort;
        // About 64 KiB whatever the piece: one of 8 bytes is repeated 8192 times.
        terminal.feed(piece.repeated(65536 / piece.size()));
        EXPECT_LT(effort.seconds(), 0.5) << piece.toPercentEncoding().constData();
    }
}
