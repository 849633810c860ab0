#include "ui/caisse/volet_ticket.h"

#include "impression/nombres_imprimes.h"
#include "utils/langues.h"

using nombres_imprimes::quantite_caisse;
using tactile::Bouton;
using tactile::Genre;
using ui::C;

VoletTicket::VoletTicket(wxWindow* parent, const Montants& montants, const Actions& actions, bool bas)
    : Panel(parent),
      montants_(montants),
      bas_(bas) {
    SetBackgroundColour(C::SURFACE);
    liste_ = new ListeTactile(this,
                              {{a_traduire("Article")},
                               {a_traduire("Qté"), Alignement::DROITE, 30},
                               {a_traduire("P.U."), Alignement::DROITE, 50},
                               {a_traduire("Total"), Alignement::DROITE, 60}},
                              {.choix = [this] { activer(); }, .activation = actions.quantite}, bas ? 44 : 50);
    liste_->si_vide(a_traduire("Scannez ou touchez un article."));
    totaux_ = new ui::Panel(this);
    totaux_->SetMinSize(FromDIP(wxSize(-1, bas ? 66 : 132)));
    vn_theme::a_peindre(totaux_, [this](vn_theme::Contexte& p) { peindre_totaux(p); });

    const int marge = FromDIP(bas ? 8 : 12), ecart = FromDIP(bas ? 6 : 8);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(creer_client(actions), 0, wxEXPAND | wxLEFT | wxRIGHT | wxTOP, marge);
    pile->Add(liste_, 1, wxEXPAND | wxALL, ecart);
    pile->Add(creer_actions(actions), 0, wxEXPAND | wxLEFT | wxRIGHT, marge);
    pile->Add(totaux_, 0, wxEXPAND | wxLEFT | wxRIGHT | wxTOP, marge);
    pile->Add(creer_pied(actions), 0, wxEXPAND | wxALL, marge);
    SetSizer(pile);
}

wxSizer* VoletTicket::creer_client(const Actions& actions) {
    const int hauteur = bas_ ? 46 : 48;
    client_ = new Bouton(this, "Client : vente au comptoir", actions.client, {.taille = {160, hauteur}, .fond_blanc = true});
    attente_ = new Bouton(this, "Mettre en attente", actions.attente,
                          {.taille = {bas_ ? 120 : 150, hauteur}, .police = ui::bold(11), .fond_blanc = true});
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(client_, 1, wxRIGHT, FromDIP(6));
    rangee->Add(attente_);
    return rangee;
}

wxSizer* VoletTicket::creer_actions(const Actions& actions) {
    const struct {
        const char* libelle;
        const ui::Action& action;
        double corps;
        Genre genre = Genre::SECONDAIRE;
    } BOUTONS[] = {{"−", actions.moins, 15},
                   {"+", actions.plus, 15},
                   {a_traduire("Quantité"), actions.quantite, 11},
                   {a_traduire("Remise %"), actions.remise, 11},
                   {a_traduire("Prix"), actions.prix, 11},
                   {a_traduire("Retirer"), actions.retirer, 11, Genre::DANGER}};
    auto* grille = new wxGridSizer(3, FromDIP(wxSize(6, 6)));
    for (const auto& b : BOUTONS) {
        sur_ligne_.push_back(
            new Bouton(this, b.libelle, b.action,
                       {.genre = b.genre, .taille = {100, bas_ ? 44 : 50}, .police = ui::bold(b.corps), .fond_blanc = true}));
        grille->Add(sur_ligne_.back(), 1, wxEXPAND);
    }
    return grille;
}

wxSizer* VoletTicket::creer_pied(const Actions& actions) {
    const int hauteur = bas_ ? 60 : 68;
    vider_ = new Bouton(this, "Vider", actions.vider,
                        {.genre = Genre::DANGER, .taille = {bas_ ? 90 : 110, hauteur}, .fond_blanc = true});
    encaisser_ = new Bouton(this, a_traduire("ENCAISSER"), actions.encaisser,
                            {.genre = Genre::PRINCIPAL, .taille = {200, hauteur}, .police = ui::black(18), .fond_blanc = true});
    auto* rangee = new wxBoxSizer(wxHORIZONTAL);
    rangee->Add(vider_, 0, wxRIGHT, FromDIP(8));
    rangee->Add(encaisser_, 1);
    return rangee;
}

