/*
 * Turns the numbered lines of a sequence diagram into a Chart. A line is cut into statements, and
 * the first word of a statement chooses how it is read; what starts with no known keyword is tried
 * as a message. Messages, notes, activations, numbering and the borders of blocks all go into the
 * one list chart.events in source order, so what a block holds is whatever stands between its
 * start and its end there. Participants come into being at their first mention, which fixes their
 * order. A stack of open boxes and blocks matches an `end` with the latest opening.
 */
#include "mermaid/DiagramStyle.h"
#include "mermaid/Sequence.h"

#include <QHash>

#include <algorithm>

namespace qorv::Mermaid::Sequence {

namespace {

// One spelling of an arrow, with the line style and end markers it stands for.
struct Arrow {
    QStringView text;
    bool isDotted;
    Ends ends;
};

// Longer ones stand before those that they begin with.
constexpr Arrow arrows[] = {
    {u"<<-->>", true, {Marker::arrow, Marker::arrow}}, {u"<<->>", false, {Marker::arrow, Marker::arrow}},
    {u"-->>", true, {Marker::none, Marker::arrow}},    {u"->>", false, {Marker::none, Marker::arrow}},
    {u"-->", true, {}},                                {u"->", false, {}},
    {u"--x", true, {Marker::none, Marker::cross}},     {u"-x", false, {Marker::none, Marker::cross}},
    {u"--)", true, {Marker::none, Marker::openArrow}}, {u"-)", false, {Marker::none, Marker::openArrow}}};

// A line may hold several statements; the ";" of "&amp;" and "#35;" belongs to the text.
QList<QStringView> statements(QStringView line) {
    // Splits at ";" and trims the pieces. Two separators in a row give an empty piece, which the
    // caller skips.
    QList<QStringView> result;
    qsizetype start = 0;
    for (qsizetype i = 0; i < line.size(); i++) {
        if (line[i] != u';') continue;
        // Walks back over ASCII letters and digits to see what stands before them. In "a &amp; b;
        // c" the first ";" leads back to "amp" after "&" and is kept; the second leads back to "b"
        // after a space and cuts.
        qsizetype word = i;
        while (word > start && line[word - 1].unicode() < 0x80 && line[word - 1].isLetterOrNumber()) word--;
        const bool isCharacter = word < i && word > start && (line[word - 1] == u'&' || line[word - 1] == u'#');
        if (isCharacter) continue;
        result.append(trim(line.sliced(start, i - start)));
        start = i + 1;
    }
    result.append(trim(line.sliced(start)));
    return result;
}

// Reads one chart and is then used up, since read() moves the chart out.
class Reader {
   public:
    Chart read(const NumberedLines& lines) {
        for (const NumberedLine& numbered : lines) {
            // Kept in a member so that errors found deep in a handler can name the line.
            line = numbered.number;
            for (QStringView statement : statements(numbered.text)) {
                if (!statement.isEmpty()) readStatement(statement);
            }
            // Checked after the whole line, so all statements of a line are in before the limits
            // are compared.
            checkSize(qsizetype(chart.events.size()), mostLinks, line);
            checkSize(qsizetype(chart.participants.size()), mostNodes / 10, line);
        }
        // What is still open has no `end`; the error names the line of the innermost one.
        if (!open.empty()) fail("block without `end`", open.back().line);
        return std::move(chart);
    }

