#include "model/NextCommit.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

using Kind = FileChange::Kind;

SeenChange leavingOut(int count) {
    SeenChange change;
    for (int line = 0; line < 2; line++) change.lines.append({.text = 1, .line = line, .isOut = line < count});
    return change;
}

// The letters are Git's: of the index, then of the file. "?" is a new file, "U" one in conflict.
FileChange changeOf(const char* letters, bool isInCommit) {
    FileChange change{.path = "file", .indexState = QChar(letters[0]), .worktreeState = QChar(letters[1])};
    if (letters[0] == '?') change.kind = Kind::untracked;
    if (letters[0] == 'U') change.kind = Kind::conflicted;
    if (letters[0] == 'A') change.kind = Kind::added;
    if (letters[0] == 'D' || letters[1] == 'D') change.kind = Kind::deleted;
    change.isOfOperation = isInCommit && (letters[0] == 'U' || (letters[0] != ' ' && letters[1] == ' '));
    return change;
}

// One letter for each choice: none, the file ticked, the file not ticked, one of its two lines left out, both left out; and then
// what the last commit went without: one of the lines. "+" is in, "-" out, "±" in part, "!" in whatever is ticked.
TEST(NextCommit, TakesAllButWhatIsLeftOut) {
    const CommitChoices choices[] = {
        {},
        {.ticks = {{"file", true}}, .leftOut = {}},
        {.ticks = {{"file", false}}, .leftOut = {}},
        {.ticks = {}, .leftOut = {{"file", leavingOut(1)}}},
        {.ticks = {}, .leftOut = {{"file", leavingOut(2)}}},
        {.ticks = {}, .leftOut = {}, .leftOutOfLast = {{"file", leavingOut(1)}}},
    };
    const RepoStatus usual, merging{.operation = RepoOperation::merge}, rebasing{.operation = RepoOperation::rebase},
        editing{.operation = RepoOperation::rebase, .isPaused = true};
    const struct {
        const char* name;
        const RepoStatus& status;
        bool amends;
        const char* letters;
        QString answers;
    } cases[] = {
        {"changed", usual, false, " M", "++-±-+"},
        {"changed, amending", usual, true, " M", "++-±-±"},
        {"staged", usual, false, "M ", "++-±-+"},
        {"added", usual, false, "A ", "++-±-+"},
        {"deleted", usual, false, " D", "++-+++"},
        {"new", usual, false, "??", "-+----"},
        {"in conflict with a stash", usual, false, "UU", "++-±-+"},
        {"merged", merging, false, "M ", "!!!!!!"},
        {"merged, new", merging, false, "A ", "!+-!!!"},     // it may be the user's own: Git does not tell
        {"merged and corrected", merging, false, "MM", "++±±±+"},
        {"in conflict", merging, false, "UU", "!!!!!!"},
        {"beside a merge", merging, false, " M", "-+----"},
        {"new beside a merge", merging, false, "??", "-+----"},
        {"replayed", rebasing, false, "M ", "!!!!!!"},
        {"beside a rebase", rebasing, false, " M", "-+----"},
        {"while a commit is edited", editing, false, " M", "++-±-+"},
        {"staged while a commit is edited", editing, false, "M ", "++-±-+"},
    };
    for (const auto& [name, status, amends, letters, answers] : cases) {
        QString found;
        for (const CommitChoices& chosen : choices) {
            const auto answer = TickRules(status, false, chosen, amends).of(changeOf(letters, status.isInCommit()));
            found += answer.isFixed                         ? u'!'
                     : answer.inclusion == Inclusion::on    ? u'+'
                     : answer.inclusion == Inclusion::mixed ? u'±'
                                                            : u'-';
        }
        EXPECT_EQ(found, answers) << name;
    }
}

// Another change stands in its place.
TEST(NextCommit, TakesWhatCameInPlaceOfWhatWasLeftOut) {
    SeenChange away = leavingOut(2);
    away.awaySince = 1;
    const CommitChoices choices{.ticks = {{"file", false}}, .leftOut = {{"file", away}}};
    EXPECT_EQ(TickRules({}, false, choices).of(changeOf(" M", false)).inclusion, Inclusion::on);
}

}  // namespace
}  // namespace qorv
