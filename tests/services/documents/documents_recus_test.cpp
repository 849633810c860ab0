// Documents saved whole.

#include "services/documents/pieces_de_test.h"

#include "base/dates.h"
#include "services/documents/documents_service.h"
#include "services/postes/presence.h"
#include "services/postes/verrous.h"

using documents_recus::Recu;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::StartsWith;

namespace {

// Sends whole documents, header and lines together, to documents_recus::enregistrer and compares
// what is stored afterwards: lines, stock, totals and warnings. A piece without a number becomes a
// new one; with a number it changes the stored one, which is what modifier does. Lines that are
// sent replace the stored ones, matched by their id, while a piece sent without a list keeps those
// it has. Refusals are read as text through refus, and some tests then send the same piece again
// with the alert accepted.
class DocumentsRecus : public PiecesDeTest {
protected:
    /// Sends it again with these lines.
    documents_recus::Enregistre modifier(const std::string& numero, std::optional<std::vector<Row>> nouvelles,
                                         const Row& valeurs = {}) {
        // An absent list and an empty one differ: {} leaves the lines alone, std::vector<Row>()
        // removes them all.
        return documents_recus::enregistrer(db, {.numero = numero, .entete = valeurs, .lignes = std::move(nouvelles)});
    }
    // The article must be on the piece, as value() throws when no line is found.
    Value id_de(const std::string& numero, const std::string& article) {
        return db.table("lignes_documents")
            .where("document_numero", "=", numero)
            .where("article_code", "=", article)
            .first()
            .value()["id"];
    }
};
SUR_CHAQUE_MOTEUR(DocumentsRecus);

}  // namespace

TEST_P(DocumentsRecus, une_facture_de_kit_et_de_lots_est_enregistree_validee_et_payee) {
    article("LAMPE", 500, 100);
    article("PILE", 50, 400);
    article("LAIT", 1000, 0, {{"gere_lots", 1}, {"gere_peremption", 1}});
    lot("LAIT", "TARD", 20, "2999-12-31");
    // Received after TARD but expiring sooner, TOT must go first: 4 from it, then 6 from TARD.
    lot("LAIT", "TOT", 4, "2999-01-31");
    kit("COFFRET", 2000, {{.code = "LAMPE", .quantite = 1}, {.code = "PILE", .quantite = 4}});
    option("generation_auto_paiement_vente", 1);

    // The last argument asks for validation, which with the option above also records the payment
    // of the whole amount.
    const std::string facture = enregistrer(
        "FACTURE_VENTE", {{{"article_code", "COFFRET"}, {"quantite", 2}}, {{"article_code", "LAIT"}, {"quantite", 10}}}, true);

    EXPECT_THAT(lignes(facture), ElementsAre("COFFRET × 2", "LAMPE × 2", "PILE × 8", "LAIT × 4 (TOT)", "LAIT × 6 (TARD)"));
    EXPECT_EQ(stock("LAMPE"), 98);
    EXPECT_EQ(stock("PILE"), 392);
    EXPECT_EQ(stock("LAIT"), 14);
    const Row e = entete(facture);
    // 2 × 2000 + 10 × 1000 = 14000: the components of the kit add nothing to its price. Tax at 18
    // % is 2520.
    EXPECT_EQ(e.reel("total_net_ht"), 14000);
    EXPECT_EQ(e.reel("total_taxes"), 2520);
    EXPECT_EQ(e.reel("montant_regle"), 16520);
    EXPECT_EQ(e.reel("montant_restant"), 0);
    EXPECT_EQ(e.texte("statut"), "REGLE");
    const auto reglement = db.table("reglements").first().value();
    EXPECT_EQ(reglement.reel("montant"), 16520);
    EXPECT_EQ(reglement.texte("mode_paiement_code"), "AIRTEL");
    EXPECT_EQ(reglement.texte("numero").substr(0, 4), "RGL-");
    verifier_la_base();
}

