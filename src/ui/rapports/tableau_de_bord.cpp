// The first page of a manager: how business goes, what has to be done now, and how it went over a year. Each card, chart and list
// is read by itself beside the window, and shows when it comes.

#include "base/dates.h"
#include "base/nombres.h"
#include "base/textes.h"
#include "passerelle/appareils.h"
#include "services/abonnements/abonnements_reglages.h"
#include "services/abonnements/abonnements_service.h"
#include "services/droits/rbac.h"
#include "services/rapports/indicateurs_echeances.h"
#include "services/rapports/indicateurs_gestion.h"
#include "services/rapports/indicateurs_periodes.h"
#include "services/rapports/indicateurs_ventes.h"
#include "services/rapports/pieces_rapports.h"
#include "services/societe/modules_optionnels.h"
#include "services/tiers/envoi_service.h"
#include "ui/navigation/ecrans.h"
#include "ui/navigation/premiers_pas.h"
#include "ui/outils/application.h"
#include "ui/outils/cartes.h"
#include "ui/outils/ecran.h"
#include "ui/outils/graphique.h"
#include "ui/outils/tb_grid.h"
#include "ui/rapports/rapport_panel.h"
#include "ui/reglements/envoi_dialog.h"
#include "utils/affichage.h"
#include "utils/journal.h"
#include "utils/langues.h"
#include "utils/mois.h"

#include <algorithm>

namespace {

using indicateurs::CLIENT;
using indicateurs::FOURNISSEUR;
using indicateurs::Periode;
using ui::C;
using ui::Etat;
using ui::Indicateur;

constexpr const char* NOM = "ui.rapports.tableau_de_bord";
constexpr int NB_LIGNES = 8, NB_MOIS = 12, H_GRAPHIQUE = 250, H_LISTE = 342, H_CARTE = 112, CARTES = 5, LARGEUR_DEUX_LISTES = 700,
              LARGEUR_TROIS_LISTES = 1200;

// Periods ----------------------------------------------------------------------------------------------------------------------

struct Choix {
    const char *libelle, *mention;  // and what it is compared with
};
constexpr Choix PERIODES[] = {{"Ce mois-ci", a_traduire("vs mois préc.")},
                              {"Mois dernier", a_traduire("vs mois préc.")},
                              {"Cette année", a_traduire("vs année préc.")},
                              {"12 derniers mois", a_traduire("vs 12 mois préc.")}};

Periode entre(const Date& debut, const Date& fin_exclue) {
    return {debut.texte(), fin_exclue.plus_jours(-1).texte()};
}
/// The period of a choice, and the one before that compares with it: the same days of the month or the year.
std::pair<Periode, Periode> bornes(int choix, const Date& jour) {
    const Date mois{jour.annee, jour.mois}, demain = jour.plus_jours(1);
    switch (choix) {
        case 1: return {entre(mois.plus_mois(-1), mois), entre(mois.plus_mois(-2), mois.plus_mois(-1))};
        case 2: return {entre(Date{jour.annee}, demain), {Date{jour.annee - 1}.texte(), jour.plus_mois(-12).texte()}};
        case 3: return {entre(mois.plus_mois(-11), demain), entre(mois.plus_mois(-23), mois.plus_mois(-11))};
        default: {
            const Date avant = mois.plus_mois(-1);
            return {entre(mois, demain), entre(avant, std::min(avant.plus_jours(demain - mois), mois))};
        }
    }
}
std::vector<std::string> douze_mois(const Date& jour) {
    return indicateurs::mois_entre(Date{jour.annee, jour.mois}.plus_mois(1 - NB_MOIS).texte(), jour.texte());
}

// What cards say --------------------------------------------------------------------------------------------------------------

/// Under a figure: how it changed. A rise is good for all that is compared here.
void comparer(Indicateur& carte, double valeur, double reference, const char* mention) {
    const auto e = indicateurs::evolution(valeur, reference);
    carte.detail = e ? affichage::evolution(*e) + " " + tr(mention) : tr("Pas de période comparable");
    if (e) carte.etat = *e >= 0 ? Etat::SUCCESS : Etat::DANGER;
}
/// Under what is owed: how much of it is late, and whether most of it has been for long.
Indicateur encours(const char* libelle, const wxColour& puce, const indicateurs::ResumeEcheances& r, const char* qualificatif) {
    Indicateur carte{.libelle = libelle, .valeur = affichage::argent(r.total), .puce = puce};
    if (r.echu > 0) {
        carte.detail =
            tr("dont {montant} {qualificatif}", {{"montant", ui::compact(r.echu)}, {"qualificatif", tr(qualificatif)}});
        carte.etat = r.tranches[2] + r.tranches[3] + r.tranches[4] > r.total / 2 ? Etat::DANGER : Etat::WARNING;
    } else if (r.total != 0) {
        carte.detail = tr("Rien d'échu");
        carte.etat = Etat::SUCCESS;
    } else {
        carte.detail = tr("Aucun encours");
    }
    return carte;
}

/// Days late, or before the day, on a tint of their own.
void dater(wxGrid& liste, int ligne, int colonne, int retard) {
    const bool grave = retard > 30, attend = retard >= 0;
    liste.SetCellValue(ligne, colonne,
                       en_wx(retard > 0    ? tr("+{n} j", {{"n", retard}})
                             : retard == 0 ? tr("ce jour")
                                           : tr("dans {n} j", {{"n", -retard}})));
    liste.SetCellBackgroundColour(ligne, colonne, grave ? C::DANGER_LIGHT : attend ? C::WARNING_LIGHT : C::SUCCESS_LIGHT);
    liste.SetCellTextColour(ligne, colonne, grave ? C::DANGER_TEXT : attend ? C::WARNING_TEXT : C::SUCCESS_TEXT);
    liste.SetCellFont(ligne, colonne, ui::bold(9));
}

class DashboardPanel : public ui::Panel, public Rechargeable {
public:
    DashboardPanel(wxWindow* parent, DatabaseWorker& db) : Panel(parent), db_(db) {
        const modules_optionnels::LectureGroupee options(db_);
        SetBackgroundColour(C::BG);
        page_ = new ecran::ZoneDefilante(this);
        page_->SetBackgroundColour(C::BG);
        pile_ = new wxBoxSizer(wxVERTICAL);
        construire();
        page_->SetSizer(pile_);
        auto* tout = new wxBoxSizer(wxVERTICAL);
        tout->Add(page_, 1, wxEXPAND);
        SetSizer(tout);
        Bind(wxEVT_SIZE, [this](wxSizeEvent& e) {
            e.Skip();
            if (e.GetSize().x < FromDIP(100)) return;  // it has no place yet
            ranger_cartes(e.GetSize().x);
            ranger_listes(e.GetSize().x);
        });
        recharger();
    }

