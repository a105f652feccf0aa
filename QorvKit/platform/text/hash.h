// Fingerprints of bytes.

#pragma once

#include <QByteArray>
#include <QString>

namespace qorv {

QByteArray sha256Digest(QByteArrayView);           // 32 bytes
QString sha256(QByteArrayView);                    // in hexadecimal
QString posixChecksum(QByteArrayView);             // "<checksum> <size>", exactly as `cksum` prints them for the same bytes

}  // namespace qorv
