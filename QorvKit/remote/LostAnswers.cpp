#include "remote/LostAnswers.h"

#include "platform/text/hash.h"

#include <QMap>
#include <QSet>

#include <mutex>

namespace qorv::LostAnswers {

namespace {

struct Sent {
    std::mutex lock;
    QMap<QString, QSet<QString>> checksums;        // by the file's address
};
Sent& sent() {
    static auto& all = *new Sent;                  // never destroyed: a write may be under way when the program ends
    return all;
}

}  // namespace

void add(const Location& file, const QByteArray& text) {
    std::lock_guard guard(sent().lock);
    sent().checksums[file.projectKey()].insert(posixChecksum(text));
}

void settle(const Location& file) {
    std::lock_guard guard(sent().lock);
    sent().checksums.remove(file.projectKey());
}

bool areLeft(const Location& file) {
    std::lock_guard guard(sent().lock);
    return sent().checksums.contains(file.projectKey());
}

bool explains(const Location& file, const QByteArray& bytes) {
    std::lock_guard guard(sent().lock);
    const auto found = sent().checksums.constFind(file.projectKey());
    return found != sent().checksums.constEnd() && found->contains(posixChecksum(bytes));
}

}  // namespace qorv::LostAnswers
