// What a question asks of a list, word by word: see `listes.h`.

#include "services/assistant/listes.h"

#include "base/textes.h"

namespace assistant::listes {

using indicateurs::Periode;
using enum Entite::Type;

namespace {

constexpr int MONTANT_MIN = 1000;  // « 12 packs » is no amount, and « les 12 premiers » none either

bool parmi(const Mots& mots, std::string_view mot) {
    return std::ranges::find(mots, mot) != mots.end();
}
/// The one that people call so.
template <typename Colonnes>
auto trouver(const Colonnes& colonnes, std::string_view mot) -> const typename Colonnes::value_type* {
    const auto trouvee = std::ranges::find_if(colonnes, [&](const auto& c) { return parmi(c.mots, mot); });
    return trouvee == colonnes.end() ? nullptr : &*trouvee;
}

class Planification {
public:
    Planification(const Liste& liste, const Demande& demande) : l_(liste), d_(demande) {}

    std::optional<Plan> planifier() {
        if (!lire_les_noms() || !lire_les_mots() || !nommes_ || !exige_) return {};
        // « Quel article a le moins de stock » is told by who adds it up unasked.
        const bool ailleurs = !l_.dites && !p_.mesures.empty() && !dit("CHER") && !dit("PAS_CHER");
        p_.accord = nommes_ + aussi_ + (*l_.outil != 0) - ailleurs;
        if (*l_.outil) return convient_a_l_outil() ? std::optional(p_) : std::nullopt;
        const auto sens = std::ranges::count(d_.mots, "VERS") + std::ranges::count(d_.mots, "DEPUIS");
        if (l_.vers && noms(*l_.vers) != sens && !entre_les_deux(l_, d_)) return {};
        // « Qui a payé sa facture », and « ils ont payé quoi », after those who owe, are told by payments.
        if (l_.du_montant && dit("A_PAYE") && (dit("QUI") || dit("IMPAYE"))) return {};
        static const std::vector<std::string> DERNIER_PAIEMENT = {"DERNIER", "PAIEMENT"};
        if (l_.du_montant && !std::ranges::search(d_.mots, DERNIER_PAIEMENT).empty()) return {};  // that is no invoice
        if (dit("BROUILLON")) {  // nobody owes it yet: « les brouillons qui traînent »
            const auto du = [](const auto* c) { return parmi(c->mots, "IMPAYE"); };
            std::erase_if(p_.filtres, du);
            std::erase_if(p_.mesures, du);
        }
        // Those that were paid late aren't late any more.
        if (dit("PAYE") && (dit("ECHU") || (d_.depuis_jours && l_.du_le != l_.jour))) return {};
        // « Livrées en partie » were not delivered; « livrées mais pas facturées » are none that wait.
        const auto suivis = [](const Filtre* f) { return parmi(f->mots, "TRANSFORME"); };
        if (dit("PARTIEL")) std::erase_if(p_.filtres, suivis);
        if (dit("NON_TRANSFORME") && std::ranges::any_of(p_.filtres, suivis)) return {};
        // « Le plus d'entrées et de sorties »: both, and not what is the one and the other; « combien entrés, combien sortis »:
        // each by itself.
        if (dit("ENTREE") && dit("SORTIE")) {
            std::erase_if(p_.filtres, [](const Filtre* f) { return parmi(f->mots, "ENTREE") || parmi(f->mots, "SORTIE"); });
            if (!p_.axe) p_.axe = trouver(l_.axes, "SENS");
        }
        // « Les mouvements du dépôt Nord » add up to nothing that anybody asked.
        if (dit("MOUVEMENT") && parmi(l_.nomme, "MOUVEMENT") && p_.filtres.empty() && !p_.axe && !p_.lignes &&
            p_.ordre == Plan::AUCUN && !p_.distincts)
            p_.axe = trouver(l_.axes, "SENS");
        // What is paid has nothing left to pay: « les factures payées de plus d'un million » are so by their amount.
        if (!numerote() && trouver(l_.filtres, "PAYE") && dit("PAYE"))
            std::erase_if(p_.mesures, [](const Colonne* m) { return parmi(m->mots, "PAYE"); });
        if (dit("TOTAL") || p_.moyenne)  // « le total des salaires de base » is a sum, and no list of them
            std::erase_if(p_.champs, [&](const Colonne* c) {
                return std::ranges::any_of(p_.mesures, [&](const Colonne* m) { return m->mots == c->mots; });
            });
        if (!chiffrer_les_gens()) return {};
        if (!numeroter() || !borner() || !a_de_quoi_repondre() || !dater()) return {};
        // « Le taux de marge moyen » is a mean already.
        if (!p_.mesures.empty() && std::ranges::all_of(p_.mesures, &Colonne::est_un_taux)) p_.moyenne = false;
        if (const Colonne* taux = trouver(l_.mesures, "TAUX_MARGE");  // « la marge moyenne » may be either
            taux && p_.moyenne && dit("MARGE") && !std::ranges::count(p_.mesures, taux))
            p_.mesures.push_back(taux);
        // « La plus grosse dépense de chaque catégorie », « les deux derniers paiements de chaque client »
        if (((p_.une && classe()) || p_.ordre == Plan::DERNIER || p_.ordre == Plan::PREMIER) && dit("PAR") && p_.axe) return {};
        if (p_.somme_bornee && (p_.ordre != Plan::AUCUN || p_.moyenne || p_.part || (p_.distincts && p_.distincts != p_.axe)))
            return {};
        ranger();
        if (p_.part && (p_.lignes || !se_partage())) return {};
        if (p_.part && dit("STOCK") && !parmi(l_.nomme, "STOCK"))
            return {};                              // the part of the stock that is in lots isn't all of it
        if (p_.distincts && p_.moyenne) return {};  // « combien d'articles par facture »
        // « Facturé, payé, reste dû » asks for three sums: no invoice is paid and unpaid.
        const auto est_nie = [&](const Filtre* f) {
            return std::ranges::any_of(p_.filtres, [&](const Filtre* autre) { return autre->sql == "NOT (" + f->sql + ")"; });
        };
        if (!dit(OU_BIEN) && std::ranges::any_of(p_.filtres, est_nie)) return {};
        if (p_.distincts && (p_.ordre == Plan::PREMIER || p_.ordre == Plan::DERNIER)) return {};  // « venus la première fois »
        // « Fournisseurs de Libreville » asks which, and not how many.
        if (!l_.dites && !l_.ligne.empty() && !dit("COMBIEN") && !dit("TOTAL") &&
            (d_.noms.empty() || parmi(l_.nomme, "ARTICLE")) && !p_.axe && !p_.distincts && p_.mesures.empty() && !p_.moyenne &&
            !p_.part)
            p_.lignes = true;
        // « Les articles à préparer » asks which, and not how many pieces.
        if (l_.d_articles && !p_.filtres.empty() && !p_.axe && !p_.lignes && !p_.distincts && !p_.moyenne && !p_.part &&
            p_.champs.empty() && p_.ordre == Plan::AUCUN && p_.borne == Plan::SANS && d_.noms.empty() && !numerote() &&
            !dit("COMBIEN") && !dit("TOTAL") && !dit("QUANTITE"))
            p_.axe = trouver(l_.axes, "ARTICLE");
        return choisit_des_lignes() ? std::optional(p_) : std::nullopt;
    }

private:
    /// A word between its neighbours.
    struct Mot {
        std::string_view dit, avant, apres, plus_tot;
        bool nomme;  // it names the list
    };

