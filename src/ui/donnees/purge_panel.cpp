/*
 * Empties stocks, orders and, on request, invoices, and trims the audit journal. The panel shows
 * the current counts, read through two separate requests, and refreshes them after a purge. The
 * purge of documents passes a chain of barriers, namely two questions, a backup, a code to copy
 * and a check for other stations, and one refusal ends it. The journal has a lighter path: a count
 * up to a date, one question, then the deletion. The step that demands a backup is a free
 * function, so it can serve outside the panel.
 */
#include "ui/donnees/purge_panel.h"

#include "base/dates.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "services/donnees/copie_base.h"
#include "services/donnees/purge_service.h"
#include "services/donnees/sauvegarde_service.h"
#include "ui/outils/enregistrer_sous.h"
#include "ui/outils/patienter.h"
#include "utils/affichage.h"
#include "utils/langues.h"

#include <random>

using ui::C;

namespace {

// The order is that of the entries in the list, and the index selected there is used directly on
// this table. 0 stands for no limit in time. A row added or moved also shifts the default, which
// the constructor gives as a number.
constexpr std::pair<const char*, int> RETENTIONS[] = {{a_traduire("30 derniers jours"), 30},
                                                      {a_traduire("90 derniers jours"), 90},
                                                      {a_traduire("180 derniers jours"), 180},
                                                      {a_traduire("365 derniers jours"), 365},
                                                      {a_traduire("tout purger"), 0}};

// The title and first text go to the first box; the second text goes to another, with a title
// common to both kinds of purge.
struct Questions {
    const char *titre, *premiere, *seconde;
};
// Shown for purger(false). The text promises that invoices stay, so it must follow any change to
// what the service deletes.
constexpr Questions STOCKS = {
    a_traduire("Confirmer la purge des stocks et mouvements"),
    a_traduire(
        "Remettre tous les stocks à zéro (disponible, réservée, commandée, à terme) et supprimer définitivement :\n\n"
        "  • Tout l'historique des mouvements de stock\n"
        "  • Tous les bons de commande client et leurs lignes\n"
        "  • Tous les bons de commande fournisseur et leurs lignes\n\n"
        "Les factures de vente et d'achat sont conservées, ainsi que les articles, clients, fournisseurs et les autres types "
        "de documents (devis, bons de livraison...).\n\nAction irréversible."),
    a_traduire("Deuxième confirmation.\n\nVous êtes sur le point d'effacer DÉFINITIVEMENT tous les stocks, tout l'historique des "
               "mouvements de stock, ainsi que tous les bons de commande client et fournisseur. Les factures d'achat et de vente "
               "seront conservées.\n\nVoulez-vous vraiment continuer ?")};
// Shown for purger(true), where the invoices and the payments assigned to them go too.
constexpr Questions FACTURES = {
    a_traduire("Confirmer la purge des stocks et factures"),
    a_traduire("Remettre tous les stocks à zéro (disponible, réservée, commandée, à terme) et supprimer définitivement :\n\n"
               "  • Tout l'historique des mouvements de stock\n"
               "  • Tous les bons de commande client et leurs lignes\n"
               "  • Tous les bons de commande fournisseur et leurs lignes\n"
               "  • Toutes les factures de vente et leurs lignes\n"
               "  • Toutes les factures d'achat et leurs lignes\n"
               "  • Les affectations de règlements liées à ces factures : les montants redeviennent disponibles\n\n"
               "Les articles, clients, fournisseurs, devis et bons de livraison ne sont pas touchés.\n\nAction irréversible."),
    a_traduire(
        "Deuxième confirmation.\n\nVous êtes sur le point d'effacer DÉFINITIVEMENT tous les stocks, tout l'historique des "
        "mouvements de stock, tous les bons de commande client et fournisseur, ainsi que toutes les factures d'achat et de "
        "vente existantes.\n\nVoulez-vous vraiment continuer ?")};

std::string nouveau_code() {
    constexpr std::string_view SIGNES = "ABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789";
    std::random_device hasard;
    // Both bounds are included, hence the -1: 36 signs give ranks 0 to 35, and a rank of 36 would
    // read past the end.
    std::uniform_int_distribution<std::size_t> rang(0, SIGNES.size() - 1);
    std::string code;
    while (code.size() < 8) code += SIGNES[rang(hasard)];
    return code;
}

// A new code is drawn at each call, so one seen earlier is of no use. There is a single try: a
// wrong entry gets a message and returns false, like a cancel.
bool confirmer_par_code(wxWindow* parent) {
    const std::string code = nouveau_code();
    ui::Dialog fenetre(parent, "Confirmation par code", wxDEFAULT_DIALOG_STYLE);
    fenetre.SetBackgroundColour(C::CARD);
    auto* corps = new ui::Panel(&fenetre);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    const int marge = ui::a_l_echelle(fenetre, ui::MARGE);
    pile->Add(new ui::StaticText(corps,
                                 "Pour valider définitivement cette opération irréversible,\nsaisissez exactement le code "
                                 "suivant :"),
              0, wxBOTTOM, marge);
    auto* montre = new ui::StaticText(corps, "", ui::bold(20), C::ACCENT);
    montre->SetLabelText(code);
    pile->Add(montre, 0, wxALIGN_CENTRE_HORIZONTAL | wxBOTTOM, marge);
    auto* saisi = new ui::TextCtrl(corps);
    pile->Add(saisi, 0, wxEXPAND);
    corps->SetSizer(pile);
    auto* valider = new ui::Button(&fenetre, "Valider", {.habit = ui::Habit::DANGER, .id = wxID_OK});
    fenetre.composer(nullptr, corps, {new ui::Button(&fenetre, "Annuler", {.id = wxID_CANCEL}), valider});
    // Enter in the field then submits the code, without a trip to the button.
    valider->SetDefault();
    fenetre.CentreOnParent();
    saisi->SetFocus();
    if (fenetre.ShowModal() != wxID_OK) return false;
    // The entry goes through rogner, so that blanks around a pasted code don't matter; what is
    // left must match sign for sign.
    if (rogner(saisi->valeur()) == code) return true;
    ui::messageBox("Code incorrect. Opération annulée.", "Confirmation invalide", wxOK | wxICON_ERROR, parent);
    return false;
}

}  // namespace

