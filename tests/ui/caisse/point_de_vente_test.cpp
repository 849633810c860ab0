// The till as a cashier works it: a scanner that types faster than windows open, one finger, and money to count.

#include "ui/caisse/point_de_vente.h"

#include "aide/base_de_test.h"
#include "aide/relais_de_test.h"
#include "aide_ui/interface.h"
#include "base/processus.h"
#include "db/query_builder.h"
#include "modules/pos_model.h"
#include "modules/societe_model.h"
#include "services/caisse/caisse_defaut.h"
#include "services/caisse/poste_de_vente.h"
#include "ui/caisse/encaissement_dialog.h"
#include "ui/outils/toast.h"

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

// A till without tax and three articles whose code is their name, which makes a basket readable as
// "Riz 2". Coupon costs 0 on purpose: its price has to be typed at the till.
class Caisse : public TestInterface {
protected:
    Caisse() {
        db.insert("parametres_societe", {{"raison_sociale", "Chez Awa"}, {"nb_decimales_montant", 0}});
        societe_model::options(db);
        db.execute("UPDATE options_logiciel SET module_pos_actif = 1, module_caisse_actif = 1, regime_taxes = 'EXONERE'");
        caisse = assurer_caisse_defaut(db)->cle().entier();
        article("613000000001", "Riz", 500);
        article("613000000002", "Lait", 750);
        article("613000000003", "Coupon", 0);
    }
    void article(const char* code, const char* nom, double prix) {
        db.insert("articles", {{"code", nom}, {"code_barre", code}, {"designation", nom}, {"prix_vente_ht", prix}});
    }
    // Takes up the session already open on this till, if there is one; the tests that open the
    // window twice, or that prepare a ticket beforehand, depend on it. Opening may itself raise a
    // question, whose answer must then be queued first.
    PointDeVenteFrame* ouvrir(wxWindow* parent = nullptr) {
        auto caisses = caissiers::caisses(db);
        auto* fenetre = new PointDeVenteFrame(parent, db, {caisses.front(), poste_de_vente::ouvrir(db, caisse), "admin"}, {});
        montrer(*fenetre);
        return fenetre;
    }
    /// As a scanner does, in a few milliseconds and without waiting for anything.
    static void scanner(const std::string& code, const char* entre_touches = "1") {
        processus::executer({"xdotool", "type", "--delay", entre_touches, code + "\n"});
    }
    /// One whose text changes.
    static void toucher(wxWindow& fenetre, const char* debut) {
        for (wxWindow* enfant : fenetre.GetChildren()) {
            if (en_utf8(enfant->GetLabel()).starts_with(debut)) return static_cast<tactile::Controle*>(enfant)->agir();
            toucher(*enfant, debut);
        }
    }
    // Keeps the order of the basket and cuts quantities down to whole numbers, so it suits only
    // tests that sell by the piece.
    static std::vector<std::string> vendus(const PointDeVenteFrame& fenetre) {
        std::vector<std::string> textes;
        for (const auto& l : fenetre.ticket().panier()) textes.push_back(l.article_code + " " + std::to_string(int(l.quantite)));
        return textes;
    }

    BaseDeTest base{Moteur::SQLITE, BaseDeTest::SOCIETE};
    BaseEcrite& db = *base;
    std::int64_t caisse = 0;
};

class Touches : public TestInterface {};

}  // namespace

TEST_F(Caisse, aucun_scan_ne_se_perd_meme_sous_une_fenetre) {
    auto* fenetre = ouvrir();
    // Fired one after the other without waiting; the two scans of Riz have to end up on one line,
    // in first place.
    for (const char* code : {"613000000001", "613000000002", "613000000001"}) scanner(code);
    attendre([&] { return vendus(*fenetre) == std::vector<std::string>{"Riz 2", "Lait 1"}; });

    dans_la_modale([&](wxDialog& quantite) {
        auto* pave = premier<PaveNumerique>(quantite);
        pave->frapper("3");  // by touch
        scanner("613000000002");
        // The digits of the scan reach the box that has the focus, but the pad must come back to
        // the 3 that was touched.
        attendre([&] { return pave->valeur() == 3.0; });
        EXPECT_THAT(vendus(*fenetre), ElementsAre("Riz 2", "Lait 1"));  // the ticket waits for the box
        taper(WXK_RETURN);
    });
    presser(*fenetre, "Quantité");
    // The 3 goes to Riz, the last article scanned, and the scan held back during the dialog then
    // brings Lait from 1 to 2.
    attendre([&] { return vendus(*fenetre) == std::vector<std::string>{"Riz 3", "Lait 2"}; });
}