    bool dit(const char* mot) const { return std::ranges::count(d_.mots, mot) > 0; }
    std::ptrdiff_t noms(Entite::Type type) const { return std::ranges::count(d_.noms, type, &Entite::type); }
    bool classe() const { return p_.ordre == Plan::PLUS || p_.ordre == Plan::MOINS; }
    bool numerote() const { return !d_.numero.empty(); }

    bool lire_les_noms() {
        exige_ = l_.exige.empty() && l_.exige_noms.empty();
        const auto connu = [&](const Entite& e) { return !*l_.outil && l_.noms.contains(e.type); };
        if (!std::ranges::all_of(d_.exclus, [&](const auto& lui) { return std::ranges::any_of(lui, connu); })) return false;
        for (const Entite& e : d_.noms) {
            if (!l_.noms.contains(e.type)) return false;
            if (e.type == EMPLOYE && !d_.mots.empty() && d_.mots.back() == "PAR_OPERATEUR")
                return false;  // « saisis par Rose » aren't hers
            nommes_ += l_.nomme_par.contains(e.type);
            exige_ |= l_.exige_noms.contains(e.type);
        }
        nommes_ += numerote() + (l_.nomme_par_texte && !d_.textes.empty());
        if (l_.d_articles && !dit("ARTICLE") && !noms(ARTICLE) && !noms(FAMILLE)) return false;
        return (d_.textes.empty() || !l_.textes.empty()) && (!numerote() || !l_.cle.empty());
    }