TEST_P(DocumentsRecus, les_lignes_envoyees_prennent_la_place_des_anciennes) {
    article("RIZ", 1000, 10);
    article("SEL", 100, 10);
    article("LAIT", 1000, 0, {{"gere_lots", 1}});
    lot("LAIT", "A", 5, "");
    lot("LAIT", "B", 5, "");
    const std::string facture = enregistrer("FACTURE_VENTE", {{{"article_code", "SEL"}, {"quantite", 4}},
                                                              {{"article_code", "LAIT"}, {"quantite", 3}},
                                                              {{"article_code", "RIZ"}, {"quantite", 9}}});
    // Nine are out already: one more is all that the stock has to give.
    const auto lu = modifier(facture, {{{{"id", id_de(facture, "RIZ")}, {"quantite", 10}},
                                        {{"id", id_de(facture, "LAIT")}, {"quantite", 7}},
                                        {{"designation", "Port"}, {"prix_unitaire_ht", 500}}}});
    // Lines kept by their id stay in their old order, not in the order sent, and the new one comes
    // last; SEL, not sent, is gone. LAIT gives back its 3 before it takes 7, so lot A yields 5 and
    // B the other 2.
    EXPECT_THAT(lignes(facture), ElementsAre("LAIT × 5 (A)", "LAIT × 2 (B)", "RIZ × 10", "Port × 1"));
    EXPECT_EQ(stock("SEL"), 10);
    EXPECT_EQ(stock("RIZ"), 0);
    // 10 × 1000 + 7 × 1000 + 500: a price that is not sent stays as it was.
    EXPECT_EQ(lu.document.entete.reel("total_net_ht"), 17500);
    EXPECT_THAT(refus([&] { modifier(facture, {{{{"id", id_de(facture, "RIZ")}, {"quantite", 11}}}}); }),
                StartsWith("REFUS_METIER 422 : Stock insuffisant pour l'article"));
    modifier(facture, std::vector<Row>());
    EXPECT_THAT(lignes(facture), IsEmpty());
    EXPECT_EQ(stock("LAIT"), 10);
    verifier_la_base();
}

TEST_P(DocumentsRecus, une_ligne_remplacee_garde_son_unite_et_pas_le_lot_d_un_autre_article) {
    article("PILE", 50, 400);
    article("LAIT", 100, 0, {{"gere_lots", 1}, {"coefficient_conversion", 24}});
    lot("LAIT", "A", 100, "");
    kit("COFFRET", 2000, {{.code = "PILE", .quantite = 4}});
    creer(CONDITIONNEMENTS, {{"code", "CRT"}, {"libelle", "Carton"}, {"quantite_contenu", 12}});
    const std::string facture = enregistrer("FACTURE_VENTE", {{{"article_code", "COFFRET"}, {"conditionnement_id", 1}},
                                                              {{"article_code", "LAIT"}, {"conditionnement_id", 1}}});
    const Value coffret = id_de(facture, "COFFRET"), lait = id_de(facture, "LAIT");
    // Only quantities are sent, so both lines still count in cartons: 2 × 12 kits of 4 PILE are
    // 96, and 3 × 12 LAIT are 36.
    modifier(facture, {{{{"id", coffret}, {"quantite", 2}}, {{"id", lait}, {"quantite", 3}}}});
    EXPECT_EQ(stock("PILE"), 400 - 2 * 12 * 4);
    EXPECT_EQ(stock("LAIT"), 100 - 3 * 12);

    // Another article on the same line drops both the carton and the lot: 5 means 5 PILE, not 60.
    // COFFRET is not sent, so its 96 PILE come back.
    modifier(facture, {{{{"id", id_de(facture, "LAIT")}, {"article_code", "PILE"}, {"quantite", 5}}}});
    EXPECT_THAT(lignes(facture), ElementsAre("PILE × 5"));
    EXPECT_EQ(stock("PILE"), 395);

    // Bought by 24, returned by the piece.
    const std::string retour =
        enregistrer("RETOUR_ACHAT", {{{"article_code", "LAIT"}, {"conditionnement_id", 0}, {"prix_unitaire_ht", 50}}});
    // A null unit counts as not given, and the line stays in pieces: 100 − 2 = 98, where the
    // purchase unit would have taken 48.
    modifier(retour, {{{{"id", id_de(retour, "LAIT")}, {"quantite", 2}, {"conditionnement_id", nullptr}}}});
    EXPECT_EQ(stock("LAIT"), 98);
    verifier_la_base();
}

