#pragma once

#include "platform/tasks/error.h"

#include <gtest/gtest.h>

namespace qorv {

// The words with which `action` refuses.
QString refusal(const auto& action) {
    try {
        action();
    } catch (const Error& error) {
        return error.text;
    }
    ADD_FAILURE() << "nothing was refused";
    return {};
}

}  // namespace qorv
