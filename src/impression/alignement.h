#pragma once

/// Of a column on screen, of a text on paper.
enum class Alignement { GAUCHE, CENTRE, DROITE };
