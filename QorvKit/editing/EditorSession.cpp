#include "editing/EditorSession.h"

#include "diff/Indentation.h"
#include "diff/SequenceDiff.h"
#include "diff/TextVersions.h"
#include "diff/commonends.h"
#include "diff/splice.h"
#include "editing/JoinedHistory.h"
#include "editing/KeptSelection.h"
#include "platform/tasks/timers.h"
#include "platform/text/text.h"

#include <algorithm>
#include <ranges>

namespace qorv {

namespace {

constexpr qsizetype mostGroups = 300;
constexpr double mergeSeconds = 4;

LinePosition inLines(TextPosition position) { return {position.row, position.column}; }
TextPosition inRows(LinePosition position) { return {position.line, position.column}; }

EditorSession::Selection caretAt(TextPosition position) { return {position, position}; }

// Where their version mixes endings, each line has the one it has there, and those that only stand here end as most do.
std::optional<QList<bool>> endingsOf(const QStringList& lines, const EditableText& theirs) {
    if (!theirs.crlf) return {};
    constexpr int mostEdits = 2000;
    QList<bool> endings(lines.size(), theirs.format.newline == QLatin1String("\r\n"));
    const auto common = commonLines(theirs.lines, lines, mostEdits);
    size_t there = 0;
    for (qsizetype line = 0; common && line < lines.size(); ++line) {
        if (!common->right[size_t(line)]) continue;
        while (!common->left[there]) ++there;
        endings[line] = theirs.crlf->at(qsizetype(there++));
    }
    return endings;
}

}  // namespace

std::shared_ptr<EditorSession> EditorSession::open(std::shared_ptr<DiffDocument> document, const Location& root,
                                                   const QString& path, bool ignoreWhitespace) {
    if (!document->editing || document->editing->readOnlyReason || !document->isText()) return {};
    if (document->right == TextBuffer::empty() || document->right->lines.isEmpty()) return {};

    auto session = std::shared_ptr<EditorSession>(new EditorSession);
    const EditInfo& info = *document->editing;
    session->root = root;
    session->path = path;
    session->ignoreWhitespace = ignoreWhitespace;
    session->format = info.format;
    session->crlf = info.crlf;
    session->base = info.base;
    session->disk = info.file;
    session->document = std::move(document);
    return session;
}

bool EditorSession::goOnIn(const std::shared_ptr<DiffDocument>& next, bool ignoresWhitespace) {
    if (!next->isText() || !next->editing || next->editing->readOnlyReason) return false;
    if (next->right == TextBuffer::empty() || next->right->lines.isEmpty()) return false;
    // Until the next comparison, what differs from the text that was read is one change.
    const QStringList &read = next->right->lines, &text = lines();
    const auto [start, end] = commonEnds(read, text);
    const LineEdit typed{start, int(read.size()) - start - end, int(text.size()) - start - end};
    next->right = document->right;
    if (!next->isPlainFile) next->realign(EditableText::adjustHunks(next->hunks, typed));
    base = next->editing->base;
    ignoreWhitespace = ignoresWhitespace;
    document = next;
    if (!isDirty()) readVersion = version;
    return true;
}

void EditorSession::goOnUnseen() {
    isSeen = false;
    document = std::make_shared<DiffDocument>(*document);
    document->right = std::make_shared<TextBuffer>(*document->right);
}

// MARK: Whoever shows it

void EditorSession::change(int line, const std::function<QList<Outcome>()>& edit) {
    changing.post(line);
    const QList<Outcome> outcomes = edit();
    if (selection) selection = inText(*selection);
    changed.post(outcomes);
}

void EditorSession::select(const std::optional<Selection>& wanted) {
    const auto next = wanted ? std::optional(inText(*wanted)) : std::nullopt;
    if (selection == next) return;
    selection = next;
    moved.post();
}

EditorSession::Selection EditorSession::inText(const Selection& wanted) const {
    const auto place = [this](TextPosition at) {
        const auto [line, column] = EditableText::clampPosition(inLines(at), lines());
        const QString& text = lines()[line];
        return TextPosition{line, column < text.size() ? int(characterStart(text, column)) : column};
    };
    return {place(wanted.anchor), place(wanted.head)};
}

// MARK: Editing

EditorSession::Outcome EditorSession::replace(TextPosition from, TextPosition to, const QString& text) {
    const Outcome outcome = write(from, to, text);
    realign();
    return outcome;
}

void EditorSession::realign() {
    if (!document->isPlainFile) document->realign(std::move(document->hunks));
}

EditorSession::Outcome EditorSession::write(TextPosition from, TextPosition to, const QString& text) {
    Replacement replaced = document->right->replace(inLines(from), inLines(to), text);
    const LineEdit& raw = replaced.whole;

    if (crlf && crlf->size() >= raw.start + raw.removed) {
        QList<bool> endings(raw.inserted, format.newline == QLatin1String("\r\n"));
        endings.last() = crlf->at(raw.start + raw.removed - 1);        // the break behind the replaced lines is still the old one
        splice(*crlf, raw.start, raw.removed, endings);
    }

    Range recoloured = recolour(raw);
    if (!document->isPlainFile) document->hunks = EditableText::adjustHunks(std::move(document->hunks), replaced.narrowed);
    ++version;
    validStarts = std::min(validStarts, raw.start + 1);
    return {raw, replaced.narrowed, recoloured, inRows(replaced.end)};
}

// Colours the new lines, and those after them until the colouring would find what it found before.
Range EditorSession::recolour(const LineEdit& edit) {
    TextBuffer& text = *document->right;
    const int count = text.lineCount(), end = edit.start + edit.inserted;
    bool isColoured = text.states && text.states->size() == count + 1 && text.spans.size() == count &&
                      document->language->family != LanguageSpec::Family::plain;
    if (!isColoured) return {edit.start, end};

    QList<Highlighter::State>& states = *text.states;
    Highlighter::State state = states[edit.start];
    int line = edit.start;
    for (; line < count && (line < end || state != states.at(line)); ++line) {
        states[line] = state;
        text.spans[line] = Highlighter::highlightLine(text.lines.at(line), *document->language, state);
    }
    if (line == count) states[count] = state;
    return {edit.start, std::max(end, line)};
}

std::pair<EditorSession::Outcome, EditorSession::Change> EditorSession::apply(const Edit& edit) {
    LinePosition from = EditableText::clampPosition(inLines(std::min(edit.from, edit.to)), lines());
    LinePosition to = EditableText::clampPosition(inLines(std::max(edit.from, edit.to)), lines());
    Change change{.from = inRows(from), .removedEnd = inRows(to), .removed = EditableText::textBetween(lines(), from, to)};
    if (crlf) change.removedEndings = crlf->mid(from.line, to.line - from.line + 1);
    Outcome outcome = write(change.from, change.removedEnd, edit.text);
    change.insertedEnd = outcome.end;
    change.inserted = EditableText::textBetween(lines(), from, inLines(outcome.end));
    return {outcome, change};
}

EditorSession::Outcome EditorSession::edit(const Edit& edit, Kind kind, const Selection& selectionBefore) {
    auto [outcome, change] = apply(edit);
    realign();
    double now = seconds();
    bool goesOn = groupOpen && !undoStack.isEmpty() && undoStack.last().kind == kind &&
                  now - undoStack.last().time < mergeSeconds && !undoStack.last().changes.isEmpty() &&
                  canMerge(undoStack.last().changes.last(), change, kind);
    if (goesOn) {
        Group& group = undoStack.last();
        group.changes.append(change);
        group.selectionAfter = caretAt(outcome.end);
        group.time = now;
        redoStack.clear();
        hasEdits = true;
    } else {
        push({.changes = {change}, .kind = kind, .selectionBefore = selectionBefore,
              .selectionAfter = caretAt(outcome.end), .time = now});
    }
    groupOpen = kind != Kind::other;
    return outcome;
}

QList<EditorSession::Outcome> EditorSession::replaceBatch(const QList<Edit>& edits, const Selection& selectionBefore,
                                                          const Selection& selectionAfter) {
    QList<Outcome> outcomes;
    QList<Change> changes;
    for (const Edit& edit : edits) {
        auto [outcome, change] = apply(edit);
        outcomes.append(outcome);
        changes.append(change);
    }
    if (edits.isEmpty()) return {};
    realign();
    groupOpen = false;
    push({.changes = changes, .selectionBefore = selectionBefore, .selectionAfter = selectionAfter, .time = seconds()});
    return outcomes;
}

EditorSession::Outcome EditorSession::setMarkedText(const QString& text, TextPosition at) {
    QString line = text;
    line.replace(QLatin1String("\r\n"), QLatin1String(" ")).replace(u'\n', u' ').replace(u'\r', u' ');
    TextPosition from = marked ? TextPosition{marked->row, marked->range.from}
                               : inRows(EditableText::clampPosition(inLines(at), lines()));
    TextPosition to = marked ? TextPosition{marked->row, marked->range.to} : from;
    if (!marked) isComposedOverSaved = !isDirty();
    Outcome outcome = replace(from, to, line);
    marked.reset();
    if (!line.isEmpty())
        marked = Marked{from.row, {from.column, from.column + int(line.size())}};
    else if (isComposedOverSaved)
        savedVersion = version;
    return outcome;
}

void EditorSession::setFinalNewline(bool present) {
    if (format.finalNewline == present) return;
    if (!undoStack.isEmpty()) {
        std::optional<FinalNewline>& record = undoStack.last().finalNewline;
        record = FinalNewline{record ? record->before : format.finalNewline, present};
    }
    format.finalNewline = present;
    ++version;
}

void EditorSession::setEndings(int line, const QList<bool>& areCRLF) {
    if (areCRLF.isEmpty() || undoStack.isEmpty()) return;
    Change& change = undoStack.last().changes.last();
    if (!crlf) {
        const bool all = format.newline == QLatin1String("\r\n");
        crlf = QList<bool>(lines().size(), all);
        change.removedEndings.fill(all, change.removedEnd.row - change.from.row + 1);
    }
    splice(*crlf, line, areCRLF.size(), areCRLF);
    change.insertedEndings = crlf->mid(change.from.row, change.insertedEnd.row - change.from.row + 1);
    ++version;
}

// MARK: Undo

void EditorSession::push(Group group) {
    if (undoStack.size() >= mostGroups) undoStack.removeFirst();
    undoStack.append(std::move(group));
    redoStack.clear();
    hasEdits = true;
}

void EditorSession::uniteLastSteps() {
    if (undoStack.size() < 2) return;
    const Group last = undoStack.takeLast();
    Group& group = undoStack.last();
    group.changes += last.changes;
    group.kind = last.kind;
    group.selectionAfter = last.selectionAfter;
    if (last.finalNewline)
        group.finalNewline = FinalNewline{group.finalNewline.value_or(*last.finalNewline).before, last.finalNewline->after};
}

bool EditorSession::canMerge(const Change& last, const Change& next, Kind kind) const {
    // In a table's cell a blank comes along behind the first letter.
    const auto isBehindLast = [&] {
        const int blanks = last.insertedEnd.column - next.from.column;
        return next.from == last.insertedEnd ||
               (next.from.row == last.insertedEnd.row && blanks > 0 && blanks < last.inserted.size() &&
                trimBlanks(QStringView(last.inserted).last(blanks)).isEmpty());
    };
    switch (kind) {
        case Kind::typing: return trimBlanks(next.removed).isEmpty() && isBehindLast() && !next.inserted.contains(u'\n');
        case Kind::deleting: return last.insertedEnd == next.removedEnd || (next.inserted.isEmpty() && last.from == next.from);
        case Kind::other: return false;
    }
    return false;
}

std::pair<QList<EditorSession::Outcome>, EditorSession::Selection> EditorSession::undo() {
    if (marked || undoStack.isEmpty() || undoStack.last().stays) return {};
    Group group = undoStack.takeLast();
    groupOpen = false;
    QList<Outcome> outcomes;
    for (auto change = group.changes.crbegin(); change != group.changes.crend(); ++change) {
        outcomes.append(write(change->from, change->insertedEnd, change->removed));
        if (crlf) splice(*crlf, change->from.row, change->removedEndings.size(), change->removedEndings);
    }
    realign();
    if (group.finalNewline) format.finalNewline = group.finalNewline->before;
    if (group.storage) setStorage(group.storage->first);
    redoStack.append(group);
    return {outcomes, group.selectionBefore};
}

std::pair<QList<EditorSession::Outcome>, EditorSession::Selection> EditorSession::redo() {
    if (marked || redoStack.isEmpty()) return {};
    Group group = redoStack.takeLast();
    groupOpen = false;
    QList<Outcome> outcomes;
    for (const Change& change : group.changes) {
        outcomes.append(write(change.from, change.removedEnd, change.inserted));
        if (crlf) splice(*crlf, change.from.row, change.insertedEndings.size(), change.insertedEndings);
    }
    realign();
    if (group.storage) setStorage(group.storage->second);
    if (group.finalNewline) format.finalNewline = group.finalNewline->after;
    undoStack.append(group);
    return {outcomes, group.selectionAfter};
}

void EditorSession::setStorage(const Storage& storage) {
    format = storage.format;
    crlf = storage.crlf;
    if (crlf && crlf->size() != lines().size()) crlf.reset();
}

// Another text as one step of undo that also brings back how the old one was stored. Lines that are the same at both ends stay,
// so that whoever shows the text knows what has moved.
EditorSession::Outcome EditorSession::exchangeText(const QStringList& text, const Storage& storage, const Selection& selection) {
    const Storage before{format, crlf};
    const Change change = changeBetween(lines(), text);
    const Outcome outcome = write(change.from, change.removedEnd, change.inserted);
    realign();
    setStorage(storage);
    push({.changes = {change}, .selectionBefore = selection, .selectionAfter = caretAt(outcome.end), .time = seconds(),
          .storage = std::pair(before, storage), .author = Group::Author::Elsewhere, .hidesUnsaved = true});
    groupOpen = false;
    return outcome;
}

TextPosition EditorSession::endOfText() const { return {int(lines().size()) - 1, int(lines().last().size())}; }

// MARK: What the disk holds

std::optional<EditorSession::Joined> EditorSession::join(const EditableText& text, const QByteArray& bytes,
                                                         const std::optional<QByteArray>& before, Contested policy) {
    const auto base = EditableText::decode(before.value_or(disk.bytes));
    const auto isStoredAlike = [this](const EditableText& other) {
        TextFormat itsFormat = other.format;
        itsFormat.finalNewline = format.finalNewline;
        return !other.crlf && itsFormat == format;
    };
    if (!base) return {};
    const bool isAlike = !crlf && isStoredAlike(*base) && isStoredAlike(text);
    if (!isAlike && (!isDirty() || text.format.encoding != format.encoding)) return {};
    const auto caret = selection ? std::optional(inLines(selection->head)) : std::nullopt;
    auto changes = theirChanges(base->lines, lines(), text.lines, caret);
    if (!changes) return {};
    const bool isContested = std::ranges::find(*changes, TheirChange::Kind::Contested, &TheirChange::kind) != changes->end();
    if (isContested && policy == Contested::Refuse) return {};

    const bool wasDirty = isDirty();
    Joined joined;
    if (!isAlike) {                                // only a step of the whole text says how its lines end
        const QStringList before = lines(), both = withChanges(before, *changes);
        Storage storage{text.format, endingsOf(both, text)};
        if (base->format.finalNewline == text.format.finalNewline) storage.format.finalNewline = format.finalNewline;
        joined.outcomes.append(exchangeText(both, storage, selection.value_or(Selection())));
        if (selection) undoStack.last().selectionAfter = *(selection = keptSelection(*selection, before, both));
        undoStack.last().hidesUnsaved = joined.hasGivenWay = isContested;
        changes->clear();
    }
    const auto carryOut = [&](const TheirChange& change) {
        const PlacedChange placed{change, lineChange(change, lines())};
        joined.outcomes.append(write(placed.made.from, placed.made.removedEnd, placed.made.inserted));
        if (selection) selection = keptSelection(*selection, placed);
        return placed;
    };
    // The lowest first, so that the line numbers of the others stay right.
    QList<TheirChange> contested;
    int growth = 0;
    for (TheirChange& change : *changes) {
        if (change.kind != TheirChange::Kind::Contested) {
            growth += change.lines.growth();
            continue;
        }
        contested.prepend(change);
        contested.first().lines.start += growth;
    }
    for (const TheirChange& change : *changes | std::views::reverse) {
        if (change.kind == TheirChange::Kind::Contested) continue;
        sinkChange(carryOut(change), undoStack, redoStack, selection);
    }
    if (!contested.isEmpty()) {
        Group step{.selectionBefore = selection.value_or(Selection()), .author = Group::Author::Elsewhere, .hidesUnsaved = true};
        for (const TheirChange& change : contested) step.changes.append(carryOut(change).made);
        step.selectionAfter = selection.value_or(Selection());
        push(std::move(step));
        groupOpen = false;
        joined.hasGivenWay = true;
    }
    realign();

    if (base->format.finalNewline != text.format.finalNewline) format.finalNewline = text.format.finalNewline;
    const bool isSame = lines() == text.lines && format == text.format && crlf == text.crlf;
    const bool hasReadAll = !before || *before == disk.bytes;
    const int saved = isSame || (!wasDirty && hasReadAll) ? version : -1;
    markSaved(FileDigest::of(bytes), saved);
    return joined;
}

bool EditorSession::holdsOnlyCopy() const { return isDirty() || std::ranges::any_of(undoStack, &Group::hidesUnsaved); }

EditorSession::Outcome EditorSession::adoptDiskText(const EditableText& text, const QByteArray& bytes,
                                                    const Selection& selection) {
    Outcome outcome = exchangeText(text.lines, {text.format, text.crlf}, selection);
    markSaved(bytes);
    return outcome;
}

EditorSession::Restored EditorSession::restoreUnsaved(const Unsaved& unsaved, const Selection& selection) {
    if (hasEdits || marked) return {};
    // The write may have succeeded after all, as on a slow host.
    if (EditableText::encode(unsaved.lines, unsaved.format, unsaved.crlf) == disk.bytes) {
        restoreHistory({unsaved.undo, unsaved.redo, unsaved.lines, unsaved.format.finalNewline});
        return {};
    }
    const QStringList diskLines = lines();
    const Storage diskStorage{format, crlf};

    Restored result;
    result.outcomes.append(replace({0, 0}, endOfText(), unsaved.lines.join(u'\n')));
    setStorage({unsaved.format, unsaved.crlf});
    undoStack = unsaved.undo;
    redoStack = unsaved.redo;
    groupOpen = false;
    hasEdits = true;
    if (unsaved.fingerprint == disk.fingerprint) return result;

    result.outcomes.append(exchangeText(diskLines, diskStorage, selection));
    result.changedOnDisk = true;
    savedVersion = version;
    return result;
}

bool EditorSession::restoreHistory(const History& history) {
    if (hasEdits) return false;
    QStringList left = history.lines;
    // A text that ended with an empty line has none when it is read anew: there its last line ends with a line feed.
    const bool endsOpen = !history.finalNewline && left.size() > 1 && left.last().isEmpty();
    if (endsOpen) left.removeLast();
    const auto changes = left == lines() ? QList<TheirChange>() : theirChanges(left, left, lines(), {});
    if (!changes || (crlf && !changes->isEmpty())) return false;
    undoStack = history.undo;
    redoStack = history.redo;
    selection = history.selection;
    hasEdits = true;
    if (endsOpen) closeEnd(history.lines);
    for (const TheirChange& change : *changes | std::views::reverse) {
        const PlacedChange placed{change, lineChange(change, left)};
        sinkChange(placed, undoStack, redoStack);
        if (selection) selection = keptSelection(*selection, placed);
        splice(left, change.lines.start, change.lines.removed, change.text);
    }
    return true;
}

// `open` ended with an empty line, which is a line feed at the end now. The steps next to this text begin or end with the empty
// line, so they have to make that change, too.
void EditorSession::closeEnd(const QStringList& open) {
    const int last = int(open.size()) - 1;
    const TextPosition end{last - 1, int(open[last - 1].size())};
    Change change{.from = end, .removedEnd = {last, 0}, .insertedEnd = end, .removed = "\n"};
    if (crlf) change.removedEndings = {crlf->last(), crlf->last()}, change.insertedEndings = {crlf->last()};
    if (!undoStack.isEmpty()) {
        Group& step = undoStack.last();
        step.changes.append(change);
        step.finalNewline = FinalNewline{step.finalNewline ? step.finalNewline->before : false, true};
    }
    if (!redoStack.isEmpty()) {
        Group& step = redoStack.last();
        std::swap(change.removed, change.inserted);
        std::swap(change.removedEnd, change.insertedEnd);
        std::swap(change.removedEndings, change.insertedEndings);
        step.changes.prepend(change);
        step.finalNewline = FinalNewline{true, step.finalNewline ? step.finalNewline->after : false};
    }
}

std::optional<EditorSession::History> EditorSession::history() const {
    if (!hasEdits || isDirty() || marked) return {};
    return History{undoStack, redoStack, lines(), format.finalNewline, selection};
}

std::optional<EditorSession::Unsaved> EditorSession::unsaved() const {
    if (!isDirty() || marked) return {};
    return Unsaved{lines(), format, crlf, undoStack, redoStack, disk.fingerprint};
}

void EditorSession::markSaved(const QByteArray& bytes) { markSaved(FileDigest::of(bytes), version); }

void EditorSession::markSaved(const FileDigest& digest, int then) {
    disk = digest;
    savedVersion = then;
}

// MARK: Offsets

int EditorSession::lineOffset(int line) {
    line = std::clamp(line, 0, int(lines().size()) - 1);
    for (; validStarts <= line; ++validStarts) {
        int start = lineStarts[validStarts - 1] + int(lines()[validStarts - 1].size()) + 1;
        if (validStarts < lineStarts.size())
            lineStarts[validStarts] = start;
        else
            lineStarts.append(start);
    }
    return lineStarts[line];
}

TextPosition EditorSession::positionAtOffset(int offset) {
    offset = std::max(0, offset);
    while (validStarts < lines().size() && lineStarts[validStarts - 1] <= offset) lineOffset(validStarts);
    auto valid = lineStarts.begin() + std::min<qsizetype>(validStarts, lines().size());
    int line = int(std::upper_bound(lineStarts.begin(), valid, offset) - lineStarts.begin()) - 1;
    return {line, std::min(offset - lineStarts[line], int(lines()[line].size()))};
}

int EditorSession::endOffset() { return lineOffset(int(lines().size()) - 1) + int(lines().last().size()); }

const QString& EditorSession::indentUnit() {
    if (!indent) indent = qorv::indentUnit(lines(), *document->language);
    return *indent;
}

}  // namespace qorv
