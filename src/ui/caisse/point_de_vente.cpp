/*
 * Sells at the touch till, from the opening of a cash session to its closing. Scans, keys and
 * touches end in changes to the ticket; montrer() then draws it and saves the cart, so that a sale
 * cut short can be offered again. essayer() turns business refusals and a silent or busy base into
 * messages. Before a payment come the state of the session, a sale left in doubt and fresh prices,
 * in that order. Stock checks, the change of day and the count of waiting carts are asked in the
 * background and answer through callbacks.
 */
#include "ui/caisse/point_de_vente.h"

#include "base/dates.h"
#include "base/textes.h"
#include "config/produit.h"
#include "impression/nombres_imprimes.h"
#include "services/caisse/caisse_defaut.h"
#include "services/caisse/poste_de_vente.h"
#include "services/caisse/tickets_service.h"
#include "services/droits/rbac.h"
#include "services/stock/mouvements_service.h"
#include "ui/assistant/hote_assistant.h"
#include "ui/caisse/catalogue_tactile.h"
#include "ui/caisse/cloture_caisse_dialog.h"
#include "ui/caisse/dialogues_caisse.h"
#include "ui/caisse/encaissement_dialog.h"
#include "ui/caisse/impression_caisse.h"
#include "ui/caisse/ouverture_caisse_dialog.h"
#include "ui/caisse/tickets_panel.h"
#include "ui/caisse/volet_ticket.h"
#include "ui/navigation/commandes_fenetre.h"
#include "ui/navigation/fenetre_principale.h"
#include "ui/outils/application.h"
#include "ui/outils/clavier.h"
#include "ui/outils/ecran.h"
#include "ui/outils/modale.h"
#include "ui/outils/nom_societe.h"
#include "ui/outils/patienter.h"
#include "ui/outils/refus.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"

using nombres_imprimes::quantite;
using tactile::Bouton;
using tactile::Genre;
using ui::C;

static const Journal LOG("ui.caisse.point_de_vente");
static constexpr const char* TITRE = "Point de vente";

// The parameter poste is moved away first, so the other initialisers read poste_. Members are
// built in the order of their declaration: poste_ has to be declared before session_id_, vente_
// and depot_.
PointDeVenteFrame::PointDeVenteFrame(wxWindow* parent, DatabaseWorker& db, Poste poste, ui::Action a_la_fermeture)
    : Frame(parent, tr(TITRE) + " — " + produit::actuel().nom),
      db_(db),
      poste_(std::move(poste)),
      session_id_(poste_.session.entier("id")),
      a_la_fermeture_(std::move(a_la_fermeture)),
      montants_(db),
      ticket_(db),
      vente_(db, poste_.session),
      depot_(poste_de_vente::depot(db, poste_.caisse.id)),
      jour_(aujourdhui()),
      douchette_(
          [this](const std::string& code) {
              // While the base doesn't answer, nothing that looks like a scan is dropped.
              return ui::base_au_travail() || sans_echec("ui.caisse.point_de_vente", true,
                                                         [&] { return catalogue_pos::article_scanne(db_, code).has_value(); });
          },
          [] { wxWakeUpIdle(); },
          [this](const std::string& code) {
              wxBell();
              dire_inconnu(code);
          }) {
    SetSize(FromDIP(wxSize(1024, 768)));
    SetMinSize(FromDIP(wxSize(900, 560)));
    // On a screen with less than 700 units of height, the margins go from 10 to 8 and the ticket
    // pane is told to save room.
    const bool bas = ecran::zone_pour(this).height < FromDIP(700);
    // The prices are given as a function, since ticket_.remplacer() can put another cart in place:
    // the catalogue asks whatever ticket_ holds at that moment. A touched article goes through
    // essayer(), as ajouter() can be refused.
    catalogue_ = new CatalogueTactile(this, db_, montants_,
                                      {.depot = depot_,
                                       .prix = [this]() -> PrixTicket& { return ticket_.prix(); },
                                       .toucher = [this](std::string article) { essayer([&] { ajouter(article); }); }});
    volet_ = new VoletTicket(this, montants_,
                             {.client = [this] { choisir_client(); },
                              .attente =
                                  [this] {
                                      // The new ticket waits until the cart is really kept: after
                                      // a refusal it stays on the screen.
                                      if (mettre_en_attente()) nouveau_ticket();
                                  },
                              .moins = [this] { incrementer(-1); },
                              .plus = [this] { incrementer(1); },
                              .quantite = [this] { demander_quantite(); },
                              .remise = [this] { demander_remise(); },
                              .prix = [this] { demander_prix(); },
                              .retirer = [this] { retirer(); },
                              .vider = [this] { vider(); },
                              .encaisser = [this] { encaisser(); }},
                             bas);
    auto* milieu = new wxBoxSizer(wxHORIZONTAL);
    milieu->Add(catalogue_, 1, wxEXPAND | wxALL, FromDIP(bas ? 8 : 10));
    milieu->Add(volet_, 0, wxEXPAND | wxTOP | wxRIGHT | wxBOTTOM, FromDIP(bas ? 8 : 10));
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(creer_bandeau(), 0, wxEXPAND);
    pile->Add(milieu, 1, wxEXPAND);
    SetSizer(pile);

    Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
        // Two fifths of the width, within bounds: at normal scale 900 gives 360, raised to 400,
        // and 1920 gives 768, cut to 600. It is set before Skip(), so that the layout that follows
        // already counts with it.
        volet_->SetMinSize({std::clamp(GetClientSize().x * 2 / 5, FromDIP(400), FromDIP(600)), -1});
        e.Skip();
    });
    Bind(wxEVT_CHAR_HOOK, [this](wxKeyEvent& e) { sur_touche(e); });
    Bind(wxEVT_CLOSE_WINDOW, [this](wxCloseEvent& e) { fermer(e); });
    Bind(wxEVT_IDLE, [this](wxIdleEvent& e) {
        au_repos();
        e.Skip();
    });
    // The search keeps the keyboard, whatever was touched: the next scan goes there. Only the Tab key takes it elsewhere.
    Bind(wxEVT_CHILD_FOCUS, [this](wxChildFocusEvent& e) {
        // The focus is still moving while this event is handled, so it is taken back afterwards.
        // By then another window may be in front, and its keyboard is left alone.
        if (!catalogue_->recherche()->IsDescendant(FindFocus()) && !ui::au_clavier())
            CallAfter([this] {
                if (IsActive()) catalogue_->recherche()->SetFocus();
            });
        e.Skip();
    });
    horloge_.Bind(wxEVT_TIMER, [this](wxTimerEvent&) {
        info_->Refresh();
        commencer_la_journee();
        // Somebody else may have set a cart aside for this cashier.
        comptage_.demander(
            db_, [id = session_id_](DatabaseWorker& db) { return tickets_attente::nombre(db, id); },
            [this](std::int64_t n) { montrer_attentes(n); }, [](const std::string&) {});
    });
    // Every 20 seconds, which is also about how late the minutes in the banner can be. When the
    // count of waiting carts fails, the old figure stays until the next round.
    horloge_.Start(20'000);
    // Either a sale that was never paid is offered again, or one that was recorded before the stop
    // is reported, not both. Both open a dialog, so they wait until the constructor is done.
    if (auto vente = vente_.interrompue(db_, poste_.caisse.id))
        CallAfter([this, vente = std::move(*vente)] { reprendre_interrompue(vente); });
    else if (auto vendue = vente_.vendue_avant_l_arret(db_, poste_.caisse.id))
        CallAfter([this, vendue = std::move(*vendue)] { dire_enregistree(vendue); });
    // Straight to the pane and not through montrer(), which would save the empty cart over the
    // interrupted one before the cashier has answered.
    volet_->montrer(ticket_, -1);
    compter_attentes();
    catalogue_->recherche()->SetFocus();
}

