#include "platform/error.h"
