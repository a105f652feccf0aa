/*
 * Asks for the name and address that Git writes into commits, and keeps the answer in Git's
 * configuration. `ask` reads the present values in the background and then opens a dialog that has
 * them filled in. Confirming it writes them, again in the background, and then repeats the failed
 * action or tells the user to try again. Conditional includes in the configuration decide both
 * where the answer is written and what the dialog says about that.
 */
#include "store/committing/Identity.h"

#include "git/Configuration.h"
#include "git/Git.h"
#include "git/Said.h"
#include "platform/tasks/quietly.h"
#include "platform/text/language.h"
#include "store/AppStore.h"

namespace qorv::Identity {

namespace {

struct Person {
    QString name, email;
    bool hasOthers = false;                        // another address for each folder, which a general one would override
};

// A later entry replaces an earlier one, so the last value counts, as it does for Git. A single
// conditional include is enough for `hasOthers`, whatever it includes.
Person known(const Location& repo) {
    Person person;
    for (const auto& entry : Git::configEntries("user", {}, repo)) {
        if (entry.variable == u"name") person.name = entry.value.value_or(QString());
        if (entry.variable == u"email") person.email = entry.value.value_or(QString());
    }
    person.hasOthers = !Git::configEntries("includeif", {}, repo).isEmpty();
    return person;
}

void keep(const Person& person, const Location& repo) {
    // Git reads the local configuration after the global one, so a local name wins in this
    // repository and leaves the others as they are.
    const QString scope = person.hasOthers ? "--local" : "--global";
    // These are two calls, so the name may be stored already when writing the address fails.
    Git::run({"config", scope, "user.name", person.name}, repo);
    Git::run({"config", scope, "user.email", person.email}, repo);
}

// Git leaves these out of what it writes.
std::optional<QString> missingIn(const QString& text, const QString& problem) {
    // At least one character must be left after blanks, control characters and this punctuation
    // are taken away: "J. Doe" passes, while "..." and an empty text give the problem.
    const bool saysSomething =
        std::ranges::any_of(text, [](QChar c) { return c > u' ' && !QStringView(u".,:;<>\"\\'").contains(c); });
    return saysSomething ? std::nullopt : std::optional(problem);
}

}  // namespace

bool isMissing(const Error& error) { return Git::says(error, Git::Said::noIdentity); }

void ask(AppStore& store, const Location& repo, Action again) {
    spawn(store.shared_from_this(), [&store, repo, again]() -> Task<> {
        // This has to be known before the dialog opens, since its message depends on `hasOthers`.
        // If only one of the two values is missing, the other is already filled in.
        const Person now = co_await background([repo] { return quietly([&] { return known(repo); }); });
        const auto save = [&store, repo, again, now](const DialogRequest::Answer& answer) {
            // `hasOthers` is taken over from the first reading, so the answer goes to the place
            // that the dialog has named.
            const Person person{answer.text, answer.secondText, now.hasOthers};
            spawn(store.shared_from_this(), [&store, repo, again, person]() -> Task<> {
                std::optional<Error> failure;
                try {
                    co_await background([person, repo] { keep(person, repo); });
                } catch (const Error& error) {
                    failure = error;
                }
                if (failure) co_return store.showError(say("Could not save your name", "无法保存你的名字"), *failure);
                // With `again` there is no toast, as the repeated action follows at once.
                again ? again() : store.showToast(say("Saved · now try again", "已保存 · 请再试一次"));
            });
        };
        store.presentDialog({
            .symbol = "person",
            .title = say("Who are you?", "你是谁？"),
            .message = now.hasOthers
                           ? say("Git writes a name and an e-mail address into every commit. "
                                 "Both are kept for this repository alone, since your Git settings have others for some folders.",
                                 "Git 会在每个提交里写上名字和邮箱。你的 Git 设置为某些文件夹指定了别的身份，所以这里填的只对这个仓库有效。")
                           : say("Git writes a name and an e-mail address into every commit. "
                                 "Both are kept in your Git settings, for all repositories.",
                                 "Git 会在每个提交里写上名字和邮箱。它们保存在你的 Git 设置里，对所有仓库有效。"),
            .confirmTitle = again ? say("Save and Commit", "保存并提交") : say("Save", "保存"),
            .cancelTitle = say("Cancel", "取消"),
            .input = DialogRequest::Input{
                .placeholder = "Ada Example",
                .text = now.name,
                .label = say("Name", "名字"),
                .problem = [](const QString& text) { return missingIn(text, say("Enter your name", "请填写名字")); }},
            .secondInput = DialogRequest::Input{
                .placeholder = "ada@example.org",
                .text = now.email,
                .label = say("E-mail", "邮箱"),
                .problem = [](const QString& text) { return missingIn(text, say("Enter your address", "请填写邮箱")); }},
            .onConfirm = save,
        });
    });
}

}  // namespace qorv::Identity
