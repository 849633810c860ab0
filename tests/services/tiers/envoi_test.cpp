// What leaves for clients: its words, its numbers, and the settings of the station.

#include "services/tiers/envoi_service.h"

#include "aide/courriel_de_test.h"
#include "base/fichiers.h"
#include "config/user_prefs.h"
#include "db/query_builder.h"
#include "services/droits/droits_de_test.h"
#include "services/reglements/reglements_service.h"

using namespace envoi_service;
using testing::ElementsAre;
using testing::EndsWith;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

/// Why it is refused; empty when it is not.
template <typename Fonction>
std::string motif(Fonction&& fonction) {
    // Catches business refusals only; another error fails the test.
    try {
        fonction();
    } catch (const ErreurMetier& e) {
        return e.what();
    }
    return "";
}

// Amounts are shown without decimals, as the company is set to 0, and Binta has both an e-mail
// address and a telephone for the messages to pick up.
class Envois : public DroitsDeTest {
protected:
    Envois() {
        connecter("awa", {"ADMIN"});
        creer(PARAMETRES_SOCIETE, {{"raison_sociale", "Chez Awa"}, {"nb_decimales_montant", 0}});
        binta =
            creer(CLIENTS, {{"code", "BINTA"}, {"raison_sociale", "Binta"}, {"email", "binta@exemple.ga"}, {"telephone1", "074"}})
                .cle()
                .entier();
    }
    // Written straight into the table, so nothing checks that the parts agree: what remains may
    // exceed the fixed total of 2000, and the status is whatever the test says.
    void facture(const std::string& numero, const Value& echeance, double restant, const char* statut = "VALIDE") {
        db.insert("entetes_documents", {{"numero", numero},
                                        {"type_document", "FACTURE_VENTE"},
                                        {"sens", "VENTE"},
                                        {"statut", statut},
                                        {"date_document", "2026-03-01"},
                                        {"date_echeance", echeance},
                                        {"tiers_type", "CLIENT"},
                                        {"tiers_id", binta},
                                        {"tiers_nom", "Binta"},
                                        {"total_ttc", 2000},
                                        {"montant_restant", restant}});
    }

    std::int64_t binta;
};
SUR_CHAQUE_MOTEUR(Envois);

}  // namespace

TEST_P(Envois, une_relance_compte_tout_ce_qui_est_echu) {
    // Twelve invoices of 1000, due from the 10th to the 21st of March.
    for (int i = 10; i < 22; ++i) facture("F" + std::to_string(i), "2026-03-" + std::to_string(i), 1000);
    // Without a due date, the invoice counts as due on its own date, the 1st of March, which puts
    // it first in the list. Its 500.4 is counted as 500, as amounts have no decimals here.
    facture("SANS-ECHEANCE", nullptr, 500.4, "PARTIEL");  // no coin pays the rest
    db.update("entetes_documents", {{"reference_externe", "Cahier 214"}}, "numero = ?", {"SANS-ECHEANCE"});
    // Due on the very day of the reminder, so not yet late; the next one is late but has nothing
    // left to pay. Neither may be counted.
    facture("DU-JOUR", "2026-03-31", 7000);
    facture("SOLDEE", "2026-03-02", 0, "REGLE");
    // The day is passed in, so the result does not depend on when the test runs.
    const Echues au_31{.aujourdhui = "2026-03-31"};
    const Message m = message_relance(db, binta, au_31);
    EXPECT_EQ(m.sujet, "Rappel de factures impayées — Chez Awa");
    EXPECT_EQ(m.courriel + " " + m.telephone + " " + m.tiers_nom, "binta@exemple.ga 074 Binta");
    EXPECT_EQ(m.factures.size(), 13u);
    EXPECT_THAT(m.corps,
                HasSubstr("\n- SANS-ECHEANCE (Cahier 214) du 01/03/2026, échue le 01/03/2026 : 500\u00A0FCFA\n- F10 du"));
    // Ten invoices are written out and the other three only counted, but the total covers all
    // thirteen: 12 x 1000 + 500.
    EXPECT_THAT(m.corps, HasSubstr("\n- et 3 autres factures\n\nTotal dû : 12\u202F500\u00A0FCFA\n"));
    EXPECT_THAT(m.corps, EndsWith("Cordialement,\nChez Awa"));

    const auto clients = clients_a_relancer(db, au_31, 5);
    ASSERT_EQ(clients.size(), 1u);
    // The list of clients must agree with the message, with the same rounding and the same count.
    EXPECT_EQ(clients.front().reel("du"), 12500);
    EXPECT_EQ(clients.front().entier("nb"), 13);
    // On the 1st of March even the invoice without a due date is not late, since the day itself
    // does not count.
    EXPECT_EQ(motif([&] { message_relance(db, binta, {.aujourdhui = "2026-03-01"}); }), "Ce client n'a aucune facture échue.");
    // The advance settles no invoice, but it covers all that is due, so asking again would be
    // wrong.
    reglements_service::regler(db, reglements_service::AVANCE, {.tiers_code = "BINTA", .montant = 12500, .mode_code = "ESP"});
    EXPECT_THAT(motif([&] { message_relance(db, binta, au_31); }), StartsWith("Ce client a déjà versé de quoi payer"));
    // A user without any role may not read the documents, and so may not send a reminder about
    // them.
    connecter("issa");
    EXPECT_EQ(motif([&] { message_relance(db, binta, au_31); }), "Vous n'avez pas le droit de consulter les pièces.");
}

