/*
 * Checks how text turns into a place on a host and back into text or a word for a shell, how the
 * output of `ssh` becomes an SSHError, and how the path of bash is taken from a host's answer.
 * These are conversions of plain values, mostly in tables, so no host is needed.
 */
#include "remote/SSHLocation.h"

#include "platform/text/language.h"
#include "remote/Login.h"
#include "remote/SSHError.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

TEST(SSHLocation, IsReadAsPeopleTypeIt) {
    const SSHTarget me{"me", "server"}, server{.host = "server"}, pc{"me", "pc"};
    const std::pair<const char*, std::optional<SSHLocation>> cases[] = {
        {"me@server:/srv/app/", SSHLocation{me, "/srv/app"}},
        {"  server:code \n", SSHLocation{server, "code", true}},
        {"me@server:", SSHLocation{me, "", true}},
        {"me@server:~/", SSHLocation{me, "", true}},
        {"me@server:~/code/app", SSHLocation{me, "code/app", true}},
        {"me@server:/srv/my app", SSHLocation{me, "/srv/my app"}},
        {"server:2222/srv", SSHLocation{server, "2222/srv", true}},
        {"ssh://me@server:2222/srv/app", SSHLocation{{"me", "server", 2222}, "/srv/app"}},
        {"SSH://server/~/x", SSHLocation{server, "x", true}},
        {"ssh://server", SSHLocation{server, "", true}},
        {"ssh://server/", SSHLocation{server, "/"}},
        {"ssh://me@pc/d:/code/", SSHLocation{pc, "D:/code"}},
        {"me@pc:d:\\code\\app\\", SSHLocation{pc, "D:/code/app"}},
        {"me@pc:c:\\", SSHLocation{pc, "C:/"}},
        {"me@server", {}},
        {"me@server:~alice/x", {}},
        {"ssh://server:0/x", {}},
        {"ssh://server:65536/x", {}},
        {"ssh://server:/x", {}},
        {"me@-oProxyCommand=x:/x", {}},
        {"-l@server:/x", {}},
        {"me@[::1]:/x", {}},
        {"a@b@server:/x", {}},
        {"", {}},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(SSHLocation::parse(text), expected) << text;
}

TEST(SSHLocation, IsShownAndHandedToAShell) {
    const SSHTarget me{"me", "server"};
    // $HOME stands in double quotes so that the shell still expands it; the rest is in single
    // quotes, where a quote is written as '\''.
    const std::tuple<SSHLocation, const char*, const char*> cases[] = {
        {{me, "", true}, "me@server:~", "\"$HOME\""},
        {{me, "it's", true}, "me@server:~/it's", "\"$HOME\"/'it'\\''s'"},
        {{me, "/a b"}, "me@server:/a b", "'/a b'"},
    };
    for (const auto& [location, shown, word] : cases) {
        EXPECT_EQ(location.displayText(), shown);
        EXPECT_EQ(location.shellPath(), word);
    }
    EXPECT_EQ(displayLocation(me.location("/srv/my app")), "me@server:/srv/my app");
    EXPECT_EQ(displayLocation(me.location("D:/code")), "me@server:D:/code");
    EXPECT_EQ(displayLocation(SSHTarget{"me", "pc", 2222}.location("D:/code")), "ssh://me@pc:2222/D:/code");
    EXPECT_EQ(displayLocation(Location::folder("/D:/x")), "/D:/x");
    EXPECT_EQ(hostPath(me.location("/c:/work")), "/c:/work");
}

TEST(SSHError, TellsFromTheWordsOfSshWhatIsToBeDone) {
    using Kind = SSHError::Kind;
    // Case does not matter, and trouble with the host key outweighs a denied permission. The
    // detail joins the last two lines that are not empty, so "one", "two", "three" give "two
    // three". A line of nothing but "@" and one that begins with "Warning:" are left out, though
    // the latter still decides the kind.
    const std::tuple<const char*, Kind, const char*> cases[] = {
        {"PERMISSION DENIED (publickey).\r\n", Kind::authentication, "PERMISSION DENIED (publickey)."},
        {"Permission denied\nHost key verification failed.", Kind::hostKey, "Permission denied Host key verification failed."},
        {"@@@@@\r\n@ WARNING: REMOTE HOST IDENTIFICATION HAS CHANGED! @\r\n", Kind::hostKey,
         "@ WARNING: REMOTE HOST IDENTIFICATION HAS CHANGED! @"},
        {"Warning: too many authentication failures", Kind::authentication, ""},
        {"one\n\n two \nthree\n", Kind::network, "two three"},
        {"", Kind::network, ""},
    };
    const SSHTarget target{"me", "pc", 2222};
    for (const auto& [said, kind, detail] : cases) {
        const SSHError error = SSHError::classify(said, target);
        EXPECT_EQ(error.kind, kind) << said;
        EXPECT_EQ(error.detail, detail);
    }
    EXPECT_EQ(SSHError(Kind::hostKey, target, "x").text,
              "me@pc:2222 is not a known host yet. Connect once in a terminal (ssh -p 2222 me@pc) and check its key. x");
    const QString changed = "Host key for pc has changed and you have requested strict checking.\nHost key verification failed.";
    EXPECT_TRUE(SSHError::classify(changed, target).text.startsWith("The key of me@pc:2222 has changed"));
    // The setting would outlast this test, so it is put back below.
    setUsesChinese(true);
    EXPECT_EQ(SSHError(Kind::network, target, "x").text, "无法连接 me@pc:2222。x");
    setUsesChinese(false);
}

TEST(GitBash, IsFoundInTheAnswerOfAWindowsHost) {
    // Nothing means that %OS% was not expanded, as on a host without the Windows command shell. An
    // empty path means Windows without a bash. Otherwise the first BASH line with a value wins,
    // tidied up: "cmd/../bin//" becomes "bin\".
    const std::pair<const char*, std::optional<QString>> cases[] = {
        {"PROBE_%OS%\nBASH=/x", {}},
        {"PROBE_Windows_NT \r\n", ""},
        {"PROBE_Windows_NT \r\nBASH= \r\nBASH=C:/Git/cmd/../bin//bash.exe \r\nBASH=D:\\x", "C:\\Git\\bin\\bash.exe"},
    };
    for (const auto& [answer, path] : cases) EXPECT_EQ(gitBashPath(answer), path) << answer;
}

}  // namespace
}  // namespace qorv