// The window -------------------------------------------------------------------------------------------------

wxWindow* PointDeVenteFrame::creer_bandeau() {
    auto* bandeau = new ui::Panel(this);
    bandeau->SetBackgroundColour(C::SIDEBAR_BG);
    bandeau->SetMinSize(FromDIP(wxSize(-1, 60)));
    info_ = new ui::Panel(bandeau);
    vn_theme::a_peindre(info_, [this](vn_theme::Contexte& p) { peindre_poste(p); });
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(info_, 1, wxEXPAND | wxLEFT, FromDIP(16));
    const auto bouton = [&](const char* libelle, int largeur, ui::Action action, Genre genre = Genre::SOMBRE) {
        auto* b =
            new Bouton(bandeau, libelle, std::move(action), {.genre = genre, .taille = {largeur, 44}, .police = ui::bold(11)});
        rangee->Add(b, 0, wxALIGN_CENTER_VERTICAL | wxRIGHT, FromDIP(8));
        return b;
    };
    imprimante_ = bouton(
        "Imprimante", 120,
        [this] {
            const ui::Action agir = reessayer_;  // it takes itself away
            agir();
        },
        Genre::DANGER);
    // Stays hidden until montrer_panne() brings something to try again.
    imprimante_->Hide();
    attentes_ = bouton("En attente¦ticket", 150, [this] { rappeler(); });
    bouton("Tickets", 100, [this] { montrer_les_tickets(); });
    if (rbac().can(poste_de_vente::RESSOURCE, "LIST")) bouton("Journal", 100, [this] { montrer_journal(); });
    bouton("Fermer la caisse", 170, [this] { cloturer(); });
    bouton("Quitter", 100, [this] { quitter(); });
    bandeau->SetSizer(rangee);
    return bandeau;
}

// An empty action hides the button again. Show() returns true when the visibility really changed,
// and the banner is laid out again in that case alone.
void PointDeVenteFrame::montrer_panne(ui::Action reessayer) {
    reessayer_ = std::move(reessayer);
    if (imprimante_->Show(static_cast<bool>(reessayer_))) imprimante_->GetParent()->Layout();
}

/// On one line after the title; on a narrow screen in two, without it.
void PointDeVenteFrame::peindre_poste(vn_theme::Contexte& p) const {
    auto& gc = *p.gc;
    // Takes the hour and minutes out of a stamp that has the date first: ten characters, a
    // separator, then "14:32:08" gives "14:32".
    const std::string point = "   ·   ", heure = maintenant().substr(11, 5);
    const std::string session = tr("session {numero}", {{"numero", poste_.session["numero"]}}),
                      caissier = tr("caissier {login}", {{"login", poste_.caissier}});
    const auto ecrire = [&](const std::string& texte, const wxFont& police, const wxColour& couleur, double x, double milieu) {
        const auto t = vn_theme::mesurer(gc, texte, police, couleur);
        gc.DrawText(ui::a_lire(texte), p.x(x, t.l), milieu - t.h / 2);
        return t.l;
    };
    const std::string tout = poste_.caisse.libelle + point + session + point + caissier + point + heure;
    const double titre = vn_theme::mesurer(gc, tr(TITRE), ui::black(15), C::SIDEBAR_ATXT).l + FromDIP(18);
    // One line needs the title, a gap of 18 and the whole text to fit in the width less 12.
    // Otherwise the title goes and the rest is drawn at 33 % and 70 % of the height.
    if (titre + vn_theme::mesurer(gc, tout, ui::font(11), C::SIDEBAR_TEXT).l <= p.largeur - FromDIP(12)) {
        ecrire(tr(TITRE), ui::black(15), C::SIDEBAR_ATXT, 0, p.hauteur / 2);
        ecrire(tout, ui::font(11), C::SIDEBAR_TEXT, titre, p.hauteur / 2);
        return;
    }
    const double large_heure = vn_theme::mesurer(gc, point + heure, ui::bold(12), C::SIDEBAR_ATXT).l;
    // The width of the time is set aside first: a long name of the till is shortened, the time
    // never.
    const std::string caisse = vn_theme::abreger(gc, poste_.caisse.libelle, ui::bold(12), p.largeur - large_heure - FromDIP(12));
    ecrire(caisse + point + heure, ui::bold(12), C::SIDEBAR_ATXT, 0, p.hauteur * 0.33);
    const double place = p.largeur - FromDIP(12);
    const std::string entier = caissier + point + session;  // half a number says nothing
    // When both don't fit, the session goes altogether and the name of the cashier is shortened if
    // it must be.
    const bool tient = vn_theme::mesurer(gc, entier, ui::font(10), C::SIDEBAR_TEXT).l <= place;
    ecrire(vn_theme::abreger(gc, tient ? entier : caissier, ui::font(10), place), ui::font(10), C::SIDEBAR_TEXT, 0,
           p.hauteur * 0.7);
}

