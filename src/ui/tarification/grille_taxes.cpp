/*
 * Edits which taxes apply to a record, with one row per active tax: a tick for sales, one for
 * purchases and an optional rate of its own. Each row remembers two states: `depart`, what montrer
 * read from the database, and `propose`, what was last filled in by montrer or proposer. modifiee
 * compares the fields with the second, enregistrer with the first. enregistrer does not reject
 * unreadable rates, so valider has to come before it.
 */
#include "ui/tarification/grille_taxes.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "db/base_model.h"
#include "db/query_builder.h"
#include "services/tarification/taxes_service.h"
#include "ui/outils/formulaire.h"
#include "utils/affichage.h"
#include "utils/langues.h"

GrilleTaxes::GrilleTaxes(wxWindow* parent, DatabaseWorker& db, const ModelDef& liens, const char* colonne, std::string_view titre,
                         int marge)
    : ui::Panel(parent),
      db_(db),
      liens_(liens),
      colonne_(colonne) {
    SetBackgroundColour(ui::C::SURFACE);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    const auto poser = [&](wxWindow* w) { pile->Add(w, 0, wxEXPAND | wxBOTTOM, FromDIP(12)); };
    poser(sep_label(this, titre));
    const std::string grisees = taxes_service::motif_taxes_grisees(db);
    // The same text that explains why the taxes are greyed also disables the boxes and rates
    // below; empty means they can be edited.
    if (!grisees.empty()) {
        auto* motif = new ui::StaticText(this, "", ui::font(10), ui::C::WARNING_TEXT);
        // SetLabelText shows an "&" as it is, where a plain label would take it for a keyboard
        // shortcut mark.
        motif->SetLabelText(grisees);
        poser(motif);
    }

    auto* cadre = new wxBoxSizer(wxVERTICAL);
    cadre->Add(pile, 1, wxEXPAND | wxALL, FromDIP(marge));
    SetSizer(cadre);
    const auto taxes = db.table("types_taxes").where("est_actif", "=", 1).order_by(db.ordre_expr("types_taxes", "libelle")).get();
    // With no active tax rangees_ stays empty, so the other methods loop over nothing: valider
    // returns true and nombre 0.
    if (taxes.empty()) {
        poser(new ui::StaticText(this, "Aucune taxe active définie dans le référentiel."));
        return;
    }

    auto* grille = new wxFlexGridSizer(4, FromDIP(wxSize(ui::MARGE, ui::ECART)));
    grille->AddGrowableCol(0);
    pile->Add(grille, 0, wxEXPAND);
    for (const char* entete : {"Taxe / Taux par défaut", "Vente", "Achat", "Taux pers. (%)"})
        grille->Add(new ui::StaticText(this, entete, ui::bold(9), ui::C::TEXT2));
    for (const Row& taxe : taxes) {
        auto* nom = new ui::StaticText(this, "");
        nom->SetLabelText(taxe.texte("libelle") + "  (" + affichage::taux(taxe.reel("taux_defaut")) + ")");
        const auto centre = [&](auto* w) {
            w->Enable(grisees.empty());
            grille->Add(w, 0, wxALIGN_CENTER_VERTICAL);
            return w;
        };
        grille->Add(nom, 0, wxALIGN_CENTER_VERTICAL);
        // Braced initialisers are evaluated in order, and each call to `centre` adds its control
        // to the grid, so the order of these fields must follow the column headings.
        rangees_.push_back({.taxe = taxe.texte("code"),
                            .vente = centre(new ui::CheckBox(this, "")),
                            .achat = centre(new ui::CheckBox(this, "")),
                            .taux = centre(new ui::TextCtrl(this, affichage::montant(0, 2), wxTE_RIGHT))});
    }
}

// A tax without a link yields an empty Row, which lets callers go on without a special case.
static Row lien_de(const std::vector<Row>& liens, const std::string& taxe) {
    const auto it = std::ranges::find(liens, taxe, [](const Row& r) { return r.texte("taxe_code"); });
    return it == liens.end() ? Row() : *it;
}

void GrilleTaxes::remplir(const Rangee& rangee, const Row& lien) {
    rangee.vente->SetValue(lien.vrai("s_applique_vente"));
    rangee.achat->SetValue(lien.vrai("s_applique_achat"));
    // An empty field means no rate of its own, which is not the same as a rate of 0.
    rangee.taux->mettre(lien.est_vide("taux_personnalise") ? "" : affichage::quantite(lien.reel("taux_personnalise"), 6));
    rangee.taux->mark_error(false);
}

