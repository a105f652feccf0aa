// A text meets its file while others work in it: every order of their steps, with the routine that the program uses, the real
// join and the real text.

#include "editing/EditorSession.h"
#include "editing/TextJoin.h"
#include "model/Meet.h"
#include "platform/text/text.h"
#include "support/text_alone.h"

#include <gtest/gtest.h>

#include <map>

namespace qorv {
namespace {

// A text is told by its words: those of the user stand in one sentence, those of agents in lines of their own.
using Words = unsigned;
constexpr Words user = 0x1e, branch = 0x200;

bool areInOneSentence = false;                     // else each in a line of its own, so that nobody changes the same one

int lineOf(int word) { return areInOneSentence ? 4 : word; }

const QStringList& names() {
    static const QStringList all{"", " one", " two", " three", " four", "first", "second", "third", "fourth", " branch"};
    return all;
}

QByteArray textOf(Words words) {
    static std::map<std::pair<bool, Words>, QByteArray> known;
    const auto [entry, isNew] = known.try_emplace({areInOneSentence, words});
    if (!isNew) return entry->second;
    QStringList lines;
    for (int line = 0; line < 12; ++line) {
        QString text = fill("line number %1 of the list", line);
        for (int i = 0; i < names().size(); ++i) {
            const bool isHere = (words >> i & 1) && ((1u << i) & user ? line == lineOf(i) : (1u << i) & branch && line == 10);
            if (isHere) text += names()[i];
        }
        lines.append(text);
        for (int i = 5; i < 9; ++i)
            if ((words >> i & 1) && line == i) lines.append(names()[i]);
    }
    return entry->second = (lines.join('\n') + '\n').toUtf8();
}

// None: a word stands there twice, in another place, or half.
std::optional<Words> wordsOf(const QByteArray& text) {
    static std::map<QByteArray, std::optional<Words>> known;
    const auto [entry, isNew] = known.try_emplace(text);
    if (!isNew) return entry->second;
    Words words = 0;
    for (int i = 1; i < names().size(); ++i)
        if (text.contains(names()[i].toUtf8())) words |= 1u << i;
    // In whichever order they came back.
    const auto sorted = [](const QByteArray& some) {
        QByteArrayList lines = some.split('\n');
        for (QByteArray& line : lines) {
            QByteArrayList all = line.split(' ');
            std::ranges::sort(all);
            line = all.join(' ');
        }
        return lines;
    };
    if (sorted(text) == sorted(textOf(words))) entry->second = words;
    return entry->second;
}

std::string namesOf(Words words) {
    QStringList all;
    for (int i = 1; i < names().size(); ++i)
        if (words >> i & 1) all.append(names()[i].trimmed());
    return '[' + all.join(' ').toStdString() + ']';
}

Words joined(Words before, Words ours, Words theirs) { return (ours & theirs) | (ours & ~before) | (theirs & ~before); }

// ---------------------------------------------------------------------------------------------------- The orders

// At each call it answers with the next choice of a list; each run goes on where the list before ended.
class Choices {
   public:
    int next(int most) {
        if (at == all.size()) all.push_back({0, most});
        return all[at++].first;
    }
    // One that lets others work between two steps of the editor. Of these a run has only a few.
    int nextSwitch(int most) {
        const int value = most > 0 && switches > 0 ? next(most) : 0;
        switches -= value > 0;
        return value;
    }
    bool goOn(int mostSwitches) {
        switches = mostSwitches;
        all.resize(std::min(at, all.size()));
        at = 0;
        while (!all.empty() && all.back().first == all.back().second) all.pop_back();
        if (all.empty()) return false;
        ++all.back().first;
        return true;
    }
    void begin(int mostSwitches) { switches = mostSwitches; }
    int left() const { return switches; }

   private:
    std::vector<std::pair<int, int>> all;
    size_t at = 0;
    int switches = 0;
};

// ---------------------------------------------------------------------------------------------------- The others

// What Git and agents do to the file, step by step as the system sees it. Git never writes in place: it takes the file away and
// makes a new one. `must` and `mustNot`: the words that have to be there in the end, and those that somebody has taken back.
struct World final : Surroundings {
    struct Stash {
        Words words, before, sure;
        int id;
        bool isYoung = true;
        bool isChange() const { return words != before; }
    };