wxRect PointDeVenteFrame::place_des_avis() const {
    return ecran::place_de(catalogue_);
}

void PointDeVenteFrame::basculer_plein_ecran() {
    ShowFullScreen(!IsFullScreen());
}

// This hook sees a key before the control that has the focus. Where it returns without Skip(), the
// control never gets the key; what isn't for the till has to be skipped, or typing in the search
// would stop.
void PointDeVenteFrame::sur_touche(wxKeyEvent& e) {
    const bool cherche = !catalogue_->recherche()->valeur().empty();
    const int code = e.GetKeyCode();
    if (dynamic_cast<tactile::Controle*>(FindFocus())) {
        if (code == WXK_RETURN || code == WXK_NUMPAD_ENTER || code == WXK_SPACE) {
            e.Skip();  // presses the button that the Tab key found
            return;
        }
        // Typing while a button has the focus goes on in the search. The key was meant for the
        // button, so its character is added by hand once the focus has moved. Plus and minus go on
        // to the quantity below.
        if (const wxChar c = ui::caractere(e); c && c != '+' && c != '-') {
            catalogue_->recherche()->SetFocus();
            catalogue_->recherche()->AppendText(wxString(c));
            return;
        }
    }
    switch (code) {
        case WXK_F12: encaisser(); return;
        case WXK_F11: basculer_plein_ecran(); return;
        case WXK_PAGEDOWN: catalogue_->tourner(1); return;
        case WXK_PAGEUP: catalogue_->tourner(-1); return;
        case WXK_UP: volet_->parcourir(-1); return;
        case WXK_DOWN: volet_->parcourir(1); return;
        case WXK_RETURN:
        case WXK_NUMPAD_ENTER: {
            // A scan counts alone, whatever was left in the field before it.
            const std::string texte = catalogue_->recherche()->valeur(), &lu = douchette_.lu();
            // With "caf" left in the field and "3017" scanned after it, the field reads "caf3017":
            // it ends with the scan, and "3017" alone is looked up. Without a scan at its end, the
            // whole text counts as typed.
            scanner(!lu.empty() && texte.ends_with(lu) ? lu : texte);
            return;
        }
        default: break;
    }
    // Plus and minus change the quantity while the search is empty. Once something is typed they
    // belong to the text, as in a code with a dash. Escape clears a search, and otherwise goes its
    // usual way.
    if (code == WXK_ESCAPE && cherche)
        catalogue_->recommencer();
    else if (!cherche && (code == WXK_NUMPAD_ADD || ui::caractere(e) == '+'))
        incrementer(1);
    else if (!cherche && (code == WXK_NUMPAD_SUBTRACT || ui::caractere(e) == '-'))
        incrementer(-1);
    else
        e.Skip();
}

/// What was scanned while a window was open.
void PointDeVenteFrame::au_repos() {
    if (ui::une_modale()) return;  // it still is
    // Takes the kept scans one after the other, until none is left. When the server is lost,
    // scanner() gives its code back and starts reprise_: without that test, this loop would take
    // the same code again and again without a pause.
    while (!reprise_.IsRunning()) {
        const std::string code = douchette_.suivant();
        if (code.empty()) return;
        scanner(code);
    }
}

// Runs something the cashier asked for. A business refusal, a lost connection or a busy base ends
// it with a message; other errors go on to the caller. What was done before the error stays done,
// and the caller isn't told: those who need to know set a flag as the last step of the act.
void PointDeVenteFrame::essayer(const std::function<void()>& acte) {
    try {
        acte();
    } catch (const ErreurMetier& e) {
        dire_refus(e);
    } catch (const ErreurBase& e) {
        if (e.genre != ErreurBase::CONNEXION && e.genre != ErreurBase::OCCUPEE) throw;
        tactile::dire(this, TITRE, refus::raison(e));
    }
}

void PointDeVenteFrame::dire_refus(const ErreurMetier& refus) {
    std::string message = refus.what();
    // Only a lack of stock gets advice on top of the reason. The hint about the article's own page
    // is kept for those who may change articles.
    if (dynamic_cast<const tickets_service::StockInsuffisant*>(&refus)) {
        message +=
            "\n\n" + tr("Vendez-en moins, ou retirez cet article du ticket.") + "\n" + mouvements_service::conseil_entree();
        if (rbac().can("articles", "UPDATE"))
            message += "\n" + tr("Il se prépare à la commande ? Décochez le suivi du stock sur sa fiche.");
    }
    tactile::dire(this, TITRE, message);
}

// The ticket -------------------------------------------------------------------------------------------------

void PointDeVenteFrame::montrer(int choisie) {
    // Belongs after a change of the ticket: the pane shows it with the given line chosen, -1 for
    // none, and the cart is saved with its client and the number of a sale in doubt. Without the
    // saving, a restart would bring back an older cart.
    volet_->montrer(ticket_, choisie);
    vente_.garder(ticket_.panier(), ticket_.client_code(), douteuse_.numero);
}

