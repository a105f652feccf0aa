#include "git/files/PuttingBack.h"

#include "git/files/Backups.h"
#include "platform/files/paths.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "remote/SSHLocation.h"

#include <algorithm>

namespace qorv::WorkingTree {

namespace {

// Compares the modes of two files, which a stamp doesn't tell.
const QString sameMode = R"sh(same_mode() {
  if [ -L "$1" ]; then return; fi
  if [ -x "$1" ]; then [ -x "$2" ]; else [ ! -x "$2" ]; fi
}
)sh";

// ---------------------------------------------------------------------------------------------------- One by one

// `u` puts one item back, and prints a line about it. It gets the path, its stamp after the change, the backup, whether the
// backup is the item itself, and where to keep what is there now, if anywhere. Goes on when the connection is lost. If an earlier
// attempt has put the item back, that counts as done.
const QString undoFunctions = R"sh(trap '' HUP
exists() { [ -e "$1" ] || [ -L "$1" ]; }
is_back() {
  if [ -z "$3" ]; then [ "$now" = - ]
  elif [ "$4" = 1 ]; then [ "$now" != - ] && [ "$b" = - ] && [ -d "${3%/*}" ]
  else [ "$now" != - ] && [ "${now#* }" = "${b#* }" ] && same_mode "$1" "$3" &&
    { [ "${b#* }" != '0 0' ] || diff -r -- "$1" "$3" >/dev/null 2>&1; }
  fi
}
replace() {
  case $1 in */*) t=${1%/*}/.qorvel-$$;; *) t=.qorvel-$$;; esac
  if ! cp -pPR -- "$2" "$t"; then rm -rf -- "$t"; return 1; fi
  if [ ! -d "$1" ] && [ ! -d "$2" ]; then mv -f -- "$t" "$1" && return; rm -f -- "$t"; return 1; fi
  if mv -- "$1" "$t.old"; then
    if mv -- "$t" "$1"; then rm -rf -- "$t.old"; return; fi
    mv -- "$t.old" "$1"
  fi
  rm -rf -- "$t"
  return 1
}
put_back() {
  if [ -z "$3" ]; then rm -f -- "$1"; return; fi
  if exists "$1"; then replace "$1" "$3" || return
  else
    case $1 in */*) [ -d "${1%/*}" ] || mkdir -p -- "${1%/*}" || return;; esac
    if [ "$4" = 1 ]; then mv -n -- "$3" "$1" && ! exists "$3"; return; fi
    cp -pPR -- "$3" "$1" || { rm -rf -- "$1"; return 1; }
  fi
  [ -L "$1" ] || touch -- "$1"
}
put_back_keeping() {
  mv -- "$1" "$5" || return
  put_back "$@" || { mv -- "$5" "$1"; return 1; }
}
u() {
  qv_stamp "$1"; now=$s
  qv_stamp "$3"; b=$s
  if [ "$now" != "$2" ]; then
    if is_back "$@"; then echo "r $now,$b"; else echo s; fi
    return
  fi
  if [ -n "$3" ] && [ "$b" = - ]; then echo g; return; fi
  p=put_back; [ -n "$5" ] && [ "$now" != - ] && p=put_back_keeping
  if e=$($p "$@" 2>&1); then
    [ "$4" = 1 ] && [ "$now" = - ] || qv_stamp "$1"
    echo "r $s,$b"
  else echo "f $(printf %s "$e" | head -n 1)"; fi
}
)sh";

QString undoCall(const Entry& entry, const QString& keptAs) {
    const QString backup = entry.backup ? hostPath(*entry.backup) : QString();
    const QString words[] = {stampLine(entry.after), backup, entry.moved ? "1" : "0", keptAs};
    QString call = "u" + shellWords({entry.path});
    for (const QString& word : words) call += ' ' + quoteShell(word);
    return call + '\n';
}

// Versions that only this undo replaces are kept in a folder of their own. No record names it; it is deleted after a week.
QString undoScript(const QList<Entry>& entries, const Location& root) {
    const bool keeps = std::ranges::any_of(entries, &Entry::isOnlyCopy);
    const QString folder = keeps ? hostPath(makeUndoFolder(root)) : QString();
    QString script = stampFunctions + sameMode + undoFunctions;
    for (qsizetype i = 0; i < entries.size(); i++)
        script += undoCall(entries[i], entries[i].isOnlyCopy ? fill("%1/%2", folder, i) : QString());
    return script;
}