    World(std::string commands, Choices& choices) : commands(std::move(commands)), choices(choices) {}

    std::string commands;                          // see `step`
    Choices& choices;
    std::string told;                              // what has happened, for whoever looks for a fault

    Words file = 0, heads[2] = {0, branch};
    int number = 1, numbers = 1;                   // of the file; 0: there is none
    bool isHalf = false, isLocked = false, isOnBranch = false;
    std::optional<Words> staged;                   // none: as in the last commit
    std::vector<Stash> stashes;                    // the latest first
    int stashCount = 0, agentCount = 0;
    size_t command = 0;
    int at = 0;                                    // the next step of the command
    Words read = 0, next = 0, start = 0;
    int readNumber = 0;

    Words must = 0, mustNot = 0;
    bool isStashRefused = false, isWrittenOver = false;
    int hour = 0;                                  // far enough apart that nothing of the one before is young
    qint64 ticks = 0, fileTime = 0, checkedOut = 0;
    Words atHourBefore = 0;
    bool isAgentUnseen = false, isGitUnseen = false;         // what the editor has not seen yet
    int ourNumber = 0;

    // What the editor has of it.
    const FileRecord* record = nullptr;
    Words onItsWay = 0;
    int opened = 0, lastSeen = 1;
    Words openedWords = 0;
    bool isHeld = false;
    std::optional<std::pair<Words, qint64>> former;

    bool isDone() const { return command >= commands.size(); }
    bool isGit() const { return !isDone() && at > 0 && std::string("skpyrbc").find(commands[command]) != std::string::npos; }
    bool isAgentAtWork() const { return !isDone() && at > 0 && std::string("anx").find(commands[command]) != std::string::npos; }

    Words savedLately() const {
        Words words = 0;
        for (const Save& save : record->saves)
            if (save.time / whileLong == hour) words |= *wordsOf(save.after) & ~*wordsOf(save.before);
        return words;
    }
    Words inDoubt() const {
        Words words = onItsWay;
        for (const Save& save : record->saves)
            if (save.isInDoubt) words |= *wordsOf(save.after) & ~*wordsOf(save.before);
        return words;
    }
    // Somebody has made `now` of what he had read. What was saved while he was at work may stay or go.
    void mean(Words before, Words now, Words sure) {
        const Words gone = before & ~now, fresh = now & ~before;
        must = (must & ~gone) | (fresh & user);
        mustNot = (mustNot | (gone & sure)) & ~fresh;
    }
    void agentWrites(Words now) {
        mustNot &= ~now;
        if (readNumber != number) must &= ~(file & ~now & ~savedLately());
    }
    void takeAway() {
        if (number == lastSeen && !isHalf) former = {file, fileTime};
        isGitUnseen = true;
        number = 0, file = 0, isHalf = false;
    }
    void letAnHourPass() {
        ++hour;
        atHourBefore = number && !isHalf ? file : 0;
    }
    void put(Words words) { file = words, isHalf = false, fileTime = now(); }
    void end() { ++command, at = 0, read = next = start = 0, readNumber = 0; }

    bool isStashBack() const { return commands[command] == 'p' || commands[command] == 'y'; }

    // Three steps, the first of which is `first`. True: that was the last.
    bool writeByGit(int first, Words next) {
        if (at == first) takeAway();
        else if (at == first + 1) number = ++numbers, file = 0, isHalf = true;
        else put(next), checkedOut = isStashBack() ? 0 : fileTime;
        ++at;
        return at == first + 3;
    }