// True means that the copy ended without an exception. A base that can't be copied, a cancelled
// dialog and a failed copy all return false, and the caller must then give up its operation.
bool exiger_sauvegarde(wxWindow* parent, DatabaseWorker& db) {
    // Asked before any dialog on the destination: a non-empty reason means that this base can't be
    // copied from here.
    if (!copie_base::motif_refus(&db).empty()) {
        ui::messageBox(
            "Impossible de localiser le fichier de base de données :\nla sauvegarde obligatoire ne peut pas être "
            "effectuée.\n\nOpération annulée.",
            "Sauvegarde impossible", wxOK | wxICON_ERROR, parent);
        return false;
    }
    ui::messageBox(
        "Une sauvegarde de la base de données est obligatoire avant de poursuivre cette opération irréversible.\n\n"
        "Choisissez l'emplacement du fichier de sauvegarde dans la boîte de dialogue suivante.",
        "Sauvegarde obligatoire", wxOK | wxICON_INFORMATION, parent);
    const auto vers =
        enregistrer_sous(parent, "Emplacement de la sauvegarde obligatoire",
                         sauvegarde_service::nom_de_copie(db) + "_avant_purge" + (db.est_firebird() ? ".fbk" : ".db"),
                         db.est_firebird() ? tr("Sauvegarde Firebird") + " (*.fbk)|*.fbk" : tr("Base SQLite") + " (*.db)|*.db");
    if (!vers) return false;
    try {
        // The copy runs inside patienter, and an error in it has to come out as an exception: that
        // is what the catch below turns into a refusal.
        ui::patienter(parent, "Sauvegarde", [&](const ui::Avancement& avancer) {
            avancer(-1, tr("Sauvegarde en cours…"));
            copie_base::copier({db.moteur(), db.conn_params()}, *vers);
        });
    } catch (const std::exception& e) {
        ui::messageBox(tr("La sauvegarde a échoué, opération annulée :\n{exc}", {{"exc", e.what()}}), "Erreur",
                       wxOK | wxICON_ERROR, parent);
        return false;
    }
    ui::messageBox(tr("Sauvegarde effectuée avec succès :\n{dest}", {{"dest", fichiers::en_texte(*vers)}}), "Sauvegarde réussie",
                   wxOK | wxICON_INFORMATION, parent);
    return true;
}

