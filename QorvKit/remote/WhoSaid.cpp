#include "remote/WhoSaid.h"

#include <QRegularExpression>

namespace qorv {

namespace {

// {"event":"child_start","sid":"…","thread":"main","child_id":0,"child_class":"hook","hook_name":"pre-commit",…}, perhaps after
// half a line of somebody else. Each Git has a "sid" of its own.
const QRegularExpression& note() {
    static const QRegularExpression one(R"re(\{"event":"(\w+)","sid":"([^"]*)"[^\n]*(?:\n|$))re");
    return one;
}

struct Running {
    QString git, child;                            // the numbers of both
    QString arguments;
    WhoSaid::Hook hook;

    bool hasEnded(const QString& git, const QString& what) const { return this->git == git && what.contains(child); }
};

std::optional<Running> hookIn(const QString& git, const QString& what) {
    static const QRegularExpression start(R"re(("child_id":\d+,)"child_class":"hook","hook_name":"([^"]+)"(.*))re");
    // Those of a server speak through it, also where that is another folder here.
    static const QStringList ofServers = {"pre-receive",  "update",       "post-receive",
                                          "post-update", "proc-receive", "push-to-checkout"};
    const auto found = start.match(what);
    if (!found.hasMatch() || ofServers.contains(found.captured(2))) return {};
    return Running{git, found.captured(1), found.captured(3), {found.captured(2), {}}};
}

// Git goes on after all others, whatever becomes of them.
bool canRefuse(const Running& ended) {
    if (ended.hook.name == "reference-transaction") return ended.arguments.contains("prepared");
    return !ended.hook.name.startsWith("post-") && ended.hook.name != "pre-auto-gc";
}

}  // namespace

Environment notingHooks(Environment environment) {
    environment["GIT_TRACE2_EVENT"] = QString::number(notesOfHooks);
    environment["GIT_TRACE2_EVENT_BRIEF"] = "1";
    return environment;
}

WhoSaid whoSaid(const QByteArray& errors) {
    WhoSaid all;
    const QString text = QString::fromLatin1(errors);        // a letter for each byte
    std::optional<Running> running;
    std::optional<WhoSaid::Hook> last;             // has failed when all was done: its status is that of the command
    qsizetype at = 0;
    const auto speak = [&](qsizetype until) {
        const QByteArray words = errors.sliced(at, until - at);
        if (!words.trimmed().isEmpty() && !running) last.reset();
        (running ? running->hook.words : all.git) += words;
    };
    for (auto notes = note().globalMatch(text); notes.hasNext();) {
        const auto next = notes.next();
        const QString event = next.captured(1), git = next.captured(2), what = next.captured();
        speak(next.capturedStart());
        at = next.capturedEnd();
        all.isNoted = true;
        if (!running && event == "child_start") {
            running = hookIn(git, what);
        } else if (running && event == "child_exit" && running->hasEnded(git, what)) {
            if (!what.contains("\"code\":0,")) (canRefuse(*running) ? all.refusal : last) = running->hook;
            running.reset();
        }
    }
    speak(errors.size());
    if (!all.refusal) all.refusal = last;
    return all;
}

QString withoutServer(const QString& said) {
    static const QRegularExpression handedOn(R"re((?<![^\r\n])(?:remote:| ?! \[remote rejected\])[^\r\n]*)re");
    return QString(said).remove(handedOn);
}

}  // namespace qorv
