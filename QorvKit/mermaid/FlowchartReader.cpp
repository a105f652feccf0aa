/*
 * Reads a flowchart from one string, in which the lines are joined by line breaks and `at` is the
 * common reading position. A name may turn out later to be a subgraph, so nodes, links, styles and
 * classes are first gathered in lists that refer to names or to positions in `nodes`. When the
 * text is used up, `finish` settles which subgraph holds what, turns those positions into link
 * ends and fills the chart. Where a construct is merely tried, as with links, `at` goes back if it
 * does not fit.
 */
#include "mermaid/Flowchart.h"

#include "mermaid/GraphStatements.h"

#include <QHash>
#include <QSet>

#include <algorithm>

namespace qorv::Mermaid::Flowchart {

namespace {

struct Closer {
    QStringView text;
    NodeShape shape;
};

// An opener may have two closers and then stands for two shapes: `[/x/]` leans right, while
// `[/x\]` is a trapezoid. The shape is therefore not known before the closer.
struct Bracket {
    QStringView opener;
    std::vector<Closer> closers;
};

// The first opener that fits is the one.
const std::vector<Bracket>& brackets() {
    // Longer openers must come before their beginnings, or `((a))` would be read as a round node
    // with the label `(a`. The result is a reference to one vector, so `readShape` may take
    // `begin` and `end` from separate calls.
    static const std::vector<Bracket> all = {
        {u"(((", {{u")))", NodeShape::doubleCircle}}},
        {u"((", {{u"))", NodeShape::circle}}},
        {u"([", {{u"])", NodeShape::stadium}}},
        {u"(", {{u")", NodeShape::round}}},
        {u"[[", {{u"]]", NodeShape::subroutine}}},
        {u"[(", {{u")]", NodeShape::cylinder}}},
        {u"[/", {{u"/]", NodeShape::leanRight}, {u"\\]", NodeShape::trapezoid}}},
        {u"[\\", {{u"\\]", NodeShape::leanLeft}, {u"/]", NodeShape::invTrapezoid}}},
        {u"[", {{u"]", NodeShape::rect}}},
        {u"{{", {{u"}}", NodeShape::hexagon}}},
        {u"{", {{u"}", NodeShape::rhombus}}},
        {u">", {{u"]", NodeShape::asymmetric}}}};
    return all;
}

// What `readLink` gathers. The label is still raw text and becomes a `Label` in `readChain`.
struct LinkText {
    Stroke stroke = Stroke::normal;
    Ends ends;
    int length = 1;
    QString label;
};

// These are the markers behind a line. The `<` in front of one is dealt with in `readStartMarker`.
std::optional<Marker> endMarker(QChar c) {
    if (c == u'>') return Marker::arrow;
    if (c == u'x') return Marker::cross;
    if (c == u'o') return Marker::circle;
    return {};
}

class Reader {
   public:
    explicit Reader(const NumberedLines& lines) {
        for (const NumberedLine& line : lines) {
            // The line break goes in before the next start is noted, so it counts to the line that
            // it ends. Lines `A` and `B` with the numbers 3 and 5 give the starts (0, 3) and (2,
            // 5).
            if (!lineStarts.empty()) text += u'\n';
            lineStarts.push_back({text.size(), line.number});
            text += line.text;
        }
    }

    Chart read() {
        // Must come first, or a direction such as `LR` would be read as a node.
        readHeader();
        while (skipSeparators()) readStatement();
        if (!open.empty()) fail("subgraph without `end`", lineAt(text.size()));
        return finish();
    }

   private:
    // ---- positions

    QStringView rest() const { return QStringView(text).sliced(at); }
    bool isAtEnd() const { return at == text.size(); }
    // Behind the end this gives a null character, which is none of those that are looked for, so
    // loops such as the one in `runLength` stop there without a test of their own.
    QChar peek(qsizetype ahead = 0) const { return at + ahead < text.size() ? text[at + ahead] : QChar(); }

    int lineAt(qsizetype position) const {
        const auto next = std::upper_bound(lineStarts.begin(), lineStarts.end(), position,
                                           [](qsizetype value, const auto& start) { return value < start.first; });
        return next == lineStarts.begin() ? 1 : (next - 1)->second;
    }

