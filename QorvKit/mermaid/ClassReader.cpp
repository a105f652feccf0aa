/*
 * Reads the lines of a class diagram into a Diagram, one statement per line.
 * Reader::readStatement() looks at the open class body first, then at the first word, and takes
 * what it doesn't know for a relation or a member given outside a body. The small functions in
 * front of it cut heads, counts, names and generics off the ends of a view, so the order in which
 * they are called matters. Classes come into being at their first mention, through indexOf(), and
 * are referred to by index. Errors carry the number of the line being read.
 */
#include "mermaid/ClassDiagram.h"
#include "mermaid/GraphStatements.h"

#include <QHash>

#include <algorithm>

namespace qorv::Mermaid {

namespace {

// The outermost pair first: "List~List~int~~". A single "~" in front is the mark of a package's own member.
QString pairedTildes(QString text) {
    // With an odd number of tildes one has no partner. If the text starts with one, that is
    // skipped: "~a~b~" becomes "~a<b>".
    qsizetype from = text.count(u'~') % 2 == 1 && text.startsWith(u'~') ? 1 : 0;
    while (true) {
        const qsizetype first = text.indexOf(u'~', from), last = text.lastIndexOf(u'~');
        // Also ends the search when a single tilde is left over; it stays as it is.
        if (first < 0 || first >= last) return text;
        text[first] = u'<';
        text[last] = u'>';
        from = first;
    }
}

}  // namespace

// A comma inside a pair, "Map~K,V~", does not separate.
QString angleGenerics(QStringView text) {
    QStringList parts;
    for (QStringView part : text.split(u',')) {
        // "Map~K,V~" is split into "Map~K" and "V~", with one tilde each, so they are joined again
        // and become "Map<K,V>". In "List~A~,List~B~" the parts have two each and stay apart.
        if (!parts.isEmpty() && parts.last().count(u'~') == 1 && part.count(u'~') == 1) parts.last() += u',' + part.toString();
        else parts.append(part.toString());
    }
    for (QString& part : parts) part = pairedTildes(part);
    return parts.join(u',');
}

namespace ClassDiagram {

namespace {

// `rest` is a view into the text that was read, so it is valid only as long as that text.
struct Reference {                                 // "Id~Generic~"
    QString id, generic;
    QStringView rest;
};

// Takes a class name from the front and leaves what follows in `rest`: "Shape~T~ {" gives "Shape",
// "T" and " {". Nothing is returned for an empty name or a missing closing mark, and the callers
// turn that into an error with their own wording.
std::optional<Reference> readReference(QStringView text) {
    text = trim(text);
    Reference reference;
    // Between backquotes a name may hold characters that would otherwise end it, such as spaces or
    // brackets.
    if (const auto quoted = dropPrefix(u"`", text)) {
        const auto parts = splitFirst(*quoted, u'`');
        if (!parts) return {};
        reference = {parts->first.toString(), {}, parts->second};
    } else {
        const auto end = std::find_if(text.begin(), text.end(), [](QChar c) {
            return isWhite(c.unicode()) || QStringView(u"~[]{}:\"'<>*()|,;`").contains(c);
        });
        reference = {text.first(end - text.begin()).toString(), {}, text.sliced(end - text.begin())};
    }
    if (reference.id.isEmpty()) return {};
    if (const auto generic = dropPrefix(u"~", reference.rest)) {
        const auto parts = splitFirst(*generic, u'~');
        if (!parts) return {};
        reference.generic = parts->first.toString();
        reference.rest = parts->second;
    }
    return reference;
}

// The first place outside quotes where `isThere` holds for the text from there on, or its end.
template <class F>
qsizetype findUnquoted(QStringView text, F isThere) {
    // A quote that is never closed hides the rest of the text, and the result is its end.
    bool isQuoted = false;
    for (qsizetype i = 0; i < text.size(); i++) {
        if (text[i] == u'"') isQuoted = !isQuoted;
        else if (!isQuoted && isThere(text.sliced(i))) return i;
    }
    return text.size();
}

// "o" is a head only when it stands alone: "Foo--Bar" has none.
Marker takeStartHead(QStringView& text) {
    // The text is what stands left of the line, so the head is its last part. "Foo o" in front of
    // "--" gives a hollow diamond and leaves "Foo ".
    constexpr std::pair<QStringView, Marker> heads[] = {{u"<|", Marker::triangle},
                                                        {u"()", Marker::lollipop},
                                                        {u"*", Marker::diamond},
                                                        {u"<", Marker::arrow},
                                                        {u"o", Marker::hollowDiamond}};
    for (const auto& [head, marker] : heads) {
        const auto rest = dropSuffix(head, text);
        if (!rest) continue;
        const bool isAlone = rest->isEmpty() || isWhite(rest->back().unicode()) || rest->back() == u'"';
        if (head == u"o" && !isAlone) continue;
        text = *rest;
        return marker;
    }
    return Marker::none;
}

// The mirror image, for the text right of the line: in "--orders" the "o" belongs to the name, in
// "--o Order" it is a head.
Marker takeEndHead(QStringView& text) {
    constexpr std::pair<QStringView, Marker> heads[] = {{u"|>", Marker::triangle},
                                                        {u"()", Marker::lollipop},
                                                        {u"*", Marker::diamond},
                                                        {u">", Marker::arrow},
                                                        {u"o", Marker::hollowDiamond}};
    for (const auto& [head, marker] : heads) {
        const auto rest = dropPrefix(head, text);
        if (!rest) continue;
        const bool isAlone = rest->isEmpty() || isWhite(rest->front().unicode()) || rest->front() == u'"';
        if (head == u"o" && !isAlone) continue;
        text = *rest;
        return marker;
    }
    return Marker::none;
}

// Call it after takeStartHead(), as the head stands between the count and the line. `Customer "1"`
// gives "1" and leaves "Customer "; without both quotes only the white space around the text goes.
QString takeStartCount(QStringView& text) {
    text = trim(text);
    const auto quoted = dropSuffix(u"\"", text);
    const auto parts = quoted ? splitLast(*quoted, u'"') : std::nullopt;
    if (!parts) return {};
    text = parts->first;
    return parts->second.toString();
}

QString takeEndCount(QStringView& text) {
    text = trim(text);
    const auto quoted = dropPrefix(u"\"", text);
    const auto parts = quoted ? splitFirst(*quoted, u'"') : std::nullopt;
    if (!parts) return {};
    text = parts->second;
    return parts->first.toString();
}

// "*" is abstract, "$" static.
void takeClassifier(QStringView& text, bool atStart, Member& member) {
    // An empty text has no first or last character to look at.
    if (text.isEmpty()) return;
    const QChar c = atStart ? text.front() : text.back();
    if (c != u'*' && c != u'$') return;
    (c == u'*' ? member.isAbstract : member.isStatic) = true;
    text = atStart ? text.sliced(1) : text.chopped(1);
}

Member attribute(const QString& mark, QStringView text) {
    Member member;
    takeClassifier(text, false, member);
    member.text = mark + angleGenerics(text);
    return member;
}

Member method(const QString& mark, QStringView text) {
    // The last closing parenthesis, and the last opening one before it, enclose the parameters;
    // whatever follows is the result type.
    const qsizetype close = text.lastIndexOf(u')'), open = close < 0 ? -1 : text.first(close).lastIndexOf(u'(');
    // Without a pair of parentheses the text is kept unchanged, classifiers and tildes included.
    if (open < 0) return {mark + text.toString()};
    Member member;
    QStringView result = text.sliced(close + 1);
    takeClassifier(result, true, member);
    result = trim(result);
    // The classifier may stand right after the parenthesis, "area()* double", or at the very end,
    // "area() double*". The second place is tried only if the first had none, so one classifier at
    // most is removed.
    if (!member.isAbstract && !member.isStatic) takeClassifier(result, false, member);
    result = trim(result);
    member.text =
        mark + angleGenerics(text.first(open)) + "(" + angleGenerics(trim(text.sliced(open + 1, close - open - 1))) + ")";
    // "+get(int i) List~T~" ends up as "+get(int i) : List<T>".
    if (!result.isEmpty()) member.text += " : " + angleGenerics(result);
    return member;
}

class Reader {
   public:
    Diagram read(const NumberedLines& lines) {
        for (const NumberedLine& numbered : lines) {
            line = numbered.number;
            readStatement(trim(numbered.text));
            // Checked after each line, because nearly any statement can add classes; an oversized
            // diagram stops here and not after it has been read in full.
            checkSize(qsizetype(diagram.classes.size() + diagram.notes.size()), mostNodes, line);
            checkSize(qsizetype(diagram.relations.size()), mostLinks, line);
        }
        // Only a class body must be closed; a namespace still open at the end is accepted.
        if (openBody >= 0) fail("this class's `{` is never closed", openBodyLine);
        return std::move(diagram);
    }