    void recharger() override {
        const Date jour = Date::aujourdhui();
        if (periode_) {
            lire_chiffres(jour);
            lire_dus(jour);
            lire_annee(jour);
        }
        if (clients_ && !avec_les_dus()) lire_relances();
        if (fournisseurs_ && !periode_) lire_fournisseurs(jour);
        if (stock_) lire_stock();
        if (telephones_)
            envois_.demander(db_, appareils::a_traiter, [this](const std::string& message) {
                telephones_->SetLabelText(message);
                if (telephones_->Show(!message.empty())) page_->Layout();
            });
    }
    /// The user may see nothing of it.
    bool vide() const { return pile_->IsEmpty(); }

private:
    // The page -----------------------------------------------------------------------------------------------------------------

    void construire() {
        const bool facturation = modules_optionnels::facturation_ouverte(db_), stock = modules_optionnels::stock_ouvert(db_);
        const bool pos = modules_optionnels::module_ouvert(db_, Module::POS);
        if (!facturation && !stock && !pos) {
            auto* texte = new ui::StaticText(
                page_,
                "Les modules Facturation et Gestion de stock ne sont pas ouverts : le logiciel tient vos fichiers — clients, "
                "fournisseurs, familles et articles — depuis la barre latérale.",
                ui::font(11), C::TEXT2);
            texte->Wrap(FromDIP(600));
            pile_->Add(texte, 0, wxALL, FromDIP(24));
            return;
        }
        if (rbac().is_admin()) creer_annonce();
        const bool chiffres = (facturation || pos) && rbac().can("dashboard_kpis", "LIST");
        if (chiffres) {
            pile_->AddSpacer(FromDIP(10));
            pile_->Add(creer_entete(), 0, wxEXPAND | wxLEFT | wxRIGHT, FromDIP(15));
            pile_->Add(creer_cartes(cartes_), 0, wxEXPAND | wxALL, FromDIP(6));
            ouvrir_les_pieces();
            if (abonnements_reglages::motif_ferme(db_).empty() && rbac().can("abonnements", "LIST"))
                pile_->Add(rangee_abo_ = creer_cartes(abonnements_), 0, wxEXPAND | wxLEFT | wxRIGHT | wxBOTTOM, FromDIP(6));
        }
        construire_listes(facturation, stock);
        if (!chiffres) return;
        const auto rangee = [&](ui::Graphique*& large, ui::Graphique*& etroit) {
            auto* ligne = new wxBoxSizer(wxHORIZONTAL);
            ligne->Add(large = new ui::Graphique(page_), 3, wxEXPAND);
            ligne->Add(etroit = new ui::Graphique(page_), 2, wxEXPAND);
            for (auto* g : {large, etroit}) g->SetMinSize(FromDIP(wxSize(260, H_GRAPHIQUE)));
            pile_->Add(ligne, 0, wxEXPAND | wxLEFT | wxRIGHT, FromDIP(6));
        };
        rangee(activite_, creances_);
        rangee(tresorerie_, meilleurs_);
        pile_->AddSpacer(FromDIP(ui::MARGE));
    }

