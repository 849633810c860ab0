/*
 * Asks for the register, the cashier and the cash in the drawer before the till opens. Choosing a
 * register reads its session, which decides the expected amount, the message, whether the pad can
 * be used, and the cashiers listed. Validation goes through the doubts about the amount, then the
 * password and the check of the cashier, and fills the results just before closing. Registers,
 * cashiers and their buttons are matched by index, so each pair of vectors must keep the same
 * order.
 */
#include "ui/caisse/ouverture_caisse_dialog.h"

#include "base/dates.h"
#include "config/produit.h"
#include "db/query_builder.h"
#include "modules/pos_model.h"
#include "services/caisse/sessions_caisse.h"
#include "services/droits/rbac.h"
#include "ui/outils/application.h"
#include "utils/langues.h"

#include <algorithm>

using tactile::Bouton;
using tactile::Genre;
using ui::C;

namespace {

/// His password, hidden; nothing when he gives up.
class MotDePasseDialog : public DialogueTactile {
public:
    MotDePasseDialog(wxWindow* parent, const std::string& login) : DialogueTactile(parent, "Caissier") {
        texte(pile(), "", 12)->SetLabelText(tr("Mot de passe de « {login} » :", {{"login", login}}));
        champ_ = new ui::TextCtrl(corps(), "", wxTE_PASSWORD);
        champ_->SetFont(ui::font(14));
        champ_->SetMinSize(FromDIP(wxSize(380, 46)));
        pile()->Add(champ_, 0, wxEXPAND);
        finir({{a_traduire("Annuler"), [this] { abandonner(); }},
               {a_traduire("Valider"), [this] { valider(); }, Genre::PRINCIPAL}});
        champ_->SetFocus();
    }
    // Giving up returns nothing, while validating an empty field returns an empty string. The
    // password itself is not checked here; the caller does that.
    std::optional<std::string> demander() { return ShowModal() == wxID_OK ? std::optional(champ_->valeur()) : std::nullopt; }

private:
    void valider() override { EndModal(wxID_OK); }

    ui::TextCtrl* champ_;
};

}  // namespace

OuvertureCaisseDialog::OuvertureCaisseDialog(wxWindow* parent, DatabaseWorker& db, std::vector<caissiers::Caisse> caisses,
                                             const Montants& montants)
    : DialogueTactile(parent, "Ouverture de la caisse"),
      db_(db),
      caisses_(std::move(caisses)),
      montants_(montants) {
    aide_ = "journee-caisse";
    auto* colonnes = ligne(1);
    // Returns the sizer with its title label, so that the title over the pad can be greyed along
    // with it. Only the first column goes without a left gap.
    const auto colonne = [&](const char* titre, int proportion) {
        auto* pile = new wxBoxSizer(wxVERTICAL);
        colonnes->Add(pile, proportion, wxEXPAND | wxLEFT, colonnes->IsEmpty() ? 0 : FromDIP(14));
        return std::pair(pile, texte(pile, titre, 10, C::TEXT2));
    };
    const auto zone = [&](wxSizer* dans) {
        auto* zone = new ecran::ZoneDefilante(corps());
        zone->SetMinSize(FromDIP(wxSize(252, 180)));
        zone->SetSizer(new wxBoxSizer(wxVERTICAL));
        dans->Add(zone, 1, wxEXPAND);
        return zone;
    };
    auto* a_gauche = colonne("Caisse", 0).first;
    auto* registres = zone(a_gauche);
    for (std::size_t i = 0; i < caisses_.size(); ++i) {
        boutons_caisses_.push_back(
            new Bouton(registres, "", [this, i] { choisir_caisse(i); }, {.taille = {236, 56}, .fond_blanc = true}));
        boutons_caisses_.back()->dire(caisses_[i].libelle);
        registres->GetSizer()->Add(boutons_caisses_.back(), 0, wxEXPAND | wxBOTTOM, FromDIP(6));
    }
    registres->FitInside();
    // Few registers leave the state right under them.
    a_gauche->GetItem(registres)->SetProportion(0);
    // Each register takes 62: a button of 56 and a gap of 6. Three registers give a height of 186;
    // beyond 4 or 6, depending on bas_, the zone stops growing and the rest is reached by
    // scrolling.
    registres->SetMinSize(FromDIP(wxSize(252, 62 * static_cast<int>(std::min<std::size_t>(caisses_.size(), bas_ ? 4 : 6)))));
    etat_ = texte(a_gauche, "", 11, C::TEXT2);
    etat_->SetMinSize(FromDIP(wxSize(240, 76)));

    zone_ = zone(colonne("Caissier", 0).first);
    const auto [droite, libelle] = colonne("Fond de caisse (espèces dans le tiroir)", 1);
    fond_libelle_ = libelle;
    poser_pave(droite);
    // finir() gives back the buttons, and the last one is kept because its label changes with the
    // session.
    ouvrir_ = finir({{a_traduire("Annuler"), [this] { abandonner(); }},
                     {a_traduire("Ouvrir la caisse"), [this] { valider(); }, Genre::PRINCIPAL}})
                  .back();
    // Who comes back to his till finds it chosen.
    const auto place = std::ranges::find_if(caisses_, [&](const caissiers::Caisse& c) {
        const auto session = pos_model::session_active(db_, c.id);
        return session && !sessions_caisse::est_automatique(*session) &&
               session->texte("caissier_login") == rbac().current_login();
    });
    // Must come last, as choisir_caisse() uses the state label, the cashier zone, the pad and the
    // opening button. Falling back to index 0 relies on there being at least one register.
    choisir_caisse(place == caisses_.end() ? 0 : static_cast<std::size_t>(place - caisses_.begin()));
}

