#include "ui/outils/verrou_piece.h"

#include "ui/outils/messages.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <wx/window.h>

namespace {

std::string phrase(const char* modele, std::string_view libelle, const std::string& motif) {
    return tr(modele, {{"libelle", std::string(libelle)}, {"motif", motif}});
}

}  // namespace

/// A window that is not shown yet has no place on the screen: messages stand before the one it comes from.
wxWindow* VerrouPiece::devant() const {
    return !fenetre_ || fenetre_->IsShown() || !fenetre_->GetParent() ? fenetre_ : fenetre_->GetParent();
}

std::string VerrouPiece::prendre(DatabaseWorker& db, Piece piece, std::string_view cle, std::string_view libelle, Sinon sinon) {
    if (cle.empty()) return {};
    std::string motif;
    sans_echec("Verrou de pièce", [&] {
        try {
            verrou_ = std::make_unique<verrous::Verrou>(db, piece, cle, libelle);
            reprendre_ = [this, &db, piece, cle = std::string(cle), libelle = std::string(libelle)] {
                return prendre(db, piece, cle, libelle, Sinon::RIEN);
            };
        } catch (const VerrouPris& pris) {
            motif = pris.what();
        }
    });
    if (motif.empty() || sinon == Sinon::SANS_DEMANDER) return motif;

    const std::string debut = phrase(a_traduire("{libelle} est déjà {motif}."), libelle, motif) + "\n\n";
    if (sinon == Sinon::RIEN) {
        ui::messageBox(debut + tr("Réessayez quand cette saisie sera terminée."), "Saisie en cours sur un autre poste",
                       wxOK | wxICON_WARNING, devant());
        refusee_ = !verrou_;
    } else {
        refusee_ = ui::messageBox(debut + tr("Une pièce ne peut être modifiée que par un poste à la fois.") + "\n" +
                                      tr("Voulez-vous l'ouvrir en lecture seule ?"),
                                  "Pièce en cours de modification", wxYES_NO | wxICON_WARNING, devant()) != wxYES;
    }
    return motif;
}

VerrouPiece::Etat VerrouPiece::assurer() {
    if (sans_echec("Verrou de pièce", true, [&] { return tient(); })) return Etat::TENU;
    return std::function(reprendre_)().empty() ? Etat::REPRIS : Etat::AILLEURS;
}

bool piece_tenue_ailleurs(wxWindow* parent, DatabaseWorker& db, Piece piece, std::string_view cle, std::string_view libelle) {
    if (cle.empty()) return false;
    const auto verrou = sans_echec("Verrou de pièce", std::optional<Row>(), [&] { return verrous::detenteur(db, piece, cle); });
    if (!verrou) return false;
    ui::messageBox(phrase(a_traduire("{libelle} est {motif}."), libelle, VerrouPris(*verrou).what()) + "\n\n" +
                       tr("Réessayez quand cette fiche sera fermée."),
                   "Pièce en cours de modification", wxOK | wxICON_WARNING, parent);
    return true;
}