    /// Above the figures, while phones have sent something to look at.
    void creer_annonce() {
        telephones_ = new ui::StaticText(page_, "", ui::bold(10), C::WARNING_TEXT);
        telephones_->SetCursor(wxCURSOR_HAND);
        telephones_->Hide();
        telephones_->Bind(wxEVT_LEFT_UP, [this](wxMouseEvent&) {
            if (auto* fenetre = dynamic_cast<Navigable*>(wxGetTopLevelParent(this))) fenetre->navigate("appareils_mobiles");
        });
        pile_->Add(telephones_, 0, wxLEFT | wxRIGHT | wxTOP, FromDIP(15));
    }

    wxSizer* creer_entete() {
        auto* ligne = new wxBoxSizer(wxHORIZONTAL);
        const auto poser = [&](wxWindow* w, int ecart) { ligne->Add(w, 0, wxALIGN_CENTRE_VERTICAL | wxRIGHT, FromDIP(ecart)); };
        poser(new ui::StaticText(page_, "Tableau de bord", ui::black(15)), 12);
        situation_ = new ui::StaticText(page_, "", ui::font(9), C::TEXT2, wxST_ELLIPSIZE_END | wxST_NO_AUTORESIZE);
        situation_->Bind(wxEVT_SIZE, [this](wxSizeEvent& e) { ecrire_situation(), e.Skip(); });
        ligne->Add(situation_, 1, wxALIGN_CENTRE_VERTICAL | wxRIGHT, FromDIP(12));
        poser(new ui::StaticText(page_, "Période", ui::font(9), C::TEXT2), 6);
        ui::Entrees libelles;
        for (const Choix& c : PERIODES) libelles.push_back(c.libelle);
        periode_ = new ui::Choice(page_, libelles);
        periode_->SetSelection(0);
        periode_->SetMinSize(wxSize(FromDIP(160), -1));
        periode_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { lire_chiffres(Date::aujourdhui()); });
        poser(periode_, 0);
        return ligne;
    }

    wxSizer* creer_cartes(std::vector<ui::KpiCard*>& cartes) {
        auto* rangee = rangees_.emplace_back(new wxGridSizer(CARTES, 0, 0));
        int hauteur = 0;
        for (int i = 0; i < CARTES; ++i) {
            auto* carte = new ui::KpiCard(page_, {.valeur = "—"});
            if (!hauteur) hauteur = std::max(FromDIP(H_CARTE), carte->hauteur_entiere());
            carte->SetMinSize({FromDIP(100), hauteur});  // where it is narrow, all are alike
            rangee->Add(carte, 0, wxEXPAND);
            cartes.push_back(carte);
        }
        return rangee;
    }
    /// On more lines beside the side bar and the assistant: an amount that is cut is another one.
    void ranger_cartes(int largeur) {
        if (rangees_.empty()) return;
        const wxFont police = ui::black(10);
        int montant = 0;
        GetTextExtent(wxString(L'0', 15), &montant, nullptr, nullptr, nullptr, &police);
        const int tiennent = largeur / (montant + FromDIP(46)), colonnes = tiennent >= CARTES ? CARTES : tiennent >= 3 ? 3 : 2;
        if (rangees_.front()->GetCols() == colonnes) return;
        for (wxGridSizer* rangee : rangees_) rangee->SetCols(colonnes);
        page_->FitInside();
        page_->Layout();
    }

    /// A click on a figure opens the pieces that make it, for who may see them.
    void ouvrir_les_pieces() {
        using Lire = rapports::Reponse (*)(DatabaseWorker&, const Periode&);
        const auto brancher = [this](std::size_t i, Ressource droit, const char* titre, Lire lire) {
            if (!rbac().can(droit, "LIST")) return;
            cartes_[i]->SetCursor(wxCURSOR_HAND);
            cartes_[i]->Bind(wxEVT_LEFT_UP, [=, this](wxMouseEvent&) {
                const Periode periode = bornes(std::max(0, periode_->GetSelection()), Date::aujourdhui()).first;
                PiecesDialog(this, db_, titre, [=](DatabaseWorker& db) { return lire(db, periode); }).ShowModal();
                recharger();
            });
        };
        brancher(0, "entetes_documents", "Chiffre d'affaires TTC", rapports::ventes);
        brancher(1, "entetes_documents", "Résultat", rapports::resultat);
        brancher(2, "reglements", "Trésorerie nette",
                 [](DatabaseWorker& db, const Periode& periode) { return rapports::recettes(db, periode, ""); });
        brancher(3, "entetes_documents", "Créances clients",
                 [](DatabaseWorker& db, const Periode&) { return rapports::dues(db, true); });
        brancher(4, "entetes_documents", "Dettes fournisseurs",
                 [](DatabaseWorker& db, const Periode&) { return rapports::dues(db, false); });
    }