    // False: it has to wait for the editor.
    bool step() {
        if (isDone()) return false;
        if (at == 0) start = number && !isHalf ? file & ~inDoubt() : 0;
        Words& head = heads[isOnBranch];
        const bool canOpen = !isHeld && number && !isHalf;
        switch (commands[command]) {
            case 's': case 'k':                    // git stash, or with --keep-index where all is staged
                if (at == 0) return next = head, ++at;
                if (at == 1) return canOpen && (read = file, ++at);
                if (at == 2) return stashes.insert(stashes.begin(), {read, next, start, ++stashCount}), ++at;
                if (at == 3) return isLocked = true, ++at;
                if (at == 4 && file == head) return isLocked = false, end(), true;
                if (at == 4) return ++at;
                if (at < 8) return writeByGit(5, head), true;
                if (commands[command] == 'k' && at < 11) return staged = read, writeByGit(8, read), true;
                return isLocked = false, end(), true;
            case 'p': case 'y':                    // git stash pop, or apply
                if (stashes.empty()) return end(), true;
                if (at == 0) return isLocked = true, ++at;
                if (at == 1) {
                    if (!canOpen) return false;
                    const Stash& stash = stashes.front();
                    next = joined(stash.before, head, stash.words);
                    if (next == head) return at = 5;
                    if (file == head) return ++at;
                    isStashRefused |= ourNumber == number && stash.isYoung;
                    return isLocked = false, end(), true;
                }
                if (at < 5) {
                    const Words changes = stashes.front().words & ~stashes.front().before;
                    if (writeByGit(2, next)) mustNot &= ~changes, must |= changes & user;
                    return true;
                }
                if (at == 5) return isLocked = false, ++at;
                if (commands[command] == 'p') stashes.erase(stashes.begin());
                return end(), true;
            case 'd':                              // git stash drop
                if (!stashes.empty()) {
                    isGitUnseen = true;
                    const Stash& stash = stashes.front();
                    const Words gone = stash.words & ~stash.before;
                    must &= ~gone;
                    mustNot = (mustNot | (gone & stash.sure)) & ~(stash.before & ~stash.words);
                    stashes.erase(stashes.begin());
                }
                return end(), true;
            case 'c':                              // git commit -a
                if (at == 0) return isLocked = true, ++at;
                if (at == 1) return canOpen && (read = file, ++at);
                return head = read, isLocked = false, end(), true;
            case 'r':                              // git reset --hard
                if (at == 0) return isLocked = true, ++at;
                if (at == 1 && file == head) return isLocked = false, end(), true;
                if (at == 1) return read = file, ++at;
                if (at == 2) mean(read, head, start & file), staged.reset();
                if (at < 5) return writeByGit(2, head), true;
                return isLocked = false, end(), true;
            case 'b': {                            // git checkout of the other branch
                if (at == 0) return isLocked = true, ++at;
                const Words other = heads[!isOnBranch];
                if (at == 1) {
                    if (!canOpen) return false;
                    read = file;
                    if (other == head || file != head) return isOnBranch ^= other == head, isLocked = false, end(), true;
                    return ++at;
                }
                if (at == 2) mean(read, other, start);
                if (at < 5) return writeByGit(2, other), true;
                return isOnBranch = !isOnBranch, isLocked = false, end(), true;
            }
            case 'a': case 'n': case 'x': {        // an agent adds a line, in place or by renaming, or takes a word away
                const char how = commands[command];
                if (!canOpen && (at < 2 || how == 'n')) return false;
                if (at == 0) {
                    read = file, readNumber = number;
                    next = how == 'x' ? read & ~(read & user & -(read & user)) : read | 0x20u << agentCount++;
                    return ++at;
                }
                if (at == 1) {
                    agentWrites(next);
                    isAgentUnseen = true;
                    if (how == 'n') {
                        if (number == lastSeen) former = {file, fileTime};
                        return number = ++numbers, put(next), end(), true;
                    }
                    return file = 0, isHalf = true, ++at;
                }
                put(next);
                if (how == 'x') mean(read, next, atHourBefore & start & ~savedLately());
                return end(), true;
            }
        }
        return false;
    }
    static constexpr qint64 whileLong = 60'000'000'000;

    void letOthersWork() {
        int most = 0;
        if (choices.left() > 0)
            for (World future = *this; future.step(); ++most) {}
        for (int steps = choices.nextSwitch(most); steps > 0; --steps) tellStep();
    }
    bool tellStep() {
        const std::string before = isDone() ? "" : std::string(1, commands[command]) + std::to_string(at);
        if (!step()) return false;
        told += "\n  " + before + ": the file has " + (number ? isHalf ? "a half" : namesOf(file) : "gone");
        return true;
    }

    // ---- For the editor