PurgePanel::PurgePanel(wxWindow* parent, Contexte contexte) : PanneauDonnees(parent, std::move(contexte)) {
    const auto titre = [this](std::string_view texte) { ajouter(new ui::StaticText(this, texte, ui::bold(12), C::TEXT), 6); };
    // Returns the label, so that the same helper makes the fixed paragraphs and the two whose text
    // changes later.
    const auto texte = [this](std::string_view t) {
        auto* ligne = new ui::StaticText(this, t, ui::font(10), C::TEXT2);
        ligne->Wrap(FromDIP(820));
        ajouter(ligne, 12);
        return ligne;
    };
    titre("Purge des stocks et documents commerciaux");
    texte(
        "Remet toutes les quantités en stock à zéro (disponible, réservée, commandée, à terme) et efface l'historique des "
        "mouvements ainsi que tous les bons de commande client et fournisseur (et leurs lignes). En option, supprime également "
        "toutes les factures d'achat et de vente existantes (ainsi que leurs lignes). À utiliser uniquement si les stocks ou les "
        "documents sont dans un état incohérent.\n\nLes articles, clients, fournisseurs et les autres types de documents (devis, "
        "bons de livraison...) ne sont jamais touchés.");
    // Empty until actualiser fills it; the constructor reads nothing from the base.
    documents_ = texte("");
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    const auto poser = [&](std::string_view libelle, ui::Action action, ui::Habit habit) {
        rangee->Add(new ui::Button(this, libelle, {.action = std::move(action), .habit = habit}), 0, wxRIGHT, FromDIP(12));
    };
    // The two red buttons share one path and differ only in the flag, which decides whether
    // invoices are included.
    poser("Purger uniquement les stocks et mouvements", [this] { purger(false); }, ui::Habit::DANGER);
    poser("Purger les stocks et les factures", [this] { purger(true); }, ui::Habit::DANGER);
    poser("Actualiser", [this] { actualiser(); }, ui::Habit::SECONDAIRE);
    pile_->Add(rangee, 0, wxBOTTOM, FromDIP(24));
    ajouter(new ui::Divider(this), ui::MARGE);

    titre("Journal d'audit");
    texte(
        "Trace des créations, modifications et suppressions sur les pièces, règlements, dépenses, bulletins de paie, comptes et "
        "droits. Purger supprime définitivement les entrées les plus anciennes.");
    journal_ = texte("");
    auto* choix = new wxBoxSizer(wxHORIZONTAL);
    choix->Add(new ui::StaticText(this, "Conserver les"), 0, wxALIGN_CENTRE_VERTICAL | wxRIGHT, FromDIP(ui::ECART));
    retention_ = new ui::Choice(this);
    for (const auto& [libelle, jours] : RETENTIONS) retention_->ajouter(libelle);
    // Index 3 in RETENTIONS is 365 days, the same length that purger_journal takes when nothing is
    // selected.
    retention_->SetSelection(3);
    choix->Add(retention_, 0, wxALIGN_CENTRE_VERTICAL | wxRIGHT, FromDIP(12));
    // Kept in a member because actualiser turns it off and on with the state of the journal.
    purger_journal_ =
        new ui::Button(this, "Purger le journal d'audit", {.action = [this] { purger_journal(); }, .habit = ui::Habit::DANGER});
    choix->Add(purger_journal_, 0, wxALIGN_CENTRE_VERTICAL);
    pile_->Add(choix);
}

void PurgePanel::actualiser() {
    // Hides the dire of the base class, which writes to a single status line that this panel
    // doesn't create. This one takes the label to fill.
    const auto dire = [this](ui::StaticText* ou, const std::string& texte) {
        ou->SetLabelText(texte);
        // The text of the counts is long, so it is wrapped to the present width less a margin on
        // each side: 900 pixels with margins of 20 leave 860.
        if (ou == documents_) ou->Wrap(GetClientSize().x - 2 * FromDIP(ui::MARGE));
        Layout();
    };
    dire(documents_, tr("Lecture…"));
    dire(journal_, tr("Lecture…"));
    // Off until the journal has been read. If that read fails it stays off, since the error branch
    // doesn't enable it.
    purger_journal_->Disable();
    // The callbacks capture by value, which gives each its own copy of the local `dire`; a
    // reference to it would dangle once this method had returned.
    compte_.demander(
        db_, purge_service::compter,
        [=, this](const purge_service::Comptes& n) {
            dire(documents_,
                 tr("{mouvements} mouvement(s) de stock · {commandes_cli} bon(s) de commande client · {commandes_fou} "
                    "bon(s) de commande fournisseur · {factures_vente} facture(s) de vente · {factures_achat} "
                    "facture(s) d'achat",
                    {{"mouvements", affichage::entier(n.mouvements)},
                     {"commandes_cli", affichage::entier(n.commandes_cli)},
                     {"commandes_fou", affichage::entier(n.commandes_fou)},
                     {"factures_vente", affichage::entier(n.factures_vente)},
                     {"factures_achat", affichage::entier(n.factures_achat)}}));
        },
        [=, this](const std::string& exc) { dire(documents_, tr("Erreur : {exc}", {{"exc", exc}})); });
    // A request of its own: an error on the journal leaves the counts of documents on screen, and
    // the other way round.
    journal_lu_.demander(
        db_, purge_service::journal,
        [=, this](const auto& journal) {
            purger_journal_->Enable(journal.lignes > 0);
            // The date is added only when there is an oldest entry; otherwise the line stops after
            // the total.
            dire(journal_, tr("{total} entrée(s)", {{"total", journal.lignes}}) +
                               (journal.plus_ancienne.empty()
                                    ? ""
                                    : " — " + tr("la plus ancienne du {date}", {{"date", fmt_date(journal.plus_ancienne)}})));
        },
        [=, this](const std::string& exc) { dire(journal_, tr("Indisponible ({exc})", {{"exc", exc}})); });
}