    bool lire_les_mots() {
        const bool d_eux = std::ranges::any_of(d_.noms, [&](const Entite& e) { return l_.nomme_si.avec_noms.contains(e.type); });
        const auto accompagne = [&](std::string_view lui) {
            return d_eux || std::ranges::any_of(
                                d_.mots, [&](const std::string& mot) { return mot != lui && parmi(l_.nomme_si.avec, mot); });
        };
        const bool du_montant = l_.du_montant && d_.n.value_or(0) >= MONTANT_MIN;  // « une vente de 51 688 » is an invoice
        for (std::size_t i = 0; i < d_.mots.size(); ++i) {
            const std::string_view mot = d_.mots[i];
            const bool nomme = parmi(l_.nomme, mot) || (parmi(l_.nomme_si.mots, mot) && accompagne(mot)) ||
                               (du_montant && (mot == "VENTE" || mot == "ACHAT") && parmi(l_.admis, mot));
            nommes_ += nomme;
            par_eux_ |= nomme && (!parmi(l_.nomme, mot) || mot == "PAIEMENT" || mot == "A_PAYE") && i > 0 &&
                        d_.mots[i - 1] == "CLIENT";  // « clients qui paient »
            aussi_ += !nomme && parmi(l_.exige, mot);
            exige_ |= parmi(l_.exige, mot);
            if (!connait({mot, i ? std::string_view(d_.mots[i - 1]) : "",
                          i + 1 < d_.mots.size() ? std::string_view(d_.mots[i + 1]) : "",
                          i > 1 ? std::string_view(d_.mots[i - 2]) : "", nomme}))
                return false;
        }
        return true;
    }

    bool connait(const Mot& m) {
        if (m.dit == "EN_POURCENT" || m.dit == "PART") {
            const Colonne* taux = m.dit == "EN_POURCENT" && dit("MARGE") ? trouver(l_.mesures, "TAUX_MARGE") : nullptr;
            if (taux) p_.mesures.push_back(taux);
            p_.part = !taux;
            return true;
        }
        if (m.dit == "PAR_PIECE")  // « le panier moyen »
            return p_.moyenne = p_.par_piece = l_.unite != "COUNT(*)" || parmi(l_.nomme, "TICKET");
        bool connu = lire_la_facon(m).value_or(m.nomme || parmi(l_.admis, m.dit) || parmi(l_.exige, m.dit));
        p_.nombre |= m.nomme && m.avant == "COMBIEN";
        if (m.nomme && l_.nombre && !l_.ligne.empty() &&
            (m.avant == "PLUS" || m.avant == "MOINS" || m.apres == "PLUS" || m.apres == "MOINS"))
            p_.une = true;  // « la plus grosse facture »
        if (l_.nombre && !l_.ligne.empty() && (m.dit == "PLUS" || m.dit == "MOINS") && m.plus_tot == "PAIEMENT" &&
            (m.avant == "CLIENT" || m.avant == "FOURNISSEUR"))
            p_.une = true;                                                       // « le règlement fournisseur le plus élevé »
        if (m.avant == "PAR" && m.dit == "FACTURE" && l_.unite != "COUNT(*)") {  // « combien par facture »
            p_.moyenne = p_.par_piece = true;
            return true;
        }
        if (m.dit == "PAR" && m.apres.empty() && m.avant != "COMBIEN" && d_.noms.empty() && d_.textes.empty())
            return false;  // « par marque »
        if (m.dit == "SANS") return trouver(l_.champs, m.apres);
        if (m.avant == "SANS") {
            p_.sans.push_back(trouver(l_.champs, m.dit));
            return true;
        }
        // « L'article le plus volé » is one of them, « la facture la plus grosse » a row.
        if (const Colonne* eux = trouver(l_.axes, m.plus_tot);
            p_.une && eux && !parmi(l_.nomme, m.plus_tot) && m.nomme && (m.avant == "PLUS" || m.avant == "MOINS")) {
            p_.axe = eux;
            axe_dit_ = true;
        }
        if (p_.une && m.avant == "ARTICLE" && m.apres != "ARTICLE" && (m.apres == "PLUS" || m.apres == "MOINS"))
            p_.axe = trouver(l_.axes, m.avant), axe_dit_ = true;  // « les articles perdus le plus »
        static const Mots INTERROGE = {"PAR", "QUOI", "QUI", "PLUS", "MOINS"};
        const Colonne* axe = trouver(l_.axes, m.dit);
        if (m.dit == "REFERENCE" && parmi(l_.nomme, "ARTICLE")) return ++nommes_, p_.nombre = true;
        if (m.dit == "REFERENCE") return (p_.distincts = trouver(l_.axes, "ARTICLE")) != nullptr;  // each once, however many
        // « Qui a acheté le plus d'articles »: how many of them, and not for how much.
        const Colonne* quantite = trouver(l_.mesures, "QUANTITE");
        if (m.dit == "ARTICLE" && (m.avant == "PLUS" || m.avant == "MOINS") && p_.axe && p_.axe != axe && quantite &&
            !l_.nombre) {
            if (!std::ranges::count(p_.mesures, quantite)) p_.mesures.push_back(quantite);
            return true;
        }
        if (m.avant == "PAR" && m.dit != "PAR" && !axe && !m.nomme && !trouver(l_.champs, m.dit) && !trouver(l_.mesures, m.dit))
            return false;
        const bool de_qui = m.avant == "QUI" && axe != trouver(l_.axes, "QUI");
        if (m.dit == "QUOI" && parmi(l_.nomme, m.apres) && l_.nombre && !l_.ligne.empty() && !trouver(l_.axes, m.apres) &&
            !trouver(l_.mesures, m.apres))
            return p_.lignes = true;  // « liste des lots », and not « quelle remise »
        const bool demande =
            axe && (m.dit.starts_with("PAR_") || m.dit == "QUI" || m.dit == "OU" || (parmi(INTERROGE, m.avant) && !de_qui));
        // « Quels fournisseurs », of payments: none of the employees.
        if (const Filtre* filtre = trouver(l_.filtres, m.dit); filtre && (!demande || (axe->qui && m.dit != "QUI"))) {
            if (!std::ranges::count(p_.filtres, filtre)) p_.filtres.push_back(filtre);
            connu = true;
        }
        if (const Colonne* mesure = trouver(l_.mesures, m.dit); mesure && m.dit != "TOTAL") {
            if (!std::ranges::count(p_.mesures, mesure)) p_.mesures.push_back(mesure);
            connu = true;
        }
        if (const Colonne* champ = trouver(l_.champs, m.dit); champ && (!demande || !d_.noms.empty())) {
            if (!std::ranges::count(p_.champs, champ)) p_.champs.push_back(champ);
            return true;
        }
        if (m.dit == "QUOI" && m.apres == "FACTURE" && trouver(l_.mesures, "FACTURE")) return false;  // which one, of goods sold
        if (m.dit == "QUOI" && (m.apres == "EN_POURCENT" || m.apres == "PART")) return true;          // « quel pourcentage »
        if (m.dit == "QUOI" || m.dit == "QUI") {  // « quel client »: the next word says it; « lesquels »: the rows
            const Colonne* dit = trouver(l_.axes, m.apres);
            const bool quelqu_un = m.dit == "QUI" && axe && axe != dit;  // « qui était à la caisse »
            const bool suivant = !quelqu_un && (dit || trouver(l_.champs, m.apres) || trouver(l_.mesures, m.apres));
            const bool de_gens = parmi(l_.nomme, "CLIENT") || parmi(l_.nomme, "FOURNISSEUR") || parmi(l_.nomme, "EMPLOYE");
            // « Chez qui le ciment est le moins cher » is no list of cement.
            if (m.dit == "QUI" && !axe && parmi(l_.nomme, "ARTICLE")) return false;
            if (suivant || axe || (m.dit == "QUOI" && parmi(l_.nomme, m.apres) && l_.ligne.empty()))
                connu = true;
            else if (!l_.ligne.empty() && (m.dit == "QUOI" || de_gens))
                p_.lignes = connu = true;
            if (suivant) return connu;
        }
        return axe ? lire_l_axe(m, axe, demande || m.dit == "QUOI") : connu;
    }

