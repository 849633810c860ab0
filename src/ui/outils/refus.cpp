/*
 * Turns exceptions into words for the user, in a message box or on a line of the window. `montrer`
 * and `dire` take no exception: they rethrow the current one to sort it by type, so they may only
 * be called from a catch block. The texts come from `raison` and `texte`, by the kind of database
 * error, and `exiger_droit` does the same for a refused permission.
 */
#include "ui/outils/refus.h"

#include "db/database_worker.h"
#include "db/firebird_client.h"
#include "services/droits/fiches.h"
#include "ui/outils/messages.h"
#include "ui/outils/widgets.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace refus {

static const Journal LOG("ui.outils.refus");

std::string raison(const std::exception& e) {
    // Null for what isn't a database error; such an exception falls through to its own message,
    // unless it is a DelaiConnexion.
    const auto* base = dynamic_cast<const ErreurBase*>(&e);
    if (base && base->genre == ErreurBase::OCCUPEE)
        return tr("Un autre poste travaille sur ces données. Réessayez dans un instant.");
    // Which server, and what to restart there, is for who sets its connection up.
    if ((base && base->genre == ErreurBase::CONNEXION) || dynamic_cast<const DelaiConnexion*>(&e))
        return tr("La base de données ne répond plus. Vérifiez la connexion, puis réessayez.");
    return e.what();
}

const char* titre(const std::exception& e, const char* echec) {
    const auto* base = dynamic_cast<const ErreurBase*>(&e);
    // INCERTAINE is the one kind whose title doesn't claim that the act failed.
    return base && base->genre == ErreurBase::INCERTAINE ? "Connexion perdue" : echec;
}

static std::string texte(const ErreurBase& e, Acte acte, std::string_view libelle) {
    switch (e.genre) {
        case ErreurBase::REFERENCE:
            // The same kind has two meanings: on saving, a value that was chosen is gone; on
            // deletion, something still refers to the record.
            if (acte == ENREGISTREMENT) return tr("Une valeur choisie n'existe plus : elle a été supprimée entre-temps.");
            return tr("« {libelle} » est encore utilisé ailleurs : il n'a pas été supprimé.", {{"libelle", libelle}});
        case ErreurBase::DOUBLON: return tr("Ce code est déjà utilisé par un autre enregistrement.");
        case ErreurBase::OCCUPEE:
        case ErreurBase::CONNEXION:
        case ErreurBase::INCERTAINE:
        // `raison` has fixed sentences for OCCUPEE and CONNEXION; INCERTAINE and REFUSEE come back
        // with their own message.
        case ErreurBase::REFUSEE: return raison(e);
        case ErreurBase::AUTRE: break;
    }
    const char* modele = acte == ENREGISTREMENT ? "Erreur inattendue lors de l'enregistrement :\n\n{exc}"
                                                : "Erreur inattendue lors de la suppression :\n\n{exc}";
    return tr(modele, {{"exc", e.what()}});
}

void montrer(wxWindow* parent, Acte acte, std::string_view libelle) {
    const char* echec = acte == ENREGISTREMENT ? "Enregistrement impossible" : "Suppression impossible";
    try {
        // With no exception being handled, this would end the program.
        throw;
    } catch (const ErreurMetier& e) {
        ui::messageBox(e.what(), echec, wxOK | wxICON_WARNING, parent);
#ifndef NDEBUG
    } catch (const std::logic_error&) {
        throw;  // a mistake of the program is none of its user's
#endif
    } catch (const std::exception& e) {
        LOG.exception(Journal::AVERTISSEMENT, "%s", {echec});
        const auto* base = dynamic_cast<const ErreurBase*>(&e);
        // What isn't a database error is wrapped as AUTRE, and so gets the sentence for unexpected
        // errors with its message inside.
        ui::messageBox(texte(base ? *base : ErreurBase(ErreurBase::AUTRE, e.what()), acte, libelle), titre(e, echec),
                       wxOK | wxICON_WARNING, parent);
    }
}

void dire(wxWindow* parent, ui::StaticText& ligne) {
    try {
        throw;
    } catch (const ErreurBase&) {
        // The box says it all, so the line is emptied first. `montrer` can rethrow, since this
        // handler is still running.
        ligne.SetLabelText("");
        montrer(parent, ENREGISTREMENT);
    } catch (const std::exception& e) {
        ligne.SetForegroundColour(ui::C::RED);
        ligne.SetLabelText(tr("✗ Erreur : {message}", {{"message", e.what()}}));
    }
}

// Only DroitRefuse becomes a box and false; anything else that the check throws goes on to the
// caller.
bool exiger_droit(wxWindow* parent, Ressource table, Permission permission, const Row& fiche) {
    try {
        fiches::exiger(table, permission, fiche);
        return true;
    } catch (const DroitRefuse& e) {
        ui::messageBox(e.what(), "Accès refusé", wxOK | wxICON_WARNING, parent);
        return false;
    }
}

}  // namespace refus