   private:
    void readStatement(QStringView text) {
        if (text.isEmpty()) return;
        // Goes before the keywords: inside a body a line such as "note x" is a member. What
        // follows the closing brace on the same line is dropped.
        if (openBody >= 0) {
            const auto end = splitFirst(text, u'}');
            addMember(openBody, end ? end->first : text);
            if (end) openBody = -1;
            return;
        }
        if (text == u"}") {
            // A brace too many is ignored.
            if (!openSpaces.empty()) openSpaces.pop_back();
            return;
        }
        const auto [keyword, rest] = splitWord(text);
        if (keyword == u"direction") {
            diagram.direction = readDirection(rest, line);
        } else if (keyword == u"namespace") {
            openNamespace(rest);
        } else if (keyword == u"class") {
            readClass(rest);
        } else if (keyword == u"note") {
            readNote(rest);
        } else if (keyword == u"style") {
            const auto [ids, properties] = splitWord(rest);
            // Naming a class here is enough to create it, so a style may come before the class
            // itself.
            for (const QString& id : listed(ids)) diagram.classes[size_t(indexOf(id))].style.merge(parseStyle(properties));
        } else if (keyword == u"classDef") {
            defineClasses(diagram.styles, rest);
        } else if (keyword == u"cssClass") {
            // In `cssClass "A,B" big` the last space parts the ids from the name. Without one
            // there is no name, and the classes are merely created.
            const auto parts = splitLast(rest, u' ');
            for (const QString& id : listed(unquoted(parts ? parts->first : rest))) {
                Class& named = diagram.classes[size_t(indexOf(id))];
                if (parts) named.classes.append(parts->second.toString());
            }
        } else if (text.startsWith(u"<<")) {
            readAnnotation(text.sliced(2));
        } else if (keyword != u"click" && keyword != u"link" && keyword != u"callback") {
            // Links and callbacks are skipped silently. Everything else must make sense to
            // readRelation(), which fails if it doesn't.
            readRelation(text);
        }
    }

