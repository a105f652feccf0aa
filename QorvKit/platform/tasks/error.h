// What goes wrong (`Error`), and what ends early (`Cancelled`). Thrown by value.

#pragma once

#include <QString>

namespace qorv {

// A failure that a person is told about: `text` is a sentence in the language of the interface.
struct Error {
    QString text;
    int code = 0;
    bool isOutput = false;                         // the text is what a command printed: lines, shown as they stand
};

// The work was called off. Neither an `Error` nor a `std::exception`, so that nobody reports it by accident.
struct Cancelled {};

// Why a system call failed, in the language of the interface and without a full stop: "the disk is full".
QString systemReason(int errorNumber);

}  // namespace qorv
