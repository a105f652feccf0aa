/*
 * Turns the numbered lines of an entity relationship diagram into a `Model`. Each line is read as
 * one or more statements, and while a table is open its text goes to the attribute reader instead,
 * so an open table carries over from line to line. Entities refer to each other by their position
 * in the model, which a name gets at its first mention, whatever statement that is in. The parsing
 * helpers take a `QStringView` by reference and move its start past what they have read. Input
 * that does not fit ends in `fail` with a line number.
 */
#include "mermaid/ClassDiagram.h"
#include "mermaid/ErDiagram.h"
#include "mermaid/GraphStatements.h"

#include <QHash>

#include <algorithm>

namespace qorv::Mermaid::ErDiagram {

namespace {

// Longer texts stand before those that they begin with.
constexpr std::pair<QStringView, Marker> cardinalities[] = {
    {u"one or zero", Marker::zeroOrOne}, {u"one or more", Marker::oneOrMore}, {u"one or many", Marker::oneOrMore},
    {u"zero or one", Marker::zeroOrOne}, {u"zero or more", Marker::zeroOrMore}, {u"zero or many", Marker::zeroOrMore},
    {u"only one", Marker::one}, {u"many(0)", Marker::zeroOrMore}, {u"many(1)", Marker::oneOrMore}, {u"many", Marker::zeroOrMore},
    {u"one", Marker::one}, {u"1+", Marker::oneOrMore}, {u"0+", Marker::zeroOrMore}, {u"1", Marker::one}, {u"||", Marker::one},
    {u"|o", Marker::zeroOrOne}, {u"o|", Marker::zeroOrOne}, {u"}|", Marker::oneOrMore}, {u"|{", Marker::oneOrMore},
    {u"}o", Marker::zeroOrMore}, {u"o{", Marker::zeroOrMore}};

constexpr std::pair<QStringView, bool> lineStyles[] = {             // whether they identify
    {u"optionally to", false}, {u"to", true}, {u"--", true}, {u"..", false}, {u".-", false}, {u"-.", false}};

// The first of a table's texts that `text` begins with, which is taken from it.
template <class T, size_t count>
std::optional<T> take(const std::pair<QStringView, T> (&table)[count], QStringView& text) {
    const QStringView rest = trim(text);
    for (const auto& [name, value] : table) {
        // Letter case does not count: `Zero Or More` fits `zero or more`. A rest shorter than the
        // name is compared as it is and cannot fit. As the first fit wins, an earlier `one` would
        // take the start of `one or more` and leave `or more` to be refused as a line style.
        if (!asciiLowercased(rest.first(std::min(name.size(), rest.size()))).startsWith(name)) continue;
        text = rest.sliced(name.size());
        return value;
    }
    // Nothing fits, and `text` still has its old start.
    return {};
}

// Takes a quoted name, which may hold blanks, or a run of letters, `-` and `_`. A hyphen can
// belong to a name, as in `LINE-ITEM`, because a cardinality stands between an entity and the
// dashes of the line. An empty result means that there is no name, which both callers turn into an
// error; with an unclosed quote `text` is not moved.
QString takeName(QStringView& text) {
    const QStringView rest = trim(text);
    if (const auto quoted = dropPrefix(u"\"", rest)) {
        const auto parts = splitFirst(*quoted, u'"');
        if (!parts) return {};
        text = parts->second;
        return parts->first.toString();
    }
    qsizetype end = 0;
    while (const qsizetype length = end < rest.size() && (rest[end] == u'-' || rest[end] == u'_') ? 1 : letterLength(rest, end))
        end += length;
    text = rest.sliced(end);
    return rest.first(end).toString();
}

// Part of a line in a table. A comment's text comes without its quotes and a comma has no text, so
// `kind` has to be looked at first.
struct Word {
    enum Kind { plain, comment, comma } kind = plain;
    QString text;
};

class Reader {
   public:
    Model read(const NumberedLines& lines) {
        for (const NumberedLine& numbered : lines) {
            line = numbered.number;
            readStatement(numbered.text);
            // Checked after each line, so that a diagram that grows too large stops at the line
            // that did it.
            checkSize(qsizetype(model.entities.size()), mostNodes, line);
            checkSize(qsizetype(model.relationships.size()), mostLinks, line);
        }
        // The error names the line of the `{`, since the last line would not tell which table was
        // meant.
        if (openEntity >= 0) fail("this entity's `{` is never closed", openLine);
        // The model leaves the reader here, so a reader serves for one call.
        return std::move(model);
    }