// Both the Enter key and the scans that were kept come through here. Blank text is dropped. The
// rule is the order: what is scanned first is sold first, even when the server is away for a
// while.
void PointDeVenteFrame::scanner(const std::string& texte) {
    if (rogner(texte).empty()) return;
    if (reprise_.IsRunning()) {  // behind those that wait for the server
        douchette_.garder(texte);
        catalogue_->recherche()->mettre("");
        return;
    }
    essayer([&] {
        try {
            vendre_scan(texte);
        } catch (const ErreurBase& e) {
            // A busy base isn't waited for here: like the other errors, it goes to essayer(),
            // which says so.
            if (e.genre != ErreurBase::CONNEXION) throw;
            // It is sold as soon as the server is back, and those that follow after it.
            constexpr int DELAI_MS = 2000;
            douchette_.rendre(texte);
            // Each new try during the same cut passes here, and the flag keeps the notice to one.
            // It falls once vendre_scan() has returned without an error.
            if (!std::exchange(en_attente_du_serveur_, true))
                ui::show_toast(this, tr("Les articles scannés seront ajoutés dès que le serveur répondra."),
                               {.etat = vn_theme::Etat::WARNING});
            catalogue_->recherche()->mettre("");
            // For these two seconds au_repos() takes nothing and new scans line up. After them,
            // the code given back is tried again.
            reprise_.StartOnce(DELAI_MS);
            return;
        }
        en_attente_du_serveur_ = false;
    });
}

void PointDeVenteFrame::vendre_scan(const std::string& texte) {
    const auto scanne = catalogue_pos::article_scanne(db_, texte);
    std::string code = scanne ? scanne->code : "";
    bool plusieurs = false;
    if (code.empty()) {
        // No article has this exact code, so it is searched as text, in the family now shown. Two
        // results are enough to decide: a single one is sold at once, while two mean that the
        // cashier has to choose in the catalogue.
        const auto trouves = catalogue_pos::articles(db_, {catalogue_->filtre().famille_code, texte}, {2, 0});
        if (trouves.size() == 1) code = trouves.front().code;
        plusieurs = trouves.size() > 1;
    }
    if (code.empty()) {
        // It stays in view, and the next scan takes its place.
        wxBell();
        catalogue_->recherche()->SelectAll();
        if (!plusieurs)  // the catalogue shows them
            dire_inconnu(texte);
        else if (avis_)
            avis_->close();
        return;
    }
    // Before the article is added: if ajouter() is refused, the code is already out of the search
    // and the next scan isn't typed behind it.
    catalogue_->recommencer();
    ajouter(code, scanne ? scanne->conditionnement_id : 0);
}

void PointDeVenteFrame::avertir(const std::string& texte) {
    // One notice at a time: the new one takes the place of the last, instead of piling up during a
    // quick series of scans.
    if (avis_) avis_->close();
    avis_ = ui::show_toast(this, texte, {.etat = vn_theme::Etat::WARNING, .duree_ms = 5000});
}

void PointDeVenteFrame::dire_inconnu(const std::string& code) {
    avertir(tr("Aucun article ne répond à « {texte} ».", {{"texte", code}}));
}

/// A till that stayed open overnight shows the promotions of the new day.
void PointDeVenteFrame::commencer_la_journee() {
    // A ticket under way keeps its day. jour_ moves on in nouveau_ticket(), so as long as the
    // server doesn't answer, the next tick of the clock tries again.
    if (!ticket_.vide() || jour_ == aujourdhui()) return;
    veille_.demander(
        db_, [](DatabaseWorker& db) { return db.maintenant_serveur(); },
        [this](const std::string&) {  // the server answers: reading the page won't keep anybody waiting
            // Looked at a second time: an article may have been scanned while the answer was on
            // its way, and that ticket must not be emptied.
            if (ticket_.vide()) nouveau_ticket();
        },
        [](const std::string&) {});
}

void PointDeVenteFrame::ajouter(const std::string& article_code, std::int64_t conditionnement_id) {
    const auto demander = [this](const PrixArticle& article) {
        return tactile::demander_nombre(this, tr("Prix de « {designation} »", {{"designation", article.designation}}),
                                        {.precision = tr("Prix unitaire TTC")});
    };
    // Has to be read before the article goes in, after which the ticket is no longer empty.
    const bool premier = ticket_.vide();
    const auto place = ticket_.ajouter(article_code, demander, conditionnement_id);
    // No place means that nothing was added: there is nothing to show, to save or to check.
    if (!place) return;
    if (premier) catalogue_->accorder(article_code);
    montrer(static_cast<int>(*place));
    verifier_le_stock(article_code);
}

/// Said at once, while the client can still choose something else; nobody waits for the answer.
void PointDeVenteFrame::verifier_le_stock(const std::string& article_code) {
    // Codes stay in the set until an answer has come. An article scanned in the meantime asks
    // again for those before it, and after a failed request they go along with the next one.
    a_verifier_.insert(article_code);
    std::vector<LigneCalculee> lignes;
    // Every line of these articles goes along, not just the last one added, so that their
    // quantities can count together. They are copies: the ticket may change while the request
    // runs.
    for (const LigneCalculee& ligne : ticket_.lignes())
        if (a_verifier_.contains(ligne.article_code)) lignes.push_back(ligne);
    stock_.demander(
        db_,
        [lignes = std::move(lignes), depot = depot_](DatabaseWorker& db) { return tickets_service::manque(db, depot, lignes); },
        [this](const std::string& manque) {
            a_verifier_.clear();
            if (!manque.empty()) avertir(manque);
        },
        [](const std::string&) {});
}