    /// How it is to be told: the largest, the last, above so much. Nothing for a word that says none of it.
    std::optional<bool> lire_la_facon(const Mot& m) {
        const std::string_view mot = m.dit;
        const bool a_un_rang = !l_.jour.empty() || !l_.rang.empty();
        const auto ranger = [&](Plan::Ordre ordre, bool connu) {
            p_.ordre = ordre;
            return connu;
        };
        const auto borner = [&](Plan::Borne borne) {
            p_.borne = borne;
            return d_.n.has_value();
        };
        if (mot == "SOUVENT") p_.ordre = m.avant == "MOINS" ? Plan::MOINS : Plan::PLUS;
        if (mot == "CHER" && m.avant == "MOINS") return true;  // « les moins chères »
        // « Le plus cher en stock » isn't what there is most of.
        const bool un_prix = l_.mesures.empty() || trouver(l_.champs, "CHER") || l_.mesures.front().donnee != Donnee::QUANTITE;
        if (mot == "PLUS" || mot == "CHER") return ranger(Plan::PLUS, mot == "PLUS" || un_prix);
        if (mot == "MOINS" || mot == "PAS_CHER") return ranger(Plan::MOINS, mot == "MOINS" || un_prix);
        if (mot == "DERNIER") return ranger(Plan::DERNIER, a_un_rang);
        if (mot == "PREMIER") return ranger(Plan::PREMIER, a_un_rang);
        if (mot == "URGENT") {  // of what waits, what has waited longest
            const Filtre *a_faire = trouver(l_.filtres, "NON_TRANSFORME"),
                         *attend = a_faire ? a_faire : trouver(l_.filtres, "IMPAYE");
            if (attend && !std::ranges::count(p_.filtres, attend)) p_.filtres.push_back(attend);
            return ranger(Plan::PREMIER, a_un_rang && attend);
        }
        if (mot == "PLUS_DE") return borner(Plan::PLUS_DE);
        if (mot == "MOINS_DE") return borner(Plan::MOINS_DE);
        if (mot == "MOYENNE") return p_.moyenne = true;
        if (mot == "DETAIL") return p_.lignes = true;
        if (mot == "EN_COURS" && !trouver(l_.filtres, mot) && !parmi(l_.admis, mot))
            return l_.jour.empty();  // « le stock en cours »
        if (mot == "COMBIEN" || mot == "TOTAL" || mot == "PAR" || mot == OU_BIEN) return true;
        if (mot == "ARGENT") return std::ranges::any_of(l_.mesures, [](const Colonne& c) { return c.donnee == Donnee::MONTANT; });
        if (mot == "TOUS_DEPOTS") return l_.noms.contains(DEPOT);
        if (mot == "VERS" || mot == "DEPUIS") return noms(DEPOT) > 0;
        if (mot == "ADJ") return m.avant == "PLUS" || m.avant == "MOINS";  // « le plus chargé »
        return {};
    }

