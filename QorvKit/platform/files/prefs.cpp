#include "platform/files/prefs.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/processes/descriptor.h"
#include "platform/tasks/background.h"
#include "platform/tasks/job.h"
#include "platform/text/json.h"
#include "platform/text/language.h"
#include "platform/text/numbers.h"
#include "platform/text/text.h"

#include <QCoreApplication>
#include <QJsonArray>

#include <mutex>
#include <thread>

#include <fcntl.h>
#include <sys/file.h>

namespace qorv {

using namespace std::chrono_literals;

// Workers write it, and at the end the main thread.
namespace {

QJsonValue merged(const QJsonValue& before, const QJsonValue& ours, const QJsonValue& theirs);

QJsonObject merged(const QJsonObject& before, const QJsonObject& ours, const QJsonObject& theirs) {
    QJsonObject all = theirs;
    for (const QString& key : before.keys())
        if (!ours.contains(key)) all.remove(key);
    for (const QString& key : ours.keys())
        if (ours[key] != before[key]) all[key] = merged(before[key], ours[key], theirs[key]);
    return all;
}

// Joins two versions of a list: what is in ours, in our order, then what the others have added.
QJsonArray merged(const QJsonArray& before, const QJsonArray& ours, const QJsonArray& theirs) {
    QJsonArray all;
    for (const QJsonValue& element : ours)
        if (theirs.contains(element) || !before.contains(element)) all.append(element);
    for (const QJsonValue& element : theirs)
        if (!ours.contains(element) && !before.contains(element)) all.append(element);
    return all;
}

// Joins a value that both have changed: lists and groups keep what each has added; of anything else ours is kept.
QJsonValue merged(const QJsonValue& before, const QJsonValue& ours, const QJsonValue& theirs) {
    // Measures, such as the frame of a window, only make sense as a whole.
    const bool isMeasure = ours.isArray() && ours[0].isDouble();
    if (ours.isArray() && theirs.isArray() && !isMeasure) return merged(before.toArray(), ours.toArray(), theirs.toArray());
    if (ours.isObject() && theirs.isObject()) return merged(before.toObject(), ours.toObject(), theirs.toObject());
    return ours;
}

}  // namespace

struct Preferences::File {
    explicit File(const QString& path) : path(path) {}

    // Older values than those in the file are not written any more.
    void write(const QJsonObject& values, quint64 version) {
        std::lock_guard lock(mutex);
        if (version <= written) return;
        const Descriptor alone = lockBeside();
        files::writeAtomic(path, writeJson(withThoseOfOthers(values)), 0600);
        last = values;
        written = version;
    }

    // The file may have been written by another copy of the program, in a container or on another machine with the same home. So
    // only what was changed here is changed there.
    QJsonObject withThoseOfOthers(const QJsonObject& values) const {
        const auto there = readJson(files::read(path, mostBytes).bytes);
        return there && there->isObject() ? merged(last, values, there->toObject()) : values;
    }

