// Somebody has saved what he typed, and waits until its file has it.

#pragma once

#include "model/TypedText.h"
#include "support/application.h"

namespace qorv::test {

inline TextState saved(TypedText& typed) {
    const auto isDone = std::make_shared<std::optional<bool>>();
    spawn([&typed, isDone]() -> Task<> { *isDone = co_await typed.saveAndWait(); });
    waitFor([&] { return isDone->has_value(); }, std::chrono::seconds(10));
    if (!isDone->value_or(false)) return TextState::refused;
    return typed.isDirty.peek() ? TextState::waits : TextState::saved;
}

}  // namespace qorv::test