    void construire_listes(bool facturation, bool stock) {
        const auto creer = [&](const char* titre, const char* lien, const char* ecran) {
            auto* section = new ui::SectionPanel(page_, titre, lien, [this, ecran] {
                if (auto* fenetre = dynamic_cast<Navigable*>(wxGetTopLevelParent(this))) fenetre->navigate(ecran);
            });
            section->SetMinSize(FromDIP(wxSize(240, H_LISTE)));
            sections_.push_back(section);
            return section;
        };
        if (facturation && rbac().can("entetes_documents", "LIST")) {
            auto* a_relancer = creer("Clients à relancer", "Factures →", "factures_vente");
            auto* contenu = new ui::Panel(a_relancer);
            contenu->SetBackgroundColour(C::CARD);
            auto* pile = new wxBoxSizer(wxVERTICAL);
            perimetres_ = sans_echec(NOM, perimetres_, [&] { return abonnements_reglages::perimetres(db_); });
            if (!perimetres_.empty()) {
                ui::Entrees libelles;
                for (const auto& p : perimetres_) libelles.push_back(p.libelle);
                perimetre_ = new ui::Choice(contenu, libelles);
                perimetre_->SetSelection(0);
                perimetre_->Bind(wxEVT_CHOICE, [this](wxCommandEvent&) { lire_relances(); });
                pile->Add(perimetre_, 0, wxEXPAND | wxBOTTOM, FromDIP(4));
            }
            clients_ = creer_liste(contenu);
            clients_->SetToolTip("Double-clic : relancer le client par e-mail ou WhatsApp");
            clients_->Bind(wxEVT_GRID_CELL_LEFT_DCLICK, [this](wxGridEvent& e) {
                if (const int i = e.GetRow(); i >= 0 && i < std::ssize(relances_))
                    relancer_client(this, db_, relances_[static_cast<std::size_t>(i)].entier("tiers_id"), perimetre());
                e.Skip();
            });
            pile->Add(clients_, 1, wxEXPAND);
            contenu->SetSizer(pile);
            a_relancer->set_content(contenu);
            if (perimetre_) a_relancer->SetMinSize({FromDIP(240), FromDIP(H_LISTE + 4) + perimetre_->GetBestSize().y});

            auto* a_payer = creer("Fournisseurs à payer (7 jours)", "Factures →", "factures_achat");
            a_payer->set_content(fournisseurs_ = creer_liste(a_payer));
        }
        if (stock && rbac().can("articles", "LIST")) {
            auto* alertes = creer("Alertes stock", "Stock →", "stock");
            alertes->set_content(stock_ = creer_liste(alertes));
        }
        if (sections_.empty()) return;
        pile_->Add(listes_ = new wxBoxSizer(wxVERTICAL), periode_ ? 0 : 1, wxEXPAND | wxLEFT | wxRIGHT, FromDIP(6));
        disposer(3);
    }
    void ranger_listes(int largeur) {
        const int de_front = largeur < FromDIP(LARGEUR_DEUX_LISTES) ? 1 : largeur < FromDIP(LARGEUR_TROIS_LISTES) ? 2 : 3;
        if (sections_.empty() || de_front == de_front_) return;
        disposer(de_front);
        if (stock_) lire_stock();
    }
    /// Side by side; a narrow page keeps who owes and what runs out together, above the suppliers.
    void disposer(int de_front) {
        de_front_ = de_front;
        listes_->Clear();
        auto* premiere = new wxBoxSizer(wxHORIZONTAL);
        listes_->Add(premiere, de_front > 1, wxEXPAND);
        for (std::size_t i = 0; i < sections_.size(); ++i)
            if (de_front == 1)
                listes_->Add(sections_[i], 1, wxEXPAND);
            else if (de_front == 3 || sections_.size() < 3 || i != 1)
                premiere->Add(sections_[i], 1, wxEXPAND);
            else
                listes_->Insert(1, sections_[i], 1, wxEXPAND);
        page_->FitInside();
        page_->Layout();
    }

    /// Names take the free width.
    static TbGrid* creer_liste(wxWindow* parent) {
        auto* liste = new TbGrid(parent);
        liste->set_stretch_column(0);
        liste->ShowScrollbars(wxSHOW_SB_NEVER, wxSHOW_SB_DEFAULT);
        liste->populate({{"", 90}}, {}, tr("Lecture…"));  // nothing to do looks otherwise
        return liste;
    }

    PerimetreVentes perimetre() const {
        const int i = perimetre_ ? perimetre_->GetSelection() : -1;
        return i < 0 ? PerimetreVentes::TOUT : perimetres_[static_cast<std::size_t>(i)].perimetre;
    }

    // The figures --------------------------------------------------------------------------------------------------------------

    /// A part that can't be read keeps what it showed; the status bar says so.
    ui::Lecture::Echec echec() {
        return [this](const std::string& message) {
            ui::flash_status(this, tr("Dashboard : erreur chargement données : {e}", {{"e", message}}), false);
        };
    }