void OuvertureCaisseDialog::choisir_caisse(std::size_t i) {
    caisse_ = i;
    for (std::size_t b = 0; b < boutons_caisses_.size(); ++b) boutons_caisses_[b]->choisir(b == i);
    const auto session = pos_model::session_active(db_, caisse().id);
    // An open session whose float was not counted still needs a count, so it is not treated as a
    // plain resumption.
    const bool ouverte = session && session->texte("statut") == sessions_caisse::OUVERTE,
               a_compter = ouverte && !sessions_caisse::fond_compte(*session);
    reprise_ = session && !a_compter && !sessions_caisse::est_automatique(*session);
    // A resumed session expects 0, which keeps valider() from finding a shortfall. An uncounted
    // open session expects its own current balance, and any other case the balance carried over
    // for the register.
    reporte_ = reprise_    ? 0
               : a_compter ? sessions_caisse::solde(db_, session->entier("id"))
                           : sessions_caisse::solde_reporte(db_, caisse().id);
    if (reprise_) {
        // The first ten characters are the day, compared with today to add a reminder when the
        // session was left open or paused since another day.
        const std::string jour = session->texte("date_ouverture").substr(0, 10);
        etat_->SetLabelText(
            tr("Session {numero} {etat}, tenue par {caissier} : elle sera reprise.",
               {{"numero", (*session)["numero"]},
                {"etat", ouverte ? tr("ouverte") : tr("en pause")},
                {"caissier", (*session)["caissier_login"]}}) +
            (jour == aujourdhui() ? "" : " " + tr("Elle date du {date} : pensez à la fermer.", {{"date", fmt_date(jour)}})));
        pave()->proposer({});
    } else if (a_compter) {
        etat_->SetLabelText(tr("Session {numero} ouverte par {caissier}, sans compter le tiroir : comptez ce qu'il contient.",
                               {{"numero", (*session)["numero"]}, {"caissier", (*session)["caissier_login"]}}));
        // A negative balance is proposed as 0, since a drawer cannot hold less than nothing;
        // reporte_ itself keeps its sign.
        pave()->proposer(std::max(0.0, reporte_));
    } else if (session && session->reel("solde_theorique_fermeture") != session->reel("solde_ouverture")) {
        // Only an automatic session can get here, the others being resumed or counted above. Its
        // theoretical closing balance differs from its opening one, so cash has moved in the
        // meantime.
        etat_->SetLabelText(
            tr("Des espèces sont entrées ou sorties pendant que la caisse était fermée : comptez ce que contient le tiroir."));
        pave()->proposer(std::max(0.0, reporte_));
    } else {
        etat_->SetLabelText(
            pos_model::derniere_cloturee(db_, caisse().id)
                ? tr("Solde reporté de la dernière clôture : {montant}.", {{"montant", montants_.avec_devise(reporte_)}})
                : tr("Première session de cette caisse."));
        pave()->proposer(std::max(0.0, reporte_));
    }
    etat_->Wrap(FromDIP(240));
    ouvrir_->SetLabel(ouverte || reprise_ ? "Reprendre la session" : "Ouvrir la caisse");
    pave()->Enable(!reprise_);
    fond_libelle_->Enable(!reprise_);
    // The possible cashiers depend on the register, so they are listed again at each change.
    lister_caissiers();
}

