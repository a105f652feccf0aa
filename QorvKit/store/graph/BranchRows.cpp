/*
 * Turns the refs of a repository into the flat list of rows that a branch list shows: histories,
 * recent branches, then a tree each for local branches, remote branches and tags. `SortedRefs`
 * splits the refs by kind and sorts them, so that `Tree` finds a folder as a run of neighbours.
 * `BranchListState` has the filter, the favourites and what is open or closed; a closed section or
 * folder gives only its own row. While a filter is set, a separate set says what is closed, so the
 * usual state stays as it was.
 */
#include "store/graph/BranchRows.h"

#include "model/LogQuery.h"
#include "platform/text/language.h"
#include "platform/text/text.h"

#include <algorithm>
#include <span>

namespace qorv {

namespace {

using Kind = GitRef::Kind;
using Entry = SortedRefs::Entry;
using Entries = std::vector<const Entry*>;

QStringList pathOf(const GitRef& ref) { return shortRefName(ref.name).split('/', Qt::SkipEmptyParts); }

// Compares part by part, not the whole name, so all entries of a folder stand together. Where
// `compareNames` finds two different parts equal, the plain comparison decides; otherwise two such
// folders could mix, and `Tree` would show each of them several times.
bool comesBefore(const Entry& a, const Entry& b) {
    for (qsizetype i = 0; i < qMin(a.path.size(), b.path.size()); i++) {
        if (a.path[i] == b.path[i]) continue;
        const int order = compareNames(a.path[i], b.path[i]);
        return order != 0 ? order < 0 : a.path[i] < b.path[i];
    }
    return a.path.size() < b.path.size();
}

// The rows of one section.
class Tree {
   public:
    Tree(QString section, const BranchListState& state, QList<BranchRow>& rows)
        : section(std::move(section)), state(state), rows(rows), filters(state.filters()) {}

    // `entries` share the first `depth` parts of their paths and stand in order, so those of a folder are neighbours.
    void add(std::span<const Entry* const> entries, int depth) {
        struct Part {
            int rank;
            std::span<const Entry* const> entries;
        };
        std::vector<Part> parts;
        // At depth 0, "feature/a", "feature/b" and "main" give two runs: one with both entries of
        // "feature", and one with "main". Each path must have more than `depth` parts.
        for (size_t begin = 0; begin < entries.size();) {
            size_t end = begin + 1;
            while (end < entries.size() && entries[end]->path[depth] == entries[begin]->path[depth]) end++;
            parts.push_back({rank(*entries[begin], depth), entries.subspan(begin, end - begin)});
            begin = end;
        }
        // The sort is stable, so names stay in order within a rank. With "zeta" checked out and
        // "main" a favourite, the rows are "zeta", "main", the folder "feature", then "alpha".
        std::ranges::stable_sort(parts, {}, &Part::rank);
        for (const Part& part : parts)
            isLeaf(*part.entries[0], depth) ? addRef(part.entries[0]->ref, depth) : addFolder(part.entries, depth);
    }

   private:
    static bool isLeaf(const Entry& entry, int depth) { return entry.path.size() == depth + 1; }

    // The checked-out branch, favourites, folders, all others.
    int rank(const Entry& entry, int depth) const {
        // A folder has this rank even if the checked-out branch is inside.
        if (!isLeaf(entry, depth)) return 2;
        return entry.ref.isHead ? 0 : state.isFavorite(entry.ref) ? 1 : 3;
    }

    // Below a remote everything is one step further in.
    int indent(int depth) const { return section == "remote" ? depth + 1 : depth; }

    void addRef(const GitRef& ref, int depth) { rows.append({.id = "ref:" + ref.name, .content = ref, .depth = indent(depth)}); }

    void addFolder(std::span<const Entry* const> entries, int depth) {
        // For "feature/login/form" at depth 1 this is "local:feature/login". The section keeps
        // folders of the same name apart. `foldersAround` builds the same keys, so the two must
        // change together.
        const QString key = section + ':' + entries[0]->path.first(depth + 1).join('/');
        // Folders are closed until they are opened, but while filtering they are open until they
        // are closed, so that matches can be seen.
        const bool isOpen = filters ? !state.closedWhileFiltering.contains(key) : state.openFolders.contains(key);
        rows.append({.id = "group:" + key,
                     .content = BranchRow::Folder{key, entries[0]->path[depth], int(entries.size()), isOpen},
                     .depth = indent(depth)});
        if (isOpen) add(entries, depth + 1);
    }