QList<Fate> putBackOneByOne(const QList<Entry>& entries, const Location& root) {
    QStringList answers;
    try {
        answers = runOnHost(undoScript(entries, root), entries.size(), root);
    } catch (const Error& error) {
        return QList<Fate>(entries.size(), failed(error));
    }
    QList<Fate> fates;
    for (qsizetype i = 0; i < entries.size(); i++) {
        const QString rest = answers[i].sliced(qMin(answers[i].size(), 2));
        switch (answers[i][0].unicode()) {
            case u'r':
                fates.append({.kind = Fate::Kind::restored,
                              .now = stampIn(rest.section(',', 0, 0)),
                              .before = stampIn(rest.section(',', 1))});
                break;
            case u's': fates.append({.kind = Fate::Kind::changed}); break;
            case u'g': fates.append(copyGone(entries[i])); break;
            default: fates.append(failed({.text = rest, .isOutput = true}));
        }
    }
    return fates;
}

// ---------------------------------------------------------------------------------------------------- Many files together

// A few processes for each file are fine for some dozens.
constexpr qsizetype fewEntries = 8;

bool isFolder(const std::optional<Stamp>& stamp) { return stamp && stamp->checksum == "0" && stamp->size == 0; }

bool haveSameBytes(const Stamp& a, const Stamp& b) { return a.checksum == b.checksum && a.size == b.size; }

// An entry with the present stamps of its path and of its backup.
struct Surveyed {
    const Entry* entry;
    std::optional<Stamp> now, backup;
    bool hasSameMode = true;                       // only known for files whose contents are the same

    bool readsAsBefore() const { return entry->backup && now && backup && haveSameBytes(*now, *backup); }
    // If the item has changed since, an earlier attempt may have put it back whose answer got lost. None: it has not changed, or
    // can't be told this way.
    std::optional<Fate> fateOfChanged() const {
        if (entry->moved || now == entry->after || !now || isFolder(now)) return {};
        if (!entry->backup) return Fate{.kind = Fate::Kind::changed};
        if (!backup || isFolder(backup)) return {};
        if (!readsAsBefore() || !hasSameMode) return Fate{.kind = Fate::Kind::changed};
        return Fate{.kind = Fate::Kind::restored, .now = now, .before = backup};
    }
    bool isPlain() const {
        if (entry->isOnlyCopy || now != entry->after || isFolder(now) || isFolder(backup)) return false;
        return entry->backup ? backup && lastName(entry->path) == lastName(entry->backup->path()) : now.has_value();
    }
    bool isBack(const std::optional<Stamp>& after) const {
        if (!backup || !after) return !backup && !after;
        return entry->moved ? after == backup : haveSameBytes(*after, *backup);
    }
};

// Compares the modes of files that were written, but hold the same as before.
void compareModes(QList<Surveyed>& all, const Location& root) {
    QList<Surveyed*> written;
    QString script = sameMode;
    for (Surveyed& each : all) {
        if (each.now == each.entry->after || !each.readsAsBefore()) continue;
        written.append(&each);
        script += fill("same_mode%1 && echo 1 || echo 0\n", shellWords({each.entry->path, hostPath(*each.entry->backup)}));
    }
    if (written.isEmpty()) return;
    const QStringList answers = runOnHost(script, written.size(), root);
    for (qsizetype i = 0; i < written.size(); i++) written[i]->hasSameMode = answers[i] == "1";
}

QList<Surveyed> survey(const QList<Entry>& entries, const Location& root) {
    QStringList paths, backups;
    for (const Entry& entry : entries) {
        paths.append(entry.path);
        if (entry.backup) backups.append(hostPath(*entry.backup));
    }
    const auto found = stamps(paths + backups, root);
    QList<Surveyed> all;
    qsizetype backup = paths.size();
    for (qsizetype i = 0; i < entries.size(); i++)
        all.append({&entries[i], found[i], entries[i].backup ? found[backup++] : std::nullopt});
    compareModes(all, root);
    return all;
}

// `put` gets an option for `mv`, a folder, and the files to move there. It does nothing if one of the files that they replace was
// written after $since. `mv` replaces a file in one step only on the same disk.
const QString putFunctions = R"sh(trap '' HUP
since=$__qv_d/t
on_one_disk() {
  case $__qv_m in *-c*) stat -c %d -- "$@" ;; *) stat -f %d -- "$@" ;; esac | sort -u | wc -l
}
put() {
  how=$1 to=$2; shift 2
  for f do [ "$to/${f##*/}" -nt "$since" ] && return; done
  mv "$how" -- "$@" "$to/"
}
)sh";

// Files that go from one folder to another.
struct Batch {
    QString from, to;
    bool moved = false;
    QStringList names = {};

    QString words(const QString& folder) const {
        QStringList paths;
        for (const QString& name : names) paths.append(folder + '/' + name);
        return shellWords(paths);
    }
};