// The shared way of all the buttons that change the chosen line; without a chosen line nothing
// happens. The change is made on a copy, so a dialog that is given up or an error leaves the
// ticket as it was.
void PointDeVenteFrame::modifier(const std::function<void(LignePanier&, const LigneCalculee&)>& changement) {
    const int choisie = volet_->choisie();
    if (choisie < 0) return;
    const auto i = static_cast<std::size_t>(choisie);
    essayer([&] {
        LignePanier ligne = ticket_.panier()[i];
        const std::string article = ticket_.lignes()[i].article_code;
        const double avant = ligne.quantite;
        // The change may open a dialog. Scans wait in the meantime, see au_repos(), so i still
        // means the same line afterwards.
        changement(ligne, ticket_.lignes()[i]);
        // Zero or less takes the line out: minus on a quantity of 1 gives 0, and the line goes. A
        // copy that comes back unchanged doesn't touch the ticket.
        if (ligne.quantite <= 0)
            ticket_.retirer(i);
        else if (ligne != ticket_.panier()[i])
            ticket_.modifier(i, ligne);
        // Keeps the choice inside the ticket. With three lines and the last one removed, min(2, 1)
        // chooses the new last line; when the only line goes, min(0, -1) gives -1, no choice.
        montrer(std::min(choisie, static_cast<int>(ticket_.panier().size()) - 1));
        // Only more of an article can newly exceed the stock, so selling less asks nothing.
        if (ligne.quantite > avant) verifier_le_stock(article);
    });
}

void PointDeVenteFrame::incrementer(int pas) {
    modifier([=](LignePanier& ligne, const LigneCalculee&) { ligne.quantite += pas; });
}

void PointDeVenteFrame::retirer() {
    // Zero is what modifier() takes for a removal.
    modifier([](LignePanier& ligne, const LigneCalculee&) { ligne.quantite = 0; });
}

void PointDeVenteFrame::demander_quantite() {
    modifier([this](LignePanier& ligne, const LigneCalculee& calculee) {
        const auto saisie = tactile::demander_nombre(
            this, "Quantité",
            {.initial = ligne.quantite, .precision = calculee.designation, .plafond = tactile::QUANTITE_ENORME});
        // No answer and 0 are the same here: the quantity stays. Taking the line out is left to
        // its own button.
        if (saisie.value_or(0) != 0) ligne.quantite = *saisie;
    });
}

void PointDeVenteFrame::demander_remise() {
    modifier([this](LignePanier& ligne, const LigneCalculee& calculee) {
        const double taux = calculee.taux_remise;
        // Where no discount is possible the number pad isn't opened. The cashier reads why: the
        // article is in promotion, or the settings allow none.
        if (calculee.remise_max <= 0)
            return tactile::dire(
                this, "Remise (%)",
                calculee.promotion_code.empty()
                    ? tr("Aucune remise n'est permise. L'administrateur en fixe le maximum : "
                         "Paramètres ▸ Commercial.")
                    : tr("« {designation} » est en promotion : pas d'autre remise.", {{"designation", calculee.designation}}));
        const auto saisie =
            tactile::demander_nombre(this, "Remise (%)",
                                     {taux != 0 ? std::optional(taux) : std::nullopt,
                                      tr("{designation} — maximum {maximum} %",
                                         {{"designation", calculee.designation}, {"maximum", quantite(calculee.remise_max)}})});
        // Unlike the quantity and the price, 0 is taken as an answer: that is how a discount is
        // taken off again. Only giving up leaves the line alone.
        if (saisie) ligne.remise = saisie;
    });
}

void PointDeVenteFrame::demander_prix() {
    modifier([this](LignePanier& ligne, const LigneCalculee& calculee) {
        const auto saisie =
            tactile::demander_nombre(this, "Prix unitaire TTC", {calculee.prix_unitaire_ttc, calculee.designation});
        // A price of 0 is not taken: the old one stays, just as when the dialog is given up.
        if (saisie.value_or(0) != 0) ligne.prix_ttc = saisie;
    });
}

void PointDeVenteFrame::choisir_client() {
    essayer([&] {
        const auto code = ChoixClientDialog(this, db_).demander();
        if (!code) return;
        ticket_.changer_client(*code);
        montrer(-1);
        // The catalogue shows the prices of ticket_.prix(), which may differ for this client, so
        // it is read again.
        catalogue_->charger();
    });
}

/// The current was cut in the middle of a sale.
void PointDeVenteFrame::reprendre_interrompue(const tickets_attente::Rappel& vente) {
    // This runs a little after the window was built: a ticket begun meanwhile is not replaced.
    if (!ticket_.vide()) return;
    essayer([&] {
        // Put together apart from ticket_, which changes only once the cashier has said yes. The
        // question can already name the total at the prices of now.
        TicketEnCours repris(db_);
        const std::string refus = repris.reprendre(vente).raisons();
        if (!repris.vide() &&
            tactile::demander(this, TITRE,
                              tr("Une vente de {total} était en cours quand le programme s'est arrêté.\n\nLa reprendre ?",
                                 {{"total", montants_.avec_devise(totaux(repris.lignes()).total_ttc)}}) +
                                  (refus.empty() ? "" : "\n\n" + refus),
                              true)) {
            ticket_.remplacer(std::move(repris));
            catalogue_->charger();
        }
        // This also saves the answer. After a no, the empty cart replaces the interrupted one, and
        // the question doesn't come back at the next start. After an error this line isn't
        // reached, and the saved cart stays.
        montrer(ticket_.vide() ? -1 : 0);
    });
}

void PointDeVenteFrame::nouveau_ticket() {
    ticket_.recommencer();
    // A sale in doubt stays in doubt, but its ticket is no longer the one on the screen. Without
    // this mark, deja_encaissee() could take the next ticket with the same total for that sale and
    // throw it away.
    douteuse_.ecartee = !douteuse_.numero.empty();
    montrer(-1);
    jour_ = aujourdhui();
    catalogue_->recherche()->mettre("");  // what was looked for in vain would leave the next client without articles
    // These two come last: when the server is silent, the empty ticket is already shown and saved.
    essayer([&] {
        catalogue_->charger();
        compter_attentes();
    });
}

void PointDeVenteFrame::vider() {
    if (!ticket_.vide() && tactile::demander(this, TITRE, tr("Abandonner ce ticket ?"))) nouveau_ticket();
}

// Carts set aside --------------------------------------------------------------------------------------------