   private:
    void readStatement(QStringView text) {
        const auto [word, rest] = splitWord(text);
        const QString keyword = asciiLowercased(word);
        const auto isOne = [&](std::initializer_list<QStringView> names) {
            return std::find(names.begin(), names.end(), keyword) != names.end();
        };
        // "title My chart" and "title: My chart" both lose their first five letters; the colons
        // left at the front go next.
        if (keyword == u"title" || keyword.startsWith(u"title:")) {
            QStringView title = trim(text.sliced(5));
            while (title.startsWith(u':')) title = title.sliced(1);
            chart.title = trim(title).toString();
        } else if (isOne({u"participant", u"actor"})) {
            declare(rest, keyword == u"actor");
        } else if (keyword == u"create") {
            const auto [kind, declaration] = splitWord(rest);
            const QString figure = asciiLowercased(kind);
            if (figure != u"participant" && figure != u"actor") fail("expected `participant` or `actor` after `create`", line);
            declare(declaration, figure == u"actor");
        } else if (isOne({u"destroy", u"links", u"link", u"properties", u"details"})) {
            // Accepted but left out of the chart, so that they are not mistaken for messages.
            return;
        } else if (keyword == u"box") {
            openBox(rest);
        } else if (keyword == u"end") {
            if (open.empty()) fail("`end` without a block", line);
            // A box is a group of participants and not an event, so only a block leaves a
            // BlockEnd. This has to be asked before the pop.
            if (open.back().group < 0) chart.events.push_back(BlockEnd());
            open.pop_back();
        } else if (isOne({u"loop", u"alt", u"opt", u"par", u"par_over", u"critical", u"break", u"rect"})) {
            openBlock(keyword, rest);
        } else if (isOne({u"else", u"and", u"option"})) {
            // A divider belongs to the innermost opening, which must be a block and not a box.
            if (open.empty() || open.back().group >= 0) fail("`" + keyword + "` outside a block", line);
            chart.events.push_back(Section{parseLabel(rest)});
        } else if (keyword == u"note") {
            readNote(rest);
        } else if (isOne({u"activate", u"deactivate"})) {
            const QStringView name = unquoted(rest);
            if (name.isEmpty()) fail("`" + keyword + "` needs a participant", line);
            chart.events.push_back(Activation{participant(name), keyword == u"activate"});
        } else if (keyword == u"autonumber") {
            readNumbering(rest);
        } else {
            // Has to stay the last branch: a message begins with the sender's name, which can be
            // any word without a meaning above.
            readMessage(text);
        }
    }

    // ---- participants

    int participant(QStringView name) {
        // Finds a participant by its exact id or adds it, with the id as its label for now. The
        // index must take the size before the push, so that it points at the new entry.
        const QString id = name.toString();
        const auto known = index.constFind(id);
        if (known != index.cend()) return *known;
        index[id] = int(chart.participants.size());
        chart.participants.push_back({id, parseLabel(id)});
        return int(chart.participants.size()) - 1;
    }

    // A@{ "type": "boundary", "alias": "Public" } as API
    void declare(QStringView text, bool isActor) {
        // For the example above, the properties give the alias "Public" and are cut out, which
        // leaves "A as API". The word "as" then splits that into the id "A" and the alias "API",
        // which replaces "Public".
        QString alias, plain = text.toString();
        const qsizetype start = plain.indexOf(u"@{"), end = start < 0 ? -1 : plain.indexOf(u'}', start);
        if (start >= 0) {
            // Without a closing brace the properties run to the end of the text, and only what
            // stands before "@{" remains.
            const QString properties = plain.mid(start + 2, end < 0 ? -1 : end - start - 2);
            for (QStringView item : QStringView(properties).split(u',')) {
                const auto parts = splitFirst(item, u':');
                if (parts && unquoted(parts->first) == u"alias") alias = unquoted(parts->second).toString();
            }
            plain = plain.first(start) + (end < 0 ? QString() : plain.sliced(end + 1));
        }
        // A view into plain, which must not change from here on.
        QStringView id = plain;
        const qsizetype as = aliasPosition(plain);
        if (as > 0) {
            id = id.first(as);
            alias = unquoted(QStringView(plain).sliced(as + 2)).toString();
        }
        id = unquoted(id);
        if (id.isEmpty()) fail("a participant needs a name", line);
        // The participant may already be known from a message. Its kind is then overwritten, but
        // its label only if an alias is given.
        const int at = participant(id);
        chart.participants[size_t(at)].isActor = isActor;
        if (!alias.isEmpty()) chart.participants[size_t(at)].label = parseLabel(alias);

        // The innermost open box takes the participant, even if a block was opened inside that
        // box. Without an open box there is nothing more to do. A second declaration does not list
        // it twice.
        const auto box = std::find_if(open.rbegin(), open.rend(), [](const Open& one) { return one.group >= 0; });
        if (box == open.rend()) return;
        std::vector<int>& members = chart.groups[size_t(box->group)].members;
        if (std::find(members.begin(), members.end(), at) == members.end()) members.push_back(at);
    }