    void skipBlanks() {
        while (peek() == u' ' || peek() == u'\t') at++;
    }

    bool skipSeparators() {
        while (!isAtEnd() && (isWhite(peek().unicode()) || peek() == u';')) at++;
        return !isAtEnd();
    }

    qsizetype runLength(QChar c) const {
        qsizetype length = 0;
        while (peek(length) == c) length++;
        return length;
    }

    bool skip(QStringView expected) {
        if (!rest().startsWith(expected)) return false;
        at += expected.size();
        return true;
    }

    // ---- statements

    void readHeader() {
        // Line breaks are not skipped, so the direction must stand in the first line. A word that
        // is no direction is left for the first statement, as `at` moves last.
        skipBlanks();
        qsizetype end = at;
        while (const qsizetype length = peekWordCharacter(end)) end += length;
        const auto direction = Layered::parseDirection(QStringView(text).sliced(at, end - at));
        if (!direction) return;
        chart.direction = *direction;
        at = end;
    }

    qsizetype peekWordCharacter(qsizetype position) const {
        if (position < text.size() && (text[position] == u'_' || text[position] == u'-')) return 1;
        return letterLength(text, position);
    }

    // A keyword is a run of ASCII letters with a blank, `;`, line break or the end behind it. So
    // `end` closes a subgraph, while `end1` and `end-->B` begin with a node.
    QStringView keyword() const {
        qsizetype length = 0;
        while (peek(length).unicode() < 0x80 && peek(length).isLetter()) length++;
        const QChar next = peek(length);
        const bool ends = at + length == text.size() || isWhite(next.unicode()) || next == u';';
        return ends ? rest().first(length) : QStringView();
    }

    void readStatement() {
        const QStringView word = keyword();
        // A match also moves `at` behind the keyword, so the branch finds the rest of the
        // statement there.
        const auto isKeyword = [&](QStringView name) {
            if (word != name) return false;
            at += name.size();
            return true;
        };
        if (isKeyword(u"subgraph")) {
            readSubgraph();
        } else if (isKeyword(u"end")) {
            closeSubgraph();
        } else if (isKeyword(u"direction")) {
            const QStringView name = restOfLine();
            const Direction direction = readDirection(name, lineAt(at));
            if (open.empty()) chart.direction = direction;
            else chart.subgraphs[size_t(open.back())].direction = direction;
        } else if (isKeyword(u"classDef")) {
            defineClasses(chart.classes, restOfLine());
        } else if (isKeyword(u"class")) {
            const auto [ids, names] = splitWord(restOfLine());
            QStringList classes;
            for (QStringView word : words(names)) classes += listed(word);
            // Classes and styles wait for `finish`, as the id may belong to a node or subgraph
            // that comes later in the text.
            for (const QString& id : listed(ids)) classAssignments.push_back({id, classes});
        } else if (isKeyword(u"style")) {
            const auto [ids, properties] = splitWord(restOfLine());
            for (const QString& id : listed(ids)) styles.push_back({id, parseStyle(properties)});
        } else if (isKeyword(u"linkStyle")) {
            readLinkStyle();
        } else if (isKeyword(u"click") || isKeyword(u"callback") || isKeyword(u"href")) {
            restOfLine();                          // nothing to click on in a drawing
        } else {
            readChain();
        }
    }

    // Leaves `at` on the line break, which still belongs to this line, so that `lineAt(at)` gives
    // the right number afterwards.
    QStringView restOfLine() {
        const qsizetype end = text.indexOf(u'\n', at);
        QStringView line = trim(end < 0 ? rest() : rest().first(end - at));
        at = end < 0 ? text.size() : end;
        while (line.endsWith(u';')) line.chop(1);
        return trim(line);
    }