    /// By client, or which clients; else they are only spoken of, or counted.
    bool lire_l_axe(const Mot& m, const Colonne* axe, bool demande) {
        if (demande) {
            axe_dit_ |= m.dit != "QUI";
            par_quoi_ |= m.dit == "QUOI" && !p_.axe;
            if (!p_.axe || p_.axe == axe || std::exchange(par_quoi_, false))  // « quel a été le pire jour »
                p_.axe = axe;
            else if (m.avant != "PLUS" && m.avant != "MOINS")
                return false;
            else if (axe->qui)  // « la ville qui a le plus de clients »
                p_.distincts = axe;
            return true;
        }
        // « Combien de riz au dépôt Nord »: how much, and not how many depots.
        const bool cite_un = (m.dit == "DEPOT" && noms(DEPOT)) || (m.dit == "FAMILLE" && noms(FAMILLE)) ||
                             (m.dit == "CLIENT" && noms(CLIENT)) || (m.dit == "FOURNISSEUR" && noms(FOURNISSEUR));
        if (m.avant == "COMBIEN" && !m.nomme && !cite_un) p_.distincts = axe;
        if (!m.nomme) cite_ = axe;
        return true;
    }

    /// « Le fournisseur le plus cher » is where most was spent: the mean price of all sorts of goods says nothing, nor who is the
    /// cheapest by it.
    bool chiffrer_les_gens() {
        const Colonne* prix = trouver(l_.mesures, "CHER");
        const Colonne* eux = p_.axe ? p_.axe : cite_;
        if (!prix || !(dit("CHER") || dit("PAS_CHER")) || dit("PRIX") || dit("PRIX_ACHAT") || noms(ARTICLE) || noms(FAMILLE) ||
            !eux || !eux->qui || eux->qui == ARTICLE)
            return true;
        if (dit("ARTICLE")) return false;  // who bought the dearest goods isn't who spent most
        std::erase(p_.mesures, prix);
        return dit("CHER");
    }

    bool convient_a_l_outil() const {
        const bool range = p_.ordre != Plan::AUCUN && !(p_.ordre == Plan::PLUS && parmi(l_.admis, "PLUS"));
        constexpr int LIGNES_MAX = 100;
        return !range && p_.borne == Plan::SANS && !d_.depuis_jours && !(d_.periode && l_.jour.empty()) &&
               d_.n.value_or(0) <= LIGNES_MAX;
    }

    /// What is asked of one that is named by its number: its state is told, and chooses nothing.
    bool numeroter() {
        if (!numerote() || l_.de_comptes) return true;
        if (p_.filtres.empty() && p_.mesures.empty() && p_.champs.empty() && !p_.lignes && !p_.axe) return false;
        const bool somme = p_.filtres.empty() && !p_.mesures.empty() && !p_.axe && !l_.nombre;
        if (somme) return true;  // « la marge de la facture 12 » is that of all its lines
        p_.filtres.clear();
        if (p_.axe) p_.champs.push_back(std::exchange(p_.axe, nullptr));
        return p_.lignes = true;
    }

    bool borner() {
        if (d_.n && p_.borne == Plan::SANS && (*d_.n >= MONTANT_MIN || p_.ordre == Plan::AUCUN)) {
            if (*d_.n < MONTANT_MIN) return false;
            p_.borne = Plan::EGAL;
            p_.lignes = true;
        }
        if (p_.borne == Plan::SANS) return true;
        p_.bornee = bornee();
        if (!p_.bornee) return false;
        if (parmi(p_.bornee->mots, "PRIX") && trouver(l_.mesures, "PRIX") && !std::ranges::count(p_.mesures, p_.bornee))
            p_.mesures.push_back(p_.bornee);
        const Colonne* axe = p_.axe ? p_.axe : cite_;
        // « Le ciment vendu à plus de 10 000 francs »: which of them.
        const auto en_est_plusieurs = [](const Entite& e) { return !e.codes.empty(); };
        if (!axe && !l_.nombre && std::ranges::any_of(d_.noms, en_est_plusieurs)) axe = trouver(l_.axes, "ARTICLE");
        // A client owes more than so much with all of his invoices; « une facture de plus de » is one of them.
        const bool une = p_.ordre == Plan::DERNIER || p_.ordre == Plan::PREMIER;
        const bool temps = axe && (axe->donnee == Donnee::MOIS || axe->donnee == Donnee::DATE);  // « les jours où on a vendu »
        const bool somme = axe && (axe->qui || temps) && !une && p_.borne != Plan::EGAL && !l_.mesures.empty() &&
                           (!l_.nombre || (temps && !apres_la_borne(*axe)) || demande_ceux(*axe));
        if (somme) p_.somme_bornee = p_.axe = axe;
        // « Les factures impayées de plus d'un million » are so by their amount, whatever is left of it.
        if (!somme && l_.du_montant && dit("FACTURE") && p_.bornee->sql == "SUM(e.montant_restant)")
            p_.bornee = &l_.mesures.front();
        return somme || (l_.nombre && !l_.ligne.empty() && !l_.mesures.empty());
    }