    // Of the word "as" between a name and its alias.
    static qsizetype aliasPosition(QStringView text) {
        // Starts at 1 and stops before the last character, so that both neighbours exist. In "A as
        // API" it returns 2. The first match counts, so "A as B as C" gives the alias "B as C".
        for (qsizetype i = 1; i + 2 < text.size(); i++) {
            const bool isWord = isWhite(text[i - 1].unicode()) && isWhite(text[i + 2].unicode());
            if (isWord && asciiLowercased(text.sliced(i, 2)) == u"as" && !trim(text.first(i)).isEmpty()) return i;
        }
        return -1;
    }

    // ---- boxes and blocks

    // "rgb(1, 2, 3) Label", "Aqua Label" or "Label"
    void openBox(QStringView text) {
        // A color function may contain spaces, so it reaches to its ")": splitting "rgb(1, 2, 3)
        // Label" at the first space would leave "rgb(1,". Other colors are one word. If that word
        // is no paint, the whole text is the label.
        const QString start = asciiLowercased(text.first(std::min<qsizetype>(text.size(), 3)));
        const qsizetype close = text.indexOf(u')');
        const bool isFunction = start == u"rgb" || start == u"hsl";
        const QStringView color = isFunction ? (close < 0 ? text : text.first(close + 1)) : splitWord(text).first;
        const auto paint = parsePaint(color);
        Group group{parseLabel(paint ? text.sliced(color.size()) : text)};
        // A paint of none is still cut from the label but leaves the group without a fill.
        if (paint && !paint->isNone()) group.fill = paint;
        // The index of the group that the next line adds.
        open.push_back({int(chart.groups.size()), line});
        chart.groups.push_back(group);
    }

    void openBlock(const QString& keyword, QStringView text) {
        // "par_over" is stored as "par", so later code meets one keyword for both.
        BlockStart block{keyword == u"par_over" ? "par" : keyword, {}};
        // The text after "rect" is a color and not a label; an unreadable one falls back to the
        // stripe role.
        if (keyword == u"rect") block.band = parsePaint(text).value_or(MermaidRole::stripe);
        else block.label = parseLabel(text);
        chart.events.push_back(block);
        open.push_back({-1, line});
        // The stack already holds this block, and counts open boxes too.
        checkSize(qsizetype(open.size()), mostNested, line);
    }

    // ---- notes, numbers, messages

    void readNote(QStringView text) {
        // Only the first colon separates, so the note's text may contain more.
        const auto parts = splitFirst(text, u':');
        const QStringView head = trim(parts ? parts->first : text);
        const QString folded = asciiLowercased(head);
        Note note;
        // The length of the position words, which is where the names begin. It fits head as well,
        // because lowercasing ASCII keeps the length.
        qsizetype start = 0;
        if (folded.startsWith(u"left of")) note.side = Note::left, start = 7;
        else if (folded.startsWith(u"right of")) note.side = Note::right, start = 8;
        else if (folded.startsWith(u"over")) start = 4;
        else fail("expected `left of`, `right of` or `over` after `note`", line);

        QStringList names;
        for (const QString& name : listed(head.sliced(start))) names.append(unquoted(name).toString());
        if (names.isEmpty() || names.size() > (note.side == Note::over ? 2 : 1)) {
            fail("a note stands by one participant, or over one or two", line);
        }
        note.first = participant(names.first());
        // With a single name, last equals first.
        note.last = participant(names.last());
        if (parts) note.text = parseLabel(parts->second);
        chart.events.push_back(note);
    }

