/*
 * Computes SHA-256 digests, and the checksum and size that the POSIX tool `cksum` prints. A digest
 * goes through the processor's SHA instructions where `hasShaInstructions` finds them and through
 * Qt elsewhere, with the same result. The fast way feeds whole blocks straight from the input,
 * then a padded copy of the rest, through one running state. The checksum uses tables built at
 * compile time.
 */
#include "platform/hash.h"

#include <QCryptographicHash>
#include <QtEndian>

#include <array>
#include <cstring>

#ifdef __x86_64__
#include <cpuid.h>
#include <immintrin.h>
#endif

namespace qorv {

namespace {

// Four tables take four bytes a step, which is three times as fast as one.
constexpr std::array<std::array<quint32, 256>, 4> checksumTables = [] {
    std::array<std::array<quint32, 256>, 4> tables = {};
    for (quint32 i = 0; i < 256; i++) {
        // The byte starts at the top and is pushed out bit by bit. For `i` = 1 the bit falls out
        // at the eighth shift, so `tables[0][1]` is 0x04C11DB7.
        quint32 value = i << 24;
        for (int bit = 0; bit < 8; bit++) value = value << 1 ^ (value >> 31 ? 0x04C11DB7 : 0);
        tables[0][i] = value;
    }
    for (size_t t = 1; t < 4; t++) {
        // `tables[t][i]` is what byte `i` becomes once `t` zero bytes have followed it:
        // `tables[1][1]` is 0xC11DB700 ^ `tables[0][4]` = 0xD219C1DC.
        for (size_t i = 0; i < 256; i++) tables[t][i] = tables[t - 1][i] << 8 ^ tables[0][tables[t - 1][i] >> 24];
    }
    return tables;
}();

quint32 addByte(quint32 sum, uchar byte) { return sum << 8 ^ checksumTables[0][sum >> 24 ^ byte]; }

#ifdef __x86_64__

// Qt computes SHA-256 at 200 MB a second, which is felt when a large file is saved. Most processors have instructions that are
// eight times as fast.
bool hasShaInstructions() {
    static const bool has = [] {
        unsigned a, b = 0, c, d;
        // `addBlocks` is compiled for both sets, so a processor that lacks one would stop the
        // program with an illegal instruction.
        return __get_cpuid_count(7, 0, &a, &b, &c, &d) && b & bit_SHA && __builtin_cpu_supports("sse4.1");
    }();
    return has;
}

alignas(16) constexpr std::array<quint32, 64> shaConstants = {
    0x428a2f98, 0x71374491, 0xb5c0fbcf, 0xe9b5dba5, 0x3956c25b, 0x59f111f1, 0x923f82a4, 0xab1c5ed5, 0xd807aa98, 0x12835b01, 0x243185be,
    0x550c7dc3, 0x72be5d74, 0x80deb1fe, 0x9bdc06a7, 0xc19bf174, 0xe49b69c1, 0xefbe4786, 0x0fc19dc6, 0x240ca1cc, 0x2de92c6f, 0x4a7484aa,
    0x5cb0a9dc, 0x76f988da, 0x983e5152, 0xa831c66d, 0xb00327c8, 0xbf597fc7, 0xc6e00bf3, 0xd5a79147, 0x06ca6351, 0x14292967, 0x27b70a85,
    0x2e1b2138, 0x4d2c6dfc, 0x53380d13, 0x650a7354, 0x766a0abb, 0x81c2c92e, 0x92722c85, 0xa2bfe8a1, 0xa81a664b, 0xc24b8b70, 0xc76c51a3,
    0xd192e819, 0xd6990624, 0xf40e3585, 0x106aa070, 0x19a4c116, 0x1e376c08, 0x2748774c, 0x34b0bcb5, 0x391c0cb3, 0x4ed8aa4a, 0x5b9cca4f,
    0x682e6ff3, 0x748f82ee, 0x78a5636f, 0x84c87814, 0x8cc70208, 0x90befffa, 0xa4506ceb, 0xbef9a3f7, 0xc67178f2};

struct ShaState {                                  // the eight words in the order that the instructions want
    // Arguments run from the highest lane down: A is on top, F at the bottom. A new state holds
    // the start values of SHA-256.
    __m128i abef = _mm_set_epi32(0x6a09e667, int(0xbb67ae85), 0x510e527f, int(0x9b05688c));
    __m128i cdgh = _mm_set_epi32(0x3c6ef372, int(0xa54ff53a), 0x1f83d9ab, 0x5be0cd19);
};

__attribute__((target("sha,sse4.1"))) void addBlocks(ShaState& state, const char* at, qsizetype blocks) {
    const __m128i bigEndian = _mm_set_epi8(12, 13, 14, 15, 8, 9, 10, 11, 4, 5, 6, 7, 0, 1, 2, 3);
    const auto* constants = reinterpret_cast<const __m128i*>(shaConstants.data());
    auto [abef, cdgh] = state;
    for (; blocks > 0; blocks--, at += 64) {
        const __m128i abefBefore = abef, cdghBefore = cdgh;
        __m128i words[4];
        for (int i = 0; i < 4; i++) words[i] = _mm_shuffle_epi8(_mm_loadu_si128(reinterpret_cast<const __m128i*>(at) + i), bigEndian);
#pragma clang loop unroll(full)
        for (int four = 0; four < 16; four++) {    // rounds
            __m128i& word = words[four % 4];
            const __m128i mixed = _mm_add_epi32(word, constants[four]);
            // Two rounds yield the new ABEF, and the old ABEF is the new CDGH. So the variables
            // swap roles here and swap back on the next line, which takes the upper two words of
            // `mixed`.
            cdgh = _mm_sha256rnds2_epu32(cdgh, abef, mixed);
            abef = _mm_sha256rnds2_epu32(abef, cdgh, _mm_shuffle_epi32(mixed, 0x0e));
            const __m128i next = words[(four + 1) % 4], third = words[(four + 2) % 4], last = words[(four + 3) % 4];
            // Replaces the four words just used by those sixteen places on, so four vectors do for
            // all 64 rounds. `third` and `last` together give the words seven places back.
            word = _mm_sha256msg2_epu32(_mm_add_epi32(_mm_sha256msg1_epu32(word, next), _mm_alignr_epi8(last, third, 4)), last);
        }
        abef = _mm_add_epi32(abef, abefBefore);
        cdgh = _mm_add_epi32(cdgh, cdghBefore);
    }
    state = {abef, cdgh};
}

QByteArray sha256ByInstructions(QByteArrayView bytes) {
    ShaState state;
    const qsizetype whole = bytes.size() / 64, rest = bytes.size() % 64;
    addBlocks(state, bytes.data(), whole);

    std::array<char, 128> end = {};                // what is left, one bit, zeros and the number of bits
    // An empty view may have a null pointer, which `memcpy` must not get even for no bytes.
    if (rest) std::memcpy(end.data(), bytes.data() + whole * 64, size_t(rest));
    end[size_t(rest)] = char(0x80);
    // The 0x80 and the eight bytes of length need nine places: 55 bytes left over fill one block
    // exactly, 56 take a second.
    const qsizetype blocks = rest < 56 ? 1 : 2;
    qToBigEndian(quint64(bytes.size()) * 8, end.data() + blocks * 64 - 8);
    addBlocks(state, end.data(), blocks);

    alignas(16) std::array<quint32, 8> words;      // F E B A, H G D C
    _mm_store_si128(reinterpret_cast<__m128i*>(words.data()), state.abef);
    _mm_store_si128(reinterpret_cast<__m128i*>(words.data()) + 1, state.cdgh);
    QByteArray digest(32, Qt::Uninitialized);
    constexpr std::array places = {3, 2, 7, 6, 1, 0, 5, 4};
    for (size_t i = 0; i < 8; i++) qToBigEndian(words[size_t(places[i])], digest.data() + i * 4);
    return digest;
}

#endif

}  // namespace

QByteArray sha256Digest(QByteArrayView bytes) {
#ifdef __x86_64__
    if (hasShaInstructions()) return sha256ByInstructions(bytes);
#endif
    QCryptographicHash hash(QCryptographicHash::Sha256);
    hash.addData(bytes);
    return hash.result();
}

QString sha256(QByteArrayView bytes) { return QString::fromLatin1(sha256Digest(bytes).toHex()); }

QString posixChecksum(QByteArrayView bytes) {
    const auto* at = reinterpret_cast<const uchar*>(bytes.data());
    const uchar* const end = at + bytes.size();
    quint32 sum = 0;
    for (; end - at >= 4; at += 4) {
        sum ^= quint32(at[0]) << 24 | quint32(at[1]) << 16 | quint32(at[2]) << 8 | at[3];
        // The first of the four bytes has three behind it and takes table 3; the last has none and
        // takes table 0.
        sum = checksumTables[3][sum >> 24] ^ checksumTables[2][sum >> 16 & 255] ^ checksumTables[1][sum >> 8 & 255] ^
              checksumTables[0][sum & 255];
    }
    for (; at < end; at++) sum = addByte(sum, *at);
    // Lowest byte first, without leading zeros: 300 adds 0x2C, then 0x01. Empty input adds nothing
    // and gives "4294967295 0".
    for (quint64 size = quint64(bytes.size()); size; size >>= 8) sum = addByte(sum, uchar(size));   // the size counts too
    return QString::number(~sum) + u' ' + QString::number(bytes.size());
}

}  // namespace qorv
