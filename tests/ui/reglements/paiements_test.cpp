// The windows of money: what one types in them reaches the base once, whole.

#include "aide/base_de_test.h"
#include "aide/courriel_de_test.h"
#include "aide_ui/interface.h"
#include "base/dates.h"
#include "base/textes.h"
#include "db/query_builder.h"
#include "modules/reglements_model.h"
#include "modules/societe_model.h"
#include "services/documents/documents_recus.h"
#include "services/reglements/reglements_service.h"
#include "services/societe/numerotation.h"
#include "ui/outils/fiche_champs.h"
#include "ui/outils/refus.h"
#include "ui/outils/searchable_combo_box.h"
#include "ui/reglements/affecter_solde_dialog.h"
#include "ui/reglements/envoi_dialog.h"
#include "ui/reglements/fiche_depense.h"
#include "ui/reglements/fiche_paiement.h"
#include "ui/reglements/liste_factures.h"
#include "ui/reglements/reglement_fournisseur_dialog.h"
#include "ui/reglements/regler_facture_dialog.h"
#include "ui/reglements/saisie_reglement.h"
#include "ui/reglements/transfert_dialog.h"
#include "utils/affichage.h"

using testing::HasSubstr;

namespace {

// Gives the tests champ, through which they fill and read a field by its column name. The
// inherited constructors take either a starting choice or the key of a payment to reopen.
class Paiement : public FichePaiement {
public:
    using FichePaiement::champ, FichePaiement::FichePaiement;
};
class Depense : public FicheDepense {
public:
    using FicheDepense::champ, FicheDepense::FicheDepense;
};

// Each test starts from its own SQLite base with one customer, one supplier and money in the till.
// A test gives dans_la_modale what to do in a window before the call that opens it, because that
// call returns only when the window is closed. Boxes opened from within are prepared the same way,
// one level deeper.
class FenetresDeReglement : public TestInterface {
protected:
    FenetresDeReglement() {
        binta = db.insert("clients", {{"code", "BINTA"}, {"raison_sociale", "Binta"}, {"email", "binta@exemple.ga"}});
        gros = db.insert("fournisseurs", {{"code", "GROS"}, {"raison_sociale", "Le grossiste"}});
        garnir_la_caisse(db);
    }
    // Writes a validated and wholly unpaid invoice straight into the table, without going through
    // the services. With vente false the type, the direction and the third party change together,
    // so the row stays coherent as a purchase from the supplier.
    void facture(const char* numero, double montant, const char* jour = "2026-03-01", bool vente = true) {
        db.insert("entetes_documents", {{"numero", numero},
                                        {"type_document", vente ? "FACTURE_VENTE" : "FACTURE_ACHAT"},
                                        {"sens", vente ? "VENTE" : "ACHAT"},
                                        {"statut", "VALIDE"},
                                        {"date_document", jour},
                                        {"tiers_type", vente ? "CLIENT" : "FOURNISSEUR"},
                                        {"tiers_id", vente ? binta : gros},
                                        {"tiers_nom", vente ? "Binta" : "Le grossiste"},
                                        {"total_ttc", montant},
                                        {"montant_restant", montant}});
    }
    // Gives the amount as text, so the tests compare it with "0" or "1000" and can join two
    // invoices: "00" means that both are settled.
    std::string restant(const char* numero) {
        return db.fetch_scalar("SELECT montant_restant FROM entetes_documents WHERE numero = ?", {numero}).texte();
    }
    /// As the user does, by a few letters.
    static void choisir_le_tiers(wxWindow& fenetre, const char* lettres) {
        auto* tiers = premier<SearchableComboBox>(fenetre);
        // The keys go to whatever has the focus, so the field must have it before the first
        // letter.
        tiers->champ()->SetFocus();
        for (const char* c = lettres; *c; ++c) taper(*c);
        // The letters arrive as plain keys, in lower case: "BINT" is awaited as "bint". Leaving
        // the field earlier could cut the search short.
        attendre([&] { return tiers->valeur() == minuscules(lettres); });
        taper(WXK_TAB);
        // Leaving the field completes the name, and a value longer than what was typed is the sign
        // of it: "bint" has 4 letters, "Binta" has 5. The letters given must therefore be fewer
        // than those of the completed name, or the wait would not end.
        attendre([&] { return tiers->valeur().size() > std::strlen(lettres); });
    }
    // The payment with the highest id. With no payment at all it gives an empty row, which the
    // tests read as "nothing was recorded".
    Row dernier() { return db.table("reglements").order_by("id", "DESC").first().value_or(Row()); }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    // Refers to what base holds, so it must stay declared after it: members are built in the order
    // of their declaration. The body of the constructor, which inserts through db, runs after
    // both.
    BaseEcrite& db = *base;
    Value binta, gros;
};

}  // namespace