TEST_F(Caisse, un_avis_laisse_le_pave_libre) {
    auto* gestion = new ui::Frame(nullptr, "Gestion du magasin");
    montrer(*gestion);
    auto* fenetre = ouvrir(gestion);
    fenetre->scanner("613000000001");
    dans_la_modale([&](wxDialog& encaissement) {
        // Where the notices of the till stand.
        const wxRect place = fenetre->place_des_avis();
        // Puts the lower right corner of the dialog on that of the place for notices, where an
        // overlap is most likely.
        encaissement.Move(place.GetRight() - encaissement.GetSize().x, place.GetBottom() - encaissement.GetSize().y);
        const ui::Toast* avis = ui::show_toast(fenetre, "Serveur muet", {.urgent = true});
        laisser_faire();
        for (const char* bouton : {"0", ",", "C", "Ajouter ce montant"})
            EXPECT_FALSE(avis->GetScreenRect().Intersects(nommes(encaissement, bouton).at(0)->GetScreenRect())) << bouton;
        // Takes the notice away before the dialog ends, so that it does not outlive the test.
        ui::close_all();
        encaissement.EndModal(wxID_CANCEL);
    });
    presser(*fenetre, "ENCAISSER");
}

TEST_F(Caisse, un_code_lu_n_est_jamais_une_quantite) {
    auto* fenetre = ouvrir();
    fenetre->scanner("613000000001");
    dans_la_modale([&](wxDialog& quantite) {
        auto* pave = premier<PaveNumerique>(quantite);
        pave->frapper("3");
        scanner("3000000000001");  // of no article
        laisser_faire();
        // At 60 ms a key this is nearer to the pace of fingers, and it must still be taken for a
        // scan.
        scanner("613000000002", "60");  // by a slow one
        attendre([&] { return pave->valeur() == 3.0; });
        // 3 followed by two "00" makes 30000, enough to be asked whether it is meant. "Non"
        // empties the pad, and the 4 typed next starts from nothing.
        pave->frapper("00"), pave->frapper("00");
        dans_la_modale([](wxDialog& enorme) { presser(enorme, "Non"); });
        taper(WXK_RETURN);
        EXPECT_FALSE(pave->valeur());
        taper('4');
        taper(WXK_RETURN);
    });
    presser(*fenetre, "Quantité");
    attendre([&] { return vendus(*fenetre) == std::vector<std::string>{"Riz 4", "Lait 1"}; });
}

TEST_F(Caisse, une_session_finie_ailleurs_se_reprend_avec_son_ticket) {
    auto* fenetre = ouvrir();
    fenetre->scanner("613000000001");
    const auto active = [&] { return pos_model::session_active(db, caisse).value_or(Row()); };
    const std::int64_t premiere = active().entier("id");
    // A session that was paused is opened again under the same id; one that was closed for good is
    // replaced by a new one. In both cases the ticket stays. The first pass leaves the original
    // session active, which the second then closes.
    for (const bool pause : {true, false}) {
        if (pause)
            sessions_caisse::fermer(db, premiere);
        else
            sessions_caisse::cloturer(db, premiere);
        dans_la_modale([&](wxDialog& question) {
            // Queued before "Oui" is pressed, because that answer leads straight to the payment
            // dialog.
            dans_la_modale([](wxDialog& encaissement) { encaissement.EndModal(wxID_CANCEL); });
            presser(question, "Oui");
        });
        presser(*fenetre, "ENCAISSER");
        EXPECT_EQ(active().texte("statut"), sessions_caisse::OUVERTE);
        EXPECT_EQ(active().entier("id") == premiere, pause);
        EXPECT_THAT(vendus(*fenetre), ElementsAre("Riz 1"));
    }
}