    // ---- classes

    int indexOf(const QString& id, const QString& generic = {}) {
        const auto known = index.constFind(id);
        const int at = known == index.cend() ? int(diagram.classes.size()) : *known;
        if (known == index.cend()) {
            index[id] = at;
            diagram.classes.push_back({.id = id, .label = id, .space = openSpaces.empty() ? -1 : openSpaces.back()});
        }
        QString& own = diagram.classes[size_t(at)].generic;
        // The first generic given stays; later mentions, with or without one, don't change it.
        if (own.isEmpty()) own = generic;
        return at;
    }

    void addMember(int at, QStringView text) {
        text = trim(text);
        if (text.isEmpty()) return;
        Class& owner = diagram.classes[size_t(at)];
        const qsizetype annotationEnd = text.startsWith(u"<<") ? text.indexOf(u">>") : -1;
        if (annotationEnd > 0) {
            owner.annotations.append(trim(text.sliced(2, annotationEnd - 2)).toString());
            // The rest of the line may hold a further annotation or a member.
            return addMember(at, text.sliced(annotationEnd + 2));
        }
        const bool isMarked = QStringView(u"+-#~").contains(text[0]);          // how far the member can be seen
        // The bool serves as a length of 0 or 1. Cutting the mark off here also keeps a leading
        // "~" from being paired as a generic.
        const QString mark = text.first(isMarked).toString();
        const QStringView rest = text.sliced(isMarked);
        // A closing parenthesis anywhere but at the very start makes it a method.
        if (text.indexOf(u')') > 0) owner.methods.push_back(method(mark, rest));
        else owner.attributes.push_back(attribute(mark, rest));
    }

