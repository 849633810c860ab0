/*
 * Prepares the move of the files, asks for consent when there are some to move, carries it out and
 * tells which old ones could not be erased. Both long steps run under `ui::patienter`, and their
 * exceptions end in a message and false.
 */
#include "ui/donnees/changer_emplacement_fichiers.h"

#include "base/erreurs.h"
#include "base/fichiers.h"
#include "base/nombres.h"
#include "services/donnees/deplacement_fichiers.h"
#include "ui/outils/messages.h"
#include "ui/outils/patienter.h"
#include "utils/langues.h"

bool changer_emplacement_fichiers(wxWindow* parent, DatabaseWorker& db, const std::string& repertoire) {
    // True only on Yes. A box with just OK thus gives false, which lets the failures below show
    // their message and return in one statement.
    const auto dire = [&](const std::string& texte, long icone) {
        return ui::messageBox(texte, "Emplacement des fichiers", icone, parent) == wxYES;
    };
    deplacement_fichiers::Plan plan;
    try {
        ui::patienter(parent, "Emplacement des fichiers",
                      [&](const ui::Avancement&) { plan = deplacement_fichiers::preparer(db, repertoire); });
    } catch (const std::exception& e) {
        return dire(tr("Emplacement invalide :\n{exc}", {{"exc", e.what()}}), wxOK | wxICON_WARNING);
    }
    // With no file to move, the setting changes without a question. The size is divided by 2^20:
    // 5,242,880 bytes read as 5 Mo.
    if (plan.fichiers &&
        !dire(tr("{n} fichier(s) ({mo} Mo) — photos et documents des articles — vont être déplacés :\n\n  de  {source}\n  vers  "
                 "{destination}\n\nIls sont d'abord copiés ; l'ancien emplacement n'est vidé qu'une fois la copie réussie. "
                 "Continuer ?",
                 {{"n", plan.fichiers},
                  {"mo", nombre_en_texte(static_cast<double>(plan.poids) / (1 << 20), 1)},
                  {"source", fichiers::en_texte(plan.source)},
                  {"destination", fichiers::en_texte(plan.destination)}}),
              wxYES_NO | wxNO_DEFAULT | wxICON_QUESTION))
        return false;

    deplacement_fichiers::Rapport rapport;
    // A business error is caught first and shown as a warning; any other is shown as an error.
    try {
        ui::patienter(parent, "Emplacement des fichiers",
                      [&](const ui::Avancement&) { rapport = deplacement_fichiers::changer(db, repertoire); });
    } catch (const ErreurMetier& e) {
        return dire(tr("L'emplacement des fichiers n'a pas été changé.\n\n{exc}", {{"exc", e.what()}}), wxOK | wxICON_WARNING);
    } catch (const std::exception& e) {
        return dire(tr("L'emplacement des fichiers n'a pas été changé :\n{exc}", {{"exc", e.what()}}), wxOK | wxICON_ERROR);
    }
    // The change is already done here, so leftovers are only reported and the result stays true.
    if (!rapport.restes.empty())
        dire(tr("Les fichiers ont été copiés vers le nouvel emplacement, mais {n} ancien(s) fichier(s) n'ont pas pu être effacés "
                "de :\n"
                "{source}\n\nIls ne servent plus : vous pouvez les supprimer à la main.",
                {{"n", rapport.restes.size()}, {"source", fichiers::en_texte(rapport.source)}}),
             wxOK | wxICON_INFORMATION);
    return true;
}