TEST_P(Envois, un_document_dit_ce_qui_reste_a_payer) {
    facture("FAV/1", "2026-04-01", 1500, "PARTIEL");
    const Message m = message_document(db, "FAV/1");
    EXPECT_THAT(m.sujet, EndsWith("n° FAV/1 — Chez Awa"));
    // Both the total and the rest are given, as part of the invoice is already paid.
    EXPECT_THAT(m.corps, HasSubstr("n° FAV/1 du 01/03/2026, d'un montant de 2\u202F000\u00A0FCFA.\n"
                                   "Reste à payer : 1\u202F500\u00A0FCFA, à régler avant le 01/04/2026.\n\nCordialement"));
    EXPECT_EQ(motif([&] { message_document(db, "X"); }), "Document « X » introuvable.");
}

TEST(EnvoiCourriel, par_le_serveur_que_le_poste_retient) {
    // Settings are kept in files of the station, so the test works in a folder of its own.
    const DossierDeTest dossier;
    CourrielDeTest serveur("aucune");
    // The percent sign in the name must come back unchanged from the preferences file.
    Reglages r{
        .hote = "127.0.0.1", .port = serveur.port, .securite = "AUCUNE", .expediteur = "awa@exemple.ga", .nom = "100 % Awa"};
    enregistrer_reglages(r, "bon");
    // The password must not appear as typed in the preferences.
    EXPECT_EQ(fichiers::lire(fichier_preferences())->find("bon"), std::string::npos);
    r = lire_reglages();
    EXPECT_EQ(r.nom, "100 % Awa");
    // Addresses may be separated by semicolons or commas, and the empty one at the end is dropped.
    // One refused address does not stop the others: it is returned to the caller. The empty
    // password stands for the one saved above.
    EXPECT_THAT(envoyer_courriel(r, {}, "binta@exemple.ga; refus@exemple.ga ,", " Sur\n deux  lignes ", "Bonjour"),
                ElementsAre("refus@exemple.ga"));
    // Line breaks and repeated blanks become single spaces, since a line break would end the
    // header.
    EXPECT_EQ(serveur.recu()["Subject"], "Sur deux lignes");
    EXPECT_EQ(motif([&] { envoyer_courriel(r, "faux", "binta@exemple.ga", "x", "x"); }),
              "Le serveur d'envoi refuse l'identifiant ou le mot de passe.");
    // When nobody accepts the message, the refusal is thrown and not returned as a list.
    EXPECT_EQ(motif([&] { envoyer_courriel(r, {}, "refus@exemple.ga", "x", "x"); }),
              "Le serveur d'envoi refuse l'adresse du destinataire.");
    EXPECT_EQ(motif([&] { envoyer_courriel(r, {}, "binta@exemple", "x", "x"); }),
              "« binta@exemple » n'est pas une adresse e-mail.");
    EXPECT_EQ(motif([&] { envoyer_courriel({}, {}, "a@b.c", "x", "x"); }), "L'envoi par e-mail n'est pas réglé sur ce poste.");
}