    void readSubgraph() {
        const QStringView head = restOfLine();
        // `subgraph a[Big one]` has the id `a` and the title `Big one`, and a single unquoted word
        // is both. Quoted heads and those of several words are titles, with an id made from the
        // number of subgraphs so far: `subGraph0` for the first.
        const QString automatic = "subGraph" + QString::number(chart.subgraphs.size());
        const auto titled = head.endsWith(u']') ? splitFirst(head.chopped(1), u'[') : std::nullopt;
        Subgraph subgraph;
        if (titled) {
            const QStringView id = trim(titled->first);
            subgraph.id = id.isEmpty() ? automatic : id.toString();
            subgraph.title = parseLabel(unquoted(titled->second));
        } else {
            const bool isId = !head.isEmpty() && !head.startsWith(u'"') && words(head).size() == 1;
            subgraph.id = isId ? head.toString() : automatic;
            subgraph.title = parseLabel(isId ? head : unquoted(head));
        }
        subgraphIndex[subgraph.id] = int(chart.subgraphs.size());
        open.push_back(int(chart.subgraphs.size()));
        // Has to grow together with `chart.subgraphs`, since the number of a subgraph indexes
        // both.
        mentions.emplace_back();
        chart.subgraphs.push_back(std::move(subgraph));
        checkSize(qsizetype(open.size()), mostNested, lineAt(at));
        checkSize(qsizetype(chart.subgraphs.size()), mostNodes, lineAt(at));
    }

    void closeSubgraph() {
        if (open.empty()) fail("`end` without a subgraph", lineAt(at));
        const int closing = open.back();
        // Taken off before `mention`, so that the id is noted in the subgraph around it and not in
        // itself. `closed` lists inner subgraphs before outer ones, and `settleSubgraphs` depends
        // on that order.
        open.pop_back();
        if (!open.empty()) mention(chart.subgraphs[size_t(closing)].id);
        closed.push_back(closing);
    }

    void mention(const QString& id) {
        // Outside of subgraphs there is nothing to note. Inside, nodes that exist already are
        // noted too, because such a later mention can decide where they belong.
        if (open.empty()) return;
        Mentions& inside = mentions[size_t(open.back())];
        if (inside.known.contains(id)) return;
        inside.known.insert(id);
        inside.ids.append(id);
    }

    void readLinkStyle() {
        auto [which, rest] = splitWord(restOfLine());
        // The name of the curve is dropped: `linkStyle 0 interpolate basis stroke:red` leaves
        // `stroke:red` as the style.
        if (const auto curve = dropPrefix(u"interpolate", rest)) rest = splitWord(*curve).second;
        const Style style = parseStyle(rest);
        if (which == u"default") {
            defaultLinkStyle = style;
            return;
        }
        // The numbers count links from 0 and may stand before the link itself, so they are looked
        // up in `finish`. What is no number is passed over.
        for (const QString& number : listed(which)) {
            if (const auto index = parseUnsigned(number)) linkStyles.push_back({*index, style});
        }
    }

    // ---- chains: nodes joined by links

    void readChain() {
        // `e1@{` can belong to a link or to a node, so this has to be settled before a node is
        // read and added.
        if (skipLinkProperties()) return;
        std::vector<int> group = readGroup();
        while (true) {
            const qsizetype start = at;
            const auto link = readLink();
            if (!link) break;
            const std::vector<int> next = readGroup();
            // Checked before the links are made, because groups multiply: 100 nodes joined to 100
            // nodes would add 10000 links at once.
            checkSize(qsizetype(links.size() + group.size() * next.size()), mostLinks, lineAt(start));
            const Label label = parseLabel(unquoted(link->label));
            // `A & B --> C & D` makes A to C, A to D, B to C and B to D in this order, and the
            // numbers of `linkStyle` count them so.
            for (int from : group) {
                for (int to : next) links.push_back({from, to, {{}, {}, label, link->stroke, link->ends, link->length}});
            }
            // The right side becomes the left side of the next link, as `B` does in `A --> B -->
            // C`.
            group = next;
        }
        skipBlanks();
        if (!isAtEnd() && peek() != u';' && peek() != u'\n') fail("unexpected `" + characterAt() + "`", lineAt(at));
    }

    // A character outside the basic plane takes two units, and half of it would spoil the message.
    QString characterAt() const { return text.mid(at, peek().isHighSurrogate() ? 2 : 1); }

    // `e1@{ animate: true }` tells how the link `e1` is to move: nothing for a drawing.
    bool skipLinkProperties() {
        const qsizetype start = at;
        const QStringView id = readIdentifier();
        if (rest().startsWith(u"@{") && linkNames.contains(id.toString())) {
            const qsizetype end = text.indexOf(u'}', at);
            if (end < 0) fail("unclosed `@{`", lineAt(at));
            at = end + 1;
            return true;
        }
        // The name is not that of a link met so far, so `readChain` reads the same text again as a
        // node.
        at = start;
        return false;
    }

