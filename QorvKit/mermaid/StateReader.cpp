/*
 * Turns the lines of a state diagram into a Chart in a single pass. The first word picks the
 * handler; a line without a keyword is a transition or, failing that, a state with or without a
 * description. States are held by number, which `index` finds from the id. A state is made where
 * it is first mentioned and belongs to the composite then on top of `open`. A note over several
 * lines takes in all lines until `end note`, and class names wait until the last line, since they
 * may come before their states.
 */
#include "mermaid/GraphStatements.h"
#include "mermaid/StateDiagram.h"

#include <QHash>

#include <algorithm>

namespace qorv::Mermaid::StateDiagram {

namespace {

// The views point into the line that was read, so an id must become a QString before it is stored.
struct Reference {                                 // "id:::class", and what follows it
    QStringView id, className, rest;
};

// "A:::hot {" gives id "A", class "hot" and rest "{", while "A : text" gives "A", no class and ":
// text". An empty id is left to the caller to reject.
Reference readReference(QStringView text) {
    text = trim(text);
    const auto end = [](QStringView part) {
        return std::find_if(part.begin(), part.end(), [](QChar c) { return isWhite(c.unicode()) || c == u':' || c == u'{'; }) -
               part.begin();
    };
    // "[*]" is taken whole, as three characters, before the search for an end.
    const qsizetype length = text.startsWith(u"[*]") ? 3 : end(text);
    Reference reference{text.first(length), {}, text.sliced(length)};
    if (const auto named = dropPrefix(u":::", reference.rest)) {
        reference.className = named->first(end(*named));
        reference.rest = named->sliced(end(*named));
    }
    reference.rest = trim(reference.rest);
    return reference;
}

// The colon in front of a label; those of ":::" do not count.
qsizetype labelColon(QStringView line) {
    for (qsizetype i = 0; i < line.size(); i++) {
        // Two here and one from the loop step over all three colons. In "A:::hot : x" the result
        // is therefore 8, not 1.
        if (line.sliced(i).startsWith(u":::")) i += 2;
        else if (line[i] == u':') return i;
    }
    return line.size();
}

// Reads one diagram: `read` moves the chart out at the end. The code after each `fail` counts on
// it not returning.
class Reader {
   public:
    Chart read(const NumberedLines& lines) {
        for (const NumberedLine& numbered : lines) {
            line = numbered.number;
            // Trimming comes first, so keywords, "}" and "end note" match at any indentation, and
            // the lines of a note lose theirs.
            readStatement(trim(numbered.text));
            checkSize(qsizetype(chart.states.size()), mostNodes, line);
            checkSize(qsizetype(chart.transitions.size()), mostLinks, line);
        }
        if (note) fail("this note has no `end note`", note->line);
        for (const auto& [id, name] : classes) {
            // The lookup comes before `stateNamed`, which would otherwise create a state that was
            // named in a `class` line alone.
            if (index.contains(id)) stateNamed(id).classes.append(name);
        }
        return std::move(chart);
    }

   private:
    void readStatement(QStringView text) {
        // This must stay in front: inside a note even a blank line, "}" or "--" is text.
        if (note) return readNoteLine(text);
        if (text.isEmpty()) return;
        if (text == u"}") return closeComposite();
        if (text == u"--") return splitRegion();
        const auto [keyword, rest] = splitWord(text);
        if (keyword == u"direction") {
            const Direction direction = readDirection(rest, line);
            // With a region open, `open.back()` is that region, so the direction holds for it and
            // not for its whole composite.
            if (open.empty()) chart.direction = direction;
            else chart.composites[size_t(open.back())].direction = direction;
        } else if (keyword == u"state") {
            readState(rest);
        } else if (keyword == u"note") {
            readNote(rest);
        } else if (keyword == u"classDef") {
            defineClasses(chart.classes, rest);
        } else if (keyword == u"class") {
            // The last blank divides ids from class: "A, B hot" gives "A, B" and "hot". Without a
            // blank nothing is recorded.
            const auto parts = splitLast(rest, u' ');
            for (const QString& id : listed(parts ? parts->first : rest)) {
                if (parts) classes.push_back({id, parts->second.toString()});
            }
        } else if (keyword == u"style") {
            const auto [ids, properties] = splitWord(rest);
            // Unlike `class`, this creates a state not seen before, in the current scope.
            for (const QString& id : listed(ids)) stateNamed(id).style.merge(parseStyle(properties));
        } else if (keyword != u"hide" && keyword != u"scale") {
            readTransition(text);
        }
    }

    // ---- states

    int scope() const { return open.empty() ? -1 : open.back(); }

