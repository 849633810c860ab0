#pragma once
// What the list of one type of document shows: its tabs, and the criteria that the user sets.

#include "db/base_model.h"

namespace filtres_documents {

struct Onglet {
    const char* libelle;    // French, for `tr`
    std::string condition;  // SQL, where `?` stands for today; empty for all
};
/// The first one shows all.
std::vector<Onglet> onglets(DatabaseWorker& db, std::string_view type_document);
/// Of documents of several types: settled, in part, not at all.
const std::vector<Onglet>& etats_reglement();

enum Periode { TOUTES, CE_MOIS, MOIS_PRECEDENT, CE_TRIMESTRE, CETTE_ANNEE };
/// Their names, in this order.
const std::vector<std::string>& periodes();

struct Filtre {
    std::string onglet = {};  // the condition of a tab
    Periode periode = TOUTES;
    std::int64_t tiers_id = 0;
    std::string commercial_code = {};
};
/// What is common to all documents of a type that the user at work may list.
modeles::Recherche perimetre(std::string_view type_document);
void filtrer(modeles::Recherche& recherche, const Filtre& filtre);

}  // namespace filtres_documents