    void lire_chiffres(const Date& jour) {
        const int choix = std::max(0, periode_->GetSelection());
        const auto [periode, avant] = bornes(choix, jour);
        const char* mention = PERIODES[choix].mention;
        struct Lu {
            indicateurs::TotauxPeriode totaux, avant, du_jour;
            indicateurs::AutreArgent autre;
        };
        chiffres_.demander(
            db_,
            [=](DatabaseWorker& db) {
                return Lu{indicateurs::totaux_periode(db, periode), indicateurs::totaux_periode(db, avant),
                          indicateurs::totaux_periode(db, {jour.texte(), jour.texte()}), indicateurs::autre_argent(db, periode)};
            },
            [=, this](const Lu& lu) {
                dite_ = tr("Aujourd'hui : {ventes} vendus, {encaisse} encaissés  ·  période du {debut} au {fin}",
                           {{"ventes", affichage::argent(lu.du_jour.ventes)},
                            {"encaisse", affichage::argent(lu.du_jour.encaisse)},
                            {"debut", fmt_date(periode.debut)},
                            {"fin", fmt_date(periode.fin)}});
                ecrire_situation();
                montrer_totaux(lu.totaux, lu.avant, lu.autre, mention);
                lire_marge(periode);
                if (rangee_abo_) lire_abonnements(periode, avant, lu.totaux.ventes, mention, jour);
            },
            echec());
    }

    void lire_marge(const Periode& periode) {
        marge_.demander(
            db_, [=](DatabaseWorker& db) { return indicateurs::marge_sur_le_vendu(db, periode); },
            [this](const std::string& marge) {
                if (marge.empty()) return;
                Indicateur resultat = cartes_[1]->indicateur();
                resultat.detail = marge + " · " + tr(indicateurs::CE_QU_EST_LE_RESULTAT);
                resultat.etat.reset();  // the only line of a tag would cut the amount
                cartes_[1]->mettre(resultat);
            },
            echec());
    }

    void ecrire_situation() {
        constexpr std::string_view ENTRE = "  ·  ";
        std::string texte = ui::qui_tiennent(*situation_, decouper(dite_, ENTRE), ENTRE);
        if (situation_->GetTextExtent(en_wx(texte)).x > situation_->GetSize().x) texte.clear();  // amounts are never cut
        if (en_utf8(situation_->GetLabelText()) != texte) situation_->SetLabelText(texte);
    }

    void montrer_totaux(const indicateurs::TotauxPeriode& t, const indicateurs::TotauxPeriode& avant,
                        const indicateurs::AutreArgent& autre, const char* mention) {
        Indicateur ca{.libelle = "Chiffre d'affaires TTC", .valeur = affichage::argent(t.ventes), .puce = C::ACCENT};
        comparer(ca, t.ventes, avant.ventes, mention);
        cartes_[0]->mettre(ca);

        // It is no profit: nothing here is green.
        Indicateur net{.libelle = "Résultat",
                       .valeur = affichage::argent(t.resultat()),
                       .detail = tr(indicateurs::CE_QU_EST_LE_RESULTAT),
                       .puce = C::ACCENT};
        if (t.resultat() < 0) net.etat = Etat::DANGER;
        cartes_[1]->mettre(net);

        Indicateur argent{.libelle = "Trésorerie nette",
                          .valeur = affichage::argent(t.encaisse - t.decaisse),
                          .detail = tr("Encaissé {encaisse} · décaissé {decaisse}",
                                       {{"encaisse", ui::compact(t.encaisse)}, {"decaisse", ui::compact(t.decaisse)}}),
                          .puce = C::VIOLET};
        if (!autre.detail().empty())
            argent.detail += " · " + tr("autres mouvements {montant}", {{"montant", ui::compact(autre.total())}});
        cartes_[2]->mettre(argent);
    }

    /// Who is to be reminded comes with what is owed, unless a part of the sales is chosen.
    bool avec_les_dus() const { return periode_ && perimetre() == PerimetreVentes::TOUT; }

    void lire_dus(const Date& jour) {
        creances_lues_.demander(
            db_, [=](DatabaseWorker& db) { return indicateurs::echeancier(db, CLIENT, jour, jour, NB_LIGNES); },
            [this](indicateurs::Echeancier e) {
                const auto& r = e.resume;
                cartes_[3]->mettre(encours("Créances clients", C::WARNING, r, a_traduire("en retard")));
                creances_->mettre({.titre = tr("Créances clients par ancienneté"),
                                   .sous_titre = tr("depuis l'échéance"),
                                   .groupes = {tr("Non échu"), tr("1-30 j"), tr("31-60 j"), tr("61-90 j"), tr("> 90 j")},
                                   .series = {{tr("Reste dû"), {r.tranches.begin(), r.tranches.end()}}}});
                if (clients_ && avec_les_dus()) montrer_relances(std::move(e.tiers));
            },
            echec());
        dettes_lues_.demander(
            db_, [=](DatabaseWorker& db) { return indicateurs::echeancier(db, FOURNISSEUR, jour, a_payer(jour), NB_LIGNES); },
            [this](const indicateurs::Echeancier& e) {
                cartes_[4]->mettre(encours("Dettes fournisseurs", C::DANGER, e.resume, a_traduire("échues")));
                if (fournisseurs_) montrer_fournisseurs(e.tiers);
            },
            echec());
    }

