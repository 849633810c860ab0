#pragma once
// What is written while a user is at work belongs to an act. One that takes a right asks for it: `services/droits/acte.h`. What
// the program does by itself, and what everybody may do, says so:
//
//     const ActeLibre acte;  // this station is there
//
// In a debug build, a writing outside of both fails by its name.

#include <string_view>

class ActeLibre {
public:
    ActeLibre();
    ~ActeLibre();
    ActeLibre(const ActeLibre&) = delete;
    ActeLibre& operator=(const ActeLibre&) = delete;

    /// For the worker, before each writing.
    static void exiger(std::string_view sql);
};