   private:
    // A table may open and close on one line, and a statement may follow it there.
    void readStatement(QStringView text) {
        // Each round takes something from `text`. `A { int id } B { int id }` needs four: the
        // entity `A` up to its `{`, the attributes up to the `}`, then the same for `B`.
        for (text = trim(text); !text.isEmpty(); text = trim(text)) {
            // This test comes before the keywords, so that an attribute's type may be called
            // `class` or `style`.
            if (openEntity >= 0) {
                readAttributes(text);
                continue;
            }
            const auto [keyword, rest] = splitWord(text);
            if (keyword == u"direction") {
                model.direction = readDirection(rest, line);
            } else if (keyword == u"classDef") {
                defineClasses(model.classes, rest);
            } else if (keyword == u"class") {
                // The last word is the class and the rest are the ids: `class A,B hot` gives `hot`
                // to both. Ids not met before are added as entities.
                const auto parts = splitLast(rest, u' ');
                for (const QString& id : listed(parts ? parts->first : rest)) {
                    Entity& entity = model.entities[size_t(indexOf(id))];
                    if (parts) entity.classes.append(parts->second.toString());
                }
            } else if (keyword == u"style") {
                const auto [ids, properties] = splitWord(rest);
                for (const QString& id : listed(ids)) model.entities[size_t(indexOf(id))].style.merge(parseStyle(properties));
            } else {
                readEntity(text);
                continue;
            }
            // The keyword statements use up their line, while an entity may be followed by more.
            return;
        }
    }

    // Finds an entity or adds one, whose name is its id until an alias replaces it. The result is
    // a position and not a reference, because adding an entity can move the others in memory.
    int indexOf(const QString& id) {
        const auto known = index.constFind(id);
        if (known != index.cend()) return *known;
        // The size before the `push_back` is the position of the new entity.
        index[id] = int(model.entities.size());
        model.entities.push_back({id, id});
        return int(model.entities.size()) - 1;
    }

    // name["alias"]:::class, then nothing, a table or a relationship
    void readEntity(QStringView& text) {
        // The whole text is kept for the error message, as `takeName` moves the start of `text`.
        const QString all = text.toString(), id = takeName(text);
        if (id.isEmpty()) fail("expected an entity, found `" + all + "`", line);
        const int at = indexOf(id);
        // This reference holds up to `readRelationship`, which may add an entity and so move this
        // one. It must not be used after that call.
        Entity& entity = model.entities[size_t(at)];
        text = trim(text);
        if (const auto alias = dropPrefix(u"[", text)) {
            const auto parts = splitLabel(*alias, u']');
            if (!parts) fail("expected `]` after the alias", line);
            entity.name = unquoted(parts->first).toString();
            text = trim(parts->second);
        }
        takeClass(entity, text);
        if (const auto table = dropPrefix(u"{", text)) {
            openEntity = at;
            openLine = line;
            text = *table;
        } else if (!text.isEmpty()) {
            readRelationship(at, text);
            text = {};
        }
    }

    // Without `:::` nothing changes. The name ends at a blank, `{` or `:`, so `A:::hot{` still
    // opens a table and `B:::hot: places` keeps the colon of its label.
    static void takeClass(Entity& entity, QStringView& text) {
        const auto named = dropPrefix(u":::", text);
        if (!named) return;
        const auto endsName = [](QChar c) { return isWhite(c.unicode()) || c == u'{' || c == u':'; };
        const auto end = std::find_if(named->begin(), named->end(), endsName);
        entity.classes.append(named->first(end - named->begin()).toString());
        text = trim(named->sliced(end - named->begin()));
    }

    // Reads what follows the first entity. `||--o{ ORDER : places` gives the markers `one` and
    // `zeroOrMore`, an identifying line, the entity `ORDER` and the label `places`; with `..` in
    // place of `--` the line would not be identifying. The colon is required, and a second entity
    // not met before is added.
    void readRelationship(int from, QStringView text) {
        const QString& id = model.entities[size_t(from)].id;
        const auto start = take(cardinalities, text);
        if (!start) fail("expected a cardinality like `||` or `}o` after `" + id + "`", line);
        const auto isIdentifying = take(lineStyles, text);
        if (!isIdentifying) fail("expected `--` or `..` after the first cardinality", line);
        const auto end = take(cardinalities, text);
        if (!end) fail("expected a cardinality like `||` or `o{` after the line", line);
        const QString other = takeName(text);
        if (other.isEmpty()) fail("expected an entity after the relationship", line);
        const int to = indexOf(other);
        text = trim(text);
        takeClass(model.entities[size_t(to)], text);
        const auto label = dropPrefix(u":", text);
        if (!label) fail("expected `:` and a label after `" + other + "`", line);
        model.relationships.push_back({from, to, {*start, *end}, *isIdentifying, unquoted(*label).toString()});
    }