TEST_P(DocumentsRecus, ce_qui_fut_mesure_sort_en_entier) {
    article("TISSU", 1000);
    const Value rouleau = creer(CONDITIONNEMENTS, {{"code", "RLX"}, {"libelle", "Rouleau"}, {"quantite_contenu", 3}}).cle();
    // The content may now differ from one roll to the next, so the measured quantite_base of 10
    // counts, not 3 × 3 = 9.
    db.update("conditionnements", {{"contenu_variable", 1}}, "code = ?", {"RLX"});
    enregistrer("BON_RECEPTION",
                {{{"article_code", "TISSU"}, {"quantite", 3}, {"conditionnement_id", rouleau}, {"quantite_base", 10}}});
    EXPECT_EQ(stock("TISSU"), 10);
    // 10 shared among 3 rolls has no exact decimal: at a rounded 3.3333 a roll the stock would be
    // 9.9999, too little for this sale.
    enregistrer("FACTURE_VENTE", {{{"article_code", "TISSU"}, {"quantite", 10}}});
    EXPECT_EQ(stock("TISSU"), 0);
}

TEST_P(DocumentsRecus, une_note_corrigee_ne_change_aucun_montant) {
    article("RIZ", 1000, 10);
    db.execute("UPDATE clients SET taux_remise_global = 20 WHERE code = 'BINTA'");
    role("VENDEUR", {{"entetes_documents", {"CREATE", "UPDATE"}}});
    connecter("moussa", {"VENDEUR"});
    auto piece = recu("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 2}}});
    piece.entete.mettre("taux_remise_global", 30);
    const auto facture = documents_recus::enregistrer(db, piece);
    // The client's own rate of 20 % is as far as moussa may go, so 30 is cut: 2000 less 20 % is
    // 1600, and 1888 with tax.
    EXPECT_THAT(facture.avertissements, ElementsAre("Remise de pied ramenée à 20 % pour ce client."));
    const std::string numero = facture.document.entete.texte("numero");
    EXPECT_EQ(entete(numero).reel("total_ttc"), 1888);

    // Both rates change after the invoice, and taking them up again would alter its total. The
    // tiers_code sent below is the one already stored, so it is no change of client.
    db.execute("UPDATE types_taxes SET taux_defaut = 20");
    db.execute("UPDATE clients SET taux_remise_global = 0 WHERE code = 'BINTA'");
    EXPECT_THAT(modifier(numero, {}, {{"notes_internes", "Rappeler"}, {"tiers_code", "BINTA"}}).avertissements, IsEmpty());
    EXPECT_EQ(entete(numero).texte("notes_internes"), "Rappeler");
    EXPECT_EQ(entete(numero).reel("total_ttc"), 1888);

    modifier(numero, {}, {{"taux_remise_global", 0}});  // as at the desk, lines keep the rates of their taxes
    // 2000 × 1.18 = 2360; at the new rate of 20 % it would be 2400.
    EXPECT_EQ(entete(numero).reel("total_ttc"), 2360);
    verifier_la_base();
}

TEST_P(DocumentsRecus, stock_qui_deviendrait_negatif) {
    article("RIZ", 1000, 2, {{"vendre_en_negatif", 1}});
    auto piece = recu("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"quantite", 5}}});
    EXPECT_THAT(refus([&] { documents_recus::enregistrer(db, piece); }),
                StartsWith("ALERTE_STOCK 422 : Stock nul, négatif ou insuffisant pour :"));
    piece.accord.malgre.insert(RefusDocument::ALERTE_STOCK);
    // Ending in 000001, the number shows that the refused attempt used none up.
    EXPECT_THAT(documents_recus::enregistrer(db, piece).document.entete.texte("numero"), testing::EndsWith("000001"));
    EXPECT_EQ(stock("RIZ"), -3);
}

/// From a phone, or a station, whose clock is wrong.
TEST_P(DocumentsRecus, qui_ne_dit_pas_d_ou_vend_de_son_depot) {
    article("RIZ", 1000);
    creer(DEPOTS, {{"code", "CAMION"}, {"libelle", "Camion"}});
    // Stores a quote that names no depot and tells which one it was given.
    const auto depot = [&] { return entete(enregistrer("DEVIS_PROFORMA", {{{"article_code", "RIZ"}}})).texte("depot_code"); };
    EXPECT_EQ(depot(), DEPOT);
    // The second quote must follow the new default with no login in between.
    db.update("utilisateurs", {{"depot_defaut_code", "CAMION"}}, "login = ?", {"awa"});
    EXPECT_EQ(depot(), "CAMION");
}

TEST_P(DocumentsRecus, un_jour_a_venir_se_confirme) {
    article("RIZ", 1000, 10);
    // Days are counted from the clock of the server, so the test does not depend on that of the
    // machine it runs on.
    const auto dans = [&](int jours) { return Date::lire(db.maintenant_serveur())->plus_jours(jours).texte(); };
    const auto recevoir = [&](const std::string& jour, std::string numero = {}) {
        auto piece = recu("FACTURE_VENTE", {{{"article_code", "RIZ"}}});
        piece.numero = std::move(numero);
        piece.entete.mettre("date_document", jour);
        return piece;
    };
    const std::string facture =
        documents_recus::enregistrer(db, recevoir(dans(1))).document.entete.texte("numero");  // theirs is ahead by an hour
    // A new piece and one already stored follow the same rule: 30 days ahead is refused until
    // DATE_A_VENIR is accepted.
    for (const std::string& numero : {std::string(), facture}) {
        auto piece = recevoir(dans(30), numero);
        EXPECT_THAT(refus([&] { documents_recus::enregistrer(db, piece); }), HasSubstr("La date de la pièce est le "));
        piece.accord.malgre.insert(RefusDocument::DATE_A_VENIR);
        const auto ecrite = documents_recus::enregistrer(db, piece).document.entete;
        EXPECT_EQ(ecrite.texte("date_document").substr(0, 10), dans(30));
        if (numero.empty()) {
            EXPECT_THAT(ecrite.texte("numero"), testing::EndsWith("000002")) << "a refusal spends no number";
        }
    }
}

TEST_P(DocumentsRecus, refus) {
    article("RIZ", 1000, 10);
    article("LAIT", 1000, 0, {{"gere_lots", 1}});
    kit("COFFRET", 2000, {{.code = "RIZ"}});
    const std::string facture = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}}});
    const Row riz = {{"article_code", "RIZ"}};
    // Whole texts are compared, code and status included. std::string("a\0b", 3) needs its length
    // to keep the zero byte, and \xe9 at the end of a text is not valid UTF-8; both are refused as
    // unreadable.
    for (const auto& [piece, attendu] : std::vector<std::pair<Recu, std::string>>{
             {recu("FACTURE_VENTE", {}), "SAISIE 400 : La pièce n'a aucune ligne."},
             {recu("MVT_ENTREE", {riz}), "SAISIE 400 : Type de pièce inconnu : MVT_ENTREE."},
             {{.type_document = "FACTURE_VENTE"}, "SAISIE 400 : Choisissez le client."},
             {{.type_document = "FACTURE_ACHAT", .entete = {{"tiers_code", "PERSONNE"}}},
              "INTROUVABLE 404 : Fournisseur PERSONNE introuvable ou inactif."},
             {recu("BON_RECEPTION", {{{"article_code", "COFFRET"}}}),
              "REFUS_METIER 422 : " + articles_composes_service::message_refus_entree("COFFRET")},
             {{.numero = "X"}, "INTROUVABLE 404 : Pièce X introuvable."},
             {{.numero = facture, .entete = {{"tiers_code", "AWA"}}},
              "SAISIE 400 : tiers_code ne se change plus sur une pièce enregistrée."},
             {{.numero = facture, .entete = {}, .lignes = {{{{"id", 999}}}}}, "SAISIE 400 : Ligne 999 inconnue sur cette pièce."},
             {{.numero = facture, .entete = {{"mode_paiement_code", "TROC"}}}, "SAISIE 400 : Mode de paiement TROC inconnu."},
             {{.numero = facture, .entete = {{"objet", std::string("a\0b", 3)}}},
              "SAISIE 400 : Un texte envoyé contient des caractères illisibles."},
             {{.numero = facture, .entete = {{"objet", "caf\xe9"}}},
              "SAISIE 400 : Un texte envoyé contient des caractères illisibles."},
         })
        EXPECT_EQ(refus([&] { documents_recus::enregistrer(db, piece); }), attendu);
    EXPECT_THAT(refus([&] { enregistrer("FACTURE_VENTE", {{{"article_code", "LAIT"}}}); }), StartsWith("REFUS_METIER 422 : "));

    const std::string commande = enregistrer("BON_COMMANDE_CLI", {{{"article_code", "RIZ"}, {"quantite", 5}}});
    // Marks 2 of the 5 as delivered. The line sent next has no id, so it would push out the stored
    // one, and that is what is refused.
    db.execute("UPDATE lignes_documents SET quantite_livree = 2 WHERE document_numero = ?", {commande});
    EXPECT_THAT(refus([&] { modifier(commande, {{riz}}); }), StartsWith("SAISIE 409 : Cette ligne est déjà livrée en partie"));
    EXPECT_THAT(lignes(commande), ElementsAre("RIZ × 5"));
}