    void openNamespace(QStringView text) {
        while (text.endsWith(u'{')) text.chop(1);
        text = trim(text);
        QStringView title;
        if (const auto titled = dropSuffix(u"]", text)) {
            if (const auto parts = splitFirst(*titled, u'[')) {
                text = trim(parts->first);
                title = unquoted(parts->second);
            }
        }
        if (text.size() >= 2 && text.startsWith(u'`') && text.endsWith(u'`')) text = text.sliced(1).chopped(1);
        const int parent = openSpaces.empty() ? -1 : openSpaces.back();
        // Opening a namespace again under the same parent continues it; the same id under another
        // parent is a different one.
        const auto known = std::find_if(diagram.namespaces.begin(), diagram.namespaces.end(),
                                        [&](const Namespace& space) { return space.id == text && space.parent == parent; });
        // For a new namespace this is the index it gets in the next line. It must be worked out
        // before that line, since adding an element can invalidate `known`.
        openSpaces.push_back(int(known - diagram.namespaces.begin()));
        if (known == diagram.namespaces.end()) diagram.namespaces.push_back({text.toString(), text.toString(), parent});
        if (!title.isEmpty()) diagram.namespaces[size_t(openSpaces.back())].title = title.toString();
        checkSize(qsizetype(openSpaces.size()), mostNested, line);
        checkSize(qsizetype(diagram.namespaces.size()), mostNodes, line);
    }

    // Id~T~["label"]:::style { members }
    void readClass(QStringView text) {
        const auto reference = readReference(text);
        if (!reference) fail("expected a class name after `class`", line);
        const int at = indexOf(reference->id, reference->generic);
        // Stays valid to the end, as nothing below adds a class.
        Class& owner = diagram.classes[size_t(at)];
        // A class that was first mentioned elsewhere, say in a relation, moves into the namespace
        // that declares it. Outside of namespaces it keeps the one it has.
        if (!openSpaces.empty()) owner.space = openSpaces.back();
        QStringView rest = trim(reference->rest);
        if (const auto label = dropPrefix(u"[", rest)) {
            const auto parts = splitLabel(*label, u']');
            if (!parts) fail("expected `]` after the label", line);
            owner.label = unquoted(parts->first).toString();
            rest = trim(parts->second);
        }
        if (const auto styled = dropPrefix(u":::", rest)) {
            const auto end =
                std::find_if(styled->begin(), styled->end(), [](QChar c) { return isWhite(c.unicode()) || c == u'{'; });
            owner.classes.append(styled->first(end - styled->begin()).toString());
            rest = trim(styled->sliced(end - styled->begin()));
        }
        if (const auto body = dropPrefix(u"{", rest)) {
            const auto parts = splitFirst(*body, u'}');
            // What follows the brace counts as one member, or none if empty. Only without a
            // closing brace do the next lines belong to the body.
            addMember(at, parts ? parts->first : *body);
            if (parts) return;
            openBody = at;
            openBodyLine = line;
        } else if (!rest.isEmpty()) {
            fail("unexpected `" + rest.toString() + "` after the class", line);
        }
    }