TEST_F(Caisse, une_coupure_de_courant_ne_fait_pas_perdre_la_vente) {
    auto* fenetre = ouvrir();
    for (const char* code : {"613000000001", "613000000002", "613000000001"}) fenetre->scanner(code);
    // Destroy sends no close event, so nothing that the window would do on closing takes place, as
    // when the power fails.
    fenetre->Destroy();  // nobody closed it
    laisser_faire();

    dans_la_modale([](wxDialog& question) {
        // 2 × 500 + 750 = 1750, written with the narrow no-break space that separates thousands.
        EXPECT_THAT(textes(question), HasSubstr("1\u202F750"));
        presser(question, "Oui");
    });
    fenetre = ouvrir();
    attendre([&] { return vendus(*fenetre) == std::vector<std::string>{"Riz 2", "Lait 1"}; });

    // Sold since, as far as this till can know: nobody pays twice.
    fenetre->Destroy();
    laisser_faire();
    const auto session = pos_model::session_active(db, caisse).value();
    // A ticket now exists in the session after the basket was kept, so that basket may already
    // have been paid. It is dropped without a question: no answer is queued for one.
    db.insert("tickets_pos", {{"numero", "T1"}, {"session_caisse_id", session["id"]}});
    EXPECT_THAT(vendus(*ouvrir()), IsEmpty());
    laisser_faire();
}

TEST_F(Caisse, une_vente_en_especes_au_clavier) {
    auto* fenetre = ouvrir();
    fenetre->scanner("613000000001");
    dans_la_modale([&](wxDialog& encaissement) {
        // This box opens over the payment dialog once the sale is done, so its action is queued
        // before the keys that lead to it.
        dans_la_modale([&](wxDialog& terminee) {
            EXPECT_FALSE(nommes(terminee, "Vente suivante").empty());
            scanner("613000000002");  // the next client is served at once
        });
        for (const char c : {'2', '0', '0', '0'}) taper(c);
        EXPECT_EQ(premier<PaveNumerique>(encaissement)->valeur(), 2000.0);
        taper(WXK_RETURN);
    });
    presser(*fenetre, "ENCAISSER");
    attendre([&] { return vendus(*fenetre) == std::vector<std::string>{"Lait 1"}; });
    const Row ticket = db.table("tickets_pos").first().value();
    EXPECT_EQ(ticket.reel("total_ttc"), 500);
    // 2000 given for 500 leaves 1500 to hand back.
    EXPECT_EQ(ticket.reel("montant_rendu"), 1500);
}

TEST_F(Caisse, ce_que_le_client_n_a_pas_donne_ne_s_encaisse_pas_tout_seul) {
    auto* fenetre = ouvrir();
    fenetre->scanner("613000000001");
    dans_la_modale([&](wxDialog& encaissement) {
        // Eight nines make 99999999, which is questioned like the quantity above; the answer no
        // must leave the field ready for another amount.
        for (int i = 0; i < 8; ++i) taper('9');
        dans_la_modale([&](wxDialog& enorme) { enorme.EndModal(wxID_NO); });
        taper(WXK_RETURN);
        EXPECT_THAT(textes(encaissement), testing::Not(HasSubstr("faites une facture."))) << "he mistyped it, and types it again";
        // 200 for a sale of 500 leaves 300 missing. Pressing Enter a second time must not complete
        // the payment by itself.
        for (const char c : {'2', '0', '0'}) taper(c);
        taper(WXK_RETURN);
        taper(WXK_RETURN);
        EXPECT_TRUE(encaissement.IsModal());
        EXPECT_THAT(textes(encaissement), HasSubstr("faites une facture."));
        // EXPECT_TRUE does not stop the test, so the state is checked again: EndModal may be
        // called only on a dialog that is still modal.
        if (encaissement.IsModal()) encaissement.EndModal(wxID_CANCEL);
    });
    presser(*fenetre, "ENCAISSER");
    EXPECT_EQ(db.table("tickets_pos").count(), 0);
}