    void lire_abonnements(const Periode& periode, const Periode& avant, double ventes, const char* mention, const Date& jour) {
        struct Lu {
            abonnements_service::Indicateurs present, avant;
            bool principale;
        };
        const auto lire = [jour](DatabaseWorker& db, const Periode& p) {
            return abonnements_service::indicateurs(db, *Date::lire(p.debut), *Date::lire(p.fin), jour);
        };
        abonnements_lus_.demander(
            db_,
            [=](DatabaseWorker& db) {
                return Lu{lire(db, periode), lire(db, avant), abonnements_reglages::activite_principale(db)};
            },
            [=, this](const Lu& lu) {
                const auto& a = lu.present;
                abonnements_[0]->mettre({.libelle = "Revenu récurrent mensuel HT",
                                         .valeur = affichage::argent(a.mrr_ht),
                                         .detail = tr("{montant} par an", {{"montant", ui::compact(12 * a.mrr_ht)}}),
                                         .puce = C::ACCENT});
                Indicateur ca{
                    .libelle = "CA abonnements TTC", .valeur = affichage::argent(a.ca_abonnements_ttc), .puce = C::SUCCESS};
                comparer(ca, a.ca_abonnements_ttc, lu.avant.ca_abonnements_ttc, mention);
                abonnements_[1]->mettre(ca);
                const double autres = std::max(0.0, ventes - a.ca_abonnements_ttc), total = a.ca_abonnements_ttc + autres;
                abonnements_[2]->mettre({.libelle = lu.principale ? "Ventes accessoires TTC" : "Ventes hors abonnements TTC",
                                         .valeur = affichage::argent(autres),
                                         .detail = total != 0 ? tr("{part} % des ventes",
                                                                   {{"part", affichage::entier(arrondi(autres / total * 100))}})
                                                              : tr("Aucune vente sur la période"),
                                         .puce = C::VIOLET});
                Indicateur actifs{.libelle = "Abonnements actifs",
                                  .valeur = affichage::entier(double(a.actifs)),
                                  .detail = tr("{nouveaux} nouveau(x) · {resilies} résilié(s)",
                                               {{"nouveaux", a.nouveaux}, {"resilies", a.resilies}}),
                                  .puce = C::INFO};
                if (a.resilies > a.nouveaux) actifs.etat = Etat::DANGER;
                abonnements_[3]->mettre(actifs);
                Indicateur impayes{.libelle = "Impayés d'abonnements",
                                   .valeur = affichage::argent(a.retard_ttc),
                                   .detail = tr("Reste dû {montant}", {{"montant", ui::compact(a.restant_ttc)}}),
                                   .puce = C::DANGER};
                if (a.retard_ttc != 0) impayes.etat = Etat::DANGER;
                abonnements_[4]->mettre(impayes);
                placer_abonnements(lu.principale);
            },
            echec());
    }
    /// Who lives on subscriptions sees them first.
    void placer_abonnements(bool d_abord) {
        const auto place = [&](const wxSizer* rangee) {
            std::size_t i = 0;
            while (pile_->GetItem(i)->GetSizer() != rangee) ++i;
            return i;
        };
        const std::size_t generale = place(cartes_[0]->GetContainingSizer()), abo = place(rangee_abo_);
        if ((abo < generale) == d_abord) return;
        pile_->Detach(rangee_abo_);
        pile_->Insert(d_abord ? generale : generale + (abo > generale ? 1 : 0), rangee_abo_, 0,
                      wxEXPAND | wxLEFT | wxRIGHT | wxBOTTOM, FromDIP(6));
        page_->Layout();
    }

    // A year in charts
    // -----------------------------------------------------------------------------------------------------------

    using Mois = std::vector<Row>;
    /// Monthly columns over the twelve months, the oldest first.
    static ui::Graphe par_mois(const Mois& lus, const Date& jour,
                               const std::vector<std::pair<std::string, const char*>>& colonnes) {
        ui::Graphe graphe;
        std::map<std::string, const Row*> connus;
        for (const Row& r : lus) connus[r.texte("mois")] = &r;
        for (const auto& [nom, _] : colonnes) graphe.series.push_back({nom, {}});
        for (const auto& mois : douze_mois(jour)) {
            graphe.groupes.push_back(libelle_mois_court(mois));
            for (std::size_t i = 0; i < colonnes.size(); ++i)
                graphe.series[i].valeurs.push_back(connus.contains(mois) ? connus[mois]->reel(colonnes[i].second) : 0);
        }
        return graphe;
    }