TEST_P(DocumentsRecus, qui_peut_seulement_creer_ne_touche_plus_a_ce_qui_est_valide_ni_aux_prix) {
    article("RIZ", 1000, 10);
    role("VENTE", {{"entetes_documents", {"CREATE"}}});
    connecter("rose", {"VENTE"});
    const std::string facture = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}, {"prix_unitaire_ht", 1}}});
    EXPECT_EQ(entete(facture).texte("statut"), "SAISI");
    EXPECT_EQ(entete(facture).reel("total_net_ht"), 1000);  // a price of 1 would be a discount that she may not grant
    // With CREATE alone, rose can still change and validate a piece that is only SAISI; refus
    // gives an empty text when nothing is refused.
    EXPECT_EQ(
        refus([&] { documents_recus::enregistrer(db, {.numero = facture, .entete = {{"objet", "Riz"}}, .valider = true}); }), "");
    // Once validated, the piece is closed to her; the empty list would have removed its line.
    EXPECT_THAT(refus([&] { documents_recus::enregistrer(db, {.numero = facture, .lignes = std::vector<Row>()}); }),
                HasSubstr("DROIT_REFUSE 403"));
    EXPECT_EQ(lignes(facture).size(), 1);
}

TEST_P(DocumentsRecus, la_piece_d_un_autre_poste_ne_se_modifie_pas) {
    article("RIZ", 1000, 10);
    const std::string facture = enregistrer("FACTURE_VENTE", {{{"article_code", "RIZ"}}});
    Presence telephone;
    telephone.connecter(db, {.login = "awa", .nom = "Awa", .poste = "TÉLÉPHONE"});
    // The lock belongs to the session of the phone. modifier sends no session_id and is stopped;
    // the same change sent with that session_id passes.
    verrous::prendre(db, Piece::DOCUMENT, facture, "", telephone.session_id());
    EXPECT_THAT(refus([&] { modifier(facture, {}, {{"objet", "x"}}); }),
                StartsWith("PIECE_VERROUILLEE 409 : Pièce en cours de modification par Awa sur le poste TÉLÉPHONE"));
    documents_recus::enregistrer(db, {.numero = facture, .entete = {{"objet", "x"}}, .session_id = telephone.session_id()});
    EXPECT_EQ(entete(facture).texte("objet"), "x");
}