    Found open(const Encounter&, bool) override {
        letOthersWork();
        if (!number) return {Found::State::Gone};
        if (isHalf && hasLeases) return {Found::State::Unclear};
        isHeld = hasLeases;
        opened = number;
        openedWords = file;
        return {Found::State::Version, isHalf ? QByteArray() : textOf(file), fileTime};
    }
    void letGo() override { isHeld = false; }
    bool isStillThere() override {
        letOthersWork();
        return opened == number;
    }
    bool isOther() override {
        isAgentUnseen = isGitUnseen = false;
        return opened != lastSeen;
    }
    std::optional<Found> lastOfFormer() override {
        const auto last = std::exchange(former, {});
        if (!last) return {};
        return Found{Found::State::Version, textOf(last->first), last->second};
    }
    void remember() override {
        lastSeen = opened;
        former.reset();
    }
    std::optional<Found> write(const QByteArray& now) override {
        letOthersWork();
        onItsWay = *wordsOf(now) & ~openedWords;
        if (opened == number) {
            isWrittenOver |= (file & ~openedWords) != 0;
            put(*wordsOf(now));
            ourNumber = number;
        }
        isHeld = false;
        return {};
    }
    bool isGitAtWork() override {
        letOthersWork();
        return isGit();
    }
    QStringList youngStashes() override {
        letOthersWork();
        QStringList all;
        for (const Stash& stash : stashes)
            if (stash.isYoung) all.append(QString::number(stash.id));
        return all;
    }
    StashedChange lookInto(const QString& id) override {
        for (const Stash& stash : stashes)
            if (QString::number(stash.id) == id) return {id, textOf(stash.before), textOf(stash.words)};
        return {id, {}, {}};
    }
    qint64 lastCheckout(const Found&, const QByteArray&) override { return checkedOut; }
    bool isStagedSince(const QString&) override { return staged.has_value(); }
    qint64 now() override { return hour * whileLong + ++ticks; }

    bool hasLeases = true;
};

// ---------------------------------------------------------------------------------------------------- The editor

std::shared_ptr<EditorSession> sessionOf(const QByteArray& bytes) {
    const auto text = EditableText::decode(bytes);
    const auto document = test::textAlone(text->lines, {.format = text->format, .file = FileDigest{bytes}});
    return EditorSession::open(document, Location::folder("/"), "list.txt", false);
}

struct Editor {
    explicit Editor(World& world, const std::shared_ptr<FileRecord>& record = std::make_shared<FileRecord>())
        : world(world), record(record) {
        world.record = record.get();
    }

    void type(int word) {
        const TextPosition end{lineOf(word), int(text->lines()[lineOf(word)].size())};
        text->edit({end, end, names()[word]}, EditorSession::Kind::typing, {end, end});
        world.must |= 1u << word;
    }
    QByteArray bytes() const { return *EditableText::encode(text->lines(), text->format, text->crlf); }
    void meet() {
        const QByteArray now = bytes();
        const int version = text->version;
        const auto typed = text->isDirty() ? std::optional(now) : std::nullopt;
        const Met met = qorv::meet({text->disk.bytes, typed, isAsked, isGoingOn, isGoingOn && !typed}, *record, world);
        *record = met.file;
        world.onItsWay = 0;
        for (const auto& [before, theirs] : met.theirs)
            isLost |= !text->join(*EditableText::decode(theirs), theirs, before);
        if (met.state == Met::State::Together && met.theirs.isEmpty() && typed) text->markSaved({now}, version);
        world.told += std::string(isSecond ? "\n  the other window " : "\n  the editor ") +
                      (met.isWritten ? "has written" : "has looked") + " and shows " +
                      namesOf(wordsOf(bytes()).value_or(0)) + (met.file.isInDoubt() ? ", in doubt" : "");
    }