    // The leading "<<" is already gone: "interface>> Shape" adds "interface" to Shape.
    void readAnnotation(QStringView text) {
        const qsizetype end = text.indexOf(u">>");
        if (end < 0) fail("expected `>>` after the annotation", line);
        const auto reference = readReference(text.sliced(end + 2));
        if (!reference) fail("expected a class after the annotation", line);
        diagram.classes[size_t(indexOf(reference->id, reference->generic))].annotations.append(trim(text.first(end)).toString());
    }

    void readNote(QStringView text) {
        Note note;
        if (const auto target = dropPrefix(u"for ", text)) {
            const auto reference = readReference(*target);
            if (!reference) fail("expected a class after `note for`", line);
            note.about = indexOf(reference->id, reference->generic);
            text = reference->rest;
        }
        note.text = unquoted(text).toString();
        diagram.notes.push_back(note);
    }

    // ---- relations, and members of a class outside its body

    void readRelation(QStringView text) {
        const qsizetype colon = findUnquoted(text, [](QStringView rest) { return rest.startsWith(u':'); });
        const QStringView head = text.first(colon), tail = colon < text.size() ? trim(text.sliced(colon + 1)) : QStringView();
        // Quotes have to be respected here: the count in `A "0..*" -- B` contains two dots that
        // are no line.
        const qsizetype middle =
            findUnquoted(head, [](QStringView rest) { return rest.startsWith(u"--") || rest.startsWith(u".."); });
        // No line, so this is "Shape : +draw()", "Shape:::big" or a lone "Shape". The first colon
        // is already cut off, which leaves "::big" for a style; an empty tail just creates the
        // class.
        if (middle == head.size()) {
            const auto reference = readReference(head);
            if (!reference || !trim(reference->rest).isEmpty()) fail("unknown statement `" + text.toString() + "`", line);
            const int at = indexOf(reference->id, reference->generic);
            if (const auto styled = dropPrefix(u"::", tail)) {
                const auto [name, rest] = splitWord(trim(*styled));
                if (!rest.isEmpty()) fail("unexpected `" + rest.toString() + "` after the class", line);
                diagram.classes[size_t(at)].classes.append(name.toString());
            } else {
                addMember(at, tail);
            }
            return;
        }
        QStringView from = trim(head.first(middle)), to = trim(head.sliced(middle + 2));
        Relation relation{.isDashed = head[middle] == u'.', .label = unquoted(tail).toString(), .fromCount = {}, .toCount = {}};
        // `A "1" *-- "0..*" B : has` is cut into `A "1" *` and `"0..*" B`. The heads come off
        // first, then the counts "1" and "0..*", and only the names may be left for
        // endOfRelation().
        relation.ends = {takeStartHead(from), takeEndHead(to)};
        relation.fromCount = takeStartCount(from);
        relation.toCount = takeEndCount(to);
        const Reference fromClass = endOfRelation(from), toClass = endOfRelation(to);
        relation.from = indexOf(fromClass.id, fromClass.generic);
        relation.to = indexOf(toClass.id, toClass.generic);
        diagram.relations.push_back(relation);
    }

    Reference endOfRelation(QStringView text) const {
        const auto reference = readReference(text);
        if (!reference || !trim(reference->rest).isEmpty()) fail("expected a class, found `" + trim(text).toString() + "`", line);
        return *reference;
    }

    Diagram diagram;
    QHash<QString, int> index;                     // of the classes
    // Indices into the diagram's namespaces, the innermost last.
    std::vector<int> openSpaces;
    // The class whose body is being read, -1 outside of one, and the line where it was opened, for
    // the error in read().
    int openBody = -1, openBodyLine = 0;
    int line = 1;
};

}  // namespace

Diagram read(const NumberedLines& lines) { return Reader().read(lines); }

}  // namespace ClassDiagram
}  // namespace qorv::Mermaid