TEST_F(FenetresDeReglement, une_facture_se_regle_en_une_touche) {
    facture("F1", 1192.5);
    dans_la_modale([](wxDialog& fenetre) { presser(fenetre, "✓  Valider le règlement"); });
    // Opening and validating is enough: the window proposes the whole 1192.5, and the number
    // returned is that of the payment just recorded.
    const std::string numero = regler_facture(nullptr, db, "F1");
    EXPECT_EQ(numero, dernier().texte("numero"));
    EXPECT_EQ(restant("F1"), "0");

    // From here on the user may list documents and nothing more. Paying F2 must open a refusal
    // instead of the payment window, and give back an empty number.
    connecter("issa", {{"entetes_documents", {"LIST"}}});
    facture("F2", 10);
    std::string titre;
    dans_la_modale([&](wxDialog& refus) {
        titre = ui::source(&refus);
        refus.EndModal(wxID_OK);
    });
    EXPECT_EQ(regler_facture(nullptr, db, "F2"), "");
    EXPECT_EQ(titre, "Accès refusé");
}

TEST_F(FenetresDeReglement, qui_paie_une_marchandise_deja_recue_le_sait_avant) {
    db.insert("articles", {{"code", "RIZ"}, {"designation", "Riz"}, {"suivi_stock", 1}});
    // Records 10 units of RIZ at 500 from the supplier under the type of document asked for,
    // validated or left as a draft, and gives its number.
    const auto arrivage = [&](const char* type, bool valider) {
        return documents_recus::enregistrer(db,
                                            {.type_document = type,
                                             .entete = {{"tiers_code", "GROS"}},
                                             .lignes = {{{{"article_code", "RIZ"}, {"quantite", 10}, {"prix_unitaire_ht", 500}}}},
                                             .valider = valider,
                                             .accord = {.provenances = {{"", false}}}})
            .document.entete.texte("numero");
    };
    arrivage("BON_RECEPTION", true);
    std::string titre;
    dans_la_modale([&](wxDialog& fenetre) {
        // Prepared before the button is pressed, since the question opens during that press.
        // Answering No pays nothing and leaves the payment window open, hence the EndModal that
        // follows.
        dans_la_modale([&](wxDialog& question) {
            titre = ui::source(&question);
            question.EndModal(wxID_NO);
        });
        presser(fenetre, "✓  Valider le règlement");
        fenetre.EndModal(wxID_CANCEL);
    });
    // The argument is worked out before the call, so the draft invoice exists when the window
    // opens. It bears the same 10 units as the receipt already validated, which is what the
    // question is about.
    EXPECT_EQ(regler_facture(nullptr, db, arrivage("FACTURE_ACHAT", false)), "");
    EXPECT_EQ(titre, "Marchandise déjà passée");
}

TEST_F(FenetresDeReglement, ce_qui_est_refuse_se_lit_sans_defiler) {
    facture("F1", 500);
    bool lu = false;
    dans_la_modale([&](wxDialog& fenetre) {
        const char* valider = "✓  Valider le règlement";
        // Settles the 500 through the service while the window still shows them as due, so what
        // the window proposes is out of date when the button is pressed.
        reglements_service::regler(db, reglements_service::ENCAISSEMENT,
                                   {.tiers_code = "BINTA", .montant = 500, .mode_code = "ESP", .facture_numero = "F1"});
        presser(fenetre, valider);  // paid at another desk meanwhile: nothing is left
        presser(fenetre, valider);
        // The refusal is looked for beside the entry panel. Its bottom edge must be higher on the
        // screen than the top of the button; if the text is not found, lu stays false and the test
        // fails as well.
        for (wxWindow* texte : premier<SaisieReglement>(fenetre)->GetParent()->GetChildren())
            if (texte->GetLabel().Contains(en_wx("⚠ Le montant doit être supérieur à 0.")))
                lu = texte->GetScreenRect().GetBottom() < nommes(fenetre, valider).at(0)->GetScreenRect().GetTop();
        fenetre.EndModal(wxID_CANCEL);
    });
    EXPECT_EQ(regler_facture(nullptr, db, "F1"), "");
    EXPECT_TRUE(lu);
    // The one payment is the one made by the service: neither press added another.
    EXPECT_EQ(db.table("reglements").count(), 1);
}

