/*
 * Builds the ticket side of the till and keeps it in step with the sale. The buttons only run the
 * actions they were given; the ticket itself is held elsewhere and comes back through montrer,
 * which refills the list, computes dus_ and asks for a repaint of the totals. The choice of a line
 * governs the line buttons through activer. bas_ picks smaller sizes and puts the details side by
 * side for a low screen.
 */
#include "ui/caisse/volet_ticket.h"

#include "impression/nombres_imprimes.h"
#include "utils/affichage.h"
#include "utils/langues.h"

using nombres_imprimes::quantite;
using tactile::Bouton;
using tactile::Genre;
using ui::C;

// montants is kept by reference and read at each painting, so it must outlive this panel.
VoletTicket::VoletTicket(wxWindow* parent, const Montants& montants, const Actions& actions, bool bas)
    : Panel(parent),
      montants_(montants),
      bas_(bas) {
    SetBackgroundColour(C::SURFACE);
    // A change of choice only updates the line buttons, while activation runs the same action as
    // the Quantité button.
    liste_ = new ListeTactile(this,
                              {{a_traduire("Article")},
                               {a_traduire("Qté"), Alignement::DROITE, 30},
                               {a_traduire("P.U."), Alignement::DROITE, 50},
                               {a_traduire("Total"), Alignement::DROITE, 60}},
                              {.choix = [this] { activer(); }, .activation = actions.quantite}, bas ? 44 : 50);
    liste_->si_vide(a_traduire("Scannez ou touchez un article."));
    totaux_ = new ui::Panel(this);
    totaux_->SetMinSize(FromDIP(wxSize(-1, bas ? 66 : 132)));
    // Called at each painting, with no argument for the amounts: it reads dus_, which montrer must
    // have set.
    vn_theme::a_peindre(totaux_, [this](vn_theme::Contexte& p) { peindre_totaux(p); });

    const int marge = FromDIP(bas ? 8 : 12), ecart = FromDIP(bas ? 6 : 8);
    auto* pile = new wxBoxSizer(wxVERTICAL);
    pile->Add(creer_client(actions), 0, wxEXPAND | wxLEFT | wxRIGHT | wxTOP, marge);
    // The only part with a proportion of 1: it takes the height that the others leave.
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
    // The entries hold references to the actions, which is enough because the table is read only
    // within this call.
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
        // Kept in a list of their own, so that activer switches these six together and leaves the
        // client and payment buttons alone.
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
    // A line with a discount gets a second text, such as (−10 %); without one that text is empty.
    for (const auto& l : ticket.lignes())
        rangees.push_back({{l.designation, quantite(l.quantite), montants_(l.prix_unitaire_ttc), montants_(l.total_ligne_ttc)},
                           l.taux_remise != 0 ? "(−" + quantite(l.taux_remise) + " %)" : ""});
    liste_->remplir(std::move(rangees), choisie);
    // Computed before the repaint is asked for, since the painting shows whatever dus_ holds.
    dus_ = totaux(ticket.lignes());
    totaux_->Refresh();
    const std::string client = ticket.client_nom();
    client_->dire(client.empty() ? tr("Client : vente au comptoir") : tr("Client : {nom}", {{"nom", client}}));
    // An empty ticket can be neither emptied, paid nor put on hold. The client button stays on, as
    // a client may be chosen before the first article.
    for (auto* bouton : {vider_, encaisser_, attente_}) bouton->Enable(!ticket.vide());
    // The list has just been refilled and may have lost its chosen line, so the line buttons are
    // checked again.
    activer();
}

void VoletTicket::activer() {
    for (auto* bouton : sur_ligne_) bouton->Enable(liste_->choisie() >= 0);
}

