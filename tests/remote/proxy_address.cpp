/*
 * Checks the reading of proxy addresses and the quoting of the command that makes `ssh` use the
 * relay. The second test lets a real shell take the quotes apart.
 */
#include "remote/ProxyRelay.h"

#include "platform/processes/process.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

using ProxyRelay::Address, ProxyRelay::Kind;

TEST(ProxyAddress, IsReadAsPeopleWriteIt) {
    // Without a scheme the kind is http, and without a port it is 1080, even for http. A port that
    // is too large stays in the host's name. The login is split at its first colon and "%40"
    // becomes "@", while "%zz" is no valid code and stays.
    const std::pair<const char*, std::optional<Address>> cases[] = {
        {"proxy.local:3128", Address{Kind::http, "proxy.local", 3128}},
        {"socks5h://proxy", Address{Kind::socks5, "proxy"}},
        {"HTTP://[::1]:8080/any/path", Address{Kind::http, "::1", 8080}},
        {"socks://[::1]", Address{Kind::socks5, "::1"}},
        {"socks://::1", Address{Kind::socks5, "::1"}},
        {"socks://2001:db8::1:2", Address{Kind::socks5, "2001:db8::1", 2}},
        {"socks://host:99999", Address{Kind::socks5, "host:99999"}},
        {"socks4a://u%40x:a:%zz@host:1", Address{Kind::socks4, "host", 1, "u@x", "a:%zz"}},
        {"http://me@host", Address{Kind::http, "host", 1080, "me"}},
        {"ftp://proxy:21", std::nullopt},
        {"http://", std::nullopt},
        {"http://[]", std::nullopt},
        {"http://a b", std::nullopt},
    };
    for (const auto& [text, expected] : cases) EXPECT_EQ(ProxyRelay::parseAddress(text), expected) << text;
}

// Git hands the text to a shell; `ssh` expands "%" and hands the rest to another one.
TEST(ProxyCommand, SurvivesBothShells) {
    const QString program = "/opt/it's 100% \"$HOME\" `x` \\n/qorvel";
    const QString command = ProxyRelay::proxyCommand(program);
    ASSERT_TRUE(command.startsWith("ssh -o "));
    const Environment environment = processEnvironment();
    const auto shell = [&](const QString& line) {
        return QString::fromUtf8(process::run({.program = "/bin/sh", .args = {"-c", line}, .environment = environment}).out);
    };
    QString option = shell("printf %s " + command.sliced(7));
    ASSERT_TRUE(option.startsWith("ProxyCommand="));
    // "%%" is set aside first, or a "%h" within the path would be taken for the host.
    option.replace("%%", "\1").replace("%h", "host").replace("%p", "22").replace("\1", "%");
    // printf repeats its format for each word, so a path split at a space would show an extra "|".
    // 13 is the length of "ProxyCommand=".
    EXPECT_EQ(shell("printf '%s|' " + option.sliced(13)), program + "|--proxy-relay|host|22|");
}

}  // namespace
}  // namespace qorv