TEST_F(Caisse, un_prix_change_au_bureau_se_dit_avant_de_payer) {
    auto* fenetre = ouvrir();
    db.execute("UPDATE articles SET prix_vente_ht = 600 WHERE code = 'Riz'");  // between two clients
    fenetre->scanner("613000000001");
    // The price is read when the article is scanned, not when the till was opened.
    EXPECT_EQ(fenetre->ticket().lignes().front().total_ligne_ttc, 600);
    db.execute("UPDATE articles SET prix_vente_ht = 700 WHERE code = 'Riz'");  // while this one looks for his purse
    dans_la_modale([&](wxDialog& annonce) {
        EXPECT_THAT(textes(annonce), HasSubstr("700"));
        // The new price is announced in a first dialog, and the payment dialog opens only after
        // it. Both must already show 700.
        dans_la_modale([&](wxDialog& encaissement) {
            EXPECT_THAT(textes(encaissement), HasSubstr("700"));
            encaissement.EndModal(wxID_CANCEL);
        });
        annonce.EndModal(wxID_OK);
    });
    presser(*fenetre, "ENCAISSER");
}

TEST_F(Caisse, un_scan_ne_se_perd_pas_sous_les_tickets) {
    auto* fenetre = ouvrir();
    dans_la_modale([&](wxDialog& tickets) {
        scanner("613000000002");
        // Lets the keys of the scan arrive before Escape closes the window over them.
        laisser_faire();
        taper(WXK_ESCAPE);
        attendre([&] { return !tickets.IsModal(); });
    });
    presser(*fenetre, "Tickets");
    attendre([&] { return vendus(*fenetre) == std::vector<std::string>{"Lait 1"}; });
}

TEST_F(Caisse, personne_ne_paie_ce_qui_manque) {
    // Two conditions are needed for a shortage to count: stock is managed, and the article may not
    // be sold below zero. None was ever received here.
    db.execute("UPDATE options_logiciel SET module_stock_actif = 1");
    db.execute("UPDATE articles SET vendre_en_negatif = 0 WHERE code = 'Riz'");
    auto* fenetre = ouvrir();
    fenetre->scanner("613000000001");
    EXPECT_TRUE(std::ranges::any_of(wxTopLevelWindows, [](const wxWindow* f) { return dynamic_cast<const ui::Toast*>(f); }))
        << "said at once, while the client can still choose something else";
    bool refuse = false;
    dans_la_modale([&](wxDialog& boite) {
        // The payment dialog has a numeric pad; a box without one is therefore the refusal, and
        // nobody was asked for money.
        refuse = !premier<PaveNumerique>(boite);
        boite.EndModal(wxID_CANCEL);
    });
    presser(*fenetre, "ENCAISSER");
    EXPECT_TRUE(refuse);
    EXPECT_THAT(vendus(*fenetre), ElementsAre("Riz 1"));
}

TEST_F(Caisse, un_client_bloque_ne_fait_perdre_aucun_ticket) {
    db.insert("clients", {{"code", "BINTA"}, {"raison_sociale", "Binta"}});
    // Opened before the window so that the ticket put aside belongs to the session that the till
    // then takes up.
    const std::int64_t session = poste_de_vente::ouvrir(db, caisse).entier("id");
    tickets_attente::mettre(db, {.session_id = session, .panier = {{"Riz"}}, .client_code = "BINTA"});
    // Blocked only after the ticket was put aside, which is how a waiting ticket can belong to a
    // client who may no longer buy.
    db.execute("UPDATE clients SET est_bloque = 1 WHERE code = 'BINTA'");
    auto* fenetre = ouvrir();
    fenetre->scanner("613000000002");
    bool refuse = false;
    dans_la_modale([&](wxDialog& attente) {
        dans_la_modale([&](wxDialog& refus) {
            refuse = true;
            refus.EndModal(wxID_OK);
        });
        presser(attente, "Rappeler");
    });
    toucher(*fenetre, "En attente (");
    EXPECT_TRUE(refuse);
    // The refusal comes before anything is moved: the waiting ticket still waits, and the current
    // one keeps its article.
    EXPECT_EQ(tickets_attente::nombre(db, session), 1);
    EXPECT_THAT(vendus(*fenetre), ElementsAre("Lait 1"));
}

