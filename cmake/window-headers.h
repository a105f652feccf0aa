// The same for what acts on a window.
#pragma once

#include "headers.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "store/AppStore.h"
#include "view/view.h"
