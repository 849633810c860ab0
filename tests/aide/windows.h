#pragma once
// Windows has these under other names. Every test sees them there, and needs not know.

#include <cstdlib>

inline int setenv(const char* nom, const char* valeur, int) {
    return _putenv_s(nom, valeur);
}
inline int unsetenv(const char* nom) {
    return _putenv_s(nom, "");
}