    /// « Plus de 100 000 francs » is said of a price, « plus de 50 sacs » of a quantity, « plus de 5 factures » of neither.
    const Colonne* bornee() const {
        const auto d_argent = [](const Colonne& c) { return c.donnee == Donnee::MONTANT || c.donnee == Donnee::COUT; };
        const auto convient = [&](const Colonne* c) {
            if (c->donnee == Donnee::TEXTE || c->donnee == Donnee::DATE) return false;
            return d_.unite == Demande::NON_DITE || d_argent(*c) == (d_.unite == Demande::ARGENT);
        };
        const auto borne = std::ranges::find_if(d_.mots, [](const auto& m) { return m == "PLUS_DE" || m == "MOINS_DE"; });
        const bool du_stock = borne != d_.mots.begin() && borne != d_.mots.end() && borne[-1] == "STOCK";
        const bool d_articles = borne != d_.mots.begin() && borne != d_.mots.end() && borne[-1] == "ARTICLE";
        std::vector<const Colonne*> colonnes = p_.mesures;
        // « La marge sur les articles de plus de 100 000 francs »: it is their price.
        if (const Colonne* prix = trouver(l_.mesures, "PRIX"); prix && d_articles && d_.unite == Demande::ARGENT) return prix;
        // « Plus de trois familles » is no sum.
        static const Mots COMPTES = {"FAMILLE", "CLIENT", "FOURNISSEUR", "DEPOT", "VILLE"};
        if (*d_.n < MONTANT_MIN && borne != d_.mots.end() && borne + 1 != d_.mots.end() && parmi(COMPTES, borne[1]))
            return nullptr;
        const Colonne* valeur = trouver(l_.mesures, "VALEUR");
        if (valeur && borne != d_.mots.begin() && borne != d_.mots.end() && borne[-1] == "VALEUR" && d_.unite != Demande::PIECES)
            return valeur;            // « dont le stock vaut plus de 500 millions »
        constexpr int TROP = 100000;  // « les articles de plus d'un million » are so by their price
        if (d_articles && !l_.mesures.empty() && l_.mesures.front().donnee == Donnee::QUANTITE && l_.dites && *d_.n >= TROP)
            return nullptr;
        if (valeur && du_stock) colonnes.push_back(valeur);
        const auto mesures = colonnes.size();
        colonnes.insert(colonnes.end(), p_.champs.begin(), p_.champs.end());
        if (const Colonne* habituel = trouver(l_.champs, l_.borne)) colonnes.push_back(habituel);
        const auto champs = colonnes.size();
        if (!l_.mesures.empty()) colonnes.push_back(&l_.mesures.front());
        const auto trouvee = std::ranges::find_if(colonnes, convient);
        if (trouvee == colonnes.end()) return nullptr;
        const auto rang = static_cast<std::size_t>(trouvee - colonnes.begin());
        const bool somme = rang < mesures || rang >= champs;
        const bool trop_peu = somme && d_argent(**trouvee) && d_.unite != Demande::ARGENT && *d_.n < MONTANT_MIN;
        return trop_peu ? nullptr : *trouvee;
    }

    /// « Les paiements de plus de 20 millions par mois », and not « les mois où on a reçu plus de ».
    bool apres_la_borne(const Colonne& temps) const {
        const auto une = [](const std::string& mot) { return mot == "PLUS_DE" || mot == "MOINS_DE"; };
        const auto borne = std::ranges::find_if(d_.mots, une);
        const auto dit = std::ranges::find_if(d_.mots, [&](const std::string& mot) { return parmi(temps.mots, mot); });
        return borne < dit && dit != d_.mots.end();
    }