TEST_F(Caisse, une_societe_sans_nom_en_donne_un_avant_le_premier_ticket) {
    db.execute("UPDATE parametres_societe SET raison_sociale = ''");
    dans_la_modale([](wxDialog& ouverture) {
        // The name is asked for once the opening has been confirmed, so this answer is queued from
        // inside the opening dialog.
        dans_la_modale([](wxDialog& question) {
            premier<ui::TextCtrl>(question)->mettre("Chez Binta");
            presser(question, "Enregistrer");
        });
        ouverture.EndModal(wxID_OK);
    });
    EXPECT_TRUE(point_de_vente::ouvrir(nullptr, db, {}));
    EXPECT_EQ(db.fetch_scalar("SELECT raison_sociale FROM parametres_societe"), Value("Chez Binta"));
}

TEST_F(Caisse, un_client_inconnu_se_cree_sur_son_ticket) {
    // With codes generated, the name is enough to save the new client.
    db.execute("UPDATE options_logiciel SET generation_auto_code_client = 1");
    auto* fenetre = ouvrir();
    fenetre->scanner("613000000001");
    dans_la_modale([](wxDialog& choix) {
        premier<ui::SearchCtrl>(choix)->SetValue(en_wx("Koffi Mensah"));
        EXPECT_THAT(textes(choix), HasSubstr("Créer « Koffi Mensah »"));
        dans_la_modale([](wxDialog&) { taper('S', wxMOD_CONTROL); });
        taper(WXK_RETURN);
        attendre([&] { return !choix.IsModal(); });
    });
    toucher(*fenetre, "Client :");
    // Searching by the code on the ticket proves two things at once: the client was created, and
    // the ticket now bears his code.
    EXPECT_EQ(db.fetch_scalar("SELECT raison_sociale FROM clients WHERE code = ?", {fenetre->ticket().client_code()}),
              Value("Koffi Mensah"));
}

TEST_F(Caisse, le_ticket_en_cours_refuse_sans_rien_perdre) {
    TicketEnCours ticket(db);
    // Stands for the cashier who is asked for a price; an empty value means that he gave none, and
    // the article is then not added.
    const auto prix = [](std::optional<double> saisi) { return [=](const PrixArticle&) { return saisi; }; };
    EXPECT_EQ(ticket.ajouter("Coupon", prix({})), std::nullopt);
    EXPECT_TRUE(ticket.vide());
    ticket.ajouter("Coupon", prix(100));
    ticket.ajouter("Coupon", prix(200));  // typed prices never merge
    ticket.ajouter("Riz", {});
    EXPECT_THROW(ticket.modifier(2, {.article_code = "Riz", .remise = 400}), ErreurMetier);
    EXPECT_THROW(ticket.changer_client("PERSONNE"), ErreurMetier);
    EXPECT_EQ(totaux(ticket.lignes()).total_ttc, 800);

    db.execute("UPDATE articles SET disponible_pos = 0 WHERE code = 'Riz'");
    // Goods that a supervisor set aside with his discount are still the client's.
    db.execute("UPDATE articles SET taux_remise_max = 10 WHERE code = 'Lait'");
    const auto reprise = ticket.reprendre(
        {.panier = {{"Riz"}, {.article_code = "Lait", .quantite = 2, .remise = 20}}, .client_code = {}, .libelle = {}});
    EXPECT_THAT(reprise.ecartees, HasSubstr("Riz"));
    EXPECT_EQ(reprise.ramenees, "Remise de 20 % refusée sur « Lait » : le maximum est de 10 %.");
    // Lait alone is left: 2 × 750 = 1500, less the 10 % allowed, makes 1350. The lines of the
    // earlier ticket are gone, since taking one up replaces the basket.
    EXPECT_EQ(totaux(ticket.lignes()).total_ttc, 1350);
}

TEST_F(Touches, les_touches_font_un_nombre_lisible) {
    // Leading zeros and a lone comma still give 0, and a second comma is ignored. After C, or once
    // the last digit is erased, the pad holds no value at all, which is not the same as 0.
    const struct {
        std::vector<const char*> touches;
        std::optional<double> valeur;
    } cas[] = {{{"0", "0"}, 0},        {{"00"}, 0},          {{","}, 0},
               {{"0", ",", "5"}, 0.5}, {{"12", "00"}, 1200}, {{"1", ",", ",", "5"}, 1.5},
               {{"7", "C"}, {}},       {{"7", "⌫"}, {}}};
    ui::Frame fenetre(nullptr, "Pavé");
    PaveNumerique pave(&fenetre, {});
    for (const auto& c : cas) {
        pave.proposer({});
        for (const char* touche : c.touches) pave.frapper(touche);
        EXPECT_EQ(pave.valeur(), c.valeur) << c.touches.front();
    }
    pave.proposer(1500);
    // A proposed amount is replaced by the first key: the result is 2, not 15002.
    pave.frapper("2");
    EXPECT_EQ(pave.valeur(), 2);
}