// Follows one payment of 1500 through its life: received without an invoice, shared with F1 for
// 1000, then cancelled so that F1 is due again.
TEST_F(FenetresDeReglement, un_paiement_recu_garde_son_solde_et_se_partage) {
    Paiement fiche(nullptr, db, {.sens = reglements_model::SENS_ENTREE});
    dans_la_modale([&](wxDialog&) {
        choisir_le_tiers(fiche, "BINT");
        fiche.champ("montant").mettre(1500);
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(fiche.montrer(), IssueFiche::CREEE);
    EXPECT_EQ(dernier().texte("tiers_nom"), "Binta");
    // No invoice was settled, so the whole 1500 remains available.
    EXPECT_EQ(dernier().reel("montant_disponible"), 1500);
    EXPECT_EQ(dernier().texte("numero").substr(0, 4), "RGL-");

    facture("F1", 1000);
    // Built from the same row as partage, while the 1500 are still whole, but shown after partage
    // has used 1000 of them. It plays the station whose list is out of date.
    AffecterSoldeDialog trop_tard(nullptr, db, dernier());
    AffecterSoldeDialog partage(nullptr, db, dernier());
    dans_la_modale([](wxDialog& fenetre) {
        premier<ListeFactures>(fenetre)->CheckItem(0, true);
        // Lets the window handle the tick before the button is pressed, so that the share is
        // worked out with F1 in it.
        laisser_faire();
        presser(fenetre, "✓  Affecter");
    });
    EXPECT_EQ(partage.ShowModal(), wxID_OK);
    EXPECT_EQ(restant("F1"), "0");
    // 1500 less the 1000 given to F1.
    EXPECT_EQ(dernier().reel("montant_disponible"), 500);
    // F1 was settled through the other window, so this press must apply nothing and leave an empty
    // list. The window stays open after it and has to be closed by hand.
    dans_la_modale([](wxDialog& fenetre) {
        presser(fenetre, "✓  Affecter");
        EXPECT_EQ(premier<ListeFactures>(fenetre)->GetItemCount(), 0) << "what another station left";
        fenetre.EndModal(wxID_CANCEL);
    });
    trop_tard.ShowModal();

    // Once it settles something it no longer changes, but it can be cancelled.
    Paiement lu(nullptr, db, dernier()["id"]);
    dans_la_modale([&](wxDialog&) {
        // Either way of locking the amount is accepted, a disabled control or a read-only one. The
        // cast is reached only when the control is enabled.
        EXPECT_FALSE(lu.champ("montant").controle()->IsEnabled() &&
                     dynamic_cast<ui::TextCtrl*>(lu.champ("montant").controle())->IsEditable());
        // Cancelling asks for a reason, and the window that asks opens during the press below.
        dans_la_modale([](wxDialog& motif) {
            premier<wxTextCtrl>(motif)->SetValue(en_wx("Sans provision"));
            motif.EndModal(wxID_OK);
        });
        presser(lu, "Annuler ce paiement");
    });
    EXPECT_EQ(lu.montrer(), IssueFiche::MODIFIEE);
    // The cancellation gives F1 back the 1000 that the payment had settled.
    EXPECT_EQ(restant("F1"), "1000");
}

// The payment is 1500 and the invoices are 1000, 300 and 800. The first two are unticked, so F3
// alone stays chosen. Meanwhile another station gives 1000 to F1, which leaves 500 in the payment.
// The first press is refused but F3 stays ticked; the second gives it the 500, so 800 becomes 300
// while F2 keeps its 300.
TEST_F(FenetresDeReglement, un_refus_garde_les_factures_cochees) {
    reglements_service::regler(db, reglements_service::ENCAISSEMENT,
                               {.tiers_code = "BINTA", .montant = 1500, .mode_code = "ESP"});
    for (const auto& [numero, montant] : {std::pair{"F1", 1000}, {"F2", 300}, {"F3", 800}}) facture(numero, montant);
    AffecterSoldeDialog partage(nullptr, db, dernier());
    dans_la_modale([&](wxDialog& fenetre) {
        auto* factures = premier<ListeFactures>(fenetre);
        for (const long proposee : {0, 1}) factures->CheckItem(proposee, false);
        // Goes through the service and not through the window, so the window still counts on 1500
        // when its button is pressed. The first invoice of the list is F1, and the 1000 settle it
        // exactly.
        reglements_service::affecter(db, dernier().texte("numero"),
                                     affectation_service::repartir_fifo(1000, {factures->factures().front()}), "2026-03-02");
        presser(fenetre, "✓  Affecter");
        // The count of one ticked invoice must stand beside the refusal: the user has nothing to
        // choose again before the next press.
        EXPECT_THAT(textes(fenetre), testing::AllOf(HasSubstr("✗"), HasSubstr("1 pièce(s)")));
        presser(fenetre, "✓  Affecter");
    });
    EXPECT_EQ(partage.ShowModal(), wxID_OK);
    EXPECT_EQ(restant("F2") + " " + restant("F3"), "300 300");
}

TEST_F(FenetresDeReglement, un_refus_tient_sur_sa_ligne_ou_dans_une_boite) {
    ui::Frame fenetre(nullptr, "Règlement");
    ui::StaticText ligne(&fenetre, "");
    // refus::dire is not handed the exception, so it has to be called inside the catch, while that
    // exception is the current one. The parameter is generic so that the concrete type is the one
    // thrown, and catching by reference keeps it.
    const auto refuser = [&](const auto& erreur) {
        try {
            throw erreur;
        } catch (const std::exception&) {
            refus::dire(&fenetre, ligne);
        }
        return en_utf8(ligne.GetLabelText());
    };
    // A business error stays on the line of the window. No box is prepared here, since none is
    // expected.
    EXPECT_EQ(refuser(ErreurMetier("il reste 0 à payer.")), "✗ Erreur : il reste 0 à payer.");
    std::string boite;
    dans_la_modale([&](wxDialog& b) { boite = en_utf8(b.GetTitle()) + textes(b), b.EndModal(wxID_OK); });
    // When it is uncertain whether the write went through, the message goes to a box. The line is
    // the same as in the call before, so the empty text also shows that the earlier refusal was
    // wiped from it.
    EXPECT_EQ(refuser(ErreurBase(ErreurBase::INCERTAINE, "Peut-être enregistré.\n\nRegardez d'abord.")), "");
    EXPECT_THAT(boite, testing::AllOf(testing::StartsWith("Connexion perdue"), testing::HasSubstr("Regardez d'abord.")));
}

// The name is changed after a real customer was chosen. Saving must then be refused, not credited
// to the customer chosen before; once the exact name is put back, the same window saves.
TEST_F(FenetresDeReglement, un_nom_qui_n_est_celui_de_personne_ne_recoit_pas_l_argent) {
    Paiement fiche(nullptr, db, {.sens = reglements_model::SENS_ENTREE});
    dans_la_modale([&](wxDialog& fenetre) {
        choisir_le_tiers(fiche, "BINT");
        premier<SearchableComboBox>(fenetre)->mettre("Binta15");
        fiche.champ("montant").mettre(1500);
        taper('S', wxMOD_CONTROL);
        laisser_faire();
        // Ctrl+S recorded nothing and the window is still open, so the entry can go on below.
        EXPECT_TRUE(dernier().empty());
        premier<SearchableComboBox>(fenetre)->mettre("Binta");
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(fiche.montrer(), IssueFiche::CREEE);
    EXPECT_EQ(dernier().texte("tiers_nom"), "Binta");

    // His next invoice says that he has paid already.
    facture("F1", 1000);
    std::string lu;
    dans_la_modale([&](wxDialog& fenetre) {
        lu = textes(fenetre);
        fenetre.EndModal(wxID_CANCEL);
    });
    regler_facture(nullptr, db, "F1");
    // The amount is formatted by the same function as elsewhere in the program, so the test
    // doesn't depend on separators or currency. Nothing has used the 1500 yet, so they are
    // announced whole.
    EXPECT_THAT(lu, HasSubstr("pas encore utilisés : " + affichage::argent(1500)));
}

TEST_F(FenetresDeReglement, une_taxe_payee_n_attend_aucune_facture) {
    Paiement fiche(nullptr, db, {.sens = reglements_model::SENS_SORTIE});
    dans_la_modale([&](wxDialog&) {
        fiche.champ("montant").mettre(1500);
        for (const char* choisi :
             {"", "PAIEMENT_FOURNISSEUR", "PAIEMENT_TAXE"}) {  // nothing is chosen for him, nor paid to nobody
            // Checked at the start of a turn, so it judges the turn before: first that no type
            // records nothing, then that a supplier payment without a supplier records nothing.
            // The third choice, the tax, saves and closes the window, and is checked after it.
            EXPECT_TRUE(dernier().empty()) << choisi;
            ChampFiche& type = fiche.champ("type_reglement");
            type.mettre(choisi);
            // Choosing from code raises no wxEVT_CHOICE, so it is sent by hand for the window to
            // adapt to the new type.
            wxCommandEvent change(wxEVT_CHOICE, type.controle()->GetId());
            type.controle()->ProcessWindowEvent(change);
            taper('S', wxMOD_CONTROL);
            laisser_faire();
        }
    });
    EXPECT_EQ(fiche.montrer(), IssueFiche::CREEE);
    EXPECT_EQ(dernier().texte("type_reglement") + " " + dernier().texte("statut"), "PAIEMENT_TAXE ENCAISSE");
}

// The amount is not typed: it comes from the two ticks, 300 + 500 = 800, and both invoices end
// with nothing left to pay.
TEST_F(FenetresDeReglement, un_fournisseur_est_paye_sur_les_factures_cochees) {
    facture("A1", 300, "2026-03-01", false);
    facture("A2", 500, "2026-03-02", false);
    ReglementFournisseurDialog fenetre(nullptr, db);
    dans_la_modale([&](wxDialog&) {
        choisir_le_tiers(fenetre, "GROS");
        auto* factures = premier<ListeFactures>(fenetre);
        ASSERT_EQ(factures->GetItemCount(), 2);
        factures->CheckItem(0, true);
        factures->CheckItem(1, true);
        // The ticks must have been handled before validating, since the amount follows from them.
        laisser_faire();
        presser(fenetre, "✓  Valider le règlement");
    });
    EXPECT_EQ(fenetre.ShowModal(), wxID_OK);
    EXPECT_EQ(dernier().reel("montant"), 800);
    EXPECT_EQ(restant("A1") + restant("A2"), "00");
}

// The payslip is 300 and 350 are paid. After a Yes the payment is cut in two: 300 on the payslip
// B1, and 50 as an advance on the following month.
TEST_F(FenetresDeReglement, un_salaire_depasse_se_reporte_en_avance) {
    const Value marie = db.insert(
        "employes", {{"code", "E1"}, {"raison_sociale", "Nze"}, {"nom", "Nze"}, {"prenom", "Marie"}, {"salaire_base", 300}});
    const auto mois = controle_versement::mois_de(aujourdhui());
    // The day after the last day of a month belongs to the next one, whatever the length of the
    // month and across the end of a year too: 31 December gives January.
    const auto suivant = controle_versement::mois_de(Date::lire(mois.fin)->plus_jours(1).texte());
    db.insert("bulletins_paie", {{"numero", "B1"},
                                 {"employe_code", "E1"},
                                 {"periode_debut", mois.debut},
                                 {"periode_fin", mois.fin},
                                 {"salaire_net", 300}});
    Paiement fiche(nullptr, db, {.sens = reglements_model::SENS_SORTIE, .type = "PAIEMENT_SALAIRE"});
    dans_la_modale([&](wxDialog&) {
        choisir_le_tiers(fiche, "NZ");
        // Choosing the employee is enough to propose what the payslip still owes.
        EXPECT_EQ(fiche.champ("montant").valeur(), Value(300));
        fiche.champ("montant").mettre(350);
        dans_la_modale([&](wxDialog& question) {
            // Prepared before the question is answered, because this last box opens once the
            // answer is given.
            dans_la_modale([](wxDialog& fait) { fait.EndModal(wxID_OK); });
            question.EndModal(wxYES);
        });
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(fiche.montrer(), IssueFiche::CREEE);
    const auto payes = db.fetch_all("SELECT * FROM reglements ORDER BY id");
    ASSERT_EQ(payes.size(), 2u);
    // The order of the ids matters: the part that settles the payslip is recorded first, the
    // advance second.
    EXPECT_EQ(payes[0].reel("montant"), 300);
    EXPECT_EQ(payes[0].texte("notes"), "Bulletin de paie : B1");
    EXPECT_EQ(payes[1].reel("montant"), 50);
    EXPECT_THAT(payes[1].texte("notes"), HasSubstr("période " + suivant.debut + " → " + suivant.fin));
}

// One payment is made for ABA, moved to BIYO, then raised in vain. What each payslip still owes
// must follow the payment, and a refused amount must leave the recorded one alone.
TEST_F(FenetresDeReglement, un_salaire_change_d_employe_avec_son_bulletin) {
    const auto mois = controle_versement::mois_de(aujourdhui());
    for (const char* code : {"ABA", "BIYO"}) {
        db.insert("employes",
                  {{"code", code}, {"raison_sociale", code}, {"nom", code}, {"prenom", "Luc"}, {"salaire_base", 300}});
        db.insert("bulletins_paie", {{"numero", std::string("B-") + code},
                                     {"employe_code", code},
                                     {"periode_debut", mois.debut},
                                     {"periode_fin", mois.fin},
                                     {"salaire_net", 300}});
    }
    Paiement nouvelle(nullptr, db, {.sens = reglements_model::SENS_SORTIE, .type = "PAIEMENT_SALAIRE"});
    dans_la_modale([&](wxDialog&) {
        // The amount is typed before the employee is chosen, the reverse of the usual order: the
        // 300 of the payslip must not replace the 50.
        nouvelle.champ("montant").mettre(50);
        choisir_le_tiers(nouvelle, "ABA");
        EXPECT_EQ(nouvelle.champ("montant").valeur(), Value(50)) << "what was typed stays";
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(nouvelle.montrer(), IssueFiche::CREEE);
    EXPECT_EQ(dernier().texte("notes"), "Bulletin de paie : B-ABA");

    Paiement corrigee(nullptr, db, dernier()["id"]);
    dans_la_modale([&](wxDialog&) {
        choisir_le_tiers(corrigee, "BIYO");
        corrigee.champ("montant").mettre(500);
        // 500 is more than the payslip of 300. Answering No records nothing and keeps the window
        // open, so 60 can be typed in its place.
        dans_la_modale([&](wxDialog& depasse) { depasse.EndModal(wxNO); });
        taper('S', wxMOD_CONTROL);
        corrigee.champ("montant").mettre(60);
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(corrigee.montrer(), IssueFiche::MODIFIEE);
    EXPECT_EQ(dernier().texte("notes"), "Bulletin de paie : B-BIYO");
    // BIYO owes 300 - 60 = 240, and ABA is back at 300: the 50 paid first no longer count for it.
    EXPECT_EQ(versements_service::bulletins_non_soldes(db, "BIYO").front().solde(), 240);
    EXPECT_EQ(versements_service::bulletins_non_soldes(db, "ABA").front().solde(), 300);

    Paiement relevee(nullptr, db, dernier()["id"]);
    dans_la_modale([&](wxDialog&) {
        relevee.champ("montant").mettre(600);
        dans_la_modale([&](wxDialog& depasse) { depasse.EndModal(wxNO); });
        taper('S', wxMOD_CONTROL);
        // Escape with an unsaved 600 raises a question. After No the window closes, and the
        // payment keeps its 60.
        dans_la_modale([&](wxDialog& quitter) { quitter.EndModal(wxNO); });
        taper(WXK_ESCAPE);
    });
    relevee.montrer();
    EXPECT_EQ(dernier().reel("montant"), 60);
}

TEST_F(FenetresDeReglement, une_depense_payee_de_sa_poche_se_rembourse_le_lendemain) {
    // The UPDATE below can change only a row that already exists, and would say nothing if there
    // were none; the options are therefore asked for first.
    societe_model::options(db);
    db.execute("UPDATE options_logiciel SET generation_auto_paiement_depense = 0");
    Depense fiche(nullptr, db, {});
    dans_la_modale([&](wxDialog&) {
        fiche.champ("libelle").mettre("Taxi");
        fiche.champ("montant_ttc").mettre(250);
        fiche.champ("statut").mettre("PAYE");
        // No to the money leaving the till: the expense is still saved as paid, but without a
        // payment, so it remains to be reimbursed.
        dans_la_modale([](wxDialog& sortie) { sortie.EndModal(wxNO); });
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(fiche.montrer(), IssueFiche::CREEE);
    const std::string numero = fiche.get_result()->texte("numero");
    // Reads the expense again at each call, because payer changes what the answer depends on.
    // value() throws if the number is not found.
    const auto a_payer = [&] {
        return depenses_service::est_a_payer(db, db.table("depenses").where("numero", "=", numero).first().value());
    };
    EXPECT_TRUE(a_payer());
    // Goes on even if the till is short, a refusal which would otherwise stop the payment.
    depenses_service::payer(db, numero, {.malgre = {RefusDocument::SOLDE_INSUFFISANT}});
    EXPECT_EQ(dernier().texte("notes"), "Dépense : " + numero);
    EXPECT_FALSE(a_payer());
}

TEST_F(FenetresDeReglement, une_depense_qui_attendait_est_payee_le_jour_ou_l_argent_sort) {
    societe_model::options(db);
    db.execute("UPDATE options_logiciel SET generation_auto_paiement_depense = 0");
    const std::string hier = Date::aujourdhui().plus_jours(-1).texte(), avant = Date::aujourdhui().plus_jours(-4).texte();
    // attendait says whether the expense already existed, validated four days ago; corrige is the
    // date typed, empty to leave it alone; paye is the day expected on the payment. An old expense
    // left as it was is paid today, not four days ago, but a date typed by hand wins, on an old
    // expense as on a new one.
    const struct {
        bool attendait;
        std::string corrige, paye;
    } CAS[] = {{true, "", aujourdhui()}, {true, hier, hier}, {false, hier, hier}};
    for (const auto& c : CAS) {
        // Stays null when nothing was waiting, and the window then opens on a new expense.
        Value cle;
        if (c.attendait)
            cle = db.insert("depenses", {{"numero", "D" + c.corrige},
                                         {"libelle", "Loyer"},
                                         {"date_depense", avant},
                                         {"montant_ttc", 250},
                                         {"mode_paiement_code", "ESP"},
                                         {"statut", "VALIDE"}});
        Depense fiche(nullptr, db, cle);
        dans_la_modale([&](wxDialog&) {
            if (!c.attendait) fiche.champ("libelle").mettre("Taxi"), fiche.champ("montant_ttc").mettre(250);
            if (!c.corrige.empty()) fiche.champ("date_depense").mettre(c.corrige);
            fiche.champ("statut").mettre("PAYE");
            dans_la_modale([&](wxDialog& sortie) {
                // The question already announces the day that will be recorded, so the user can
                // see it before answering.
                EXPECT_THAT(textes(sortie), HasSubstr(fmt_date(c.paye)));
                sortie.EndModal(wxYES);
            });
            taper('S', wxMOD_CONTROL);
        });
        EXPECT_NE(fiche.montrer(), IssueFiche::ANNULEE);
        EXPECT_EQ(dernier().texte("date_reglement").substr(0, 10), c.paye) << c.attendait << c.corrige;
    }
}

// The same expense is validated, put back to draft and validated again while automatic payment is
// on. Each validation pays, and the return to draft cancels the first payment, so a single one
// remains that isn't cancelled.
TEST_F(FenetresDeReglement, une_depense_validee_est_payee_une_fois) {
    societe_model::options(db);
    db.execute("UPDATE options_logiciel SET generation_auto_paiement_depense = 1");
    Value cle;
    for (const char* statut : {"VALIDE", "BROUILLON", "VALIDE"}) {
        Depense fiche(nullptr, db, cle);
        dans_la_modale([&](wxDialog&) {
            if (cle.est_null()) {
                fiche.champ("libelle").mettre("Loyer de mars");
                fiche.champ("montant_ttc").mettre(250);
            }
            fiche.champ("statut").mettre(statut);
            taper('S', wxMOD_CONTROL);
        });
        EXPECT_NE(fiche.montrer(), IssueFiche::ANNULEE);
        // Carries the key to the next turn, which then reopens this expense. It is null in the
        // first turn alone, where the label and the amount are typed.
        cle = fiche.get_result()->cle();
    }
    EXPECT_EQ(db.table("reglements").where("statut", "<>", "ANNULE").count(), 1);  // as a draft it took the first one back
    EXPECT_THAT(dernier().texte("notes"), HasSubstr("Dépense : DEP"));
}

TEST_F(FenetresDeReglement, une_nouvelle_depense_demande_si_elle_est_deja_payee) {
    // No comes before Yes because both turns share one base: the count of payments must be 0 after
    // the first and 1 after the second. The other way round, the No turn would find the payment of
    // the Yes.
    for (const int reponse : {wxNO, wxYES}) {
        Depense fiche(nullptr, db, {});
        dans_la_modale([&](wxDialog&) {
            fiche.champ("libelle").mettre("Électricité");
            // Saved without an amount, the expense is refused and the cursor goes to the missing
            // field; the window stays open.
            taper('S', wxMOD_CONTROL);
            EXPECT_TRUE(fiche.champ("montant_ttc").controle()->HasFocus()) << "how much was it?";
            fiche.champ("montant_ttc").mettre(250);
            dans_la_modale([&](wxDialog& question) { question.EndModal(reponse); });
            taper('S', wxMOD_CONTROL);
        });
        EXPECT_EQ(fiche.montrer(), IssueFiche::CREEE);
        EXPECT_EQ(fiche.get_result()->texte("statut"), reponse == wxYES ? "PAYE" : "BROUILLON");
        EXPECT_EQ(db.table("reglements").count(), reponse == wxYES);
    }
    Depense a_credit(nullptr, db, {});
    dans_la_modale([&](wxDialog&) {
        a_credit.champ("libelle").mettre("Réparation");
        a_credit.champ("montant_ttc").mettre(250);
        // With this mode of payment no question is expected, so none is prepared, and the expense
        // stays a draft.
        a_credit.champ("mode_paiement_code").mettre("CRED");
        taper('S', wxMOD_CONTROL);
    });
    EXPECT_EQ(a_credit.montrer(), IssueFiche::CREEE) << "without a question";
    EXPECT_EQ(a_credit.get_result()->texte("statut"), "BROUILLON");
}

TEST_F(FenetresDeReglement, une_depense_dite_payee_sort_de_la_caisse) {
    // The expense is created whatever the answer, which decides only on the payment. No comes
    // first so that the count goes from 0 to 1.
    for (const int reponse : {wxNO, wxYES}) {
        Depense fiche(nullptr, db, {});
        dans_la_modale([&](wxDialog&) {
            fiche.champ("libelle").mettre("Gasoil");
            fiche.champ("montant_ttc").mettre(250);
            fiche.champ("statut").mettre("PAYE");
            dans_la_modale([&](wxDialog& question) { question.EndModal(reponse); });
            taper('S', wxMOD_CONTROL);
        });
        EXPECT_EQ(fiche.montrer(), IssueFiche::CREEE);
        EXPECT_EQ(db.table("reglements").count(), reponse == wxYES);
    }
    EXPECT_EQ(dernier().reel("montant"), 250);
}

TEST_F(FenetresDeReglement, qui_renonce_a_payer_ce_que_la_caisse_n_a_pas_ne_depense_aucun_numero) {
    // The number that the next expense should get, read before anything is tried. Finding it on
    // the saved expense shows that the attempt given up in between took none.
    const std::string suivant = numerotation::apercu(db, "DEPENSE");
    Depense fiche(nullptr, db, {});
    dans_la_modale([&](wxDialog&) {
        fiche.champ("libelle").mettre("Loyer");
        fiche.champ("statut").mettre("PAYE");
        // The same window is saved twice. 1e9 is more than the till holds: Yes to the payment,
        // then No to the shortage, and the entry stays open. 250 then passes without the second
        // question.
        for (const double montant : {1e9, 250.0}) {
            fiche.champ("montant_ttc").mettre(montant);
            dans_la_modale([&](wxDialog& sortie) {
                // Prepared before Yes is given, since the shortage is announced after it.
                if (montant > 250) dans_la_modale([](wxDialog& manque) { manque.EndModal(wxNO); });
                sortie.EndModal(wxYES);
            });
            taper('S', wxMOD_CONTROL);
        }
    });
    EXPECT_EQ(fiche.montrer(), IssueFiche::CREEE);
    EXPECT_EQ(fiche.get_result()->texte("numero"), suivant);
    EXPECT_EQ(dernier().reel("montant"), 250);
}

TEST_F(FenetresDeReglement, une_relance_part_et_l_adresse_refusee_est_nommee) {
    CourrielDeTest serveur("aucune");
    // Points the sending of mail at the test server on this machine, on the port it listens to.
    envoi_service::enregistrer_reglages(
        {.hote = "127.0.0.1", .port = serveur.port, .securite = "AUCUNE", .expediteur = "awa@exemple.ga"});
    facture("F1", 1000);
    std::string fin;
    dans_la_modale([&](wxDialog& envoi) {
        premier<FormField>(envoi)->mettre("binta@exemple.ga; refus@exemple.ga");
        dans_la_modale([&](wxDialog& boite) {
            fin = textes(boite);
            boite.EndModal(wxID_OK);
        });
        presser(envoi, "Envoyer");
    });
    // One address out of two is refused, and the reminder still counts as sent. The box at the end
    // names the refused address, so the user knows whom it did not reach.
    EXPECT_TRUE(relancer_client(nullptr, db, binta.entier()));
    EXPECT_THAT(fin, HasSubstr("refus@exemple.ga"));
    EXPECT_THAT(serveur.recu()["corps"].get<std::string>(), HasSubstr("- F1 du 01/03/2026"));
}

TEST_F(FenetresDeReglement, le_proprietaire_met_et_reprend_son_argent) {
    // The three transfers run on one base, so their order matters and banque is a running balance:
    // 3 000 000, then + 500 000 = 3 500 000, then - 100 000 = 3 400 000. The amounts are typed as
    // people write them: in "500.000" the dot separates thousands.
    const struct {
        const char *de, *vers, *montant;
        double banque;
    } cas[] = {
        {"Solde de départ", "Virement bancaire", "3 000 000", 3'000'000},
        {"Le propriétaire", "Virement bancaire", "500.000", 3'500'000},
        {"Virement bancaire", "Le propriétaire", "100 000", 3'400'000},
    };
    for (const auto& c : cas) {
        TransfertDialog transfert(nullptr, db);
        dans_la_modale([&](wxDialog& f) {
            // Selects by the beginning of the label, so whatever follows the name in the list
            // doesn't matter. SetSelection raises no event, so the choice is announced by hand.
            const auto choisir = [](ui::Choice& choix, const char* debut) {
                for (unsigned i = 0; i < choix.GetCount(); ++i)
                    if (en_utf8(choix.GetString(i)).starts_with(debut)) choix.SetSelection(static_cast<int>(i));
                wxCommandEvent choisi(wxEVT_CHOICE, choix.GetId());
                choix.GetEventHandler()->ProcessEvent(choisi);
            };
            auto* de = premier<ui::Choice>(f);
            choisir(*de, c.de);
            // The second list is reached from the first, through the panel that follows its own.
            // Moving these panels in the window would break this line.
            choisir(*premier<ui::Choice>(*de->GetParent()->GetNextSibling()), c.vers);
            premier<ui::TextCtrl>(f)->mettre(c.montant);
            presser(f, "Transférer");
        });
        EXPECT_EQ(transfert.ShowModal(), wxID_OK) << c.de;
        EXPECT_EQ(tresorerie_service::solde(db, "VIR"), c.banque) << c.de;
    }
}