    void lire_annee(const Date& jour) {
        const Periode annee{Date{jour.annee, jour.mois}.plus_mois(1 - NB_MOIS).texte()};
        activite_lue_.demander(
            db_, [=](DatabaseWorker& db) { return indicateurs::resultat_par_mois(db, annee); },
            [=, this](const Mois& mois) {
                auto g = par_mois(mois, jour, {{tr("Ventes"), "ventes"}, {tr("Achats"), "achats"}, {tr("Dépenses"), "depenses"}});
                g.titre = tr("Ventes, achats et dépenses");
                g.sous_titre = tr("12 derniers mois, TTC");
                activite_->mettre(std::move(g));
            },
            echec());
        tresorerie_lue_.demander(
            db_, [=](DatabaseWorker& db) { return indicateurs::recettes_par_mois(db, annee); },
            [=, this](const Mois& mois) {
                auto g = par_mois(mois, jour, {{tr("Encaissé"), "encaisse"}, {tr("Décaissé"), "decaisse"}});
                g.type = ui::Graphe::COURBE;
                g.titre = tr("Encaissements et décaissements");
                g.sous_titre = tr("12 derniers mois");
                tresorerie_->mettre(std::move(g));
            },
            echec());
        meilleurs_lus_.demander(
            db_,
            [=](DatabaseWorker& db) {
                return indicateurs::ventes_par_client(
                    db, {.periode = annee, .tri = indicateurs::Tri::TTC, .limite = 5, .montants_seuls = true});
            },
            [this](const std::vector<Row>& clients) {
                ui::Graphe g{
                    .titre = tr("Meilleurs clients"), .sous_titre = tr("12 derniers mois"), .series = {{tr("CA TTC"), {}}}};
                for (const Row& c : clients) {
                    g.groupes.push_back(c.texte("nom", "—"));
                    g.series[0].valeurs.push_back(c.reel("ca_ttc"));
                }
                meilleurs_->mettre(std::move(g));
            },
            echec());
    }

    // What to do now
    // ---------------------------------------------------------------------------------------------------------------

    static void remplir_dus(TbGrid& liste, const char* tiers, const char* montant, const char* jour_titre,
                            const std::vector<Row>& dus, const std::string& vide) {
        std::vector<std::vector<Value>> lignes;
        for (const Row& r : dus) lignes.push_back({r["nom"], r["nb"], affichage::montant(r.reel("du"))});
        liste.populate({{tiers, 90}, {"Fact.", 45, Alignement::DROITE}, {montant, 92, Alignement::DROITE}, {jour_titre, 72}},
                       lignes, vide);
        const Date jour = Date::aujourdhui();
        for (int i = 0; i < std::ssize(dus); ++i) {
            const auto echeance = Date::lire(dus[static_cast<std::size_t>(i)].texte("echeance"));
            dater(liste, i, 3, echeance ? jour - *echeance : 0);
        }
    }

    void lire_relances() {
        relances_lues_.demander(
            db_,
            [p = perimetre()](DatabaseWorker& db) { return envoi_service::clients_a_relancer(db, {.perimetre = p}, NB_LIGNES); },
            [this](std::vector<Row> clients) { montrer_relances(std::move(clients)); }, echec());
    }
    void montrer_relances(std::vector<Row> clients) {
        relances_ = std::move(clients);
        remplir_dus(*clients_, "Client", "Échu", "Retard", relances_, tr("Aucune créance client en retard."));
    }

    /// Late or due within a week: all that falls before the eighth day.
    static Date a_payer(const Date& jour) { return jour.plus_jours(8); }
    void lire_fournisseurs(const Date& jour) {
        fournisseurs_lus_.demander(
            db_,
            [=](DatabaseWorker& db) {
                return indicateurs::echeances_par_tiers(
                    db, FOURNISSEUR,
                    {.jour = a_payer(jour).texte(), .etat = indicateurs::FiltreEcheances::ECHU, .limite = NB_LIGNES});
            },
            [this](const std::vector<Row>& dus) { montrer_fournisseurs(dus); }, echec());
    }
    void montrer_fournisseurs(const std::vector<Row>& dus) {
        remplir_dus(*fournisseurs_, "Fournisseur", "À payer", "Échéance", dus, tr("Aucune facture d'achat à payer."));
    }
    /// Where there is little room, people know an article by its name.
    void lire_stock() {
        stock_lu_.demander(
            db_,
            [](DatabaseWorker& db) {
                auto alertes = indicateurs::alertes_stock(db, NB_LIGNES);
                return std::pair(alertes, !alertes.empty() || indicateurs::minimum_donne(db));
            },
            [this](const std::pair<std::vector<Row>, bool>& lues) {
                const auto& [alertes, minimum_donne] = lues;
                std::vector<std::vector<Value>> lignes;
                for (const Row& a : alertes)
                    lignes.push_back({(de_front_ < 3 ? "" : a.texte("code") + " - ") +
                                          std::string(premiers_caracteres(a.texte("designation"), 30)),
                                      affichage::quantite(a.reel("stock")), affichage::quantite(a.reel("stock_mini")),
                                      a.vrai("rupture") ? tr("RUPTURE") : tr("CRITIQUE")});
                stock_->populate(
                    {{"Article", 90}, {"Stock", 72, Alignement::DROITE}, {"Mini", 72, Alignement::DROITE}, {"Statut", 80}},
                    lignes, indicateurs::rien_ne_manque(minimum_donne));
                for (int i = 0; i < std::ssize(alertes); ++i) {
                    const bool rupture = alertes[static_cast<std::size_t>(i)].vrai("rupture");
                    stock_->SetCellBackgroundColour(i, 3, rupture ? C::DANGER_LIGHT : C::WARNING_LIGHT);
                    stock_->SetCellTextColour(i, 3, rupture ? C::DANGER_TEXT : C::WARNING_TEXT);
                    stock_->SetCellFont(i, 3, ui::bold(9));
                }
            },
            echec());
    }

