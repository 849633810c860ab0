#include "services/assistant/comprehension.h"