bool PointDeVenteFrame::mettre_en_attente() {
    // An empty ticket counts as done, since there is nothing to keep: rappeler() can then go on.
    // Otherwise this turns true only after the cart was written, so false means that it is still
    // on the screen alone.
    bool fait = ticket_.vide();
    if (!fait)
        essayer([&] {
            // A cart that may have been paid before a cut isn't set aside, or it could be recalled
            // and paid a second time.
            if (!reprendre_session() || deja_encaissee()) return;
            tickets_attente::mettre(db_, {.session_id = session_id_,
                                          .panier = ticket_.panier(),
                                          .client_code = ticket_.client_code(),
                                          .caissier_login = poste_.caissier});
            fait = true;
        });
    return fait;
}

void PointDeVenteFrame::rappeler() {
    essayer([&] {
        const auto choisi = TicketsAttenteDialog(this, db_, session_id_, montants_).demander();
        compter_attentes();  // some may have been deleted
        if (!choisi) return;
        // Priced before it is taken: a client who was blocked meanwhile, or a server that falls silent, loses no cart.
        TicketEnCours repris(db_);
        const auto reprise = repris.reprendre(tickets_attente::lire(db_, *choisi, session_id_));
        if (!mettre_en_attente()) return;
        // The order matters. The present cart is now in the list, so it leaves the screen before
        // the other one is taken out. If the server falls silent in between, the screen is empty
        // and both carts still wait; the other way round, one cart could stand in both places.
        ticket_.recommencer();
        montrer(-1);
        tickets_attente::rappeler(db_, *choisi, session_id_);
        ticket_.remplacer(std::move(repris));
        montrer(0);
        compter_attentes();
        catalogue_->charger();
        if (!reprise.raisons().empty())
            tactile::dire(this, TITRE,
                          (reprise.ecartees.empty() ? "" : tr("Ticket repris sans les lignes qui ne se vendent plus :") + "\n") +
                              reprise.raisons());
    });
}

void PointDeVenteFrame::compter_attentes() {
    // A count asked earlier by the clock is dropped first, or its older figure could arrive later
    // and replace this one.
    comptage_.oublier();
    montrer_attentes(tickets_attente::nombre(db_, session_id_));
}

void PointDeVenteFrame::montrer_attentes(std::int64_t n) {
    attentes_->dire(n > 0 ? tr("En attente ({n})", {{"n", n}}) : tr("En attente¦ticket"));
    attentes_->Enable(n > 0);
}

// Money ------------------------------------------------------------------------------------------------------

/// The office, or another till, may have paused or closed the session meanwhile: the ticket is not to be typed again.
bool PointDeVenteFrame::reprendre_session() {
    const Row session = sessions_caisse::lire(db_, session_id_);
    const std::string statut = session.texte("statut");
    if (statut == sessions_caisse::OUVERTE) return true;
    // An open session has already passed. FERMEE is a pause, which can be taken up again; whatever
    // else is found counts as closed for good, and the next session is opened.
    const char* question =
        statut == sessions_caisse::FERMEE
            ? a_traduire(
                  "La session {numero} a été mise en pause depuis un autre poste.\n\nLa reprendre ? Le ticket en cours est "
                  "gardé.")
            : a_traduire(
                  "La session {numero} a été clôturée depuis un autre poste.\n\nOuvrir la suivante, avec les espèces qu'elle a "
                  "laissées ? Le ticket en cours est gardé.");
    if (!tactile::demander(this, TITRE, tr(question, {{"numero", session["numero"]}}), true)) return false;
    // No float is passed, unlike in point_de_vente::ouvrir(). The session may be another one than
    // before, so session_id_ has to follow at once: payments and waiting carts go by it, and the
    // count on the button is taken again for it.
    poste_.session = poste_de_vente::ouvrir(db_, poste_.caisse.id, {.caissier_login = poste_.caissier});
    session_id_ = poste_.session.entier("id");
    info_->Refresh();
    compter_attentes();
    return true;
}

double PointDeVenteFrame::total() const {
    return totaux(ticket_.lignes()).total_ttc;
}

/// The sale counts with the prices of its moment: the client hears of another total before he pays.
void PointDeVenteFrame::actualiser() {
    const double avant = total();
    ticket_.actualiser();
    montrer(volet_->choisie());
    // Prices that moved without changing the total don't stop the cashier. The line that was
    // chosen stays chosen.
    if (total() == avant) return;
    catalogue_->charger();
    tactile::dire(this, TITRE,
                  tr("Un prix a changé depuis le début du ticket.\n\nÀ payer maintenant : {total}, au lieu de {avant}.",
                     {{"total", montants_.avec_devise(total())}, {"avant", montants_.avec_devise(avant)}}));
}

/// The cashier may not have looked whether the sale of before the cut stands: nobody pays it twice.
bool PointDeVenteFrame::deja_encaissee() {
    // True tells the caller to stop: this ticket was the recorded sale and is now replaced, or
    // articles already paid have to be taken out of it first. False lets him go on: nothing is in
    // doubt, the sale was not recorded, or its ticket had already left the screen.
    if (douteuse_.numero.empty()) return false;
    const auto vendue = vente_.retrouver(db_, douteuse_.numero);
    // Cleared only after the server has answered: if retrouver() throws, the doubt stays and the
    // next attempt asks again.
    const auto [numero, montant, ecartee] = std::exchange(douteuse_, {});
    if (!vendue) {
        tactile::dire(this, TITRE,
                      tr("La vente de {total} d'avant la coupure n'est pas enregistrée : refaites-la.",
                         {{"total", montants_.avec_devise(montant)}}));
        return false;
    }
    // The same ticket if it never left the screen and still has the total of that sale. 25.40
    // against 25.40 starts a new ticket; with an article of 3.00 added since, 28.40 differs, and
    // the cashier is asked to take the paid articles out.
    const bool la_meme = !ecartee && montant == total();
    dire_enregistree(*vendue, la_meme || ecartee ? "" : "\n\n" + tr("Retirez ses articles de ce ticket avant de l'encaisser."));
    if (la_meme) nouveau_ticket();
    return !ecartee;
}