    QString section;
    const BranchListState& state;
    QList<BranchRow>& rows;
    bool filters;
};

BranchRow heading(const QString& key, const QString& title, qsizetype count, const BranchListState& state) {
    // Unlike folders, sections are open by default with and without a filter.
    const bool isOpen = !(state.filters() ? state.closedWhileFiltering : state.closedSections).contains(key);
    return {.id = "section:" + key, .content = BranchRow::Heading{key, title, int(count), isOpen}};
}

void addRecent(QList<BranchRow>& rows, const SortedRefs& refs, const QStringList& checkouts, const BranchListState& state) {
    constexpr int most = 5;
    QList<const GitRef*> recent;
    for (const QString& name : checkouts) {
        // Branches that no longer exist don't count towards the five. The filter comes afterwards,
        // so it narrows these five and brings in no older ones.
        if (recent.size() == most) break;
        if (const GitRef* ref = refs.find("refs/heads/" + name)) recent.append(ref);
    }
    const QString filter = lower(trimBlanks(state.filter));
    recent.removeIf([&](const GitRef* ref) { return !lower(ref->shortName).contains(filter); });
    if (recent.isEmpty()) return;
    rows.append(heading("recent", say("Recent", "最近分支"), recent.size(), state));
    if (!std::get<BranchRow::Heading>(rows.last().content).isOpen) return;
    // The same branch can also have a row in the local section, so its id needs another start
    // here.
    for (const GitRef* ref : recent) rows.append({.id = "recent:ref:" + ref->name, .content = *ref, .fullName = true});
}

void addSection(QList<BranchRow>& rows, const QString& key, const QString& title, const QList<Entry>& all,
                const BranchListState& state) {
    const QString filter = lower(trimBlanks(state.filter));
    Entries shown;
    shown.reserve(size_t(all.size()));
    for (const Entry& entry : all) {
        // The whole short name is searched, not its parts, so "feature/lo" finds "feature/login".
        if (filter.isEmpty() || entry.folded.contains(filter)) shown.push_back(&entry);
    }
    // A section without matches has no heading either.
    if (shown.empty()) return;
    rows.append(heading(key, title, qsizetype(shown.size()), state));
    if (std::get<BranchRow::Heading>(rows.last().content).isOpen) Tree(key, state, rows).add(shown, 0);
}

}  // namespace

SortedRefs::SortedRefs(const QList<GitRef>& refs) {
    // The lowercase name is kept with each entry, so filtering needn't fold it again at each
    // letter.
    for (const GitRef& ref : refs) kinds[size_t(ref.kind)].append({ref, pathOf(ref), lower(ref.shortName)});
    for (size_t kind = 0; kind < kinds.size(); kind++) {
        std::ranges::stable_sort(kinds[kind], comesBefore);
        // Places are positions within a kind, so they can be noted only once that kind is sorted.
        for (qsizetype i = 0; i < kinds[kind].size(); i++) places.insert(kinds[kind][i].ref.name, {kind, i});
    }
}

// The pointer leads into this object and is valid only as long as it lives. A name that isn't
// there gives null.
const GitRef* SortedRefs::find(const QString& fullName) const {
    const auto found = places.find(fullName);
    return found == places.end() ? nullptr : &kinds[found->first][found->second].ref;
}

const GitRef* SortedRefs::head() const {
    const auto& local = of(Kind::local);
    const auto found = std::ranges::find_if(local, [](const Entry& entry) { return entry.ref.isHead; });
    return found == local.end() ? nullptr : &found->ref;
}

bool SortedRefs::isEmpty() const { return places.isEmpty(); }

bool BranchListState::filters() const { return !trimBlanks(filter).isEmpty(); }

void BranchListState::find(const QString& text) {
    filter = text;
    // With each new text, everything that was closed during the search is open again.
    closedWhileFiltering = {};
}

bool BranchListState::isFavorite(const GitRef& ref) const {
    // The user's choice may also be "no", so a "main" that was unmarked stays unmarked.
    if (const auto chosen = favorites.find(ref.name); chosen != favorites.end()) return *chosen;
    if (ref.kind == Kind::tag) return false;
    // Takes the remote's name off: "origin/main" is a favourite by default, but
    // "origin/feature/main" gives "feature/main" and is none.
    const QString name = ref.kind == Kind::remote ? ref.shortName.section('/', 1) : ref.shortName;
    return name == "main" || name == "master";
}

QList<BranchRow> branchRows(const SortedRefs& refs, const QStringList& recentCheckouts, const BranchListState& state) {
    QList<BranchRow> rows;
    rows.append({.id = "scope:all",
                 .content = BranchRow::History{LogQuery::allBranches(), say("All branches", "全部分支"),
                                               "point.3.connected.trianglepath.dotted"}});
    if (state.isDetached) {
        rows.append({.id = "scope:head",
                     .content = BranchRow::History{{}, say("HEAD (detached)", "HEAD（游离）"), "smallcircle.filled.circle"}});
    }
    addRecent(rows, refs, recentCheckouts, state);
    addSection(rows, "local", say("Local", "本地分支"), refs.of(Kind::local), state);
    addSection(rows, "remote", say("Remote", "远程分支"), refs.of(Kind::remote), state);
    addSection(rows, "tags", say("Tags", "标签"), refs.of(Kind::tag), state);
    return rows;
}

// Gives the keys of all folders that must be open for the branch to be seen, outermost first:
// "feature/login/form" gives "local:feature" and "local:feature/login", and "main" gives none.
QStringList foldersAround(const GitRef& localBranch) {
    const QStringList path = pathOf(localBranch);
    QStringList keys;
    for (qsizetype parts = 1; parts < path.size(); parts++) keys.append("local:" + path.first(parts).join('/'));
    return keys;
}

}  // namespace qorv
