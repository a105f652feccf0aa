/*
 * Compares the checksum with what the cksum program prints for the same bytes, and one SHA-256
 * with its known digest.
 */
#include "platform/text/hash.h"
#include "platform/processes/process.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

TEST(Checksum, IsThatOfTheRealProgram) {
    QByteArray bytes;
    const Environment environment = processEnvironment();
    // POSIX adds the length to the checksum in as few bytes as it needs: 255 takes one, 256 two,
    // 70'000 three.
    for (const int size : {0, 1, 3, 4, 5, 255, 256, 70'000}) {
        while (bytes.size() < size) bytes += char(bytes.size() * 31 + 7);
        const process::Output real = process::run(
            {.program = findExecutable("cksum", environment).value(), .environment = environment, .input = bytes});
        EXPECT_EQ(posixChecksum(bytes).toLatin1(), real.out.trimmed()) << size;
    }
}

TEST(Sha256, IsWrittenInHexadecimal) {
    EXPECT_EQ(sha256(""), "e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855");
}

}  // namespace
}  // namespace qorv