TEST(Encaissement, les_billets_proposes) {
    // 12300 rounded up to the next 500, 1000 and 2000. An amount equal to the sum due is not
    // proposed, which is why 10000 gives none.
    EXPECT_THAT(montants_rapides(12300), ElementsAre(12500, 13000, 14000));
    EXPECT_THAT(montants_rapides(1500), ElementsAre(2000, 5000, 10000));
    EXPECT_THAT(montants_rapides(10000), IsEmpty());
}

TEST(Douchette, va_plus_vite_que_les_doigts) {
    Rafale rafale;
    long t = 1000;
    // Hides the global taper: keys go straight to the burst detector with an invented clock in
    // milliseconds, so the test depends on no real delay.
    const auto taper = [&](const char* texte, long entre) {
        for (const char* c = texte; *c; ++c) rafale.frapper(*c, t += entre);
    };
    // Four digits at 80 ms come from fingers; after a gap of 300 ms the code runs at 12 ms a key.
    // Only the fast part may be returned.
    taper("6130", 80), t += 300, taper("4006381333931", 12);
    EXPECT_EQ(rafale.finir(t += 12), "4006381333931");
    taper("1500", 90);
    EXPECT_EQ(rafale.finir(t += 90), "");
    // Fast enough, but two characters are too few for a code.
    taper("12", 5);
    EXPECT_EQ(rafale.finir(t += 5), "");
    taper("1234", 10);
    // The keys were quick, yet Enter came 400 ms later: a scanner sends it at the same pace as the
    // rest.
    EXPECT_EQ(rafale.finir(t += 400), "");
}

TEST_F(TestInterface, une_caisse_dit_que_son_serveur_tarde) {
    if (BaseDeTest::serveur(Moteur::MYSQL).empty()) GTEST_SKIP();
    const BaseDeTest base(Moteur::MYSQL, BaseDeTest::SOCIETE);
    base->insert("articles", {{"code", "RIZ"}, {"code_barre", "613000000001"}, {"designation", "Riz"}, {"prix_vente_ht", 500}});
    societe_model::options(*base);
    base->execute("UPDATE options_logiciel SET module_pos_actif = 1, module_caisse_actif = 1, regime_taxes = 'EXONERE'");
    // Only the till goes through the relay, while the data above is written directly, so silencing
    // the relay slows nothing but the window under test.
    RelaisDeTest relais(base.params());
    DatabaseWorker db(Moteur::MYSQL, relais.params);
    const std::int64_t caisse = assurer_caisse_defaut(db)->cle().entier();
    auto* fenetre =
        new PointDeVenteFrame(nullptr, db, {caissiers::caisses(db).front(), poste_de_vente::ouvrir(db, caisse), "admin"}, {});
    montrer(*fenetre);
    // Silenced after the window is shown, since opening it needs the server too.
    relais.muet = true;
    bool dit = false;
    ui::TimerDAffichage regard;  // while the scan waits
    regard.Bind(wxEVT_TIMER, [&](wxTimerEvent&) {
        for (wxWindow* avis : wxTopLevelWindows)
            dit = dit || textes(*avis).find("Le serveur tarde à répondre") != std::string::npos;
        // The relay speaks again only once the notice has been seen, so the scans cannot go
        // through before the cashier was told.
        if (dit) relais.muet = false;
    });
    regard.Start(100);
    for (int i = 0; i < 2; ++i) scanner("613000000001");
    // What was scanned is sold once the server is back.
    attendre([&] { return !fenetre->ticket().vide() && fenetre->ticket().panier().front().quantite == 2; });
    EXPECT_TRUE(dit);
}
