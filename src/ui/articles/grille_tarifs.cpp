/*
 * Shows a row for each active price type, with one price to type and the other worked out through
 * the tax coefficient. montrer loads an article and keeps each row's first text in depart, against
 * which modifiee and enregistrer compare. Typing, poser and taxer all end in calculer, which
 * refreshes the computed side. valider should come before enregistrer, which reads text that is no
 * number as 0. Without active types there are no rows, and the loops have nothing to do.
 */
#include "ui/articles/grille_tarifs.h"

#include "base/nombres.h"
#include "base/textes.h"
#include "modules/modeles.h"
#include "modules/tarification_model.h"
#include "services/tarification/tarifs_service.h"
#include "services/tarification/taxes_service.h"
#include "utils/affichage.h"
#include "utils/langues.h"

GrilleTarifs::GrilleTarifs(wxWindow* parent, DatabaseWorker& db) : ui::Panel(parent), db_(db) {
    SetBackgroundColour(ui::C::SURFACE);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(applique_ = new ui::StaticText(this, "", ui::font(9), ui::C::TEXT2), 0, wxEXPAND | wxBOTTOM, FromDIP(ui::ECART));

    // Set before the early return below, so that the panel has its layout in both cases.
    SetSizer(pile);
    const auto tarifs = tarification_model::types_actifs(db);
    if (tarifs.empty()) {
        pile->Add(new ui::StaticText(this, "Aucun type de tarif actif défini."));
        pile->Add(
            new ui::StaticText(this, "Un prix de gros, ou le prix d'un bon client : créez son tarif dans Paramètres ▸ Tarifs.",
                               ui::font(9), ui::C::TEXT2),
            0, wxTOP, FromDIP(4));
        return;
    }
    auto* grille = new wxFlexGridSizer(3, FromDIP(wxSize(ui::MARGE, ui::ECART)));
    grille->AddGrowableCol(0);
    for (const char* entete : {"Tarif (base du prix)", "Prix HT (FCFA)", "Prix TTC (FCFA)"})
        grille->Add(entetes_.emplace_back(new ui::StaticText(this, affichage::en_devise(entete), ui::bold(9), ui::C::TEXT2)));
    for (const Row& tarif : tarifs) {
        const bool est_ttc = tarif.vrai("est_ttc");
        const char* base = est_ttc ? "TTC" : "HT";
        auto* nom = new ui::StaticText(this, "", ui::font(10), ui::C::TEXT, wxST_ELLIPSIZE_END);
        nom->SetLabelText(tarif.texte("libelle") + (tarif.vrai("est_defaut") ? " ★" : "") + "  (" + base + ")");
        grille->Add(nom, 0, wxALIGN_CENTER_VERTICAL | wxEXPAND);
        const auto prix = [&](bool calcule) {
            auto* champ = new ui::TextCtrl(this, "0", wxTE_RIGHT);
            champ->SetMinSize(FromDIP(wxSize(120, 32)));
            if (calcule) {
                champ->SetEditable(false);
                champ->SetToolTip(
                    en_wx(tr("Calculé depuis le prix {base} avec les taxes de l'article — ce tarif est exprimé {base}.",
                             {{"base", base}})));
            }
            grille->Add(champ, 0, wxALIGN_CENTER_VERTICAL);
            return champ;
        };
        // Exactly one of the two is computed and locked: HT when the type is with taxes, TTC
        // otherwise.
        auto *ht = prix(est_ttc), *ttc = prix(!est_ttc);
        rangees_.push_back({.tarif = tarif.texte("code"),
                            .est_ttc = est_ttc,
                            .nom = nom,
                            .saisi = est_ttc ? ttc : ht,
                            .calcule = est_ttc ? ht : ttc});
    }
    // Bound only once all rows are in: the handlers keep references into rangees_, and growing the
    // vector could move its elements. No row may be added or removed after this.
    for (const Rangee& rangee : rangees_) rangee.saisi->Bind(wxEVT_TEXT, [this, &rangee](wxCommandEvent&) { calculer(rangee); });
    pile->Add(grille, 0, wxEXPAND);
}

void GrilleTarifs::montrer(const std::string& article_code) {
    article_ = article_code;
    // Taxes depend on the article, so the coefficient of the previous one is dropped and looked up
    // again when first needed.
    coefficient_.reset();
    const bool nouveau = article_code.empty();
    const auto liens = nouveau ? std::vector<Row>() : tarification_model::tarifs_de_l_article(db_, article_code);
    for (Rangee& rangee : rangees_) {
        const auto it = std::ranges::find(liens, rangee.tarif, [](const Row& r) { return r.texte("code_tarif"); });
        const Row lien = it == liens.end() ? Row() : *it;
        double prix = lien.reel(rangee.est_ttc ? "prix_ttc" : "prix_ht");
        // Falls back on the other price when the typed side has none: in a type with taxes, an HT
        // price of 1000 and a coefficient of 1.18 give 1180.
        if (const double autre = lien.reel(rangee.est_ttc ? "prix_ht" : "prix_ttc"); prix <= 0 && autre > 0)
            prix = arrondi(rangee.est_ttc ? autre * coefficient() : autre / coefficient(), 2);
        mettre(rangee, prix > 0 ? affichage::prix(prix) : "");
        rangee.saisi->mark_error(false);
        // Read back from the field, so that later comparisons are between texts of the same form.
        // A price filled in from the other side counts as the starting one, and isn't saved until
        // the row changes.
        rangee.depart = rangee.saisi->valeur();
    }

    const auto candidats = nouveau ? std::vector<tarifs_service::Tarif>() : tarifs_service::tarifs_candidats(db_, article_code);
    std::string texte;
    // Only the first candidate is named, and the code of its origin is added only for a family. A
    // new article gets no text, which hides the label.
    if (!candidats.empty()) {
        const auto& tarif = candidats.front();
        const bool famille = tarif.origine == tarifs_service::Origine::FAMILLE;
        texte = tr("Tarif appliqué à la saisie (hors tarif du client) : {libelle} — défini au niveau {niveau}.",
                   {{"libelle", tarif.libelle},
                    {"niveau", tarifs_service::libelle(tarif.origine) + (famille ? " " + tarif.origine_code : "")}});
    } else if (!nouveau) {
        texte = tr("Aucun tarif par défaut ne vise cet article : la saisie reprend le prix de vente (détail).");
    }
    applique_->SetLabelText(texte);
    applique_->Show(!texte.empty());
    Layout();
}