    /// « Les clients qui ont commandé pour plus de », and neither « les commandes clients » nor « qui ont une facture de plus de
    /// ».
    bool demande_ceux(const Colonne& eux) const {
        const auto est_une_borne = [](const std::string& mot) { return mot == "PLUS_DE" || mot == "MOINS_DE"; };
        const auto borne = std::ranges::find_if(d_.mots, est_une_borne);
        if (borne != d_.mots.begin() && borne != d_.mots.end() && borne[-1] == "FACTURE") return false;
        if (apres_la_borne(eux) && std::ranges::find(borne, d_.mots.end(), "PAR") != d_.mots.end()) return false;
        for (std::size_t i = 1; i < d_.mots.size(); ++i)  // « payé plus de 20 millions à quels fournisseurs »
            if (d_.mots[i - 1] == "QUOI" && parmi(eux.mots, d_.mots[i])) return true;
        const auto premier = std::ranges::find_if(d_.mots, [&](const std::string& mot) {
            return parmi(eux.mots, mot) || parmi(l_.nomme, mot) || (l_.du_montant && parmi(l_.admis, mot) && mot == "VENTE");
        });
        return premier != d_.mots.end() && parmi(eux.mots, *premier);
    }

    bool a_de_quoi_repondre() const {
        const bool colonnes = !p_.mesures.empty() || !p_.champs.empty();
        // « Komo », of clients, says nothing that is told without a column.
        const bool dit_plus = colonnes || !p_.sans.empty() || !p_.filtres.empty() || p_.axe || p_.distincts;
        const bool nommee = std::ranges::any_of(
            d_.mots, [&](const std::string& mot) { return parmi(l_.nomme, mot) || parmi(l_.nomme_si.mots, mot); });
        if (!l_.dites && !d_.noms.empty() && !dit_plus && !nommee) return false;
        const bool de_temps = p_.axe && (p_.axe->donnee == Donnee::MOIS || p_.axe->donnee == Donnee::DATE);
        if (p_.moyenne && p_.mesures.empty() && !p_.champs.empty()) return false;  // « le prix moyen »: fields don't add up
        if (p_.moyenne && p_.axe && !de_temps && !p_.par_piece) return false;      // « combien par client en moyenne »
        // « Où habitent nos meilleurs clients »: no address is the best one.
        const auto un_texte = [](const Colonne* c) { return c->donnee == Donnee::TEXTE; };
        if (classe() && !l_.dites && p_.mesures.empty() && !p_.champs.empty() && std::ranges::all_of(p_.champs, un_texte))
            return false;
        return l_.dites || colonnes || (p_.axe && p_.nombre) || !(classe() || p_.moyenne);
    }

    /// The period is that of the rows, or of a column: « à échéance en mars ».
    bool dater() {
        if (d_.depuis_jours && (l_.du_le.empty() || (l_.du_le == l_.jour && dit("ECHU")))) return false;
        // A payslip is that of a month, and doesn't know who is absent today.
        const bool d_un_mois = l_.jour.ends_with("periode_debut");
        if (d_un_mois && ((d_.periode && d_.periode->debut == d_.periode->fin) || (p_.axe && p_.axe->donnee == Donnee::DATE)))
            return false;
        if (p_.ordre != Plan::AUCUN && d_.n && !l_.nombre && !p_.axe && !cite_) return false;  // « les 6 derniers »
        if (l_.en_periode || !d_.periode) return l_.en_periode == d_.periode.has_value();
        for (const Colonne* champ : p_.champs)
            if (!champ->dont.empty()) p_.jour = champ;
        return !l_.jour.empty() || p_.jour || d_.periode == Periode{aujourdhui(), aujourdhui()};
    }