TEST(EnvoiCourriel, des_reglages_incomplets_ne_s_enregistrent_pas) {
    const DossierDeTest dossier;
    // A country code can be saved alone; a server is asked for only once something of the mail
    // settings is filled in.
    enregistrer_reglages({.indicatif = "33"});
    EXPECT_EQ(lire_reglages().indicatif, "33");
    // Each case breaks one rule and leaves the rest acceptable, so the message shows which check
    // replied.
    const std::pair<Reglages, const char*> cas[] = {
        {{.securite = "?"}, "Sécurité de connexion inconnue."},
        {{.indicatif = "+241"}, "L'indicatif du pays est un nombre de 1 à 4 chiffres."},
        {{.utilisateur = "awa"}, "Indiquez le serveur d'envoi (SMTP)."},
        {{.hote = "h", .port = 0}, "Le port va de 1 à 65535."},
        {{.hote = "h", .expediteur = "awa@exemple .ga"}, "Indiquez l'adresse e-mail de l'expéditeur."},
    };
    for (const auto& [reglages, refus] : cas) EXPECT_EQ(motif([&] { enregistrer_reglages(reglages); }), refus);
    // A refused save leaves the previous settings in place.
    EXPECT_EQ(lire_reglages().indicatif, "33");
}

TEST_P(Envois, whatsapp_ecrit_au_pays_de_la_societe) {
    const DossierDeTest dossier;  // a station without settings
    // Case and accents do not matter when the country is looked up, and an unknown country gives
    // an empty code, not an error.
    for (const auto& [pays, attendu] : {std::pair{"Sénégal", "221"}, {"COTE D'IVOIRE", "225"}, {"Atlantide", ""}}) {
        db.execute("UPDATE parametres_societe SET pays = ?", {pays});
        EXPECT_EQ(indicatif(db), attendu) << pays;
    }
    // The company is still in an unknown country, so the code comes from the station, which passes
    // first.
    enregistrer_reglages({.indicatif = "33"});
    EXPECT_EQ(indicatif(db), "33");
}

TEST(EnvoiWhatsApp, numeros_et_lien) {
    // Four ways to write one number: with a plus, with 00, with the national 0, and with the
    // country code already in front. Each must lead to the same digits, without the code twice.
    for (const char* numero : {"+241 74 12 34 56", "00241 74123456", "074 12 34 56", "241 74 12 34 56"})
        EXPECT_EQ(numero_whatsapp(numero, "241"), "24174123456");
    EXPECT_EQ(numero_whatsapp("06 12 34 56 78", "+33"), "33612345678");
    // Too short to contain the country code already, so it is added: 241 then 741234.
    EXPECT_EQ(numero_whatsapp("74 12 34", "241"), "241741234");
    // Refused: nothing at all, too few digits, sixteen digits where international numbers have
    // fifteen at most, and only zeros.
    for (const char* numero : {"", "2417", "+1234567890123456", "000"})
        EXPECT_THROW(numero_whatsapp(numero, "241"), EnvoiError) << numero;
    // A number with a plus carries its country and needs no code; a national one without a code
    // cannot be completed.
    EXPECT_EQ(numero_whatsapp("+221 77 123 45 67", ""), "221771234567");
    EXPECT_THROW(numero_whatsapp("77 123 45 67", ""), EnvoiError) << "de quel pays ?";
    // The text is encoded byte by byte in UTF-8, so À takes two codes. The slash and the line
    // break are encoded as well, while the tilde may stay.
    EXPECT_THAT(lien_whatsapp("74123456", "À payer/1\n~", "241"), EndsWith("/24174123456?text=%C3%80%20payer%2F1%0A~"));
}
