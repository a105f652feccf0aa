// Waiting for a value that comes once.

#pragma once

#include "platform/tasks/job.h"

namespace qorv {

// One question, one reply: how a task waits for a dialog.
//
//     const Answer<bool> answer;
//     store.presentDialog({.symbol = "trash",
//                          .title = say("Delete this branch?", "删除这个分支？"),
//                          .confirmTitle = say("Delete", "删除"),
//                          .cancelTitle = say("Cancel", "取消"),
//                          .onConfirm = [answer] { answer.give(true); },
//                          .onCancel = [answer] { answer.give(false); }});
//     if (!co_await answer) co_return;
//
// Who gives first wins. When all copies but the awaited one are gone, nobody can reply any more: that counts as cancelled.
template <class T = void>
class Answer {
   public:
    Answer() = default;
    Answer(const Answer&) = default;
    Answer& operator=(Answer other) {
        std::swap(question, other.question);
        return *this;
    }
    ~Answer() {
        if (question.use_count() == 2 && question->waiting) (*question->waiting)();
    }

    void give(Stored<T> value) const
        requires(!std::is_void_v<T>)
    {
        reply(std::move(value));
    }
    void give() const
        requires std::is_void_v<T>
    {
        reply({});
    }

    auto operator co_await() const {
        struct Awaiter {
            const std::shared_ptr<Question>& question;
            bool await_ready() const {
                throwIfCancelled();
                return question->reply || question.use_count() == 1;
            }
            void await_suspend(std::coroutine_handle<> handle) const {
                question->waiting = TaskRun::current().pauseAt(handle, OnCancel::Resume);
            }
            T await_resume() const {
                throwIfCancelled();
                if (!question->reply) throw Cancelled{};
                return static_cast<T>(std::move(*question->reply));
            }
        };
        return Awaiter{question};
    }

   private:
    struct Question {
        std::optional<Stored<T>> reply;
        std::optional<Waker> waiting;
    };
    void reply(Stored<T> value) const {
        if (question->reply) return;
        question->reply = std::move(value);
        if (question->waiting) (*question->waiting)();
    }

    std::shared_ptr<Question> question = std::make_shared<Question>();
};

// A started task that many may await; copyable. A waiter that is cancelled does not end the work for the others; once it has
// ended, everybody gets the result, or what was thrown, at once.
template <class T = void>
class Shared {
   public:
    template <class F>                             // () -> Task<T>, kept until the task ends
    explicit Shared(F makeTask) : Shared(TaskRun::Owner(), std::move(makeTask)) {}
    template <class O, class F>
    Shared(std::shared_ptr<O> owner, F makeTask) : Shared(TaskRun::Owner(owner), std::move(makeTask)) {}

    Job job() const { return Job(work->run); }     // to cancel it for everybody, or to wait for its end whatever comes of it

    auto operator co_await() const {
        struct Awaiter {
            std::shared_ptr<Work> work;
            bool await_ready() const {
                throwIfCancelled();
                return work->run->ended();
            }
            void await_suspend(std::coroutine_handle<> handle) const {
                work->run->wakeAtEnd(TaskRun::current().pauseAt(handle, OnCancel::Resume));
            }
            T await_resume() const {
                throwIfCancelled();
                return static_cast<T>(work->outcome.get());
            }
        };
        return Awaiter{work};
    }

   private:
    struct Work {
        std::shared_ptr<TaskRun> run;
        Outcome<T> outcome;
    };

    template <class F>
    Shared(TaskRun::Owner owner, F makeTask) {
        auto run = [work = work, makeTask = std::move(makeTask)]() mutable -> Task<> {
            if constexpr (std::is_void_v<T>) {
                co_await makeTask();
                work->outcome.set();
            } else {
                work->outcome.set(co_await makeTask());
            }
        };
        work->run = TaskRun::start(std::move(run), std::move(owner), [work = work](std::exception_ptr thrown) {
            if (thrown) work->outcome.fail(thrown);
        });
    }

    std::shared_ptr<Work> work = std::make_shared<Work>();
};

}  // namespace qorv
