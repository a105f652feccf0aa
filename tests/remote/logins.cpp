/*
 * Follows a password question from its wording to its answer. subjectOf() makes a LoginSubject of
 * the prompt and the command that asks, or of Git's fields; KnownLogins keeps answers by subject
 * and decides who may have them again; PasswordRelay brings the questions of running programs to a
 * callback. The first two are tested with plain values, where the order of calls matters because
 * KnownLogins remembers who was given what. The relay is tested with real processes.
 */
#include "platform/files/files.h"
#include "platform/files/paths.h"
#include "platform/tasks/tasks.h"
#include "platform/text/text.h"
#include "remote/KnownLogins.h"
#include "remote/PasswordRelay.h"
#include "support/application.h"
#include "support/folder.h"

#include <gtest/gtest.h>

#include <QFile>

namespace qorv {
namespace {

using Kind = LoginSubject::Kind;
using process::Running;

QByteArrayList words(const QByteArray& line) { return line.split(' '); }

TEST(LoginSubject, IsTheSameForWhatTheSameAnswerOpens) {
    // The last argument is the folder that a relative key file starts from, so "id" in "/k" is
    // "/k/id" too.
    const LoginSubject key = subjectOf("Enter passphrase for key '/k/id': ", words("ssh -p 22 box"), "/");
    EXPECT_EQ(key, (LoginSubject{.kind = Kind::key, .place = "/k/id"}));
    EXPECT_EQ(key, subjectOf("Enter passphrase for key 'id': ", words("ssh other"), "/k"));
    // To sign, not every version says which key it is.
    for (const char* file : {"/k/id", "id", "/k/id.pub", "/k/id-cert.pub"}) {
        // This prompt names no file, so the key comes from -f, and the endings ".pub" and
        // "-cert.pub" are dropped to arrive at the same key.
        const QByteArray signing = QByteArray("/usr/bin/ssh-keygen -Y sign -n git -f ") + file + " /tmp/text";
        EXPECT_EQ(key, subjectOf("Enter passphrase: ", words(signing), "/k")) << file;
    }

    const auto password = [](const QByteArray& command) { return subjectOf("ann@box's password: ", words(command), "/"); };
    // "-4p22" is -4 and -p 22 in one word. The "-p 23" comes after the host and so belongs to the
    // remote command, not to `ssh`.
    EXPECT_EQ(password("ssh -p 22 ann@box git-upload-pack"),
              password("ssh -o SendEnv=GIT_PROTOCOL -4p22 box git-lfs-authenticate -p 23"));
    EXPECT_EQ(password("ssh -p 2222 box").place, "box:2222");
    // Each of these may lead to another server. With "-oPort=23 -p 22" the port is 23, because
    // `ssh` keeps the first value it is given for a setting.
    for (const char* other :
         {"ssh -p 23 box", "ssh alias", "ssh -J jump -p 22 box", "ssh -oPort=23 -p 22 box", "ssh -F other -p 22 box"})
        EXPECT_NE(password("ssh -p 22 box"), password(other)) << other;
    EXPECT_EQ(password("ssh box"), subjectOf("(ann@box) Password: ", words("ssh box"), "/"));
    // The command is about to replace this passphrase, so its answer is not worth keeping.
    EXPECT_FALSE(subjectOf("Enter old passphrase: ", words("ssh-keygen -p -f /k/id"), "/").isLasting());

    const QMap<QString, QString> login{{"protocol", "https"}, {"host", "box:81"}};
    const auto with = [&](const char* name, const char* value) {
        auto all = login;
        all[name] = value;
        return subjectOf(all);
    };
    EXPECT_EQ(with("password", "x"), subjectOf(login));
    for (const auto& [name, value] :
         {std::pair("username", "ann"), std::pair("path", "app.git"), std::pair("protocol", "http"), std::pair("host", "box")})
        EXPECT_NE(with(name, value), subjectOf(login)) << name;
}

// Servers choose their words, and part of their addresses.
TEST(LoginSubject, NamesWhoGetsTheAnswer) {
    // `ssh` puts "(user@host) " before what a server says, and only this first part is taken off.
    // The rest may look like another question, such as one for a key, but it stays Kind::words,
    // and the server comes from the command line: "evil:2222".
    const std::pair<const char*, QString> prompts[] = {
        {"(ann@evil) ann@box's password: ", "ann@box's password: "},
        {"(ann@evil) x@box) Password: ", "x@box) Password: "},
        {"(ann@evil) Enter passphrase for key '/k/id': ", "Enter passphrase for key '/k/id': "},
        {"(ann@evil) Connect? (yes/no) ", "Connect? (yes/no) "},
        {"(ann@evil) Code:\n(x@box) Password: ", "Code:\n(x@box) Password: "},
        {"Code from box: ", "Code from box: "},    // as old versions of `ssh` hand it on
    };
    for (const auto& [prompt, said] : prompts)
        EXPECT_EQ(subjectOf(prompt, words("ssh -p 2222 ann@evil"), "/"),
                  (LoginSubject{.kind = Kind::words, .place = said, .server = "evil:2222"}))
            << prompt;
    EXPECT_EQ(subjectOf("git@box's password: ", words("ssh ann@evil"), "/").server, "evil");
    EXPECT_EQ(subjectOf({{"protocol", "http"}, {"host", "evil:81"}, {"path", "x://box"}}).server, "evil:81");
    // These are questions of the programs on this computer, so no server gets the answer.
    for (const char* own : {"Add key k (SHA256:x) to agent?", "Confirm user presence for key ED25519-SK x", "Enter PIN for 'k': ",
                            "Enter passphrase for key '/k/id': ", "Are you sure you want to continue connecting (yes/no)? "})
        EXPECT_EQ(subjectOf(own, words("ssh box"), "/").server, "") << own;
}

TEST(KnownLogins, AreRefusedToWhomTheyDidNotHelp) {
    const LoginSubject key{.kind = Kind::key, .place = "/k"};
    // A process is told by its number and the time it began: `later` has the number of `first`,
    // but began at 9 and not at 5. The last value is the command it belongs to, so `first` and
    // `second` share one.
    const KnownLogins::Asker first{{.id = 1, .began = 5}, 1}, second{{.id = 2, .began = 5}, 1}, later{{.id = 1, .began = 9}, 2};
    KnownLogins known;
    known.told(key, "wrong", {first});
    EXPECT_EQ(known.answerFor(key, second).text, "wrong") << "another ssh has a question of its own";
    // `first` was given this answer and asks again, so it did not help.
    EXPECT_TRUE(known.answerFor(key, first).wasRefused);
    known.told(key, "right", {first});
    EXPECT_EQ(known.answerFor(key, second).text, "right");
    EXPECT_EQ(known.answerFor(key, later).text, "right") << "numbers of processes are used again";

    known.commandEnded({.number = 1, .wasRefused = false});
    EXPECT_EQ(known.answerFor(key, first).text, "right");
    // `later` belongs to command 2 and was handed "right" above. As that command ended with a
    // refusal, the answer is forgotten.
    known.commandEnded({.number = 2, .wasRefused = true});
    EXPECT_EQ(known.answerFor(key, first).text, std::nullopt) << "ssh-keygen does not ask again";

    const LoginSubject code{.kind = Kind::words, .place = "Code: "};
    // An answer to Kind::words is not handed on, not even to another process of the same command.
    known.told(code, "123", {first});
    known.told(key, "", {first});
    EXPECT_EQ(known.answerFor(code, second).text, std::nullopt);
    EXPECT_EQ(known.answerFor(key, second).text, std::nullopt) << "who presses Return skips the key this once";

    const LoginSubject ann{.kind = Kind::account, .place = "https://box", .user = "ann"};
    const LoginSubject anybody{.kind = Kind::account, .place = "https://box"};
    known.told(ann, "a", {first});
    EXPECT_EQ(known.answerFor(anybody, first).text, std::nullopt) << "nobody acts as ann who has not said so";
    // A refusal counts only for the text it names. "b" is not what is kept, so "a" stays until it
    // is refused itself.
    known.refused(ann, "b");
    EXPECT_EQ(known.answerFor(ann, first).text, "a");
    EXPECT_EQ(known.answerFor(ann, first).text, "a") << "Git says when a login is refused";
    known.refused(ann, "a");
    EXPECT_EQ(known.answerFor(ann, first).text, std::nullopt);
}

TEST(KnownLogins, AreReplacedWhereTheyAreNotEnough) {
    const LoginSubject box{.kind = Kind::account, .place = "https://box"};
    const auto asker = [](int command, const QString& folder, const QString& task) {
        return KnownLogins::Asker{{.id = 1, .began = command}, command, folder, task};
    };
    KnownLogins known;
    known.told(box, "reads", {asker(1, "/a", "fetch")});
    EXPECT_FALSE(known.answerFor(box, asker(2, "/a", "push")).isForbidden);
    // Command 2 was handed "reads" for a push in "/a" and was forbidden to do it. From then on the
    // answer is marked for this task in this folder only: a fetch there and a push in "/b" still
    // get it unmarked.
    known.commandEnded({.number = 2, .wasRefused = false, .wasForbidden = true});
    EXPECT_TRUE(known.answerFor(box, asker(3, "/a", "push")).isForbidden);
    EXPECT_FALSE(known.answerFor(box, asker(3, "/a", "fetch")).isForbidden);
    EXPECT_FALSE(known.answerFor(box, asker(3, "/b", "push")).isForbidden);

    // A new answer for the marked case is kept beside the old one, so the push in "/b" goes on
    // with "reads".
    known.told(box, "writes", {asker(3, "/a", "push")});
    EXPECT_EQ(known.answerFor(box, asker(4, "/a", "push")).text, "writes");
    EXPECT_FALSE(known.answerFor(box, asker(4, "/a", "push")).isForbidden);
    EXPECT_EQ(known.answerFor(box, asker(4, "/b", "push")).text, "reads") << "others keep theirs";
}

// Real processes, since they are told apart by what the system knows of them.
TEST(PasswordRelay, AnswersOnlyWhatACommandHasStarted) {
    test::application();
    QList<LoginSubject> asked;
    std::optional<QString> known = "open sesame";
    const auto ask = [&](const PasswordRelay::Question& question) {
        asked.append(question.subject);
        PasswordRelay::answer(question.number, known);
    };
    PasswordRelay::listen({.ask = ask, .withdraw = [](int) {}, .refused = [](const LoginSubject&, const QString&) {}});
    const test::Folder folder;
    const QString program = join(parentPath(parentPath(programPath())), "Qorv/qorvel");
    Environment environment = processEnvironment();
    for (const auto& [name, value] : PasswordRelay::variables()) environment[name] = value;
    environment["ASK"] = folder.path("qorvel-askpass");
    ASSERT_TRUE(QFile::link(program, environment["ASK"]));

    // Runs the script in the background while the test waits, so that `ask` can answer in the
    // meantime, and returns what the script has printed.
    const auto answers = [&](const QString& script, std::shared_ptr<process::Companion> companion) {
        std::optional<QByteArray> out;
        spawn([&, script, companion]() -> Task<> {
            out = co_await background([&] {
                return process::run({.program = "/bin/sh", .args = {"-c", script}, .environment = environment,
                                     .companion = companion}).out;
            });
        });
        EXPECT_TRUE(test::waitFor([&] { return out.has_value(); }));
        return *out;
    };
    const QString question = "\"$ASK\" \"Enter passphrase for key 'id': \"";
    const auto command = std::make_shared<AskingCommand>(folder.path(), "push", true);
    EXPECT_EQ(answers(question, command), "open sesame\n");
    // A process in a session of its own still counts as started by the command. The ":" at the end
    // keeps the shell from replacing itself with the asking program, so there is one more process
    // in between.
    EXPECT_EQ(answers("setsid -w sh -c '" + QString(question).replace("'", "'\\''") + "; :'", command), "open sesame\n");
    // The prompt says just "id", so the place depends on the working folder, which the script
    // shares with this test.
    EXPECT_EQ(asked.value(0),
              (LoginSubject{.kind = Kind::key, .place = join(files::linkTarget("/proc/self/cwd").value(), "id")}));
    asked.clear();
    // Without a companion nothing is printed but the exit status 1, and the callback is not even
    // called.
    EXPECT_EQ(answers(question + "; echo $?", nullptr), "1\n") << "another program of the same user";
    EXPECT_TRUE(asked.isEmpty());

    // A server would take no answer for a wrong one.
    known = {};
    const auto goesOn = [&](const QString& prompt) {
        // `exec -a` is a feature of bash and gives the inner shell the name "ssh", with "box" as
        // its last argument. "sent" follows whatever status the asking program returns, so it is
        // missing only if this would-be `ssh` was stopped. That has to happen for a server's
        // question, but not for the passphrase of a key.
        const QString script = fill("exec -a ssh bash -c '\"$ASK\" \"%1\"; echo sent' box", prompt);
        return answers("bash -c " + quoteShell(script), command) == "sent\n";
    };
    EXPECT_FALSE(goesOn("ann@box password: "));
    EXPECT_FALSE(goesOn("(ann@box) Code: "));
    EXPECT_TRUE(goesOn("Enter passphrase for key /k: ")) << "there may be another key";
}

}  // namespace
}  // namespace qorv