void PointDeVenteFrame::dire_enregistree(const Row& vendue, const std::string& suite) {
    tactile::dire(this, TITRE,
                  tr("La vente de {total} d'avant la coupure est bien enregistrée : {numero}.",
                     {{"total", montants_.avec_devise(vendue.reel("total_ttc"))}, {"numero", vendue["numero"]}}) +
                      suite);
}

void PointDeVenteFrame::encaisser() {
    if (ticket_.vide()) return;
    // Stays empty when anything before the payment is refused, fails or is given up. essayer()
    // returns in the same way in all these cases, so this is what tells the rest whether to sell.
    std::optional<std::vector<tickets_service::Paiement>> paiements;
    essayer([&] {
        if (!reprendre_session() || deja_encaissee()) return;
        // Before the check and the dialog, so that both work with the prices and the total that
        // the client is going to pay.
        actualiser();
        tickets_service::verifier(db_, session_id_, ticket_.client_code(), ticket_.lignes());
        EncaissementDialog encaissement(this, db_, total(), montants_);
        // The desk may have closed the session while the client was paying.
        if (encaissement.ShowModal() == wxID_OK && reprendre_session()) paiements = encaissement.paiements();
    });
    if (!paiements) return;
    Ticket vendu;
    try {
        const wxBusyCursor sablier;
        // The cart goes as it was typed, not with its calculated lines. The total that was
        // announced to the client goes with it.
        vendu = tickets_service::encaisser(db_, {.session_id = session_id_,
                                                 .lignes = ticket_.panier(),
                                                 .paiements = *paiements,
                                                 .client_code = ticket_.client_code(),
                                                 .caissier_login = poste_.caissier,
                                                 .annonce = total()});
    } catch (const ErreurMetier& e) {
        dire_refus(e);
        // The ticket is kept and priced again, so that the next try starts from what holds now.
        // This can fail too, hence an essayer() of its own.
        essayer([&] {
            ticket_.actualiser();
            montrer(volet_->choisie());
        });
        return;
    } catch (const std::exception& e) {
        LOG.exception(Journal::ERREUR, "Encaissement impossible");
        const auto* peut_etre_vendu = dynamic_cast<const tickets_service::VenteIncertaine*>(&e);
        if (peut_etre_vendu) {
            // Nobody knows whether this sale was recorded. Its number and total are kept, and the
            // number is saved with the cart: deja_encaissee(), or the next start of the till, can
            // then look it up before the client pays twice.
            douteuse_ = {peut_etre_vendu->numero, total()};
            vente_.garder(ticket_.panier(), ticket_.client_code(), douteuse_.numero);
        }
        tactile::dire(this, TITRE,
                      (peut_etre_vendu ? "" : tr("La vente n'a pas pu être enregistrée :") + "\n") + refus::raison(e));
        return;
    }
    // The sale stands, whatever its papers do.
    vente_.vendue(vendu.entete.entier("id"));
    impression_caisse::ouvrir_tiroir_pour(vendu);
    // Printing has its own catch, so that a failure here doesn't pass for a failed sale. The new
    // ticket follows all the same: the paid cart must not stay on the screen, where it could be
    // paid again.
    if (VenteTermineeDialog(this, vendu, montants_).imprimer()) try {
            impression_caisse::imprimer_ticket(this, db_, vendu);
        } catch (const std::exception& e) {
            LOG.exception(Journal::ERREUR, "Impression du ticket impossible");
            tactile::dire(this, TITRE, tr("Le ticket n'a pas pu être imprimé :") + "\n" + e.what());
        }
    nouveau_ticket();
}

void PointDeVenteFrame::montrer_les_tickets() {
    essayer([this] {
        montrer_tickets(this, db_, session_id_);
        catalogue_->charger();  // a ticket that was cancelled gave its goods back
    });
}

void PointDeVenteFrame::montrer_journal() {
    JournalPosDialog(this, db_, poste_.caisse.id, poste_.caisse.libelle).ShowModal();
}

void PointDeVenteFrame::cloturer() {
    static constexpr const char* FERMETURE = "Fermeture de la caisse";
    // What deja_encaissee() answers doesn't matter here, only that it could be asked. If the
    // server fails, this stays false and the session isn't closed over a sale in doubt.
    bool su = false;
    essayer([&] {
        deja_encaissee();
        su = true;
    });
    if (!su) return;
    if (!ticket_.vide() && !tactile::demander(this, FERMETURE, tr("Un ticket est en cours : il sera abandonné. Continuer ?")))
        return;
    essayer([&] {
        // Counted now and not taken from the button, whose figure may be some seconds old.
        if (const auto n = tickets_attente::nombre(db_, session_id_);
            n > 0 &&
            !tactile::demander(this, FERMETURE,
                               tr("{n} ticket(s) en attente dans cette session.", {{"n", n}}) + "\n\n" +
                                   tr("Fermer la session ou clôturer la caisse les DÉTRUIT : ils ne pourront plus être rappelés. "
                                      "Encaissez-les d'abord, ou continuez pour les abandonner.") +
                                   "\n\n" + tr("Continuer ?")))
            return;
        std::vector<std::string> constat;
        bool pause = false;
        // Goes round again only when the count is out of date: the cashier is told why and counts
        // again in a new dialog. Other errors leave through essayer(), with the window still open.
        for (bool fini = false; !fini;) try {
                ClotureCaisseDialog cloture(this, db_, session_id_, montants_);
                if (cloture.ShowModal() != wxID_OK) return;
                pause = cloture.pause();
                // A pause closes the session without a report. The final closing can take long, so
                // it runs behind a waiting window and leaves its remarks in constat, shown
                // afterwards.
                if (pause)
                    sessions_caisse::fermer(db_, session_id_, cloture.comptage());
                else
                    ui::patienter(this, FERMETURE, [&, compte = cloture.comptage()](const ui::Avancement&) {
                        sessions_caisse::cloturer(db_, session_id_, compte, &constat);  // and its invoices, and old reports
                    });
                fini = true;
            } catch (const sessions_caisse::ComptagePerime& e) {
                tactile::dire(this, FERMETURE, e.what());
            }
        constat.insert(constat.begin(), tr("La caisse est clôturée."));
        // Emptied before Close(), or fermer() would ask a second time about a ticket that the
        // cashier has already given up.
        ticket_.recommencer();
        if (!pause &&
            tactile::demander(this, "Z de caisse", joindre(constat, "\n\n") + "\n\n" + tr("Imprimer le Z de caisse ?"), true))
            try {
                impression_caisse::imprimer_rapport(this, db_, session_id_);
            } catch (const std::exception& e) {
                LOG.exception(Journal::ERREUR, "Impression du Z impossible");
                tactile::dire(this, "Z de caisse",
                              tr("Le Z de caisse n'a pas pu être imprimé :") + "\n" + e.what() + "\n\n" +
                                  tr("Il reste imprimable depuis Tickets de caisse."));
            }
        // Also reached when the report could not be printed, since the closing itself stands.
        Close();
    });
}

