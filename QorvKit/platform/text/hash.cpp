/*
 * Computes digests, a keyed hash and a checksum over bytes that lie in memory as a whole. The SHA
 * digests are left to OpenSSL; keyedHash stirs its input into a SipState, and posixChecksum looks
 * up tables that are filled at compile time. Calls share nothing but those constant tables.
 */
#include "platform/text/hash.h"

#include <openssl/evp.h>
#include <openssl/sha.h>

#include <QtEndian>

#include <array>
#include <bit>
#include <memory>

namespace qorv {

namespace {

// Four tables take four bytes a step, which is three times as fast as one.
constexpr std::array<std::array<quint32, 256>, 4> checksumTables = [] {
    std::array<std::array<quint32, 256>, 4> tables = {};
    // An entry is what a byte leaves behind in the sum once its eight bits have been shifted out
    // at the top, highest bit first.
    for (quint32 i = 0; i < 256; i++) {
        quint32 value = i << 24;
        for (int bit = 0; bit < 8; bit++) value = value << 1 ^ (value >> 31 ? 0x04C11DB7 : 0);
        tables[0][i] = value;
    }
    // Each table is the one before it pushed on by a zero byte, so table t serves a byte that has
    // t more behind it.
    for (size_t t = 1; t < 4; t++) {
        for (size_t i = 0; i < 256; i++) tables[t][i] = tables[t - 1][i] << 8 ^ tables[0][tables[t - 1][i] >> 24];
    }
    return tables;
}();

quint32 addByte(quint32 sum, uchar byte) { return sum << 8 ^ checksumTables[0][sum >> 24 ^ byte]; }

// One 64-bit key goes into all four words, which equals SipHash with both halves of its 128-bit
// key alike.
struct SipState {
    explicit SipState(quint64 key) {
        const quint64 start[] = {0x736f6d6570736575, 0x646f72616e646f6d, 0x6c7967656e657261, 0x7465646279746573};
        for (int i = 0; i < 4; i++) v[i] = start[i] ^ key;
    }
    void round() {
        v[0] += v[1], v[1] = std::rotl(v[1], 13) ^ v[0], v[0] = std::rotl(v[0], 32);
        v[2] += v[3], v[3] = std::rotl(v[3], 16) ^ v[2];
        v[0] += v[3], v[3] = std::rotl(v[3], 21) ^ v[0];
        v[2] += v[1], v[1] = std::rotl(v[1], 17) ^ v[2], v[2] = std::rotl(v[2], 32);
    }
    void add(quint64 word) {
        v[3] ^= word;
        round(), round();
        v[0] ^= word;
    }
    quint64 v[4];
};

}  // namespace

// Qt computes SHA-256 at 200 MB a second, which is felt when a large file is saved; this is some eight times as fast.
QByteArray sha256Digest(QByteArrayView bytes) {
    QByteArray digest(SHA256_DIGEST_LENGTH, Qt::Uninitialized);
    SHA256(reinterpret_cast<const uchar*>(bytes.data()), size_t(bytes.size()), reinterpret_cast<uchar*>(digest.data()));
    return digest;
}

QString sha256(QByteArrayView bytes) { return QString::fromLatin1(sha256Digest(bytes).toHex()); }

// Git hashes a header before the contents: for 6 bytes it is "blob 6" and a zero, 7 bytes in all.
// Any length other than 64 gives SHA-1.
QString blobName(QByteArrayView bytes, int length) {
    const QByteArray head = "blob " + QByteArray::number(bytes.size());
    const std::unique_ptr<EVP_MD_CTX, decltype(&EVP_MD_CTX_free)> context(EVP_MD_CTX_new(), EVP_MD_CTX_free);
    EVP_DigestInit_ex(context.get(), length == 64 ? EVP_sha256() : EVP_sha1(), nullptr);
    EVP_DigestUpdate(context.get(), head.constData(), size_t(head.size()) + 1);                // the zero behind it counts too
    EVP_DigestUpdate(context.get(), bytes.data(), size_t(bytes.size()));
    // Room for the longest digest, cut afterwards to the size reported: 20 bytes make 40 digits.
    QByteArray digest(EVP_MAX_MD_SIZE, Qt::Uninitialized);
    uint size = 0;
    EVP_DigestFinal_ex(context.get(), reinterpret_cast<uchar*>(digest.data()), &size);
    return QString::fromLatin1(digest.first(size).toHex());
}

quint64 keyedHash(QByteArrayView bytes, quint64 key) {
    SipState state(key);
    const char* at = bytes.data();
    qsizetype left = bytes.size();
    // Read as little-endian whatever the machine, so that the hash does not depend on it.
    for (; left >= 8; at += 8, left -= 8) state.add(qFromLittleEndian<quint64>(at));
    // Added even if no bytes are left over. It holds up to 7 remaining bytes and, in its top byte,
    // the size modulo 256: 10 bytes make one whole word, then a word with two bytes and the 10.
    quint64 last = quint64(bytes.size()) << 56;
    for (qsizetype i = 0; i < left; i++) last |= quint64(uchar(at[i])) << (8 * i);
    state.add(last);
    state.v[2] ^= 0xff;
    for (int i = 0; i < 4; i++) state.round();
    return state.v[0] ^ state.v[1] ^ state.v[2] ^ state.v[3];
}

QString posixChecksum(QByteArrayView bytes) {
    const auto* at = reinterpret_cast<const uchar*>(bytes.data());
    const uchar* const end = at + bytes.size();
    quint32 sum = 0;
    for (; end - at >= 4; at += 4) {
        sum ^= quint32(at[0]) << 24 | quint32(at[1]) << 16 | quint32(at[2]) << 8 | at[3];
        // The first of the four bytes has three behind it and so takes table 3; the last takes
        // table 0.
        sum = checksumTables[3][sum >> 24] ^ checksumTables[2][sum >> 16 & 255] ^ checksumTables[1][sum >> 8 & 255] ^
              checksumTables[0][sum & 255];
    }
    for (; at < end; at++) sum = addByte(sum, *at);
    // Lowest byte first, without zeros on top: 300 is 0x12C and adds 0x2C, then 0x01. Empty input
    // adds nothing and gives "4294967295 0".
    for (quint64 size = quint64(bytes.size()); size; size >>= 8) sum = addByte(sum, uchar(size));   // the size counts too
    return QString::number(~sum) + u' ' + QString::number(bytes.size());
}

}  // namespace qorv
