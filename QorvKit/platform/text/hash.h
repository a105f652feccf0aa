// Fingerprints of bytes.

#pragma once

#include <QByteArray>
#include <QString>

namespace qorv {

QByteArray sha256Digest(QByteArrayView);           // 32 bytes
QString sha256(QByteArrayView);                    // in hexadecimal
QString blobName(QByteArrayView, int length);      // that Git gives these contents: 40 digits, or 64 in a SHA-256 repository
quint64 keyedHash(QByteArrayView, quint64 key);     // SipHash: short and quick. Without the key nobody can look up what has it
QString posixChecksum(QByteArrayView);             // "<checksum> <size>", exactly as `cksum` prints them for the same bytes

}  // namespace qorv
