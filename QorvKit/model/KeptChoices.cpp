#include "model/KeptChoices.h"

#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/text/hash.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <QDataStream>
#include <QIODevice>

#include <map>
#include <mutex>

namespace qorv {

static QDataStream& operator<<(QDataStream& out, const SeenLine& line) {
    return out << line.text << line.words << line.line << line.from << line.to << line.isRemoved << line.isOut << line.isTelling;
}
static QDataStream& operator>>(QDataStream& in, SeenLine& line) {
    return in >> line.text >> line.words >> line.line >> line.from >> line.to >> line.isRemoved >> line.isOut >> line.isTelling;
}
static QDataStream& operator<<(QDataStream& out, const SeenChange& seen) {
    return out << seen.lines << seen.gone << seen.oldSize << seen.key << seen.committedPath << seen.head << seen.version
               << seen.awaySince;
}
static QDataStream& operator>>(QDataStream& in, SeenChange& seen) {
    return in >> seen.lines >> seen.gone >> seen.oldSize >> seen.key >> seen.committedPath >> seen.head >> seen.version
              >> seen.awaySince;
}

namespace {

// The version of the file's format. In version 1 `leftOutOfLast` was missing, in version 2 `besideTakenBack` and `waiting`, in
// version 3 the `besideTakenBack` of those that wait.
constexpr quint32 form = 4;

using Others = QHash<QString, QList<SeenChange>>;            // that belong to one, by path

QByteArray written(const CommitChoices& choices) {
    QByteArray bytes;
    QDataStream out(&bytes, QIODevice::WriteOnly);
    out.setVersion(QDataStream::Qt_6_4);
    Others besideTakenBack, waiting;
    QHash<QString, QList<QList<SeenChange>>> besideWaiting;
    for (const auto& [path, seen] : choices.leftOut.asKeyValueRange()) {
        if (!seen.besideTakenBack.isEmpty()) besideTakenBack.insert(path, seen.besideTakenBack);
        if (!seen.waiting.isEmpty()) waiting.insert(path, seen.waiting);
        for (const SeenChange& other : seen.waiting) besideWaiting[path].append(other.besideTakenBack);
    }
    out << form << choices.ticks << choices.leftOut << choices.leftOutOfLast << besideTakenBack << waiting << besideWaiting;
    return bytes;
}

CommitChoices readFrom(const QByteArray& bytes) {
    QDataStream in(bytes);
    in.setVersion(QDataStream::Qt_6_4);
    quint32 found = 0;
    CommitChoices choices;
    in >> found;
    if (found >= 1 && found <= form) in >> choices.ticks >> choices.leftOut;
    if (found >= 2 && found <= form) in >> choices.leftOutOfLast;
    if (found >= 3 && found <= form) {
        Others besideTakenBack, waiting;
        in >> besideTakenBack >> waiting;
        for (const auto& [path, seen] : std::as_const(besideTakenBack).asKeyValueRange())
            choices.leftOut[path].besideTakenBack = seen;
        for (const auto& [path, seen] : std::as_const(waiting).asKeyValueRange()) choices.leftOut[path].waiting = seen;
    }
    if (found == form) {
        QHash<QString, QList<QList<SeenChange>>> besideWaiting;
        in >> besideWaiting;
        for (const auto& [path, all] : std::as_const(besideWaiting).asKeyValueRange())
            for (qsizetype i = 0; i < std::min(all.size(), choices.leftOut[path].waiting.size()); i++)
                choices.leftOut[path].waiting[i].besideTakenBack = all[i];
    }
    return in.status() == QDataStream::Ok ? choices : CommitChoices();
}

// What stays out by either of them. Where both know a file differently, all of its change stays out for now.
CommitChoices together(CommitChoices choices, const CommitChoices& others) {
    for (const auto& [path, isTicked] : others.ticks.asKeyValueRange())
        choices.ticks[path] = isTicked && choices.ticks.value(path, true);
    for (const auto& [path, seen] : others.leftOut.asKeyValueRange())
        choices.leftOut[path] = choices.leftOut.contains(path) ? choices.leftOut[path].with(seen) : seen;
    for (const auto& [path, seen] : others.leftOutOfLast.asKeyValueRange())
        if (!choices.leftOutOfLast.contains(path)) choices.leftOutOfLast.insert(path, seen);
    return choices;
}

}  // namespace

// Written by workers, and by the main thread when the program ends.
struct KeptChoices::File {
    CommitChoices read(const QSet<QString>& otherKeys) {
        constexpr qint64 limit = 64 << 20;
        std::lock_guard lock(mutex);
        CommitChoices choices = readFrom(files::read(pathFor(key), limit).bytes);
        for (const QString& other : otherKeys)
            choices = together(choices, readFrom(files::read(pathFor(other), limit).bytes));
        needless = otherKeys;
        return choices;
    }
    // Writes may overtake each other: older choices never replace newer ones.
    void write(const CommitChoices& choices, quint64 version) {
        std::lock_guard lock(mutex);
        if (version <= lastWritten) return;
        const QString place = pathFor(key);
        if (choices.isEmpty()) {
            files::removeItem(place);
        } else {
            files::makeFolders(parentPath(place), 0700);
            files::writeAtomic(place, written(choices), 0600);
        }
        lastWritten = version;
        for (const QString& other : std::exchange(needless, {})) files::removeItem(pathFor(other));
    }