    // A new state takes its id as label until `readState` sets another. `kind` and the current
    // scope count only on creation: a later mention inside another composite does not move the
    // state.
    int indexOf(const QString& id, Kind kind = Kind::state) {
        const auto known = index.constFind(id);
        if (known != index.cend()) return *known;
        const int state = int(chart.states.size());
        chart.states.push_back({id, id, kind, scope()});
        index[id] = state;
        return state;
    }

    // The reference may dangle once another state is added, so use it before the next `indexOf` or
    // `addNote`.
    State& stateNamed(QStringView id) { return chart.states[size_t(indexOf(id.toString()))]; }

    static void addClass(State& state, QStringView name) {
        if (!name.isEmpty()) state.classes.append(name.toString());
    }

    // Expects a quote at the start and moves `text` past the closing one. With `"Long name" as S`
    // the quote is found at 10, the label is the 9 characters from 1 on, and "as S" remains.
    QString readQuoted(QStringView& text) const {
        const qsizetype end = text.indexOf(u'"', 1);
        if (end < 0) fail("unclosed quote", line);
        const QString label = text.sliced(1, end - 1).toString();
        text = trim(text.sliced(end + 1));
        return label;
    }

    // "Long name" as S, S as "Long name", S <<fork>>, S:::hot {
    void readState(QStringView text) {
        std::optional<QString> label;
        if (text.startsWith(u'"')) {
            label = readQuoted(text);
            const auto [as, reference] = splitWord(text);
            if (as != u"as" || reference.isEmpty()) fail("expected `as` and an id after the label", line);
            text = reference;
        }
        auto [id, className, rest] = readReference(text);
        if (id.isEmpty()) fail("expected a state after `state`", line);
        // Only `as` with a quote behind it is a label here; any other `as` stays in `rest` and
        // fails at the end.
        const auto [as, quoted] = splitWord(rest);
        if (as == u"as" && quoted.startsWith(u'"')) {
            rest = quoted;
            label = readQuoted(rest);
        }
        const int at = indexOf(id.toString());
        State& state = chart.states[size_t(at)];
        if (label) state.label = *label;
        addClass(state, className);
        if (const auto kind = dropPrefix(u"<<", rest)) {
            const qsizetype end = kind->indexOf(u">>");
            if (end < 0) fail("expected `>>`", line);
            state.kind = kindNamed(trim(kind->first(end)));
            rest = trim(kind->sliced(end + 2));
        }
        // A class may also follow the label or the kind, where `readReference` did not see it. In
        // "S <<fork>>:::hot {" the brace is split off the name and put back as the rest, so that
        // the composite still opens.
        if (const auto named = dropPrefix(u":::", rest)) {
            const bool opens = named->endsWith(u'{');
            addClass(state, trim(opens ? named->chopped(1) : *named));
            rest = opens ? QStringView(u"{") : QStringView();
        }
        if (rest == u"{") openComposite(at);
        else if (!rest.isEmpty()) fail("unexpected `" + rest.toString() + "` after the state", line);
    }

    Kind kindNamed(QStringView name) const {
        // Fork and join share one kind; the chart does not tell them apart.
        if (name == u"fork" || name == u"join") return Kind::fork;
        if (name == u"choice") return Kind::choice;
        fail("unknown kind of state `<<" + name.toString() + ">>`", line);
    }

    // ---- composites and their regions

    void openComposite(int state) {
        int& composite = chart.states[size_t(state)].composite;
        // A second "state S {" opens the composite that S already has, so a state never gets two.
        if (composite < 0) {
            composite = int(chart.composites.size());
            chart.composites.push_back({state, scope()});
        }
        open.push_back(composite);
        // Regions lie on the stack too, so a composite with an open region counts as two levels.
        checkSize(qsizetype(open.size()), mostNested, line);
    }

    bool isInRegion() const { return !open.empty() && chart.composites[size_t(open.back())].isRegion(); }

    void closeComposite() {
        // One "}" ends the region and the composite around it. With nothing open it is ignored.
        if (isInRegion()) open.pop_back();
        if (!open.empty()) open.pop_back();
    }

    int addRegion(int parent) {
        chart.composites.push_back({-1, parent});
        // Other composites are bounded by the number of states, but each "--" adds regions without
        // a state, so they need a check of their own.
        checkSize(qsizetype(chart.composites.size()), mostNodes, line);
        return int(chart.composites.size()) - 1;
    }