void VoletTicket::montrer(const TicketEnCours& ticket, int choisie) {
    std::vector<ListeTactile::Rangee> rangees;
    for (const auto& l : ticket.lignes())
        rangees.push_back(
            {{l.designation, quantite_caisse(l.quantite), montants_(l.prix_unitaire_ttc), montants_(l.total_ligne_ttc)},
             l.taux_remise != 0 ? "(−" + quantite_caisse(l.taux_remise) + " %)" : ""});
    liste_->remplir(std::move(rangees), choisie);
    dus_ = totaux(ticket.lignes());
    totaux_->Refresh();
    const std::string client = ticket.prix().client_nom();
    client_->dire(client.empty() ? tr("Client : vente au comptoir") : tr("Client : {nom}", {{"nom", client}}));
    for (auto* bouton : {vider_, encaisser_, attente_}) bouton->Enable(!ticket.vide());
    activer();
}

void VoletTicket::activer() {
    for (auto* bouton : sur_ligne_) bouton->Enable(liste_->choisie() >= 0);
}

void VoletTicket::peindre_totaux(vn_theme::Contexte& p) const {
    auto& gc = *p.gc;
    const double marge = FromDIP(bas_ ? 8 : 12);
    vn_theme::rounded(gc, 0, 0, p.largeur, p.hauteur, FromDIP(vn_theme::RADIUS_ITEM), C::BG);
    const std::pair<std::string, std::string> details[] = {
        {tr("Total HT"), montants_(dus_.total_net_ht)},
        {tr("Taxes"), montants_(dus_.total_taxes)},
        {tr("Remises"), (dus_.total_remise != 0 ? "−" : "") + montants_(dus_.total_remise)}};
    const wxFont libelle = ui::font(bas_ ? 9 : 11), valeur = ui::bold(bas_ ? 9 : 11);
    const double ligne = vn_theme::mesurer(gc, "0", valeur, C::TEXT).h;
    const auto ecrire = [&](const std::string& texte, const wxFont& police, const wxColour& couleur, double x, double y) {
        const auto t = vn_theme::mesurer(gc, texte, police, couleur);
        gc.DrawText(en_wx(texte), p.x(x, t.l), y);
        return t.l;
    };
    const auto a_droite = [&](const std::string& texte, const wxFont& police, double y) {
        ecrire(texte, police, C::TEXT, p.largeur - marge - vn_theme::mesurer(gc, texte, police, C::TEXT).l, y);
    };
    double x = marge, y = bas_ ? FromDIP(6) : marge;
    for (const auto& [nom, montant] : details)
        if (bas_) {  // side by side
            x += ecrire(nom, libelle, C::TEXT2, x, y) + FromDIP(5);
            x += ecrire(montant, valeur, C::TEXT, x, y) + FromDIP(14);
        } else {
            ecrire(nom, libelle, C::TEXT2, marge, y);
            a_droite(montant, valeur, y);
            y += ligne + FromDIP(2);
        }
    // The amount shrinks until it fits: it is never cut.
    const std::string total = montants_.avec_devise(dus_.total_ttc);
    const double place = p.largeur - 3 * marge - vn_theme::mesurer(gc, tr("TOTAL"), ui::black(14), C::TEXT).l;
    double corps = 26;
    while (corps > 12 && vn_theme::mesurer(gc, total, ui::black(corps), C::TEXT).l > place) --corps;
    const double haut = vn_theme::mesurer(gc, total, ui::black(corps), C::TEXT).h,
                 bas = vn_theme::mesurer(gc, "A", ui::black(14), C::TEXT).h, fond = p.hauteur - FromDIP(4);
    a_droite(total, ui::black(corps), fond - haut);
    ecrire(tr("TOTAL"), ui::black(14), C::TEXT, marge, fond - haut / 2 - bas / 2);
}