    DatabaseWorker& db_;
    wxWindow* page_;
    wxSizer* pile_;
    std::vector<wxGridSizer*> rangees_;
    wxSizer* rangee_abo_ = nullptr;  // null where nobody sees subscriptions
    wxSizer* listes_ = nullptr;
    std::vector<wxWindow*> sections_;  // clients, suppliers, stock
    int de_front_ = 3;                 // lists
    ui::StaticText *situation_ = nullptr, *telephones_ = nullptr;
    std::string dite_;                                      // the day and the period, whole
    ui::Choice *periode_ = nullptr, *perimetre_ = nullptr;  // without the first, the user sees no figures
    std::vector<ui::KpiCard*> cartes_, abonnements_;
    ui::Graphique *activite_ = nullptr, *creances_ = nullptr, *tresorerie_ = nullptr, *meilleurs_ = nullptr;
    TbGrid *clients_ = nullptr, *fournisseurs_ = nullptr, *stock_ = nullptr;
    std::vector<Row> relances_;
    std::vector<abonnements_reglages::Perimetre> perimetres_;
    ui::Lecture envois_, chiffres_, marge_, creances_lues_, dettes_lues_, abonnements_lus_, activite_lue_, tresorerie_lue_,
        meilleurs_lus_, relances_lues_, fournisseurs_lus_, stock_lu_;
};

/// A company that has sold and spent nothing yet, or a user who may see none of it, begins with the first steps.
class Accueil : public ui::Panel, public Rechargeable, public AvecAide {
public:
    Accueil(wxWindow* parent, DatabaseWorker& db) : Panel(parent), db_(db) {
        SetBackgroundColour(C::BG);
        SetSizer(new wxBoxSizer(wxVERTICAL));
        recharger();
    }
    void recharger() override {
        // A server that is away makes no new company of this one.
        const bool chiffres = sans_echec(NOM, !page_ || chiffres_, [&] { return commencee(); });
        const auto modules = sans_echec(NOM, modules_, [&] { return modules_optionnels::modules_ouverts(db_); });
        std::vector<bool> droits = {rbac().is_admin()};
        constexpr Ressource MONTREES[] = {"dashboard_kpis", "abonnements", "entetes_documents", "reglements", "articles"};
        for (const Ressource& montree : MONTREES) droits.push_back(rbac().can(montree, "LIST"));
        if (page_ && chiffres == chiffres_ && modules == modules_ && droits == droits_)
            return dynamic_cast<Rechargeable&>(*page_).recharger();
        if (page_) ui::detruire(page_);  // one of its cards may be what called
        GetSizer()->Clear();
        chiffres_ = chiffres;
        modules_ = modules;
        droits_ = std::move(droits);
        page_ = nullptr;
        if (chiffres) {
            auto* tableau = new DashboardPanel(this, db_);
            tableau->vide() ? (void)tableau->Destroy() : (void)(page_ = tableau);
        }
        if (!page_) page_ = new PremiersPas(this, db_);
        GetSizer()->Add(page_, 1, wxEXPAND);
        Layout();
    }
    const char* help_id() const override { return "tableau-de-bord"; }

private:
    bool commencee() {
        return std::ranges::any_of(
            std::array{"entetes_documents WHERE tiers_type = 'CLIENT'", "tickets_pos", "depenses"},
            [&](const char* ou) { return !db_.fetch_all("SELECT id FROM " + std::string(ou), {}, {1, {}}).empty(); });
    }

    DatabaseWorker& db_;
    wxWindow* page_ = nullptr;
    bool chiffres_ = false;
    std::set<Module> modules_;  // that it was made for
    std::vector<bool> droits_;  // the same: an administrator may change them while it stands here
};

const ecrans::Ecran ECRAN("dashboard", fabrique<Accueil>);

}  // namespace
