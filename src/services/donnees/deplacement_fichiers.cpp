/*
 * Moves a company's files to a newly chosen folder. preparer only measures the move; changer
 * carries it out, and both take their list from a_deplacer, whose paths are relative so that one
 * entry serves under source and destination alike. changer first probes the destination, then
 * refuses conflicts, copies, writes the database, and only then deletes the old files. That order
 * must hold: up to the database write the old files are complete, and after it the new ones are.
 * From the first deletion on, failures are gathered in the report instead of thrown.
 */
#include "services/donnees/deplacement_fichiers.h"

#include "base/erreurs_systeme.h"
#include "base/fichiers.h"
#include "base/textes.h"
#include "services/droits/acte.h"
#include "utils/crypto.h"
#include "utils/journal.h"
#include "utils/langues.h"

#include <algorithm>
#include <fstream>
#include <set>

namespace fs = std::filesystem;

namespace deplacement_fichiers {

namespace {

std::string texte(const fs::path& chemin) {
    return fichiers::en_texte(chemin);
}

// Two existing paths are compared by the file they lead to. equivalent can't succeed on a path
// that doesn't exist, such as a destination not created yet, so the resolved paths are compared
// instead.
bool est_le_meme(const fs::path& a, const fs::path& b) {
    std::error_code e;
    if (fs::equivalent(a, b, e)) return true;
    return fs::weakly_canonical(a, e) == fs::weakly_canonical(b, e) && !e;
}

/// The files below the company's folder, by name: what articles name, the photos that phones sent and nobody has looked at yet,
/// a folder for each time, the receipts of expenses, and the logo for the other stations. Thumbnails are made anew.
std::vector<fs::path> a_deplacer(DatabaseWorker& db, const fs::path& source) {
    std::vector<fs::path> fichiers;
    const auto ajouter = [&](const fs::path& dossier) {
        // With an error code, a folder that is missing or can't be opened gives an empty range, so
        // it adds nothing to the list.
        std::error_code absent;
        for (const auto& entree : fs::directory_iterator(source / dossier, absent))
            if (entree.is_regular_file()) fichiers.push_back(dossier / entree.path().filename());
    };
    const fs::path imports = fs::path("images") / "imports_mobiles";
    // The empty path stands for the company's folder itself. The search is not recursive, which is
    // why each folder is named here and the lots are added one by one below.
    for (const fs::path& dossier : {fs::path(), fs::path("images"), fs::path("documents"), imports}) ajouter(dossier);
    for (const fs::path& lot : fichiers::sous_dossiers(source / imports)) ajouter(imports / lot.filename());
    // An expense names its receipt with the whole path: one that it calls otherwise stays where it is.
    const fs::path recus = fs::path("documents") / "depenses";
    // LIKE only narrows the rows down; the comparison inside decides.
    db.parcourir("SELECT justificatif_chemin FROM depenses WHERE justificatif_chemin LIKE ?", {"%depenses%"}, [&](const Row& d) {
        const fs::path recu = recus / fichiers::en_chemin(d.texte("justificatif_chemin")).filename();
        std::error_code absent;
        // The stored text must equal the full source path, because changer finds the row again by
        // that same text. With source /a, "/a/documents/depenses/r.pdf" is taken, while
        // "/b/documents/depenses/r.pdf" is left alone even if a file r.pdf lies under /a.
        if (d.texte("justificatif_chemin") == texte(source / recu) && fs::is_regular_file(source / recu, absent))
            fichiers.push_back(recu);
        return true;
    });
    // Two expenses may name the same receipt. Sorting puts equal paths side by side, as unique
    // needs, so that a file is counted and moved once.
    std::ranges::sort(fichiers);
    fichiers.erase(std::unique(fichiers.begin(), fichiers.end()), fichiers.end());
    return fichiers;
}

/// There is one for the company: an older one that lies there gives way.
bool est_le_logo(const fs::path& fichier) {
    return !fichier.has_parent_path();
}

// Sizes are compared first, then the bytes in blocks of 65536. Two files of 70000 bytes take two
// rounds, the second comparing the 4464 bytes that gcount reports.
bool meme_contenu(const fs::path& a, const fs::path& b) {
    if (fs::file_size(a) != fs::file_size(b)) return false;
    std::ifstream un(a, std::ios::binary), autre(b, std::ios::binary);
    std::vector<char> x(1 << 16), y(1 << 16);
    while (un && autre) {
        un.read(x.data(), std::ssize(x));
        autre.read(y.data(), std::ssize(y));
        if (un.gcount() != autre.gcount() || !std::equal(x.begin(), x.begin() + un.gcount(), y.begin())) return false;
    }
    // A file that couldn't be opened or read to its end has not reached eof, so it counts as
    // different.
    return un.eof() && autre.eof();
}

/// Writes a file there and takes it away again. True when it shows in the source too: one folder under two names, which a
/// network may hide from the system.
bool essayer(const fs::path& source, const fs::path& destination) {
    // The name must be one that the source doesn't hold already, or the two folders would be taken
    // for one.
    const std::string nom = ".vn_essai_" + crypto::identifiant();
    try {
        for (const char* dossier : {"images", "documents"}) fs::create_directories(destination / dossier);
        fichiers::ecrire(destination / nom, "ok");
        const bool meme = fs::exists(source / nom);
        fs::remove(destination / nom);
        return meme;
    } catch (const fs::filesystem_error& e) {
        // The error code keeps a second failure here from replacing the one being reported.
        std::error_code ignoree;
        fs::remove(destination / nom, ignoree);
        throw ErreurMetier(tr("Le nouvel emplacement n'est pas accessible en écriture :\n{chemin}\n\n{exc}",
                              {{"chemin", texte(destination)}, {"exc", en_mots(e.code())}}));
    }
}

// Runs over the whole list before the first copy. A file already there with the same content is no
// conflict, and copier will leave it as it is.
void refuser_conflits(const fs::path& source, const fs::path& destination, const std::vector<fs::path>& liste) {
    std::vector<std::string> conflits;
    for (const fs::path& fichier : liste)
        if (!est_le_logo(fichier) && fs::exists(destination / fichier) && !meme_contenu(source / fichier, destination / fichier))
            conflits.push_back(texte(fichier));
    if (conflits.empty()) return;
    // Counted before the list is cut: with 8 conflicts the message says 8, then shows 5 names and
    // "…".
    const std::size_t n = conflits.size();
    if (n > 5) conflits.resize(5), conflits.emplace_back("…");
    throw ErreurMetier(
        tr("Le nouvel emplacement contient déjà {n} fichier(s) du même nom, mais différents :\n{liste}\n\n"
           "Choisissez un autre emplacement, ou videz celui-ci.",
           {{"n", n}, {"liste", joindre(conflits, "\n")}}));
}

/// The system calls a full disk by many names.
std::string expliquer(const std::exception& e, const fs::path& destination) {
    const auto* echec = dynamic_cast<const fs::filesystem_error*>(&e);
    if (!echec) return e.what();
    std::error_code inconnue;
    // For a failed copy, path1 is the source file, so its size is set against the free space. If
    // the space can't be read, it is reported as the largest value and the system's own words are
    // used.
    const auto libre = fs::space(destination, inconnue).available, voulu = fs::file_size(echec->path1(), inconnue);
    return !inconnue && libre < voulu ? tr("Il n'y a pas assez de place à cet endroit.") : en_mots(echec->code());
}

void copier(const fs::path& source, const fs::path& destination, const std::vector<fs::path>& liste) {
    std::vector<fs::path> copies;
    try {
        for (const fs::path& fichier : liste) {
            const fs::path ancien = source / fichier, nouveau = destination / fichier;
            // refuser_conflits has let through only identical files, so there is nothing to copy.
            // Skipping them also keeps them out of `copies`, and so out of the clean-up after a
            // failure.
            if (!est_le_logo(fichier) && fs::exists(nouveau)) continue;
            fs::create_directories(nouveau.parent_path());
            // Noted before the copy starts, so that a half-written file is removed too.
            copies.push_back(nouveau);
            fs::copy_file(ancien, nouveau, fs::copy_options::overwrite_existing);
            fs::last_write_time(nouveau, fs::last_write_time(ancien));
            fichiers::mettre_a_l_abri(nouveau);
            if (fs::file_size(nouveau) != fs::file_size(ancien))
                throw std::runtime_error(tr("copie incomplète de {nom}", {{"nom", texte(fichier.filename())}}));
        }
    } catch (const std::exception& e) {
        // Must come before the removals: they free space, and a full disk would no longer look
        // full.
        const std::string raison = expliquer(e, destination);
        std::error_code ignoree;
        for (const fs::path& copie : copies) fs::remove(copie, ignoree);
        throw ErreurMetier(tr("Les fichiers n'ont pas pu être copiés vers le nouvel emplacement — rien n'a changé :\n\n{exc}",
                              {{"exc", raison}}));
    }
}

}  // namespace

Plan preparer(DatabaseWorker& db, const std::string& repertoire) {
    Plan plan{.source = fichiers_societe::racine(db), .destination = fichiers_societe::racine(db, repertoire)};
    plan.identique = est_le_meme(plan.source, plan.destination);
    // One folder under two names has nothing to move, so the counts stay at zero.
    if (plan.identique) return plan;
    for (const fs::path& fichier : a_deplacer(db, plan.source)) {
        ++plan.fichiers;
        plan.poids += fs::file_size(plan.source / fichier);
    }
    return plan;
}

Rapport changer(DatabaseWorker& db, const std::string& repertoire) {
    const Acte acte("parametres_societe", "UPDATE", tr("Vous n'avez pas le droit de modifier les paramètres de la société."));
    const Plan plan = preparer(db, repertoire);
    const fs::path &source = plan.source, &destination = plan.destination;
    auto liste = plan.identique ? std::vector<fs::path>() : a_deplacer(db, source);
    // With an empty list the conflict check, the copy and the deletions do nothing, and the
    // setting is still written.
    if (!liste.empty() && essayer(source, destination)) liste.clear();
    refuser_conflits(source, destination, liste);
    copier(source, destination, liste);
    // Runs once the copies are complete and before an old file is deleted. Receipts need their
    // rows rewritten because expenses store the whole path.
    db.bloc([&] {
        db.update("parametres_societe", {{"repertoire_fichiers", repertoire}}, "1 = 1");
        for (const fs::path& fichier : liste)
            if (fichier.parent_path().filename() == "depenses")
                db.update("depenses", {{"justificatif_chemin", texte(destination / fichier)}}, "justificatif_chemin = ?",
                          {texte(source / fichier)});
    });

    Rapport rapport{.source = source, .destination = destination, .deplaces = std::ssize(liste)};
    std::error_code e;
    // A longer path sorts after its own beginning, so in descending order images/imports_mobiles
    // is removed before images, which can then be empty.
    std::set<fs::path, std::greater<>> dossiers;  // those inside come first
    for (const fs::path& fichier : liste) {
        // Climbs from the file's folder to the source itself, and stops early at a folder already
        // noted, whose parents are noted too. For images/imports_mobiles/L/p.jpg it notes four
        // folders, the source being the last.
        for (fs::path dossier = fichier.parent_path(); dossiers.insert(source / dossier).second && !dossier.empty();)
            dossier = dossier.parent_path();
        if (est_le_meme(source / fichier, destination / fichier)) continue;  // a folder inside may be shared
        // remove also returns false when the file is already gone, but without an error; only a
        // real failure goes into restes.
        if (!fs::remove(source / fichier, e) && e) rapport.restes.push_back(source / fichier);
    }
    for (const fs::path& dossier : dossiers)
        if (!fs::is_symlink(dossier)) fs::remove(dossier, e);  // what still holds something stays
    action("Emplacement des fichiers : %s → %s (%s fichier(s) déplacé(s))",
           {texte(source), texte(destination), rapport.deplaces});
    return rapport;
}

}  // namespace deplacement_fichiers
