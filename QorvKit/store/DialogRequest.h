// One dialog: a question, a text to type, a choice, a list of what is concerned, or an error. Name only what it needs:
//
//     store.presentDialog({.style = DialogRequest::Style::destructive,
//                          .symbol = "trash",
//                          .title = say("Delete this branch?", "删除这个分支？"),
//                          .confirmTitle = say("Delete", "删除"),
//                          .cancelTitle = say("Cancel", "取消"),
//                          .onConfirm = [=, &store] { Branches::remove(store, *kept, branch); }});
//
// Exactly one action runs, after the dialog has gone, so it may present the next one.

#pragma once

#include "git/status/FileChange.h"
#include "platform/text/text.h"
#include "view/view.h"

#include <QList>
#include <QString>

#include <concepts>
#include <functional>
#include <optional>

namespace qorv {

struct DialogRequest {
    enum class Style { destructive, caution, info };

    struct ItemAction {
        QString symbol;
        QString help;
        bool destructive = false;
        bool operator==(const ItemAction&) const = default;
    };
    struct Lines {
        int added = 0, removed = 0;
        bool operator==(const Lines&) const = default;
    };
    struct Item {
        QString title;
        QString detail = {};
        std::optional<QString> path = {};          // of a file: gives the row that file's icon
        std::optional<FileChange::Kind> kind = {};
        std::optional<QString> symbol = {};        // of rows without a path; none: "doc"
        bool isHeader = false;                     // heads the rows below it
        bool truncatesMiddle = false;              // a long detail, which else loses its beginning
        QList<ItemAction> actions = {};
        std::optional<Lines> lines = {};
        bool operator==(const Item&) const = default;
    };
    struct Choice {
        QString title;
        QString detail = {};
        bool destructive = false;                  // colours the confirm button while this is picked
        bool operator==(const Choice&) const = default;
    };
    struct Option {
        QString title;
        bool isOn = false;
        bool operator==(const Option&) const = default;
    };
    struct Input {
        QString placeholder;
        QString text = {};
        std::optional<QString> label = {};
        std::optional<TextRange> selection = {};   // of the text, at first
        // Why the trimmed text cannot be accepted; nothing: it can.
        std::function<std::optional<QString>(const QString&)> problem = {};
        // Of the second field: what it shows for the first one's text until the user types into it.
        std::function<QString(const QString&)> follows = {};
        bool isHidden = false;                     // a password: shown as dots, and answered as it was typed
        std::optional<QString> pickParent = {};    // the text is a path: offers to choose its folder, with this message

        // The problem with a text as the user has left it.
        std::optional<QString> problemWith(const QString& text) const;
    };
    struct Answer {
        QString text;                              // both texts are trimmed, unless hidden; empty without such a field
        int choice = 0;
        bool option = false;
        QString secondText;
    };

    // What confirming does. A function that takes no answer serves as well, for a question that has only one.
    class OnConfirm {
       public:
        OnConfirm() = default;
        template <class F>
            requires(std::invocable<F&, const Answer&> || std::invocable<F&>)
        OnConfirm(F fn) {
            if constexpr (std::invocable<F&, const Answer&>) call = std::move(fn);
            else call = [fn = std::move(fn)](const Answer&) mutable { fn(); };
        }
        explicit operator bool() const { return bool(call); }
        void operator()(const Answer& answer) const {
            if (call) call(answer);
        }

       private:
        std::function<void(const Answer&)> call;
    };

    // What it is answered with by these texts, and by what the other fields show. None: one of them cannot be accepted.
    std::optional<Answer> answer(const std::optional<QString>& text, const std::optional<QString>& secondText = {}) const;

    Style style = Style::info;
    QString symbol;
    QString title;
    QString message = {};                          // paragraphs are parted by an empty line
    QList<Item> items = {};
    int hiddenCount = 0;                           // how many more there are
    std::optional<QString> output = {};            // of a command, in the font of code
    QString confirmTitle;
    std::optional<QString> cancelTitle = {};       // none: no such button
    std::optional<QString> alternateTitle = {};    // of a third button
    std::optional<Input> input = {};
    std::optional<Input> secondInput = {};
    QList<Choice> choices = {};
    int choice = 0;
    std::optional<Option> option = {};             // a check box
    OnConfirm onConfirm = {};
    Action onCancel = {};                          // also when it is left for another popup
    Action onAlternate = {};
    std::function<void(int item, int action)> onItemAction = {};         // ends the dialog too
    std::function<bool()> isOver = {};             // reads observed values; once true, a dialog that still waits is dropped
    Action onWindowGone = {};                      // its window was closed or hidden; none: it ends or waits with it
    std::optional<double> width = {};
    std::optional<QString> tag = {};               // by which its maker finds it again, and brings it up to date
    std::optional<QString> repository = {};        // that it is about; set where it opens, when another one is selected

    struct FileItems {
        QList<Item> items;
        int hidden = 0;                            // for `hiddenCount`
    };
    static FileItems fileItems(const QList<FileChange>&, int limit);
};

}  // namespace qorv