QList<Batch> batches(const QList<Surveyed>& some) {
    QMap<QString, Batch> byFolder;                 // the backups, by the folder that they go to
    for (const Surveyed& each : some) {
        if (!each.entry->backup) continue;
        const QString from = parentPath(hostPath(*each.entry->backup)), to = parentPath(each.entry->path);
        Batch& batch = byFolder[from];
        batch.from = from;
        batch.to = to.isEmpty() ? "." : to;
        batch.moved = each.entry->moved;
        batch.names.append(lastName(each.entry->path));
    }
    return byFolder.values();
}

// A script that copies the backups, and moves the copies into their places if all files are still as the survey has found them.
// Prints the new stamps in the end. Items that it can't put back stay as they are.
QString putScript(const QList<Surveyed>& some) {
    QStringList paths, expected, removed, copies, targets;
    for (const Surveyed& each : some) {
        paths.append(each.entry->path);
        expected.append(stampLine(each.now));
        if (!each.entry->backup) removed.append(each.entry->path);
    }
    QString copying, putting;
    for (const Batch& batch : batches(some)) {
        targets.append(batch.to);
        const QString copy = batch.from + ".new";
        if (!batch.moved) {
            copies.append(copy);
            copying += fill("cp -pPR --%1 %2/ || rm -rf -- %2\n", batch.words(batch.from), quoteShell(copy));
        }
        putting += fill("put %1%2%3\n", batch.moved ? "-n" : "-f", shellWords({batch.to}),
                        batch.words(batch.moved ? batch.from : copy));
    }
    const QString stamps = "qv_stamps" + shellWords(paths);
    QString script;
    // With new times, since build tools go by them.
    if (!copies.isEmpty()) script += fill("mkdir --%1\n%2find%1 -type f -exec touch {} +\n", shellWords(copies), copying);
    script += fill(": >\"$since\"\nif [ \"$(%1)\" = %2 ]; then\n", stamps, quoteShell(expected.join('\n')));
    if (!removed.isEmpty()) script += "rm -f --" + shellWords(removed) + '\n';
    if (!targets.isEmpty()) {
        const QString disks = shellWords(targets + QStringList(batches(some).first().from));
        script += fill("mkdir -p --%1\nif [ \"$(on_one_disk%2)\" -eq 1 ]; then\n%3fi\n", shellWords(targets), disks, putting);
    }
    script += "fi\n";
    if (!copies.isEmpty()) script += "rm -rf --" + shellWords(copies) + '\n';
    return script + stamps + '\n';
}

// Puts back what can be done together, which mostly is everything. Other items have no fate yet.
QList<std::optional<Fate>> putBackTogether(const QList<Entry>& entries, const Location& root) {
    QList<std::optional<Fate>> fates(entries.size());
    const QList<Surveyed> all = survey(entries, root);
    QList<Surveyed> plain;
    QSet<QString> paths;
    for (qsizetype i = 0; i < all.size(); i++) {
        // Two entries of one path have to be put back in order.
        if (paths.contains(entries[i].path)) return QList<std::optional<Fate>>(entries.size());
        paths.insert(entries[i].path);
        fates[i] = all[i].fateOfChanged();
        if (all[i].isPlain()) plain.append(all[i]);
    }
    if (plain.isEmpty()) return fates;
    QString script = stampFunctions + putFunctions;
    for (qsizetype i = 0; i < plain.size(); i += mostTogether) script += putScript(plain.mid(i, mostTogether));
    const QStringList answers = runOnHost(script, plain.size(), root);
    for (qsizetype i = 0; i < plain.size(); i++) {
        const auto now = stampIn(answers[i]);
        if (plain[i].isBack(now)) fates[plain[i].entry - entries.data()] = Fate{Fate::Kind::restored, now, plain[i].backup};
    }
    return fates;
}

}  // namespace

Fate failed(const Error& error) { return {.kind = Fate::Kind::failed, .error = error}; }

Fate copyGone(const Entry& entry) {
    const QString text = fill(say("The copy of “%1” no longer exists.", "“%1”的副本已经不在了。"), shownPath(entry.path));
    return {.kind = Fate::Kind::copyGone, .error = Error{text}};
}

QList<Fate> putBackThere(const QList<Entry>& entries, const Location& root) {
    if (entries.size() <= fewEntries) return putBackOneByOne(entries, root);
    auto fates = quietly([&] { return putBackTogether(entries, root); });
    fates.resize(entries.size());
    QList<Entry> others;
    for (qsizetype i = 0; i < entries.size(); i++)
        if (!fates[i]) others.append(entries[i]);
    const QList<Fate> theirs = others.isEmpty() ? QList<Fate>() : putBackOneByOne(others, root);
    QList<Fate> all;
    qsizetype next = 0;
    for (const auto& fate : fates) all.append(fate ? *fate : theirs[next++]);
    return all;
}

}  // namespace qorv::WorkingTree