    void readNumbering(QStringView text) {
        // A missing or unreadable number, or one from 2^32 up, becomes 1. So "autonumber 10 5"
        // starts at 10 in steps of 5, and a bare "autonumber" counts 1, 2, 3.
        const auto number = [](QStringView word) {
            const auto value = parseUnsigned(word);
            return value && *value < (qint64(1) << 32) ? *value : 1;
        };
        const auto [start, rest] = splitWord(text);
        chart.events.push_back(Numbering{asciiLowercased(text) != u"off", number(start), number(splitWord(rest).first)});
    }

    // The first one, unless what stands before a later one is a known participant: "web-x->>api", also where "web" is one.
    std::pair<const Arrow*, qsizetype> findArrow(QStringView head) const {
        // In "A-->>B" the search matches "-->>" at 1 and "->>" at 2; "A-" is no participant, so
        // the first match stays. In "web-x->>api" it matches "-x" at 3 and "->>" at 5, and the
        // second wins if "web-x" is known. Of several known senders the longest wins.
        std::pair<const Arrow*, qsizetype> best{nullptr, 0};
        for (qsizetype at = 1; at < head.size(); at++) {
            const auto found = std::find_if(std::begin(arrows), std::end(arrows),
                                            [&](const Arrow& a) { return head.sliced(at).startsWith(a.text); });
            if (found == std::end(arrows)) continue;
            const bool isKnown = index.contains(unquoted(head.first(at)).toString());
            if (isKnown || !best.first) best = {found, at};
        }
        return best;
    }

    void readMessage(QStringView text) {
        // The arrow is sought only before the first colon, so arrows in the message's text do no
        // harm.
        const qsizetype colon = text.indexOf(u':');
        const QStringView head = colon < 0 ? text : text.first(colon);
        const auto [arrow, at] = findArrow(head);
        if (!arrow) fail("unknown statement `" + text.toString() + "`", line);
        const QStringView from = unquoted(head.first(at));
        QStringView to = trim(head.sliced(at + arrow->text.size()));
        // A sign after the arrow: "A->>+B" starts a bar on the receiver B, "A-->>-B" ends one on
        // the sender A.
        const bool activates = to.startsWith(u'+'), deactivates = to.startsWith(u'-');
        if (activates || deactivates) to = to.sliced(1);
        to = unquoted(to);
        if (from.isEmpty() || to.isEmpty()) fail("a message goes from one participant to another", line);
        if (from.endsWith(u"()") || to.startsWith(u"()"))
            fail("connections to the middle of a lifeline, `()`, are not supported", line);

        Message message{
            .text = colon < 0 ? Label() : parseLabel(text.sliced(colon + 1)), .isDotted = arrow->isDotted, .ends = arrow->ends};
        // The sender is looked up first, so of two new participants it stands before the receiver.
        message.from = participant(from);
        message.to = participant(to);
        chart.events.push_back(message);
        // The activation follows its message in the list, so it takes effect after it.
        if (activates) chart.events.push_back(Activation{message.to, true});
        if (deactivates) chart.events.push_back(Activation{message.from, false});
    }

    // An entry of the stack that boxes and blocks share, as `end` closes either. The line is where
    // it was opened, for the error about a missing `end`.
    struct Open {
        int group;                                 // -1: a block
        int line;
    };

    Chart chart;
    // Maps an id to its place in chart.participants, which only grows, so the places stay valid.
    QHash<QString, int> index;                     // of the participants
    std::vector<Open> open;
    int line = 1;
};

}  // namespace

Chart read(const NumberedLines& lines) { return Reader().read(lines); }

}  // namespace qorv::Mermaid::Sequence