double GrilleTarifs::coefficient() {
    if (!coefficient_) {
        taxes_service::TaxeResolver taxes(db_, Sens::VENTE);
        coefficient_ = taxes_service::coefficient_ttc(taxes.taxes_pour(article_.empty() ? "-" : article_));
        // calculer divides by this value, so a coefficient of zero or less is replaced by 1, as if
        // there were no taxes.
        if (*coefficient_ <= 0) coefficient_ = 1;
    }
    return *coefficient_;
}

// With 1.18, a typed TTC of 2360 gives an HT of 2000. Empty or unreadable text, zero and negative
// prices all clear the computed side.
void GrilleTarifs::calculer(const Rangee& rangee) {
    const double prix = affichage::lire_montant(rangee.saisi->valeur()).value_or(0);
    const double autre = prix <= 0 ? 0 : rangee.est_ttc ? prix / coefficient() : prix * coefficient();
    rangee.calcule->mettre(prix > 0 ? affichage::prix(autre) : "");
}

// Recomputes by itself, so the other side is right even if setting the field by code sends no text
// event.
void GrilleTarifs::mettre(const Rangee& rangee, const std::string& prix) {
    rangee.saisi->mettre(prix);
    calculer(rangee);
}

// An unset coefficient differs from any number, so the first call always goes through. Typed
// prices stay and computed ones move: from 1.18 to 1.10, an HT of 1000 goes from 1180 to 1100 TTC.
void GrilleTarifs::taxer(double coefficient) {
    if (coefficient_ == coefficient) return;
    coefficient_ = coefficient;
    for (const Rangee& rangee : rangees_) calculer(rangee);
}

void GrilleTarifs::suivre(const std::string& tarif) {
    if (tarif == suivi_) return;
    for (Rangee& rangee : rangees_) {
        // The row that is no longer followed gets its first price back, as the one laid down by
        // poser came from elsewhere on the sheet. This must happen before suivi_ takes its new
        // value.
        if (rangee.tarif == suivi_) mettre(rangee, rangee.depart);
        for (wxWindow* w : std::initializer_list<wxWindow*>{rangee.nom, rangee.saisi, rangee.calcule})
            w->Show(rangee.tarif != tarif);
    }
    suivi_ = tarif;
    // The headings go too when the only row is the hidden one.
    for (wxWindow* entete : entetes_)
        entete->Show(std::ranges::any_of(rangees_, [&](const Rangee& r) { return r.tarif != suivi_; }));
    Layout();
}

// Fills the hidden row: no value restores the first price, zero or less empties it. Though unseen,
// the row still counts in a_un_prix, modifiee and enregistrer.
void GrilleTarifs::poser(std::optional<double> prix) {
    for (Rangee& rangee : rangees_)
        if (rangee.tarif == suivi_) mettre(rangee, !prix ? rangee.depart : *prix > 0 ? affichage::prix(*prix) : "");
}

bool GrilleTarifs::a_un_prix() const {
    return std::ranges::any_of(rangees_,
                               [](const Rangee& r) { return affichage::lire_montant(r.saisi->valeur()).value_or(0) > 0; });
}

bool GrilleTarifs::modifiee() const {
    return std::ranges::any_of(rangees_, [](const Rangee& r) { return r.saisi->valeur() != r.depart; });
}

// Empty text is accepted and means no price; otherwise a number from 0 to under 1e12 is needed.
// The loop doesn't stop at the first error, so all wrong fields are marked at once.
bool GrilleTarifs::valider() {
    bool bon = true;
    for (const Rangee& rangee : rangees_) {
        const std::string texte(rogner(rangee.saisi->valeur()));
        const auto prix = affichage::lire_montant(texte);
        const bool lisible = texte.empty() || (prix && *prix >= 0 && *prix < 1e12);
        rangee.saisi->mark_error(!lisible);
        bon &= lisible;
    }
    return bon;
}

void GrilleTarifs::enregistrer(const std::string& article_code) {
    for (const Rangee& rangee : rangees_) {
        // Leaves untouched rows alone. depart isn't moved on after writing, so modifiee stays true
        // until montrer loads the article again.
        if (rangee.saisi->valeur() == rangee.depart) continue;
        const double saisi = affichage::lire_montant(rangee.saisi->valeur()).value_or(0);
        const double calcule = affichage::lire_montant(rangee.calcule->valeur()).value_or(0);
        // The service takes HT first, then TTC, whichever was typed: a row typed at 2360 TTC
        // passes 2000 and 2360. An emptied row passes 0 twice.
        tarifs_service::definir_prix(db_, rangee.tarif, article_code, rangee.est_ttc ? calcule : saisi,
                                     rangee.est_ttc ? saisi : calcule);
    }
}
