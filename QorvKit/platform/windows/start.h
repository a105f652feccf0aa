// The first thing a program with windows does.

#pragma once

#include <QApplication>

#include <memory>

namespace qorv {

// `argc` and `argv` must stay as long as the application. Qt takes its own arguments out of them.
std::unique_ptr<QApplication> startPlatform(int& argc, char** argv);

}  // namespace qorv
