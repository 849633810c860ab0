#include "ui/caisse/cloture_caisse_dialog.h"

#include "base/nombres.h"
#include "services/caisse/reglages_pos.h"
#include "ui/caisse/impression_caisse.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using tactile::Genre;
using ui::C;

ClotureCaisseDialog::ClotureCaisseDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t session_id, const Montants& montants)
    : ClotureCaisseDialog(parent, db, session_id, montants, rapport_caisse::resume(db, session_id)) {}

ClotureCaisseDialog::ClotureCaisseDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t session_id, const Montants& montants,
                                         const rapport_caisse::Resume& resume)
    : DialogueTactile(parent, "Fermeture de la caisse", resume.numero),
      attendues_(resume.especes_attendues) {
    aide_ = "caisse-session";
    auto* colonnes = ligne(1);
    auto* resume_ = new wxBoxSizer(wxVERTICAL);
    colonnes->Add(resume_, 1, wxEXPAND | wxRIGHT, FromDIP(24));
    auto* grille = new wxFlexGridSizer(2, FromDIP(wxSize(24, bas_ ? 4 : 8)));
    grille->AddGrowableCol(0);
    const auto rangee = [&](const std::string& libelle, const std::string& valeur, bool fort = false) {
        auto* gauche = new ui::StaticText(corps(), "", fort ? ui::bold(12) : ui::font(12), fort ? C::TEXT : C::TEXT2);
        gauche->SetLabelText(libelle);
        auto* droite = new ui::StaticText(corps(), "", fort ? ui::black(14) : ui::bold(12), C::TEXT, wxALIGN_RIGHT);
        droite->SetLabelText(valeur);
        grille->Add(gauche, 0, wxALIGN_CENTER_VERTICAL);
        grille->Add(droite, 0, wxALIGN_CENTER_VERTICAL | wxALIGN_RIGHT);
        return droite;
    };
    rangee(tr("Tickets"), std::to_string(resume.nombre));
    if (resume.annules > 0) rangee(tr("Tickets annulés"), std::to_string(resume.annules));
    rangee(tr("Ventes TTC"), montants.avec_devise(resume.total_ttc), true);
    for (const auto& mode : resume.par_mode) rangee("   " + tr_libelle(mode.libelle), montants(mode.montant));
    rangee(tr("Fond de caisse"), montants(resume.fond_de_caisse));
    if (resume.ecart_ouverture != 0)
        rangee(tr("Écart à l'ouverture"), (resume.ecart_ouverture > 0 ? "+" : "") + montants(resume.ecart_ouverture));
    if (const double autres = resume.autres_mouvements(); autres != 0)
        rangee(tr("Autres mouvements"), (autres > 0 ? "+" : "") + montants(autres));
    rangee(tr("Espèces attendues"), montants.avec_devise(attendues_), true);
    ecart_ = rangee(tr("Écart"), "—");
    resume_->Add(grille, 0, wxEXPAND | wxBOTTOM, FromDIP(12));
    std::string note = tr("Fermer la session : elle pourra être rouverte.") + "\n" +
                       tr("Clôturer la caisse : définitif, la session ne se consultera plus qu'en lecture seule.");
    if (reglages_pos::lire(db).mode == reglages_pos::RECAP)
        note += "\n" + tr("La facture récapitulative est établie à la clôture, pas à la fermeture.");
    auto* dite = texte(resume_, "", 10, C::INFO_TEXT);
    dite->SetLabelText(note);
    dite->Wrap(FromDIP(380));

    auto* comptage = new wxBoxSizer(wxVERTICAL);
    colonnes->Add(comptage, 0, wxEXPAND);
    texte(comptage, "Espèces comptées dans le tiroir", 10, C::TEXT2);
    poser_pave(comptage, {.vide = a_traduire("non compté"), .change = [this] { montrer_ecart(); }});
    finir({{a_traduire("Annuler"), [this] { abandonner(); }, Genre::SECONDAIRE, 120},
           {a_traduire("Imprimer le X"),
            [this, &db, session_id] {
                try {
                    impression_caisse::imprimer_rapport(this, db, session_id);
                } catch (const std::exception& e) {
                    tactile::dire(this, "X de caisse", tr("Le X de caisse n'a pas pu être imprimé :") + "\n" + e.what());
                }
            },
            Genre::SECONDAIRE, 150},
           {a_traduire("Fermer la session"), [this] { finir_session(true); }, Genre::SECONDAIRE, 180},
           {a_traduire("Clôturer la caisse"), [this] { finir_session(false); }, Genre::PRINCIPAL, 220}});
}

void ClotureCaisseDialog::montrer_ecart() {
    if (!pave()) return;  // it is being made
    const auto compte = pave()->valeur();
    const double ecart = arrondi(compte.value_or(attendues_) - attendues_, 2) + 0.0;
    ecart_->SetForegroundColour(ecart > 0 ? C::SUCCESS_TEXT : ecart < 0 ? C::DANGER_TEXT : C::TEXT);
    ecart_->SetLabelText(compte ? (ecart < 0 ? "" : "+") + affichage::montant(ecart) : "—");
    corps()->Layout();
}

void ClotureCaisseDialog::finir_session(bool pause) {
    if (const auto compte = pave()->valeur())
        if (const std::string doute = tactile::doute_sur_comptage(*compte, attendues_);
            !doute.empty() && !tactile::demander(this, "Espèces comptées", doute))
            return pave()->proposer({});
    pause_ = pause;
    EndModal(wxID_OK);
}