void PurgePanel::purger(bool factures) {
    // Asked at the start to spare the user the whole chain of questions when other stations are at
    // work.
    if (!est_seul("Purge")) return;
    const Questions& questions = factures ? FACTURES : STOCKS;
    constexpr long OUI_NON = wxYES_NO | wxNO_DEFAULT | wxICON_WARNING;
    // The order counts, as || stops at the first refusal: no backup is asked for before both
    // questions have a yes, and no code before the backup is done. est_seul comes last so that its
    // answer is as fresh as possible when the purge starts.
    if (boite(questions.premiere, questions.titre, OUI_NON) != wxYES ||
        boite(questions.seconde, "Confirmation finale", OUI_NON) != wxYES || !exiger_sauvegarde(this, db_) ||
        !confirmer_par_code(this) || !est_seul("Purge"))  // somebody may have come meanwhile
        return;
    // Declared outside the try because the report after it needs the figures.
    purge_service::Bilan bilan;
    try {
        ui::patienter(this, "Purge", [&](const ui::Avancement& avancer) {
            avancer(-1, tr("Purge en cours…"));
            bilan = purge_service::purger(db_, factures);
        });
    } catch (const std::exception& e) {
        // Leaves before the report and the refresh, so the message of success can't follow a
        // failure.
        boite(tr("Erreur lors de la purge :\n{exc}", {{"exc", e.what()}}), "Erreur", wxOK | wxICON_ERROR);
        return;
    }
    std::vector<std::string> lignes = {
        tr("Purge effectuée avec succès :"), "", "  • " + tr("Stocks remis à zéro (disponible, réservée, commandée, à terme)"),
        "  • " + tr("{mouvements} mouvement(s) de stock supprimé(s)", {{"mouvements", bilan.mouvements}}),
        "  • " + tr("{commandes} bon(s) de commande client/fournisseur supprimé(s)", {{"commandes", bilan.commandes}})};
    // The report follows the flag: with invoices it gives the numbers removed, without them it
    // says that they were kept.
    if (factures) {
        lignes.push_back("  • " + tr("{factures} facture(s) d'achat/vente supprimée(s)", {{"factures", bilan.factures}}));
        lignes.push_back("  • " +
                         tr("{affectations} affectation(s) de règlement supprimée(s)", {{"affectations", bilan.affectations}}));
    } else {
        lignes.push_back("  • " + tr("Factures d'achat et de vente conservées"));
    }
    boite(joindre(lignes, "\n"), "Succès", wxOK | wxICON_INFORMATION);
    actualiser();
}

void PurgePanel::purger_journal() {
    constexpr const char* TITRE = "Journal d'audit";
    // A negative index means that nothing is selected, and must not reach the table. Index 1 gives
    // 90 days.
    const int choisie = retention_->GetSelection(), jours = choisie < 0 ? 365 : RETENTIONS[choisie].second;
    // With 30 days on 2025-03-31 the limit is 2025-03-01. With 0 no date is computed, and the
    // question below speaks of all the entries.
    const std::string limite = jours ? Date::aujourdhui().plus_jours(-jours).texte() : "";
    try {
        // The count and the deletion take the same `limite`, so the question announces what the
        // purge is about to remove. A count of zero stops here.
        const std::int64_t cible = purge_service::compter_journal(db_, limite);
        if (!cible) return void(boite("Aucune entrée à purger pour cette période.", TITRE, wxOK | wxICON_INFORMATION));
        const std::string question =
            jours
                ? tr("Supprimer les {cible} entrée(s) du journal antérieures au {limite} ?\n\nCette opération est irréversible.",
                     {{"cible", cible}, {"limite", fmt_date(limite)}})
                : tr("Supprimer TOUTES les {cible} entrées du journal d'audit ?\n\nCette opération est irréversible.",
                     {{"cible", cible}});
        if (boite(question, "Purger le journal d'audit", wxYES_NO | wxNO_DEFAULT | wxICON_WARNING) != wxYES) return;
        const std::int64_t n = purge_service::purger_journal(db_, limite);
        // Shows the number that the deletion returned, not the earlier count, as the journal may
        // have changed while the question was open.
        boite(tr("{cible} entrée(s) supprimée(s).", {{"cible", n}}), TITRE, wxOK | wxICON_INFORMATION);
    } catch (const std::exception& e) {
        boite(tr("Purge impossible : {exc}", {{"exc", e.what()}}), "Erreur", wxOK | wxICON_ERROR);
    }
    // Reached after a success and after an error alike; an empty period or a refusal has already
    // returned, with nothing to refresh.
    actualiser();
}