    /// Which of them come first: rows, or what they are told by.
    void ranger() {
        // « Les clients venus en mars » are told one by one.
        if (par_eux_ && cite_ && cite_->qui && !p_.axe && !p_.distincts && std::ranges::none_of(d_.noms, &Entite::est_tiers) &&
            p_.mesures.empty() && p_.ordre == Plan::AUCUN && !p_.moyenne && !dit("COMBIEN") && !dit("TOTAL"))
            p_.axe = cite_;
        // So are « les articles vendus à Mouila ».
        if (!l_.nombre && cite_ && !d_.mots.empty() && d_.mots.front() == "ARTICLE" && !p_.axe && !p_.distincts &&
            !noms(ARTICLE) && p_.mesures.empty() && p_.ordre == Plan::AUCUN && !p_.moyenne && !dit("COMBIEN") && !dit("TOTAL"))
            p_.axe = trouver(l_.axes, "ARTICLE");
        // « En stock au Nord mais pas au Sud », « articles en stock sans vente »: which goods.
        const bool ailleurs = noms(DEPOT) && std::ranges::any_of(d_.exclus, [](const auto& lui) { return lui[0].type == DEPOT; });
        if (!l_.absents.empty() && !p_.axe && !dit("COMBIEN") && !dit("TOTAL") && !dit("VALEUR") &&
            (ailleurs || (dit("ARTICLE") && dit("JAMAIS_VENDU"))))
            p_.axe = trouver(l_.axes, "ARTICLE");
        if (l_.mensuelle && !d_.noms.empty() && !d_.periode && p_.ordre == Plan::AUCUN && !p_.axe && !p_.moyenne && !p_.part &&
            !p_.nombre && !p_.lignes && !dit("TOTAL") && p_.filtres.empty())
            p_.ordre = Plan::DERNIER;
        static const Mots PAYER = {"ENCAISSE", "DECAISSE", "A_PAYE", "PAIEMENT",
                                   "ON_PAIE",  "DEPENSE"};  // « qui on a payé le plus »: all that he got, and not once
        const bool en_tout = (p_.axe || cite_) && noms(MODE) < 2 && d_.mots.size() > 1 &&
                             (d_.mots.back() == "PLUS" || d_.mots.back() == "MOINS") && parmi(PAYER, *(d_.mots.end() - 2));
        if (en_tout) p_.une = false;
        const bool une_seule = cite_ && cite_->qui && noms(*cite_->qui) == 1;  // « les moins chers de la famille boissons »
        if (classe() && !p_.axe && !p_.une && !une_seule) p_.axe = cite_;      // « le dépôt qui en a le plus »
        if (dit("SOUVENT") && !p_.axe && !l_.axes.empty()) p_.axe = &l_.axes.front(), p_.une = false;  // none of them is frequent
        // « Entre Nord et Sud, où il y a le plus de riz »: which of them.
        for (const auto& [type, mot] :
             {std::pair{DEPOT, "DEPOT"}, {CLIENT, "CLIENT"}, {FOURNISSEUR, "FOURNISSEUR"}, {FAMILLE, "FAMILLE"}})
            if (classe() && !p_.axe && !p_.une && noms(type) > 1) p_.axe = trouver(l_.axes, mot);
        // « Le riz ou le ciment », where each is many: what each of them makes together.
        if (classe() && !p_.axe && noms(ARTICLE) > 1 &&
            std::ranges::any_of(d_.noms, [](const Entite& e) { return !e.codes.empty(); }))
            p_.ordre = Plan::AUCUN;
        if (classe() && !p_.axe && !p_.une && d_.textes.size() > 1) p_.axe = trouver(l_.axes, "VILLE");  // « Oyem ou Bitam »
        if (classe() && !p_.axe && !p_.une && !l_.nombre) p_.axe = trouver(l_.axes, "ARTICLE");  // « ce qui se vend le moins »
        if (axe_dit_) p_.une = false;
        if (p_.lignes && l_.ligne.empty() && !p_.axe) p_.axe = trouver(l_.axes, "ARTICLE");  // « liste des … avec leur quantité »
        if (classe() && !p_.axe && !p_.une)  // « quel pagne sort le plus »: which of them
            for (const Entite& e : d_.noms)
                if (!e.codes.empty()) p_.axe = trouver(l_.axes, "ARTICLE");
        if (p_.une || p_.ordre == Plan::DERNIER || p_.ordre == Plan::PREMIER) {  // its rows tell it
            if (p_.axe && p_.axe->mots.front() != l_.aussi) p_.champs.push_back(p_.axe);
            p_.axe = nullptr;
        }
    }

    /// Some of it, or each by itself, and of what adds up.
    bool se_partage() const {
        const Colonne* mesure = !p_.mesures.empty() ? p_.mesures.front() : l_.dites ? &l_.mesures.front() : nullptr;
        return mesure && mesure->sql.starts_with("SUM(") && mesure->sql.find(" / ") == std::string::npos && !p_.moyenne &&
               !p_.jour && !numerote() && (p_.axe || !d_.noms.empty() || !d_.textes.empty() || !p_.filtres.empty());
    }

    /// « Date d'embauche » alone is that of nobody.
    bool choisit_des_lignes() const {
        const bool choisies = !d_.noms.empty() || !d_.textes.empty() || !p_.filtres.empty() || !p_.sans.empty() ||
                              p_.ordre != Plan::AUCUN || (p_.lignes && dit("DETAIL")) || d_.n || d_.periode || numerote() ||
                              (!l_.nombre && !l_.dites);  // a list of one row
        if (!p_.champs.empty() && !choisies && !p_.axe) return false;
        if (d_.mots.size() == 1 && p_.axe && d_.noms.empty() && d_.textes.empty()) return false;  // « à quelle heure »
        return p_.ordre == Plan::AUCUN || p_.axe || !l_.ligne.empty();
    }

    const Liste& l_;
    const Demande& d_;
    Plan p_ = {};
    int nommes_ = 0, aussi_ = 0;     // words that name the list, and that it asks for besides
    bool par_eux_ = false;           // who does it was said before: « les clients qui achètent »
    bool exige_ = false;             // what it asks for was said
    bool par_quoi_ = false;          // « quel » stands alone, and the next word says what
    bool axe_dit_ = false;           // « quel dépôt », and not « qui »
    const Colonne* cite_ = nullptr;  // an axis that is only spoken of
};

}  // namespace

std::optional<Plan> planifier(const Liste& liste, const Demande& demande) {
    return Planification(liste, demande).planifier();
}

}  // namespace assistant::listes