    std::vector<int> readGroup() {
        std::vector<int> group = {readNode()};
        while (skipBlanks(), skip(u"&")) group.push_back(readNode());
        return group;
    }

    // A "-" or "." belongs to an id only in front of more of it: "A-->B" is a link.
    QStringView readIdentifier() {
        const qsizetype start = at;
        while (!isAtEnd()) {
            const QChar c = peek();
            // `a-b`, `a.b` and `a-_b` are single ids. As a joint needs something before it, the
            // result is empty in front of a link such as `-.->`, and `at` does not move.
            const bool isJoint = at > start && (c == u'-' || c == u'.') &&
                                 (letterLength(text, at + 1) > 0 || (c == u'-' && peek(1) == u'_'));
            const qsizetype length = c == u'_' || c == u'$' || isJoint ? 1 : letterLength(text, at);
            if (length == 0) break;
            at += length;
        }
        return QStringView(text).sliced(start, at - start);
    }

    int readNode() {
        skipBlanks();
        const QString id = readIdentifier().toString();
        if (id.isEmpty()) {
            const QString found = isAtEnd() ? "the end" : peek() == u'\n' ? "the end of the line" : "`" + characterAt() + "`";
            fail("expected a node, found " + found, lineAt(at));
        }
        mention(id);
        const int index = nodeNamed(id);
        // Brackets go before `@{`, and one node gets either the one or the other. With neither, a
        // node known from before keeps its label and shape.
        if (!readShape(nodes[size_t(index)]) && rest().startsWith(u"@{")) readProperties(nodes[size_t(index)]);
        while (skip(u":::")) {
            const QStringView name = readIdentifier();
            if (!name.isEmpty()) nodes[size_t(index)].classes.append(name.toString());
        }
        return index;
    }

    // Gives the position of the node and adds it if the id is new, with the id as its label until
    // a shape or property sets another. Positions stay right while the vector grows, which
    // references would not.
    int nodeNamed(const QString& id) {
        const auto known = nodeIndex.constFind(id);
        if (known != nodeIndex.cend()) return *known;
        const int index = int(nodes.size());
        checkSize(index + 1, mostNodes, lineAt(at));
        nodeIndex[id] = index;
        nodes.push_back({id, plainLabel(id)});
        return index;
    }

    bool readShape(Node& node) {
        const auto bracket = std::find_if(brackets().begin(), brackets().end(),
                                          [&](const Bracket& b) { return rest().startsWith(b.opener); });
        if (bracket == brackets().end()) return false;
        // Taken at the opener, so that errors name its line even if the closer was searched for
        // further on.
        const int line = lineAt(at);
        const QString expected = "expected `" + bracket->closers[0].text.toString() + "`";
        at += bracket->opener.size();
        const qsizetype start = at;
        skipBlanks();
        // A quoted label may contain closers and line breaks: `A["x] y"]` has the label `x] y`.
        if (peek() == u'"') {
            const qsizetype end = text.indexOf(u'"', at + 1);
            if (end < 0) fail("unclosed quote", line);
            node.label = parseLabel(QStringView(text).sliced(at + 1, end - at - 1));
            at = end + 1;
            skipBlanks();
            // `skip` moves `at` on a match, and the search ends there, so no more than one closer
            // is consumed.
            const auto closer =
                std::find_if(bracket->closers.begin(), bracket->closers.end(), [&](const Closer& c) { return skip(c.text); });
            if (closer == bracket->closers.end()) fail(expected + " after the label", line);
            node.shape = closer->shape;
            return true;
        }
        const Closer* nearest = nullptr;
        qsizetype end = -1;
        for (const Closer& closer : bracket->closers) {
            const qsizetype found = text.indexOf(closer.text, start);
            // The nearest closer decides. `A[/x\] --> B[/y/]` contains both, but `\]` comes
            // sooner, so `A` is a trapezoid.
            if (found < 0 || (nearest && found >= end)) continue;
            nearest = &closer;
            end = found;
        }
        if (!nearest) fail(expected, line);
        const QStringView label = QStringView(text).sliced(start, end - start);
        // The search went through the whole text, so a missing closer may have been found in a
        // later line. Without this test the label would swallow the statements between.
        if (label.contains(u'\n')) fail(expected + " before the end of the line", line);
        node.label = parseLabel(label);
        node.shape = nearest->shape;
        at = end + nearest->text.size();
        return true;
    }

