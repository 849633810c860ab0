#pragma once
// What is written while a user is at work belongs to an act. One that takes a right asks for it: `services/droits/acte.h`. What
// the program does by itself, and what everybody may do, says so:
//
//     const ActeLibre acte;  // this station is there
//
// In a debug build, a writing outside of both fails by its name. So does the second one of an act that asked for a right, when no
// block holds the two: a power cut would leave half of it. Where an act does several things, each whole by itself, each opens an
// `ActeLibre`.

#include <string_view>

class ActeLibre {
public:
    ActeLibre();
    ~ActeLibre();
    ActeLibre(const ActeLibre&) = delete;
    ActeLibre& operator=(const ActeLibre&) = delete;

    /// For the worker, before each writing.
    static void exiger(std::string_view sql);

    /// For the worker, when a block ends that stands in no other.
    static void finir_bloc(bool reussi);

protected:
    enum Genre { LIBRE, ENTIER };  // all its writings or none
    explicit ActeLibre(Genre genre);

private:
    ActeLibre* const autour_;
    const Genre genre_;
    bool ecrit_ = false, a_ecrit_ = false;  // in the open block; before
};
