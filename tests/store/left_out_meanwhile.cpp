// Somebody has left lines out of his commit, and other programs write their file in that moment.

#include "committing_fixture.h"

#include "model/Ticks.h"
#include "model/leaving_out.h"
#include "platform/processes/descriptor.h"

#include <fcntl.h>
#include <unistd.h>

#include <thread>

using namespace qorv;
using namespace qorv::test;
using namespace std::chrono_literals;

// Each case leaves two new lines out and then has the file rewritten in its own way. The commit
// must never hold them, even when the word in them has changed.
struct LeftOutMeanwhile : Commits {
    static QByteArray with(const QByteArray& word) {
        return "1\n2 " + word + "\n3\n4\nconst " + word + " = 1;\nuse(" + word + ");\n5\n6\n";
    }
    void leaveOut(const PickableChange& shown) const {
        // Inserted lines have no old half, so the new ones at 4 and 5, counted from 0, are enough.
        project->ticks.includeLines(false, {{false, 4, "const secret = 1;"}, {false, 5, "use(secret);"}}, shown);
    }
    void leaveOut() const { leaveOut(pickable(change("a"), project->url)); }
    void see(const QByteArray& text) const {
        repository.write("a", text);
        refresh(*project);
    }
    // As most programs do, the file is empty until then.
    void writeFor(std::chrono::milliseconds time, const QByteArray& text) const {
        const Descriptor file(::open(qPrintable(repository.path("a")), O_WRONLY | O_TRUNC));
        std::this_thread::sleep_for(time);
        EXPECT_EQ(::write(file.get(), text.data(), size_t(text.size())), text.size());
    }
    // Puts the change away and makes another one in the same file. The stash is never popped; the
    // cases write the old text back themselves.
    void stashAndGoOn() const {
        settle();
        repository.git({"stash", "push", "a"});
        refresh(*project);
        see(QByteArray(committed).replace("6", "six"));
    }
    const QByteArray committed = "1\n2\n3\n4\n5\n6\n", first = with("secret"), next = with("other secret");
};

TEST_F(LeftOutMeanwhile, StaysOut) {
    const std::pair<const char*, std::function<void()>> cases[] = {
        {"written before it is left out", [&] {
        // Taken before the file is written, so the choice is made on a text that is no longer on
        // disk.
        const PickableChange shown = pickable(change("a"), project->url);
        repository.write("a", next);
        leaveOut(shown);
    }},
        {"written right after it", [&] { leaveOut(); repository.write("a", next); }},
        {"being written for long", [&] {
        leaveOut();
        const std::jthread writer([&] { writeFor(3300ms, next); });
        // Gives the writer time to empty the file, so that the refresh meets it empty. The thread
        // is joined at the end of the case, before the commit.
        std::this_thread::sleep_for(50ms);
        refresh(*project);
    }},
        {"emptied, and written later", [&] { leaveOut(); see({}); see(next); }},
        {"removed, and written anew", [&] {
        leaveOut();
        repository.remove("a");
        refresh(*project);
        repository.write("a", next);
    }},
        {"back from a stash", [&] { leaveOut(); stashAndGoOn(); repository.write("a", first); }},
        {"back from a stash, of a file that was left out", [&] {
        project->ticks.setIncluded(false, {change("a")});
        stashAndGoOn();
        repository.write("a", first);
    }},
    };
    open({{"a", committed}, {"b", "1\n"}}, {});
    for (int round = 2; const auto& [name, happens] : cases) {
        SCOPED_TRACE(name);
        // Differs in each round, so there is something to commit even where all of "a" is left
        // out. It starts at 2 because "1" is committed already.
        repository.write("b", QByteArray::number(round++));
        see(first);
        happens();
        commit(name);
        EXPECT_EQ(repository.git({"log", "-1", "--format=%s"}), name);
        EXPECT_FALSE(text("a").contains("const")) << text("a").toStdString();
        see(committed);
        commit("Taken back");
        project->ticks.choose({});
    }
}
