// For questions where a failure is as good as an empty answer.

#pragma once

#include "platform/tasks/error.h"

#include <type_traits>

namespace qorv {

template <class F>
std::invoke_result_t<F&> quietly(F question) {
    try {
        return question();
    } catch (const Error&) {
        return std::invoke_result_t<F&>();
    }
}

}  // namespace qorv
