// The same for what acts on a window.
#pragma once

#include "headers.h"
#include "platform/tasks/observe.h"
#include "platform/tasks/tasks.h"
#include "platform/text/language.h"
#include "platform/text/text.h"
#include "view/view.h"