/// Amounts shrink until they fit: they are never cut.
void VoletTicket::peindre_totaux(vn_theme::Contexte& p) const {
    auto& gc = *p.gc;
    const double marge = FromDIP(bas_ ? 8 : 12), fond = p.hauteur - FromDIP(4);
    vn_theme::rounded(gc, 0, 0, p.largeur, p.hauteur, FromDIP(vn_theme::RADIUS_ITEM), C::BG);
    const double dessous = peindre_details(p, marge);

    const std::string total = montants_.avec_devise(dus_.total_ttc);
    const auto titre = vn_theme::mesurer(gc, tr("TOTAL"), ui::black(14), C::TEXT);
    // Starts at 26 and comes down by one, no lower than 12, while the amount is too wide beside
    // the title and three margins, or too high for the room under the details.
    double corps = 26;
    const auto mesure = [&] { return vn_theme::mesurer(gc, total, ui::black(corps), C::TEXT); };
    while (corps > 12 && (mesure().l > p.largeur - 3 * marge - titre.l || mesure().h > fond - dessous + FromDIP(2))) --corps;
    const auto t = mesure();
    gc.DrawText(ui::a_lire(total), p.x(p.largeur - marge - t.l, t.l), fond - t.h);
    // Measured again for its effect on the drawing context, which still has the font of the
    // amount; the result is not needed.
    vn_theme::mesurer(gc, tr("TOTAL"), ui::black(14), C::TEXT);
    // Centres the title on the height of the amount: with fond at 128, an amount of 40 and a title
    // of 20, it starts at 98 and both have their middle at 108.
    gc.DrawText(ui::a_lire(tr("TOTAL")), p.x(marge, titre.l), fond - (t.h + titre.h) / 2);
}

/// One under the other, or side by side where height is rare. Gives the place under them.
double VoletTicket::peindre_details(vn_theme::Contexte& p, double marge) const {
    auto& gc = *p.gc;
    // Discounts carry a minus sign, except when the amount counts as zero.
    const std::pair<std::string, std::string> details[] = {
        {tr("Total HT"), montants_(dus_.total_net_ht)},
        {tr("Taxes"), montants_(dus_.total_taxes)},
        {tr("Remises"), (montants_.est_nul(dus_.total_remise) ? "" : "−") + montants_(dus_.total_remise)}};
    // Returns the width written, which the side by side layout uses to place the next text.
    const auto ecrire = [&](const std::string& texte, const wxFont& police, const wxColour& couleur, double x, double y) {
        const auto t = vn_theme::mesurer(gc, texte, police, couleur);
        gc.DrawText(ui::a_lire(texte), p.x(x, t.l), y);
        return t.l;
    };
    double y = bas_ ? FromDIP(6) : marge, corps = bas_ ? 9 : 11;
    if (!bas_) {
        for (const auto& [nom, montant] : details) {
            ecrire(nom, ui::font(corps), C::TEXT2, marge, y);
            // Measured before it is written, because its left edge depends on its width: the
            // amounts line up on the right.
            const auto t = vn_theme::mesurer(gc, montant, ui::bold(corps), C::TEXT);
            ecrire(montant, ui::bold(corps), C::TEXT, p.largeur - marge - t.l, y);
            y += t.h + FromDIP(2);
        }
        return y;
    }
    const double ecart = FromDIP(5), entre = FromDIP(14);
    // Reads corps by reference, so each turn of the loop below measures at the reduced size. It
    // starts at minus one gap because each pair adds one after itself: three pairs of 100 with
    // gaps of 14 make 328, not 342.
    const auto largeur = [&] {
        double l = -entre;
        for (const auto& [nom, montant] : details)
            l += vn_theme::mesurer(gc, nom, ui::font(corps), C::TEXT2).l + ecart +
                 vn_theme::mesurer(gc, montant, ui::bold(corps), C::TEXT).l + entre;
        return l;
    };
    while (corps > 6 && largeur() > p.largeur - 2 * marge) corps -= 0.5;
    double x = marge;
    for (const auto& [nom, montant] : details) {
        x += ecrire(nom, ui::font(corps), C::TEXT2, x, y) + ecart;
        x += ecrire(montant, ui::bold(corps), C::TEXT, x, y) + entre;
    }
    // The row has a single height, so one digit in the font of the amounts is enough to find its
    // lower edge, from which peindre_totaux works out the room left for the total.
    return y + vn_theme::mesurer(gc, "0", ui::bold(corps), C::TEXT).h;
}
