#include "remote/LostAnswers.h"

#include <QList>
#include <QMap>

#include <algorithm>
#include <mutex>

namespace qorv::LostAnswers {

namespace {

struct Write {
    std::optional<QByteArray> before;
    QByteArray after;
};

struct Sent {
    std::mutex lock;
    QMap<QString, QList<Write>> writes;            // by the file's address
};
Sent& sent() {
    static auto& all = *new Sent;                  // never destroyed: a write may be under way when the program ends
    return all;
}

// What the file grows by comes first, then the rest from its start, then it is cut to its new length.
bool isOnTheWay(const QByteArray& bytes, const Write& write) {
    const QByteArray& after = write.after;
    if (!write.before || bytes.size() < write.before->size()) return bytes == after;
    const QByteArray grown = *write.before + after.mid(write.before->size());
    if (!grown.startsWith(bytes) && bytes.size() != grown.size()) return false;
    const auto written = std::ranges::mismatch(bytes, after).in1 - bytes.begin();
    return QByteArrayView(bytes).sliced(written) == QByteArrayView(grown).sliced(written, bytes.size() - written);
}

}  // namespace

void add(const Location& file, const std::optional<QByteArray>& before, const QByteArray& text) {
    std::lock_guard guard(sent().lock);
    sent().writes[file.projectKey()].append({before, text});
}

void settle(const Location& file) {
    std::lock_guard guard(sent().lock);
    sent().writes.remove(file.projectKey());
}

std::optional<QByteArray> whatExplains(const Location& file, const QByteArray& bytes) {
    std::lock_guard guard(sent().lock);
    const auto writes = sent().writes.value(file.projectKey());
    const auto found = std::ranges::find_if(writes, [&](const Write& write) { return isOnTheWay(bytes, write); });
    return found == writes.end() ? std::nullopt : std::optional(found->after);
}

}  // namespace qorv::LostAnswers
