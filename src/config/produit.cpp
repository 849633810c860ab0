#include "config/produit.h"

namespace produit {

// What the publisher gives of his own: the key that `outils/publier` printed, and the addresses of his mirrors. The
// ".example" names are reserved and answer nowhere; while the key is empty no update is accepted.
static constexpr const char* CLE_PUBLIQUE = "";

const Produit VERNALIS = {
    .code = "VERNALIS",
    .nom = "Vernalis",
    .maj = "vernalis",
    .miroirs = {"https://maj1.vernalis.example/vernalis", "https://maj2.vernalis.example/vernalis",
                "https://maj3.vernalis.example/vernalis", "https://maj4.vernalis.example/vernalis"},
    .cle_maj = CLE_PUBLIQUE,
    .modules_imposes = {},
};

const Produit CALDOR = {
    .code = "CALDOR",
    .nom = "Caldor",
    .maj = "caldor",
    .miroirs = {"https://maj1.vernalis.example/caldor"},
    .cle_maj = CLE_PUBLIQUE,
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