    World& world;
    const std::shared_ptr<FileRecord> record;
    std::shared_ptr<EditorSession> text = sessionOf(textOf(0));
    bool isAsked = false, isGoingOn = true, isLost = false;
    bool isSecond = false;
};

std::string faultOf(World& world, std::vector<Editor>& editors) {
    Editor& editor = editors.front();
    while (world.tellStep()) {}
    for (int look = 0; look < 12; ++look) {        // half a minute goes by in peace
        const auto isBack = [&](const World::Stash& stash) { return (stash.words & ~stash.before & ~world.file) == 0; };
        if (look == 5 && !world.staged && std::ranges::all_of(world.stashes, isBack) && world.file != wordsOf(editor.bytes()))
            return "the text waits, though nothing is away";
        if (look == 5)
            for (World::Stash& stash : world.stashes) stash.isYoung = false;
        for (Editor& each : editors) each.meet();
    }
    const auto text = wordsOf(editor.bytes());
    Words copies = 0;
    for (const World::Stash& stash : world.stashes) copies |= stash.words & ~stash.before;
    if (!text || editor.isLost) return "words are doubled or stand in another place: " + editor.bytes().toStdString();
    if (world.isStashRefused) return "a stash could not be taken back, since the editor had written";
    if (world.isWrittenOver) return "somebody's words were written over";
    if (world.file != *text) return "file and editor differ in the end";
    if (editor.bytes() != editors.back().bytes()) return "the windows show different texts";
    if (world.must & ~(*text | copies) & user) return "typed words are lost";
    if (world.mustNot & ~copies & *text) return "what was taken back has come again";
    return {};
}

struct Order {
    const char* commands;
    int switches;
    bool isOneSentence = false;
    int windows = 1;
};
void PrintTo(const Order& order, std::ostream* out) {
    *out << order.commands << (order.isOneSentence ? " in one sentence" : "") << (order.windows > 1 ? " beside two windows" : "");
}
class EveryOrder : public testing::TestWithParam<Order> {};

TEST_P(EveryOrder, LosesDoublesAndBringsBackNothing) {
    const auto [commands, mostSwitches, isOneSentence, windows] = GetParam();
    areInOneSentence = isOneSentence;
    Choices choices;
    int runs = 0;
    choices.begin(mostSwitches);
    do {
        ++runs;
        World world(commands, choices);
        std::vector<Editor> editors(1, Editor(world));
        if (windows > 1) {
            Editor& other = editors.emplace_back(world, editors.front().record);
            other.isSecond = true, other.isGoingOn = false;
        }
        for (int round = 1; round <= 3; ++round) {
            if (round < 3) editors.front().type(round);
            world.letOthersWork();
            const bool canPass = !world.isAgentAtWork() && !world.isAgentUnseen && (!world.isGitUnseen || world.isGit());
            if (canPass && world.hour == 0 && choices.next(1)) world.letAnHourPass();
            if (windows > 1 && choices.next(1)) editors.back().meet();
            editors.front().meet();
        }
        const std::string fault = faultOf(world, editors);
        ASSERT_EQ(fault, "") << "in run " << runs << world.told;
    } while (choices.goOn(mostSwitches));
    RecordProperty("orders", runs);
}

INSTANTIATE_TEST_SUITE_P(Beside, EveryOrder,
                         testing::Values(Order{"a", 2}, Order{"n", 2}, Order{"r", 2}, Order{"x", 2}, Order{"b", 2}, Order{"s", 2},
                                         Order{"sp", 2}, Order{"ns", 2}, Order{"csp", 2}, Order{"asp", 2}, Order{"nsp", 2},
                                         Order{"rb", 2}, Order{"ar", 2}, Order{"cbb", 2}, Order{"sd", 2}, Order{"sy", 2},
                                         Order{"krp", 2}, Order{"ra", 2}, Order{"rn", 2},
                                         Order{"a", 2, true}, Order{"r", 2, true}, Order{"cbb", 2, true},
                                         Order{"csp", 2, true}, Order{"asp", 2, true},
                                         Order{"a", 1, false, 2}, Order{"r", 1, false, 2}, Order{"ar", 1, false, 2},
                                         Order{"asp", 1, false, 2},
                                         Order{"sp", 1, true, 2}));

TEST(TextOpenedAfterAStash, HasNothingOfIt) {
    areInOneSentence = false;
    for (const char* others : {"as", "asa"}) {     // an agent may have gone on in the file since
        Choices choices;
        choices.begin(0);
        World world(others, choices);
        Editor editor(world);
        while (world.tellStep()) {}
        ASSERT_EQ(world.stashes.size(), 1);
        const auto before = world.file;
        editor.text = sessionOf(textOf(before));
        editor.type(1);
        editor.meet();
        EXPECT_EQ(editor.bytes(), textOf(before | 1 << 1));
        editor.isGoingOn = false;                  // he has gone to another window
        editor.meet();
        EXPECT_EQ(world.file, before);             // the stash may come back
        editor.isAsked = true;
        editor.meet();
        EXPECT_EQ(namesOf(world.file), namesOf(before | 1 << 1)) << world.told;
    }
}

// What was saved before the stash has read the file is away with it: as something new it would be there twice when that is back.
TEST(TextBesideAStash, IsSetBackWithItsFile) {
    areInOneSentence = true;
    Choices choices;
    choices.begin(0);
    World world("s", choices);
    Editor editor(world);
    editor.isGoingOn = false;
    for (const int word : {1, 2}) {
        editor.isAsked = word == 2;                // he doesn't wait for `git stash`, which has begun
        if (editor.isAsked) world.tellStep();
        editor.type(word);
        editor.meet();
    }
    editor.isAsked = false;
    while (world.tellStep()) {}
    EXPECT_EQ(world.stashes.front().words, Words(1 << 1 | 1 << 2));
    editor.meet();
    EXPECT_EQ(editor.bytes(), textOf(0)) << world.told;
}

// The first one takes in what Git has taken back, and writes. Then nothing tells any more that it was Git.
TEST(TwoTextsOfOneFile, TakeInTheSame) {
    areInOneSentence = false;
    Choices choices;
    choices.begin(0);
    World world("r", choices);
    Editor first(world), second(world, first.record);
    first.type(1);
    first.meet();
    second.meet();
    while (world.tellStep()) {}
    first.type(2);
    for (int look = 0; look < 3; ++look) first.meet();
    second.type(3);
    for (int look = 0; look < 3; ++look) second.meet();
    EXPECT_EQ(namesOf(world.file), "[two three]") << world.told;
    EXPECT_EQ(second.bytes(), textOf(world.file));
}

// Agents that had read the file before a save have written over it.
TEST(TextOfAnotherView, BringsBackWhatWasWrittenOver) {
    for (const char* others : {"a", "aa"}) {
        areInOneSentence = false;
        Choices choices;
        choices.begin(0);
        World world(others, choices);
        Editor left(world), beside(world, left.record);
        left.type(1);
        world.tellStep();                          // the agent has read it
        left.meet();
        ASSERT_EQ(world.file, Words(1 << 1));
        while (world.command == 0) world.tellStep();
        // Opened by now, it has never seen what was saved, and the next agent's version is newer still.
        Editor opened(world, left.record);
        opened.text = sessionOf(textOf(world.file));
        while (world.tellStep()) {}
        const Words lines = world.file;
        if (others == std::string("a")) {          // a text in which nobody types will be read anew
            beside.meet();
            EXPECT_EQ(namesOf(world.file), namesOf(lines | 1 << 1)) << world.told;
        }
        opened.type(2);
        for (int look = 0; look < 3; ++look) opened.meet();
        EXPECT_EQ(namesOf(world.file), namesOf(lines | 1 << 1 | 1 << 2)) << world.told;
        EXPECT_EQ(opened.bytes(), textOf(world.file));
    }
}

// It goes on from a version that no other text has met, and tells them nothing of how they get to the next one.
TEST(TextOpenedBetweenTwoVersions, LeavesTheOthersTheirWay) {
    areInOneSentence = false;
    Choices choices;
    choices.begin(0);
    World world("raa", choices);
    const auto letNextWork = [&] {
        for (const size_t command = world.command; world.command == command;) world.tellStep();
    };
    Editor first(world);
    first.type(1);
    first.meet();
    letNextWork();                                 // Git takes the word back
    letNextWork();
    Editor second(world, first.record);
    second.text = sessionOf(textOf(world.file));
    world.former.reset();                          // of which it knows more
    letNextWork();
    second.meet();
    for (int look = 0; look < 3; ++look) first.meet();
    EXPECT_EQ(namesOf(world.file), "[first second]") << world.told;
    EXPECT_EQ(first.bytes(), textOf(world.file));
}

// Taken for one that is cut off, a version brings nothing new, and an older text would be written over it.
TEST(CutOffVersion, IsShorterThanWhatWasSaved) {
    const QList<Save> longer = {{"one\n", "my one\n"}}, asLong = {{"one\n", "two\n"}};
    EXPECT_TRUE(isCutOff("my o", longer));
    EXPECT_FALSE(isCutOff("my one\n", longer));
    EXPECT_FALSE(isCutOff("one\n", longer));
    EXPECT_FALSE(isCutOff("two\n", asLong));
}

}  // namespace
}  // namespace qorv
