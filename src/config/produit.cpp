#include "config/produit.h"

namespace produit {

// What the publisher gives of his own: the two keys that `outils/publier --cle` printed, and his addresses; the version stands in
// `version.h`. The ".example" names are reserved and answer nowhere; while a key is empty nothing signed with it is accepted.
//
// The second key signs nothing as long as the first one is his alone. The day when that is lost or stolen, it signs the version
// that knows two others: no program at a customer's could be told of them in another way.
static constexpr const char *CLE_PUBLIQUE = "", *CLE_DE_SECOURS = "";
const char* const SERVEUR_TRADUCTIONS = "https://traductions.vernalis.example/api/v1";

const Produit VERNALIS = {
    .code = "VERNALIS",
    .nom = "Vernalis",
    .maj = "vernalis",
    .miroirs = {"https://maj1.vernalis.example/vernalis", "https://maj2.vernalis.example/vernalis",
                "https://maj3.vernalis.example/vernalis", "https://maj4.vernalis.example/vernalis"},
    .cles_maj = {CLE_PUBLIQUE, CLE_DE_SECOURS},
    .modules_imposes = {},
};

const Produit CALDOR = {
    .code = "CALDOR",
    .nom = "Caldor",
    .maj = "caldor",
    .miroirs = {"https://maj1.vernalis.example/caldor"},
    .cles_maj = {CLE_PUBLIQUE, CLE_DE_SECOURS},
    .modules_imposes = {"POS"},
};

static const Produit* en_service = &VERNALIS;

const Produit* par_code(const std::string& code) {
    for (const Produit* p : {&VERNALIS, &CALDOR})
        if (p->code == code) return p;
    return nullptr;
}

void choisir(const Produit& produit) {
    en_service = &produit;
}

const Produit& actuel() {
    return *en_service;
}

bool est_caldor() {
    return actuel().code == CALDOR.code;
}

}  // namespace produit
