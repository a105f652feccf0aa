// The one dialog of a window, drawn from its request. What is typed stays here until it is answered; every answer goes through
// the store.

#pragma once

#include "store/DialogRequest.h"
#include "view/focus.h"
#include "view/view.h"

namespace qorv {

class AppStore;

struct DialogView : Component {
    enum class Field { first, second };

    DialogRequest request;
    Provided<AppStore> store = {};
    view::ListFocus focus = {};
    State<QString> text = {}, secondText = {};
    State<bool> secondEdited = false;              // it no longer follows the first
    State<std::optional<Field>> focusedField = {};
    State<int> firstToken = 0, secondToken = 0;    // new values move the keyboard there
    view::Alive alive = {};

    View body();

   private:
    View head() const;
    View choices();
    View input(const DialogRequest::Input&, Field);
    View option();
    View output() const;
    View buttons();
    void begin();
    void follow();
    bool accepts() const;                          // both texts, so that the dialog can be confirmed
    void submit(Field);
    void chooseFolder(const QString& message, Binding<QString> path);
    bool handleKey(const InputEvent&);
    void confirm();
    void cancel();
    void alternate();
};

}  // namespace qorv