    // All that stood in the composite before its first "--" becomes its first region.
    void splitRegion() {
        if (open.empty()) fail("`--` outside a composite state", line);
        if (isInRegion()) {
            open.pop_back();
        } else {
            // If composite 0 has no others beside it, its first "--" makes regions 1 and 2: what
            // it held moves to 1, and `open` becomes 0, 2. The next "--" replaces 2 by a new
            // region 3.
            const int whole = open.back(), first = addRegion(whole);
            for (State& state : chart.states) {
                if (state.scope == whole) state.scope = first;
            }
            // Stopping before `first` keeps the new region from becoming its own parent.
            for (int c = 0; c < first; c++) {
                if (chart.composites[size_t(c)].parent == whole) chart.composites[size_t(c)].parent = first;
            }
        }
        open.push_back(addRegion(open.back()));
    }

    // ---- notes

    struct OpenNote {
        QString state;
        bool isLeft;
        int line;
        QStringList lines = {};
    };

    void readNoteLine(QStringView text) {
        if (text != u"end note") {
            note->lines.append(text.toString());
            return;
        }
        addNote(note->state, note->isLeft, note->lines.join(u'\n'));
        note.reset();
    }

    void readNote(QStringView text) {
        const auto left = dropPrefix(u"left of ", text), right = dropPrefix(u"right of ", text);
        if (!left && !right) fail("expected `left of` or `right of` after `note`", line);
        const auto [id, className, rest] = readReference(left ? *left : *right);
        if (id.isEmpty()) fail("expected a state after `note`", line);
        // "left of A" alone opens a note over several lines, while "left of A : text" is complete
        // at once.
        if (rest.isEmpty()) note = OpenNote{id.toString(), left.has_value(), line};
        else if (rest.startsWith(u':')) addNote(id.toString(), left.has_value(), trim(rest.sliced(1)).toString());
        else fail("unexpected `" + rest.toString() + "` in the note", line);
    }

    // Notes have no name that a statement could use, so none can take a state's place.
    void addNote(const QString& state, bool isLeft, const QString& text) {
        // This may add the state itself, so it must run before the size is taken as the note's
        // number.
        const int target = indexOf(state);
        chart.notes.push_back({int(chart.states.size()), target, isLeft});
        chart.states.push_back({{}, text, Kind::note, chart.states[size_t(target)].scope});
    }

    // ---- transitions

    // Each composite has a start and an end of its own.
    int endOfTransition(const Reference& reference, bool isStart) {
        if (reference.id == u"[*]") {
            const Kind kind = isStart ? Kind::start : Kind::end;
            // The scope is part of the key, as in "[*] start -1" outside all composites, so
            // repeated mentions in one scope share a state. The blanks keep it apart from the ids
            // that `readReference` returns.
            return indexOf(QString("[*] %1 %2").arg(isStart ? "start" : "end").arg(scope()), kind);
        }
        const int state = indexOf(reference.id.toString());
        addClass(chart.states[size_t(state)], reference.className);
        return state;
    }

    void readTransition(QStringView text) {
        const qsizetype arrow = text.indexOf(u"-->");
        // In "A : x --> y" the arrow belongs to the text, because the label's colon comes first.
        if (arrow < 0 || arrow > labelColon(text)) return readDescription(text);
        const Reference from = readReference(text.first(arrow)), to = readReference(text.sliced(arrow + 3));
        if (from.id.isEmpty() || to.id.isEmpty() || !from.rest.isEmpty()) {
            fail("expected a state on each side of `-->` in `" + text.toString() + "`", line);
        }
        const auto label = dropPrefix(u":", to.rest);
        if (!label && !to.rest.isEmpty()) fail("unexpected `" + to.rest.toString() + "` after the transition", line);
        // The left side goes first, so new states are numbered in the order they are written.
        const int start = endOfTransition(from, true);
        chart.transitions.push_back({start, endOfTransition(to, false), label ? unquoted(*label).toString() : QString()});
    }

    void readDescription(QStringView text) {
        const auto [id, className, rest] = readReference(text);
        const auto description = dropPrefix(u":", rest);
        // A bare "A" is valid and just makes the state known; anything but a description after it
        // is an error.
        if (id.isEmpty() || (!description && !rest.isEmpty())) fail("unknown statement `" + text.toString() + "`", line);
        State& state = stateNamed(id);
        addClass(state, className);
        // Repeated descriptions of a state add up, in the order of their lines.
        if (description) state.descriptions.append(trim(*description).toString());
    }

    Chart chart;
    QHash<QString, int> index;                     // of the states
    std::vector<int> open;                         // composites; a region stands directly behind its own
    std::optional<OpenNote> note;
    std::vector<std::pair<QString, QString>> classes;          // of states that may be mentioned later, or never
    int line = 1;
};

}  // namespace

Chart read(const NumberedLines& lines) { return Reader().read(lines); }

}  // namespace qorv::Mermaid::StateDiagram