/// Where no other window stands behind it, a wrong touch would cost a new start and a password.
void PointDeVenteFrame::quitter() {
    // With lines on the ticket nothing is asked here, because fermer() puts its own question: one
    // is enough.
    if (GetParent() || !ticket_.vide() ||
        tactile::demander(this, TITRE,
                          tr("Quitter {produit} ?\n\nLa session de caisse reste ouverte.", {{"produit", produit::actuel().nom}})))
        Close();
}

void PointDeVenteFrame::fermer(wxCloseEvent& e) {
    const std::string question =
        !douteuse_.numero.empty()
            ? tr("La vente de {total} est peut-être enregistrée : le point de vente vous le dira à la réouverture.\n\nQuitter ?",
                 {{"total", montants_.avec_devise(douteuse_.total)}})
            : tr("Un ticket est en cours : il sera abandonné. Quitter le point de vente ?") + "\n" +
                  tr("(Mettez-le en attente pour le retrouver à la réouverture.)");
    // A closing that can't be refused, as when the system shuts down, asks nothing.
    if (!ticket_.vide() && e.CanVeto() && !tactile::demander(this, TITRE, question)) {
        e.Veto();
        return;
    }
    // Only a closing that the cashier could refuse wipes the saved cart. After a forced one it is
    // offered again at the next start, as after a power cut. A sale in doubt keeps it too, so that
    // it can be looked up.
    if (e.CanVeto() && douteuse_.numero.empty()) vente_.garder({}, {});  // it was given up
    horloge_.Stop();
    catalogue_->arreter();  // the base may go before this window
    Hide();
    // A failure in the caller's callback is held back here: the window is already hidden and still
    // has to be destroyed.
    if (a_la_fermeture_) sans_echec("ui.caisse.point_de_vente", a_la_fermeture_);
    Destroy();
}

// Opening ----------------------------------------------------------------------------------------------------

namespace point_de_vente {

// A weak reference turns null by itself when the window is deleted, so a later ouvrir() makes a
// new one.
static wxWeakRef<PointDeVenteFrame> ouverte;

PointDeVenteFrame* ouvrir(wxWindow* parent, DatabaseWorker& db, ui::Action a_la_fermeture) {
    // One till at a time: a second call brings the open one to the front, and its own callback is
    // not used.
    if (ouverte) {
        ouverte->Raise();
        return ouverte;
    }
    // If the default till can't be made, the list below decides: another one may still be usable.
    sans_echec("ui.caisse.point_de_vente", [&] { assurer_caisse_defaut(db); });
    auto caisses = caissiers::caisses_utilisables(db);
    if (caisses.empty()) throw ErreurMetier(caissiers::remede_sans_caisse());
    const Montants montants(db);
    OuvertureCaisseDialog ouverture(parent, db, std::move(caisses), montants);
    {
        // Nothing is sold yet: what is scanned here is lost, and never becomes the float.
        const Douchette douchette(
            [&](const std::string& code) {
                return sans_echec("ui.caisse.point_de_vente", true,
                                  [&] { return catalogue_pos::article_scanne(db, code).has_value(); });
            },
            [] { wxBell(); }, [](const std::string&) { wxBell(); });
        if (ouverture.ShowModal() != wxID_OK) return nullptr;
    }
    // Now, while no client waits for his ticket.
    demander_nom_societe(parent, db, a_traduire("Vos tickets porteront le nom de votre société. Comment s'appelle-t-elle ?"));
    const caissiers::Caisse caisse = ouverture.caisse();
    // The session is opened only after the dialogs, so giving up the opening leaves none behind.
    Row session = poste_de_vente::ouvrir(db, caisse.id, {.fond = ouverture.fond(), .caissier_login = ouverture.caissier()});
    ouverte = new PointDeVenteFrame(parent, db, {caisse, std::move(session), ouverture.caissier()}, std::move(a_la_fermeture));
    ouverte->Show();
    ouverte->ShowFullScreen(true);
    return ouverte;
}

PointDeVenteFrame* fenetre() {
    return ouverte;
}

bool fermer() {
    if (!ouverte) return true;
    // Close() returns false when fermer() of the window refused, that is when the cashier chose to
    // stay. Without a window there is nothing to refuse.
    return ouverte->Close();
}

}  // namespace point_de_vente

static const commandes_fenetre::Lancement LANCEMENT({
    .id = "pos",
    .lancer =
        [](FenetrePrincipale& f) {
            // The callback holds f by reference and runs when the till closes, so the main window
            // must still exist then. It lets the assistant go and has the listed screens read
            // again, as sales may have changed them.
            auto* caisse = point_de_vente::ouvrir(&f, *f.db(), [&f] {
                f.assistant().liberer();
                f.relire({std::begin(point_de_vente::ECRANS), std::end(point_de_vente::ECRANS)});
            });
            // Null when the cashier gave up the opening: there is no window to follow.
            if (caisse) f.assistant().suivre(caisse);
            return false;
        },
    .refus = a_traduire("Vous n'avez pas le droit de vendre au point de vente."),
});