    // ---- attributes: type, name, keys, "comment"

    void readAttributes(QStringView& text) {
        // One line may hold several attributes, but an attribute cannot go on in the next line,
        // because the words end with the line.
        const std::vector<Word> words = takeWords(text);
        std::vector<Attribute>& attributes = model.entities[size_t(openEntity)].attributes;
        // The range is tested first, so this may be asked about a position behind the last word.
        const auto isKey = [&](size_t i) {
            return i < words.size() && words[i].kind == Word::plain &&
                   QStringList({"PK", "FK", "UK"}).contains(words[i].text.toUpper());
        };
        for (size_t i = 0; i < words.size();) {
            if (words[i].kind != Word::plain) fail("expected an attribute's type", line);
            if (i + 1 == words.size() || words[i + 1].kind != Word::plain) {
                fail("expected a name after the type `" + words[i].text + "`", line);
            }
            Attribute attribute{angleGenerics(words[i].text), words[i + 1].text, {}, {}};
            // For `string id PK, FK "main"` the loop takes `PK`, steps over the comma because a
            // key follows it, takes `FK` and stops at the comment. A comma without a key behind it
            // is left, and the next round refuses it as a type.
            for (i += 2; isKey(i) || (i < words.size() && words[i].kind == Word::comma && isKey(i + 1)); i++) {
                if (isKey(i)) attribute.keys.append(words[i].text.toUpper());
            }
            if (i < words.size() && words[i].kind == Word::comment) attribute.comment = words[i++].text;
            attributes.push_back(attribute);
        }
        checkSize(qsizetype(attributes.size()), mostNodes, line);
        // Either the line is used up and the table stays open for the next one, or `takeWords`
        // stopped in front of the closing brace.
        if (text.isEmpty()) return;
        text = text.sliced(1);                     // the "}"
        openEntity = -1;
    }

    // Up to the end of the table or the line.
    std::vector<Word> takeWords(QStringView& text) const {
        std::vector<Word> result;
        for (text = trim(text); !text.isEmpty() && text[0] != u'}'; text = trim(text)) {
            // Quoted text is taken whole, so a `}` or `,` inside it neither ends the table nor
            // splits a word.
            if (const auto quoted = dropPrefix(u"\"", text)) {
                const auto parts = splitFirst(*quoted, u'"');
                if (!parts) fail("unclosed quote", line);
                result.push_back({Word::comment, parts->first.toString()});
                text = parts->second;
            } else if (text[0] == u',') {
                result.push_back({Word::comma, {}});
                text = text.sliced(1);
            } else {
                const qsizetype end = wordEnd(text);
                result.push_back({Word::plain, text.first(end).toString()});
                text = text.sliced(end);
            }
        }
        return result;
    }

    // Between two "~" anything belongs to the word: "Map~String, int~".
    static qsizetype wordEnd(QStringView text) {
        qsizetype end = 0;
        for (; end < text.size(); end++) {
            const QChar c = text[end];
            if (isWhite(c.unicode()) || c == u'"' || c == u',' || c == u'}') break;
            // A `~` with a partner jumps to it, and the loop's own step goes past it; without a
            // partner it is a plain character. `Map~K, V~ m` thus ends at the blank before `m` and
            // not at the comma.
            const qsizetype closing = c == u'~' ? text.indexOf(u'~', end + 1) : -1;
            if (closing > 0) end = closing;
        }
        return end;
    }

    Model model;
    QHash<QString, int> index;                     // of the entities
    // An `openEntity` of -1 means that no table is open. `openLine` serves the error about a table
    // left open.
    int openEntity = -1, openLine = 0;
    int line = 1;
};

}  // namespace

Model read(const NumberedLines& lines) { return Reader().read(lines); }

}  // namespace qorv::Mermaid::ErDiagram