    void readProperties(Node& node) {
        const int line = lineAt(at);
        at += 2;
        bool isQuoted = false;
        qsizetype start = at;
        // Reads from `start` to the separator at `at` and puts `start` behind it. A stretch
        // without a colon, such as an empty line, is passed over, and so are other keys. A shape
        // name that is not known leaves the shape as it was.
        const auto readItem = [&] {
            const auto item = splitFirst(QStringView(text).sliced(start, at - start), u':');
            start = at + 1;
            if (!item) return;
            const QStringView key = trim(item->first), value = unquoted(item->second);
            if (key == u"shape") node.shape = shapeNamed(value).value_or(node.shape);
            if (key == u"label") node.label = parseLabel(value);
        };
        for (; !isAtEnd(); at++) {
            if (peek() == u'"') isQuoted = !isQuoted;
            // Separators inside quotes do not count, so `label: "a, b"` is one item.
            if (isQuoted) continue;
            if (peek() == u',' || peek() == u'\n' || peek() == u'}') readItem();
            if (peek() != u'}') continue;
            at++;
            return;
        }
        fail("unclosed `@{`", line);
    }

    // ---- links: "-->", "-. maybe .->", "o==o", …

    std::optional<LinkText> readLink() {
        // Noted before the blanks and the name, so that a failed try puts `at` back to where the
        // node ended.
        const qsizetype before = at;
        skipBlanks();
        readLinkName();
        const int line = lineAt(at);
        LinkText link;
        link.ends.start = readStartMarker();
        if (!readBody(link, line)) {
            at = before;
            return {};
        }
        skipBlanks();
        // A label between bars stands behind the line and replaces one written inside it.
        if (!skip(u"|")) return link;
        const auto parts = splitLabel(QStringView(text).sliced(at), u'|');
        if (!parts) fail("unclosed `|` label", line);
        link.label = trim(parts->first).toString();
        at += parts->first.size() + 1;
        return link;
    }

    void readLinkName() {
        qsizetype end = at;
        while (const qsizetype length = end < text.size() && text[end] == u'_' ? 1 : letterLength(text, end)) end += length;
        // In `e1@-->` the `@` stands before a character that can begin a link, which makes `e1`
        // its name. `e1@{` does not qualify and is left for the properties.
        const bool isName =
            end > at && end + 1 < text.size() && text[end] == u'@' && QStringView(u"-=~<.").contains(text[end + 1]);
        if (!isName) return;
        linkNames.insert(text.mid(at, end - at));
        at = end + 1;
    }

    Marker readStartMarker() {
        const QChar c = peek(), next = peek(1);
        const bool isBody = next == u'-' || next == u'=' || next == u'.';
        // `o` and `x` are letters too, so they need more of a line behind them: `o--o` and `x-.-x`
        // qualify, `x-y` does not. `<` needs no such test.
        const bool isLong = next == u'.' || peek(2) == next || peek(2) == u'.';
        const bool isMarker = isBody && (c == u'<' || ((c == u'o' || c == u'x') && isLong));
        if (!isMarker) return Marker::none;
        at++;
        return c == u'<' ? Marker::arrow : *endMarker(c);
    }

    bool readBody(LinkText& link, int line) {
        if (rest().startsWith(u"~~~") && link.ends.start == Marker::none) {
            const qsizetype run = runLength(u'~');
            at += run;
            link.stroke = Stroke::invisible;
            // `~~~` is the shortest and has the length 1, `~~~~` has 2.
            link.length = int(run - 2);
            return true;
        }
        if (peek() == u'.' || rest().startsWith(u"-.")) return readDotted(link, line);
        if (peek() == u'-' || peek() == u'=') return readSolid(link, line);
        return false;
    }

    bool isBlankAt(qsizetype ahead) const { return peek(ahead) == u' ' || peek(ahead) == u'\t'; }

