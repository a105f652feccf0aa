#include "model/MessageBox.h"

#include <gtest/gtest.h>

using namespace qorv;

// A hook may run for long. What somebody writes meanwhile is the next message, and the draft that has waited is not lost either.
TEST(MessageBox, GoesOnWithWhatWasWrittenDuringACommit) {
    const struct {
        const char *draft, *typed, *next;
    } cases[] = {
        {"", "Amended\n\nNext", "Next"}, {"", "Next", "Next"}, {"", "Amended", ""}, {"", "", ""},
        {"Draft", "Next", "Next\n\nDraft"}, {"Draft", "Amended", "Draft"},
    };
    for (const auto& [draft, typed, next] : cases) {
        Observed<QString> text{draft};
        MessageBox box(text);
        box.begin({.message = "Amended", .hash = "1"});
        text.set(typed);
        box.committed("Amended");
        EXPECT_EQ(text.peek(), next) << draft << ", " << typed;
        EXPECT_FALSE(box.purpose.peek());
    }
}