    // Only worked out when it is needed, since it asks the disk: the first window with its hundreds of repositories must not wait
    // for that.
    static QString pathFor(const QString& key) {
        return join(join(dataFolder(), "LeftOut"), sha256(pathToBytes(key)).first(32));
    }

    const QString key;                             // of the repository
    std::mutex mutex;
    QSet<QString> needless;                        // other keys whose choices were read: from now on they are stored here
    quint64 lastWritten = 0;
    bool isFailing = false;                        // a full disk is told once, not with every tick
};

static std::map<QString, std::shared_ptr<KeptChoices>>& places() {
    static std::map<QString, std::shared_ptr<KeptChoices>> all;
    return all;
}

std::shared_ptr<KeptChoices> KeptChoices::of(const Location& repository) {
    auto& kept = places()[repository.projectKey()];
    if (!kept) kept.reset(new KeptChoices(repository.projectKey()));
    return kept;
}

KeptChoices::KeptChoices(const QString& key) : file(new File{key, {}}) {}

void KeptChoices::takeOver(const QString& key) { otherKeys.insert(key); }

Signal<const QString&>& KeptChoices::problems() {
    static Signal<const QString&> signal;
    return signal;
}

Task<> KeptChoices::load() {
    if (isLoaded) co_return;
    CommitChoices found = co_await background([file = file, otherKeys = otherKeys] { return file->read(otherKeys); });
    if (!std::exchange(isLoaded, true) && version == 0) now.set(std::move(found));
}

void KeptChoices::keep(const CommitChoices& choices) {
    if (choices.isSharedWith(now.peek())) return;
    now.set(choices);
    version++;
    if (soon.running()) return;
    soon = after(std::chrono::milliseconds(50), [this] {
        spawn([file = file, choices = now.peek(), version = version]() -> Task<> {
            try {
                co_await background([=] { file->write(choices, version); });
                file->isFailing = false;
            } catch (const Error& error) {         // the next change writes it again, and so does `flush`
                const QString problem =
                    say("What you left out of the next commit could not be saved. After a restart it will be ticked again. %1",
                        "无法保存你在下次提交中排除的内容，重新启动后会重新勾选。%1");
                if (!std::exchange(file->isFailing, true)) problems().post(fill(problem, error.text));
            }
        });
    });
}

void KeptChoices::flush() {
    for (const auto& [key, kept] : places()) {
        kept->soon.stop();
        try {
            kept->file->write(kept->now.peek(), kept->version);
        } catch (const Error&) {                   // the user has been told before
        }
    }
}

}  // namespace qorv