    // A marker counts like one more character of the line: `-->` and `---` both have the length 1,
    // `--->` and `----` both 2. Two characters without a marker begin a label, and fewer are no
    // link.
    bool readSolid(LinkText& link, int line) {
        const QChar c = peek();
        const qsizetype run = runLength(c);
        const auto marker = endMarker(peek(run));
        link.stroke = c == u'=' ? Stroke::thick : Stroke::normal;
        // The marker is tested before the plain line, so in `A---oB` the `o` is the end of the
        // link and the node is `B`.
        if (run >= 2 && marker) {
            link.ends.end = *marker;
            link.length = int(run - 1);
            at += run + 1;
        } else if (run >= 3) {
            link.length = int(run - 2);
            at += run;
        } else if (run == 2) {
            at += run;
            readLabelToSolidEnd(link, c, line);
        } else {
            return false;
        }
        return true;
    }

    qsizetype endOfLine() const {
        const qsizetype end = text.indexOf(u'\n', at);
        return end < 0 ? text.size() : end;
    }

    // "-- yes -->": the label ends at the first run that could be a whole link.
    void readLabelToSolidEnd(LinkText& link, QChar c, int line) {
        const qsizetype start = at, end = endOfLine();
        for (; at < end; at++) {
            const qsizetype run = runLength(c);
            if (run < 2) continue;
            const auto marker = endMarker(peek(run));
            // The lengths follow the same count as in `readSolid`. Single dashes and pairs without
            // a marker stay in the label, so `-- a-b -->` has the label `a-b`.
            if (marker || run >= 3) {
                link.label = trim(QStringView(text).sliced(start, at - start)).toString();
                link.ends.end = marker.value_or(Marker::none);
                link.length = int(marker ? run - 1 : run - 2);
                at += run + (marker ? 1 : 0);
                return;
            }
            // Goes to the last character of the run, and the loop's step leaves it, so that the
            // run is not looked at again in part.
            at += run - 1;
        }
        fail("unclosed edge label", line);
    }

    void readDottedEnd(LinkText& link, qsizetype dots) {
        // Passes the dots and the `-` behind them. The dots give the length: 1 for `-.->` and 2
        // for `-..->`.
        at += dots + 1;
        const auto marker = endMarker(peek());
        link.ends.end = marker.value_or(Marker::none);
        link.length = int(std::max<qsizetype>(1, dots));
        if (marker) at++;
    }

    // `at` may have moved when this returns false, and `readLink` puts it back.
    bool readDotted(LinkText& link, int line) {
        link.stroke = Stroke::dotted;
        const bool isDashed = peek() == u'-';
        if (isDashed) at++;
        const qsizetype dots = runLength(u'.');
        if (peek(dots) == u'-') {
            readDottedEnd(link, dots);
            return true;
        }
        // One dot opens a label. Without a dash in front of it a blank must follow, as in `. maybe
        // .->`.
        if (dots != 1 || !(isDashed || isBlankAt(dots))) return false;
        at += dots;
        const qsizetype start = at, end = endOfLine();
        for (; at < end; at++) {
            const qsizetype run = runLength(u'.');
            if (run == 0) continue;
            // Dots count as the end when a `-` follows. In `-. 3.5 .->` the dot of `3.5` has a
            // digit behind it and stays in the label.
            if (peek(run) == u'-') {
                QStringView label = QStringView(text).sliced(start, at - start);
                // In `-. maybe -.->` the dash before the last dot belongs to the line and not to
                // the label.
                if (label.endsWith(u'-')) label.chop(1);
                link.label = trim(label).toString();
                readDottedEnd(link, run);
                return true;
            }
            at += run - 1;
        }
        fail("unclosed dotted edge label", line);
    }

    // ---- what statements left open

    bool isInside(int subgraph, int other) const {
        // A subgraph counts as inside itself. The walk comes to an end because `settleSubgraphs`
        // uses this test to keep parents from forming a ring.
        for (; subgraph >= 0; subgraph = chart.subgraphs[size_t(subgraph)].parent) {
            if (subgraph == other) return true;
        }
        return false;
    }