    // None where the disk knows no locks, or when somebody holds it for ever.
    Descriptor lockBeside() const {
        Descriptor file(open(pathToBytes(path + ".lock").constData(), O_RDWR | O_CREAT | O_NOFOLLOW | O_CLOEXEC, 0600));
        for (int tries = 0; file && tries < 100 && flock(file.get(), LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK; tries++)
            std::this_thread::sleep_for(10ms);
        return file;
    }

    // `tell` and `noteWrite` run on the main thread.
    void tell(const QString& problem) { hear ? hear(problem) : untold.append(problem); }
    void noteWrite(const QString& problem) {       // a full disk is told once, not with every change
        if (!problem.isEmpty() && !failing) tell(problem);
        failing = !problem.isEmpty();
    }

    static constexpr qint64 mostBytes = 64 << 20;
    const QString path;
    std::mutex mutex;
    quint64 written = 0;
    QJsonObject last;                              // of ours, as read or written
    bool untouchable = false;                      // what could not be read must not be overwritten

    std::function<void(const QString&)> hear;
    QStringList untold;
    bool failing = false;
};

Preferences::Preferences(const QString& path) : file(std::make_shared<File>(path)) { load(); }

static QString setAside(const QString& path) {
    for (int n = 1;; n++) {
        QString other = join(parentPath(path), fill("%1.damaged-%2.%3", stem(path), n, extension(path)));
        if (files::info(other)) continue;
        files::moveItem(path, other);
        return other;
    }
}

void Preferences::load() {
    auto contents = files::read(file->path, File::mostBytes);
    if (contents.state == files::ReadState::Absent) return;
    if (auto json = readJson(contents.bytes); json && json->isObject()) {
        file->last = values = json->toObject();
        return;
    }
    QString problem = contents.problem;
    if (contents.state != files::ReadState::Failed) {
        try {
            file->tell(fill(say("The preferences were damaged. They are kept in “%1”, and new ones have been started.",
                                "偏好设置已损坏。原文件保存在“%1”，现已使用新的设置。"),
                            shownPath(setAside(file->path))));
            return;
        } catch (const Error& error) {
            problem = error.text;
        }
    }
    file->untouchable = true;
    file->tell(fill(say("The preferences could not be read. Changes are not saved until the next start. %1",
                        "无法读取偏好设置。下次启动之前，更改不会被保存。%1"),
                    problem));
}

void Preferences::onProblem(std::function<void(const QString&)> hear) {
    file->hear = std::move(hear);
    for (auto& problem : std::exchange(file->untold, {})) file->tell(problem);
}

std::optional<QString> Preferences::text(const QString& key) const {
    auto value = values[key];
    return value.isString() ? std::optional(value.toString()) : std::nullopt;
}

std::optional<bool> Preferences::boolean(const QString& key) const {
    auto value = values[key];
    return value.isBool() ? std::optional(value.toBool()) : std::nullopt;
}

std::optional<qint64> Preferences::integer(const QString& key) const {
    auto value = values[key];
    if (!value.isDouble()) return {};
    return value.toInteger(toInt(value.toDouble()));
}

std::optional<double> Preferences::number(const QString& key) const {
    auto value = values[key];
    return value.isDouble() ? std::optional(value.toDouble()) : std::nullopt;
}

std::optional<QJsonArray> Preferences::list(const QString& key) const {
    auto value = values[key];
    return value.isArray() ? std::optional(value.toArray()) : std::nullopt;
}

std::optional<QJsonObject> Preferences::dictionary(const QString& key) const {
    auto value = values[key];
    return value.isObject() ? std::optional(value.toObject()) : std::nullopt;
}

void Preferences::set(const QString& key, const QJsonValue& value) {
    if (values.value(key) == value) return;
    values.insert(key, value);
    saveSoon();
}

void Preferences::remove(const QString& key) {
    if (!values.contains(key)) return;
    values.remove(key);
    saveSoon();
}

void Preferences::saveSoon() {
    Q_ASSERT(isMainThread());
    version++;
    const bool isStarting = !QCoreApplication::instance();       // no timer yet: written with the next change, or at the end
    if (file->untouchable || isStarting || soon.running()) return;
    soon = after(500ms, [this] {
        spawn([file = file, values = values, version = version]() -> Task<> {
            QString problem;
            try {
                co_await background([=] { file->write(values, version); });
            } catch (const Error& error) {
                problem = error.text;              // the next change tries again, and so does `flush`
            }
            file->noteWrite(problem);
        });
    });
}

void Preferences::flush() {
    soon.stop();
    if (file->untouchable) return;
    try {
        file->write(values, version);
    } catch (const Error& error) {
        file->noteWrite(error.text);
    }
}

Preferences& preferences() {
    static auto& all = *new Preferences(join(configFolder(), "preferences.json"));
    return all;
}

}  // namespace qorv
