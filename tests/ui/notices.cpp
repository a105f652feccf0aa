/*
 * Checks which install command gitInstallCommand picks from the text of an os-release file. ID or
 * ID_LIKE decides, quoted or not and in either order, and empty text gets the apt command.
 */
#include "ui/frame/Notices.h"

#include <gtest/gtest.h>

namespace qorv {
namespace {

TEST(Notices, GitComesFromTheDistributionsOwnPackages) {
    struct {
        const char *release, *command;
    } cases[] = {
        {"PRETTY_NAME=\"Debian GNU/Linux 12\"\nID=debian\n", "sudo apt install git"},
        {"ID_LIKE=\"rhel centos fedora\"\nID=\"rocky\"\n", "sudo dnf install git"},
        {"ID=opensuse-tumbleweed\nID_LIKE=\"opensuse suse\"\n", "sudo zypper install git"},
        {"ID=manjaro\nID_LIKE=arch\n", "sudo pacman -S git"},
        {"", "sudo apt install git"},
    };
    for (auto [release, command] : cases) EXPECT_EQ(gitInstallCommand(release), command);
}

}  // namespace
}  // namespace qorv