    // A node or subgraph belongs to the first block that closes around a mention of it.
    void settleSubgraphs() {
        // Inner subgraphs were closed first, so a node mentioned in an inner and an outer one goes
        // to the inner, and the outer finds it taken.
        for (int closing : closed) {
            for (const QString& id : mentions[size_t(closing)].ids) {
                const int inner = subgraphIndex.value(id, -1);
                if (inner >= 0) {
                    Subgraph& subgraph = chart.subgraphs[size_t(inner)];
                    // Without the second test a subgraph that mentions itself, or two that mention
                    // each other, would become their own ancestors.
                    if (subgraph.parent < 0 && !isInside(closing, inner)) subgraph.parent = closing;
                } else if (Node& node = nodes[size_t(nodeIndex[id])]; node.subgraph < 0) {
                    node.subgraph = closing;
                }
            }
        }
    }

    Chart finish() {
        settleSubgraphs();
        // A `style` for an unknown id adds a node, while a `class` for one is passed over. This
        // must happen before nodes are turned into ends below.
        for (const auto& [id, style] : styles) {
            if (!subgraphIndex.contains(id)) nodeNamed(id);
        }
        for (const auto& [id, classes] : classAssignments) {
            if (subgraphIndex.contains(id)) chart.subgraphs[size_t(subgraphIndex[id])].classes += classes;
            else if (nodeIndex.contains(id)) nodes[size_t(nodeIndex[id])].classes += classes;
        }
        for (const auto& [id, style] : styles) {
            if (subgraphIndex.contains(id)) chart.subgraphs[size_t(subgraphIndex[id])].style.merge(style);
            else if (nodeIndex.contains(id)) nodes[size_t(nodeIndex[id])].style.merge(style);
        }

        std::vector<Layered::End> ends;            // of the nodes: some stand for subgraphs
        // With `A`, `g` and `B` in `nodes` and `g` a subgraph, `B` moves from position 2 to
        // position 1 of the chart, and `ends[2]` records that. Classes given to the name `g` pass
        // to the subgraph.
        for (Node& node : nodes) {
            const int subgraph = subgraphIndex.value(node.id, -1);
            if (subgraph >= 0) {
                ends.push_back({Layered::End::cluster, subgraph});
                chart.subgraphs[size_t(subgraph)].classes += node.classes;
                continue;
            }
            ends.push_back({Layered::End::node, int(chart.nodes.size())});
            chart.nodes.push_back(std::move(node));
        }
        // The order is kept, so the position in `chart.links` is the number that `linkStyle` uses.
        for (auto& [from, to, link] : links) {
            link.from = ends[size_t(from)];
            link.to = ends[size_t(to)];
            link.style = defaultLinkStyle;
            chart.links.push_back(std::move(link));
        }
        for (const auto& [index, style] : linkStyles) {
            // This replaces the whole style, the default included, and the last statement for a
            // link wins. Numbers without a link are ignored.
            if (index < qint64(chart.links.size())) chart.links[size_t(index)].style = style;
        }
        return std::move(chart);
    }

    struct Mentions {
        QStringList ids;                           // in their order
        QSet<QString> known;
    };
    // Links are kept by position in `nodes` until it is known which of those are subgraphs.
    struct PendingLink {
        int from, to;                              // of `nodes`
        Link link;
    };

    // The views that the helpers hand out point into this string, so it must not change after the
    // constructor.
    QString text;
    qsizetype at = 0;
    std::vector<std::pair<qsizetype, int>> lineStarts;             // position and number
    Chart chart;
    std::vector<Node> nodes;                       // with those that will turn out to be subgraphs
    std::vector<PendingLink> links;
    QHash<QString, int> nodeIndex, subgraphIndex;  // the last subgraph of a name counts
    // `open` is a stack with the innermost last, and `closed` has the order of the `end`
    // statements.
    std::vector<int> open, closed;                 // subgraphs
    std::vector<Mentions> mentions;                // directly inside each subgraph
    // Lets `skipLinkProperties` tell the properties of a link from those of a node.
    QSet<QString> linkNames;
    std::vector<std::pair<qint64, Style>> linkStyles;
    Style defaultLinkStyle;
    std::vector<std::pair<QString, QStringList>> classAssignments;
    std::vector<std::pair<QString, Style>> styles;
};

}  // namespace

Chart read(const NumberedLines& lines) { return Reader(lines).read(); }

}  // namespace qorv::Mermaid::Flowchart
