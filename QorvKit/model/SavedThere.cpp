#include "model/SavedThere.h"

#include "git/status/CheckedOut.h"
#include "platform/tasks/timers.h"

#include <QHash>

namespace qorv::SavedThere {

namespace {

// Seconds: a formatter takes up to five, and hosts are looked at every five.
constexpr double young = 10;

struct Noted {
    Save save;
    double at = 0;
};
QHash<Location, QList<Noted>>& all() {
    static QHash<Location, QList<Noted>> all;
    return all;
}

void forgetOld() {
    for (auto file = all().begin(); file != all().end();) {
        file->removeIf([](const Noted& noted) { return seconds() - noted.at > young; });
        file = file->isEmpty() ? all().erase(file) : std::next(file);
    }
}

}  // namespace

void note(const Location& file, const QByteArray& before, const QByteArray& after) {
    forgetOld();
    all()[file].append({{.before = before, .after = after}, seconds()});
}

void forget(const Location& file) { all().remove(file); }

Question about(const Location& root, const QString& path) {
    forgetOld();
    Question question{root, path, {}};
    for (const Noted& noted : all().value(root.child(path))) question.saves.append(noted.save);
    return question;
}

std::optional<QByteArray> Question::readBy(const QByteArray& known, const QByteArray& version) const {
    if (saves.isEmpty() || Git::isCheckedOut(version, 0, path, root)) return {};
    return readBefore(saves, known, version, [](const Save&) { return true; });
}

}  // namespace qorv::SavedThere