// An empty code reads nothing and clears the grid.
void GrilleTaxes::montrer(const std::string& code) {
    const auto liens = code.empty() ? std::vector<Row>() : modeles::for_parent(db_, liens_, colonne_, code);
    for (Rangee& rangee : rangees_) {
        const Row lien = lien_de(liens, rangee.taxe);
        remplir(rangee, lien);
        // Read back from the controls, not from the link, so that the way a rate is formatted does
        // not pass for a change.
        rangee.depart = rangee.propose = rangee.saisie();
    }
}

// `depart` is left alone on purpose: if a proposal ticks a sales box that the database does not
// have, modifiee stays false but enregistrer still writes the link.
void GrilleTaxes::proposer(const std::vector<Row>& liens) {
    for (Rangee& rangee : rangees_) {
        remplir(rangee, lien_de(liens, rangee.taxe));
        rangee.propose = rangee.saisie();
    }
}

// Gives a row for each tax shown, ticked or not. An unreadable rate comes out empty, just like a
// blank one.
std::vector<Row> GrilleTaxes::liens() const {
    std::vector<Row> liens;
    for (const Rangee& rangee : rangees_) {
        const auto taux = lire_saisie(rogner(rangee.taux->valeur()));
        liens.push_back({{"taxe_code", rangee.taxe},
                         {"s_applique_vente", rangee.vente->GetValue()},
                         {"s_applique_achat", rangee.achat->GetValue()},
                         {"taux_personnalise", taux ? Value(*taux) : Value()}});
    }
    return liens;
}

// Looks at sales only: one sales tick, or greyed taxes, and there is nothing to announce. Purchase
// ticks alone do not prevent the message.
std::string GrilleTaxes::en_attendant(std::string_view famille) const {
    const auto liens = this->liens();
    if (std::ranges::any_of(liens, [](const Row& lien) { return lien.vrai("s_applique_vente"); }) ||
        !taxes_service::motif_taxes_grisees(db_).empty())
        return {};
    const std::string taxes = taxes_service::en_clair(taxes_service::taxes_liees(db_, Sens::VENTE, liens, famille));
    return taxes.empty() ? "" : tr("En attendant, {taxes} s'applique.", {{"taxes", taxes}});
}

// A tax ticked for both sales and purchases counts once; a rate without a tick does not count.
int GrilleTaxes::nombre() const {
    return static_cast<int>(
        std::ranges::count_if(rangees_, [](const Rangee& r) { return r.vente->GetValue() || r.achat->GetValue(); }));
}

bool GrilleTaxes::modifiee() const {
    return std::ranges::any_of(rangees_, [](const Rangee& r) { return r.saisie() != r.propose; });
}

bool GrilleTaxes::valider() {
    bool bon = true;
    for (const Rangee& rangee : rangees_) {
        const std::string taux(rogner(rangee.taux->valeur()));
        const bool lisible = taux.empty() || lire_saisie(taux);
        rangee.taux->mark_error(!lisible);
        // No early exit, so every unreadable rate is marked in one pass and marks on corrected
        // fields are cleared.
        bon &= lisible;
    }
    return bon;
}

void GrilleTaxes::enregistrer(const std::string& code) {
    std::optional<std::vector<Row>> liens;  // as they are now: another station may have added or removed one
    for (const Rangee& rangee : rangees_) {
        const Saisie saisie = rangee.saisie();
        if (saisie == rangee.depart) continue;
        // Read once, at the first changed row, and not at all if nothing changed.
        if (!liens) liens = modeles::for_parent(db_, liens_, colonne_, code);
        // Taking the id from the fresh links updates one that another station has added, instead
        // of creating a second; without a match the id is empty and the link is new.
        BaseModel lien(db_, liens_, {{"id", lien_de(*liens, rangee.taxe)["id"]}, {colonne_, code}, {"taxe_code", rangee.taxe}});
        const auto taux = lire_saisie(rogner(saisie.taux));
        lien.mettre({{"s_applique_vente", saisie.vente},
                     {"s_applique_achat", saisie.achat},
                     {"taux_personnalise", taux ? Value(*taux) : Value()}});
        // With neither box ticked the link is removed, and any rate typed beside it goes too. A
        // failed save throws, leaving the remaining rows unprocessed.
        if (!saisie.vente && !saisie.achat)
            std::ignore = lien.est_nouveau() || lien.delete_();  // gone already is as good
        else if (!lien.save())
            throw lien.erreur();
    }
}