void OuvertureCaisseDialog::lister_caissiers() {
    possibles_ = caissiers::possibles(db_, caisse().id);
    // The old buttons hold indexes into the previous possibles_, so they go before new ones are
    // made.
    for (auto* bouton : boutons_caissiers_) ui::detruire(bouton);
    boutons_caissiers_.clear();
    // The pointer is cleared as the label is destroyed, so the next listing does not destroy it a
    // second time.
    if (conseil_) ui::detruire(std::exchange(conseil_, nullptr));
    auto* pile = zone_->GetSizer();
    pile->Clear();
    for (std::size_t i = 0; i < possibles_.size(); ++i) {
        const auto& [id, login, nom] = possibles_[i];
        auto* bouton = new Bouton(zone_, "", [this, i] { choisir_caissier(i); }, {.taille = {-1, 56}, .fond_blanc = true});
        bouton->dire(nom == login ? nom : nom + " (" + login + ")");
        pile->Add(bouton, 0, wxEXPAND | wxBOTTOM, FromDIP(6));
        boutons_caissiers_.push_back(bouton);
    }
    if (possibles_.size() == 1 && rbac().is_admin() && !produit::est_caldor()) {
        conseil_ = new ui::StaticText(zone_, "Quelqu'un d'autre vend ? Créez son compte dans Fichier ▸ Autorisations.",
                                      ui::font(10), C::TEXT2);
        conseil_->Wrap(FromDIP(236));
        pile->Add(conseil_);
    }
    zone_->FitInside();
    zone_->Layout();
    // The cashier is found again by login, because his index may differ from one register to the
    // next. If he cannot hold this one, the first in the list is chosen.
    const auto avant = std::ranges::find(possibles_, choisi_, &caissiers::Utilisateur::login);
    choisir_caissier(avant == possibles_.end() ? 0 : static_cast<std::size_t>(avant - possibles_.begin()));
}

void OuvertureCaisseDialog::choisir_caissier(std::size_t i) {
    // With no possible cashier, index 0 is out of range and the login becomes empty.
    choisi_ = i < possibles_.size() ? possibles_[i].login : "";
    for (std::size_t b = 0; b < boutons_caissiers_.size(); ++b) boutons_caissiers_[b]->choisir(b == i);
}

void OuvertureCaisseDialog::valider() {
    // Asks only about an amount above the expected one that doute_sur_comptage() finds doubtful. A
    // refusal chooses the same register again, which reads its session afresh and puts the
    // proposed amount back.
    if (const double fond = pave()->valeur().value_or(0); !reprise_ && fond > reporte_)
        if (const std::string doute = tactile::doute_sur_comptage(fond, reporte_, true);
            !doute.empty() && !tactile::demander(this, "Fond de caisse", doute))
            return choisir_caisse(caisse_);
    // An empty pad counts as 0, so the whole expected amount is then missing. With 150 expected
    // and 120.50 typed, 29.50 is missing and must be confirmed; less than 0.01 is taken as
    // rounding.
    if (const double manque = reporte_ - (reprise_ ? 0 : pave()->valeur().value_or(0));
        manque >= 0.01 &&
        !tactile::demander(this, "Écart à l'ouverture",
                           tr("Le tiroir devrait contenir {reporte} : il manque {manque}.\n\nOuvrir quand même ? L'écart sera "
                              "inscrit dans la session et au journal de caisse.",
                              {{"reporte", montants_.avec_devise(reporte_)}, {"manque", montants_.avec_devise(manque)}})))
        return;
    std::string mot_de_passe;
    if (caissiers::mot_de_passe_requis(db_, choisi_)) {
        const auto saisi = MotDePasseDialog(this, choisi_).demander();
        // Giving up on the password comes back to this dialog with the choices intact.
        if (!saisi) return;
        mot_de_passe = *saisi;
    }
    try {
        caissier_ = caissiers::verifier(db_, caisse().id, choisi_, mot_de_passe);
    } catch (const ErreurMetier& e) {
        // The hint about a forgotten password is added only if one was typed and the error code is
        // SAISIE; other refusals show their message alone.
        const bool oublie = !mot_de_passe.empty() && std::string_view(e.code()) == "SAISIE";
        tactile::dire(
            this, "Caissier",
            e.what() + (oublie ? "\n\n" + tr(produit::est_caldor()
                                                 ? "Oublié ? L'administrateur en donne un autre : Utilisateurs et droits."
                                                 : "Oublié ? L'administrateur en donne un autre : Fichier ▸ Autorisations.")
                               : ""));
        return;
    }
    // Set once every check has passed. Nothing means a resumed session, whereas an empty pad on
    // any other opening means a count of 0.
    fond_ = reprise_ ? std::nullopt : std::optional(pave()->valeur().value_or(0));
    EndModal(wxID_OK);
}
