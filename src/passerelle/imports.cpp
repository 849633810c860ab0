/*
 * Keeps lots of records sent by phones until the desk imports or rejects them. deposer stores a
 * cleaned lot as JSON in one row, and deposer_photo puts photos in a folder of that lot.
 * en_attente and apercu show what waits; importer creates the chosen records through Import, and
 * rejeter creates none. Both end in traiter, which moves the lot out of RECU once and deletes its
 * photos. The operations at the end are what a phone reaches of all this: depositing a lot and its
 * photos.
 */
#include "passerelle/imports.h"

#include "base/fichiers.h"
#include "base/textes.h"
#include "images/photos.h"
#include "modules/societe_model.h"
#include "passerelle/arguments.h"
#include "passerelle/familles_mobiles.h"
#include "passerelle/fiches_mobiles.h"
#include "services/articles/fichiers_articles.h"
#include "services/droits/acte.h"
#include "services/societe/fichiers_societe.h"
#include "services/societe/generateur_codes.h"
#include "utils/journal.h"
#include "utils/langues.h"

namespace fs = std::filesystem;

namespace imports {
namespace {

// The only status in which a lot takes photos, is listed as waiting, or can be imported or
// rejected.
constexpr const char* RECU = "RECU";

using arguments::texte;

// Clients and suppliers share the last answer, so a new section would get "raison_sociale" unless
// it is named here.
const char* nom_de(std::string_view section) {
    return section == "familles" ? "libelle" : section == "articles" ? "designation" : "raison_sociale";
}

/// The four sections alone, and in them records alone.
Json nettoyer(const Json& contenu) {
    Json lot = Json::object();
    std::size_t combien = 0;
    for (const char* section : SECTIONS) {
        // Each section is present in the result, even when it is empty. The ranks that the desk
        // chooses later count in these cleaned lists, not in what the phone sent.
        Json& gardees = lot[section] = Json::array();
        for (const Json& fiche : arguments::liste(contenu, section))
            if (fiche.is_object()) gardees.push_back(fiche);
        combien += gardees.size();
    }
    // Counted after cleaning and over all sections together: a lot that holds nothing but texts or
    // numbers is empty.
    if (!combien) throw ErreurMetier::saisie(tr("Le lot est vide."));
    if (combien > FICHES_MAX) throw ErreurMetier::saisie(tr("Au plus {n} fiches par envoi.", {{"n", FICHES_MAX}}));
    return lot;
}

Row lire(DatabaseWorker& db, std::int64_t id) {
    const auto lot = db.fetch_one("SELECT * FROM imports_mobiles WHERE id = ?", {id});
    if (!lot) throw ErreurMetier::saisie(tr("Lot {id} introuvable.", {{"id", id}}));
    return *lot;
}

// Reading the status here gives an early refusal. It does not reserve the lot: that is settled by
// the condition of the update in traiter.
Row lire_recu(DatabaseWorker& db, std::int64_t id) {
    Row lot = lire(db, id);
    if (lot.texte("statut") != RECU) throw ErreurMetier::saisie(tr("Ce lot a déjà été traité."));
    return lot;
}

// Parsed without exceptions: a text that is no JSON object gives an empty one, and the lot then
// shows no records.
Json contenu(const Row& lot) {
    const Json lu = Json::parse(lot.texte("contenu"), nullptr, false);
    return lu.is_object() ? lu : Json::object();
}

fs::path dossier_photos(DatabaseWorker& db, std::int64_t lot) {
    return fichiers_societe::images(db) / "imports_mobiles" / std::to_string(lot);
}

/// A name of its own for each record, whatever letters the phone gave it: "A/1" and "A_1" are two.
fs::path photo_en_attente(DatabaseWorker& db, std::int64_t lot, const std::string& code_mobile) {
    std::string nom = code_mobile;
    // The cast is needed, since isalnum is undefined for a negative char. No separator and no dot
    // is left, so the file stays in the folder of its lot and ".jpg" is its only extension.
    for (char& c : nom)
        if (!std::isalnum(static_cast<unsigned char>(c)) && c != '-' && c != '_') c = '_';
    // The digest is taken of the code as it was sent, and only when the name had to change: "A_1"
    // stays A_1.jpg, while "A/1" becomes A_1_ with eight characters of its digest.
    if (nom != code_mobile || nom.empty())
        nom = (nom.empty() ? "article" : nom) + "_" + sessions::condense(code_mobile).substr(0, 8);
    return dossier_photos(db, lot) / (nom + ".jpg");
}

// A folder that is missing or cannot be deleted raises nothing here; the lot has been dealt with
// by then.
void oublier_photos(DatabaseWorker& db, std::int64_t lot) {
    std::error_code ignoree;
    fs::remove_all(dossier_photos(db, lot), ignoree);
}

/// What the desk has, to know the same again: by the key of their name, the code.
std::map<std::string, std::string> connus(DatabaseWorker& db, std::string_view table, std::string_view nom) {
    // try_emplace keeps the first entry and the rows come by id, so of several records with the
    // same key the oldest gives its code.
    std::map<std::string, std::string> codes;
    for (const Row& fiche :
         db.fetch_all("SELECT code, " + std::string(nom) + " AS nom FROM " + std::string(table) + " ORDER BY id"))
        codes.try_emplace(fiches_mobiles::cle_nom(fiche.texte("nom")), fiche.texte("code"));
    return codes;
}

std::set<std::string> codes_barres(DatabaseWorker& db) {
    std::set<std::string> codes;
    for (const Row& article : db.fetch_all("SELECT code_barre FROM articles WHERE code_barre IS NOT NULL"))
        codes.insert(std::string(rogner(article.texte("code_barre"))));
    // Without this, one blank barcode in the table would make each article sent without a barcode
    // look known.
    codes.erase("");
    return codes;
}

std::string table_de(std::string_view section) {
    return section == "familles" ? "familles_articles" : std::string(section);
}

/// What people typed, in one line.
std::string sur_une_ligne(const std::string& nom) {
    // Only the blanks change, not the case: "Jus   de  Fruits" gives "Jus de Fruits". This is the
    // name that gets stored, while cle_nom makes the one that is compared.
    std::string ligne;
    for (const std::string& mot : decouper(nom, " "))
        if (!rogner(mot).empty()) ligne += (ligne.empty() ? "" : " ") + std::string(rogner(mot));
    return ligne;
}

/// One import at work.
class Import {
public:
    Import(DatabaseWorker& db, std::int64_t lot) : db_(db), lot_(lot) {}

    // Must run before articles, which looks up in familles_ the code that each family of the phone
    // got at the desk.
    void familles(const std::vector<Json>& retenues, Bilan& bilan) {
        auto connues = connus(db_, "familles_articles", "libelle");
        for (const Json& f : retenues) {
            const std::string nom = sur_une_ligne(texte(f, "libelle")), fusion = texte(f, "fusion_code");
            if (nom.empty()) continue;
            // The family chosen for a merge comes first, provided that it still exists. Failing
            // that, one of the same name is taken, and only when there is none either is a family
            // created.
            std::string code =
                fusion.empty() ? "" : db_.fetch_scalar("SELECT code FROM familles_articles WHERE code = ?", {fusion}).texte();
            if (const auto meme = connues.find(fiches_mobiles::cle_nom(nom)); code.empty() && meme != connues.end())
                code = meme->second;
            if (!code.empty()) {
                bilan.passes.push_back(nom + " → " + code);
            } else if (!rbac().can("familles_articles", "CREATE")) {
                // The right is tested here because familles_mobiles::creer does not ask for it,
                // unlike fiches_mobiles::enregistrer, which the other sections go through.
                bilan.refuses.emplace_back(nom, tr("Vous n'avez pas le droit de créer une famille."));
            } else {
                essayer(nom, bilan, [&] {
                    // `code` is set inside the call, so it stays empty when the creation is
                    // refused.
                    code = familles_mobiles::creer(db_, nom,
                                                   familles_mobiles::code_libre(db_, "familles_articles", code_propose(f, nom)))
                               .texte("code");
                    return code;
                });
                connues.emplace(fiches_mobiles::cle_nom(nom), code);
            }
            // Merged and known families are noted as well as new ones. An article whose family was
            // refused finds nothing here and is sent on without one.
            if (!code.empty()) familles_[texte(f, "code_mobile")] = code;
        }
    }

    void articles(const std::vector<Json>& retenus, Bilan& bilan) {
        auto noms = connus(db_, "articles", "designation");
        auto barres = codes_barres(db_);
        const bool codes_proposes = societe_model::options(db_)["generation_auto_ref_article"].vrai();
        for (const Json& a : retenus) {
            const std::string nom = texte(a, "designation"), barre = texte(a, "code_barre");
            if (nom.empty()) continue;
            // Both sets grow with each article created below, so the second of two equal articles
            // in one lot is passed over like one that the desk had before.
            if (noms.contains(fiches_mobiles::cle_nom(nom)) || barres.contains(barre)) {
                bilan.passes.push_back(nom);
                continue;
            }
            Json champs = presents("articles", a);
            const std::string unite = texte(champs, "unite_vente_code");
            // An unknown unit would make enregistrer refuse the whole article, so it is dropped
            // and the article is created without it.
            if (!unite.empty() && !db_.fetch_one("SELECT code FROM unites_mesure WHERE code = ?", {unite}))
                champs.erase("unite_vente_code");
            if (const auto famille = familles_.find(texte(a, "famille_code_mobile")); famille != familles_.end())
                champs["famille_code"] = famille->second;
            // When the options propose codes, the field stays absent and the code is left to them;
            // otherwise the phone's own code is used, once made free.
            if (!codes_proposes) champs["code"] = code_mobile("articles", a, "ART");
            const std::string code =
                essayer(nom, bilan, [&] { return fiches_mobiles::enregistrer(db_, "articles", champs).texte("code"); });
            // A refused article is not added to the known ones, so a later record of the same name
            // gets its own try.
            if (code.empty()) continue;
            noms.emplace(fiches_mobiles::cle_nom(nom), code);
            if (!barre.empty()) barres.insert(barre);
            reprendre_photo(nom, code, texte(a, "code_mobile"), bilan);
        }
    }

    // `table` is the name of the section as well, the two being equal for clients and suppliers.
    // Only the name tells a duplicate here.
    void tiers(const std::string& table, const std::vector<Json>& retenus, Bilan& bilan) {
        auto noms = connus(db_, table, "raison_sociale");
        const bool client = table == "clients";
        const bool codes_proposes = generateur_codes::generation_auto_active(
            db_, client ? generateur_codes::Entite::CLIENT : generateur_codes::Entite::FOURNISSEUR);
        for (const Json& t : retenus) {
            const std::string nom = texte(t, "raison_sociale");
            if (nom.empty()) continue;
            if (noms.contains(fiches_mobiles::cle_nom(nom))) {
                bilan.passes.push_back(nom);
                continue;
            }
            Json champs = presents(table, t);
            if (!codes_proposes) champs["code"] = code_mobile(table, t, client ? "CLI" : "FOU");
            const std::string code =
                essayer(nom, bilan, [&] { return fiches_mobiles::enregistrer(db_, table, champs).texte("code"); });
            if (!code.empty()) noms.emplace(fiches_mobiles::cle_nom(nom), code);
        }
    }

private:
    /// The code of what was created; empty when it was refused, which the summary says.
    template <typename Fonction>
    static std::string essayer(const std::string& nom, Bilan& bilan, Fonction&& creer) {
        // A business refusal concerns one record: it goes into the summary and the import goes on.
        // Any other exception leaves and stops the import. The act is declared inside the try, so
        // it has ended before the refusal is noted.
        try {
            const ActeLibre acte;  // each record is a whole
            const std::string code = creer();
            bilan.crees.push_back(nom + " (" + code + ")");
            return code;
        } catch (const ErreurMetier& e) {
            bilan.refuses.emplace_back(nom, e.what());
            return {};
        }
    }

    /// The fields of the record that hold something; its code is settled apart, and its family is one of the desk.
    static Json presents(std::string_view table, const Json& fiche) {
        Json champs = Json::object();
        // `table` must be one of GENRES, as the pointer is not tested. Empty values are left out
        // rather than copied, which leaves those fields to be filled in as for any new record.
        for (const char* champ : fiches_mobiles::genre(table)->champs)
            if (const auto valeur = fiche.find(champ); valeur != fiche.end() && !valeur->is_null() && *valeur != "")
                champs[champ] = *valeur;
        for (const char* champ : {"code", "famille_code", "est_actif"}) champs.erase(champ);
        return champs;
    }

    // A phone's "a12" is tried as A12, then A122, A123. Articles without a code are tried as ART,
    // ART2, ART3.
    std::string code_mobile(const std::string& table, const Json& fiche, const char* defaut) const {
        const std::string code = majuscules(texte(fiche, "code_mobile"));
        return familles_mobiles::code_libre(db_, table, code.empty() ? defaut : code);
    }

    static std::string code_propose(const Json& famille, const std::string& nom) {
        std::string code = majuscules(texte(famille, "code"));
        // Unlike code_depuis_nom, this keeps "_" and "-" : "bois-frais 1" gives BOIS-FRAIS1. The
        // caller has code_libre shorten the result and make it free.
        std::erase_if(code, [](char c) { return !((c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '_' || c == '-'); });
        return code.empty() ? familles_mobiles::code_depuis_nom(nom) : code;
    }

    void reprendre_photo(const std::string& nom, const std::string& code, const std::string& mobile, Bilan& bilan) const {
        // `mobile` must be the code exactly as the phone sent it, not the upper-case one that
        // code_mobile makes, or the path would differ from the one that deposer_photo wrote to.
        const fs::path photo = photo_en_attente(db_, lot_, mobile);
        if (!fs::exists(photo)) return;
        try {
            fichiers_articles::joindre(db_, code, "image_principale", photo);
        } catch (const std::exception& e) {
            // The article exists by now and stays. Its name can thus stand both among the created
            // and among the refused, the second time with the reason for the photo.
            bilan.refuses.emplace_back(nom, tr("Photo non reprise : {raison}", {{"raison", e.what()}}));
        }
    }

    DatabaseWorker& db_;
    const std::int64_t lot_;
    std::map<std::string, std::string> familles_;  // of the desk, by the phone's code
};

Json en_json(const std::map<std::string, Bilan>& bilans) {
    Json sortie = Json::object();
    for (const char* section : SECTIONS) {
        const Bilan& b = bilans.at(section);
        // `at` throws for a section without a summary; importer makes one for each before it calls
        // this.
        sortie[section] = {{"crees", b.crees}, {"passes", b.passes}, {"refuses", b.refuses}, {"rejetes", b.rejetes}};
    }
    return sortie;
}

/// Says what became of a lot, unless somebody else was quicker.
void traiter(DatabaseWorker& db, std::int64_t lot, Row colonnes) {
    colonnes.mettre({{"traite_par", rbac().current_login()}, {"traite_le", db.maintenant_serveur()}});
    // The status is part of the condition, so when two people handle the same lot at once, the
    // second update finds no row and is refused. The photos are deleted only after that, by the
    // one who succeeded.
    if (!db.update("imports_mobiles", colonnes, "id = ? AND statut = ?", {lot, RECU}))
        throw ErreurMetier::saisie(tr("Ce lot a déjà été traité."));
    oublier_photos(db, lot);
}

}  // namespace

std::int64_t deposer(DatabaseWorker& db, const Json& contenu, const Contexte& contexte) {
    const Json lot = nettoyer(contenu);
    const std::string ecrit = json::texte(lot);
    const std::int64_t id = db.bloc([&] {
        const Value id = db.insert("imports_mobiles", {{"utilisateur_id", contexte.utilisateur["id"]},
                                                       {"appareil_id", contexte.appareil["id"]},
                                                       {"recu_le", db.maintenant_serveur()},
                                                       {"statut", RECU},
                                                       {"contenu", ecrit}});
        // Read back and compared in full, because a base can shorten a text that is too long for
        // its column without reporting an error. The test stands in the same block as the insert.
        if (lire(db, id.entier()).texte("contenu") != ecrit)
            throw ErreurMetier::saisie(tr("Le lot n'a pas pu être enregistré en entier au bureau."));
        return id.entier();
    });
    std::string nombres;
    for (const char* section : SECTIONS)
        if (!lot[section].empty()) nombres += (nombres.empty() ? "" : ", ") + std::to_string(lot[section].size()) + " " + section;
    action("Fiches reçues du mobile : lot %s (%s)", {id, nombres});
    return id;
}

void deposer_photo(DatabaseWorker& db, std::int64_t id, const std::string& code_mobile, const std::string& jpeg,
                   const Value& appareil_id) {
    const Row lot = lire_recu(db, id);
    // A lot of another phone gets the same answer as one that does not exist. A lot stored without
    // a device takes photos from any.
    if (!lot.est_null("appareil_id") && lot["appareil_id"] != appareil_id)
        throw ErreurMetier::saisie(tr("Lot {id} introuvable.", {{"id", id}}));
    const Json articles = contenu(lot).value("articles", Json::array());
    // The code must match one of the lot's articles exactly, since the import looks for photos by
    // those codes alone.
    if (std::ranges::none_of(articles, [&](const Json& a) { return texte(a, "code_mobile") == code_mobile; }))
        throw ErreurMetier::saisie(tr("Cet article n'est pas dans le lot."));
    // Light from the start: thousands may wait for the desk.
    const fichiers::DossierTemporaire recue("photo-recue");
    fichiers::ecrire(recue / "photo.jpg", jpeg);
    // The target is given without its extension, while the import looks for the name with ".jpg".
    // The received file lies in a temporary folder and is not kept in the lot.
    photos::alleger(recue / "photo.jpg", photo_en_attente(db, id, code_mobile).replace_extension());
}

std::vector<Row> en_attente(DatabaseWorker& db) {
    // The left joins keep a lot in the list even when its user or its device is no longer found.
    auto lots = db.fetch_all(
        "SELECT i.id, i.recu_le, i.contenu, u.login, a.nom AS appareil FROM imports_mobiles i"
        " LEFT JOIN utilisateurs u ON u.id = i.utilisateur_id LEFT JOIN api_appareils a ON a.id = i.appareil_id"
        " WHERE i.statut = ? ORDER BY i.id DESC",
        {RECU});
    for (Row& lot : lots) {
        const Json fiches = contenu(lot);
        // The count takes the place of the records, and the raw content is then removed from the
        // row.
        for (const char* section : SECTIONS) lot.mettre(section, fiches.value(section, Json::array()).size());
        lot.retirer("contenu");
    }
    return lots;
}

// Writes nothing, and also accepts a lot that was already dealt with. Each record is compared with
// the desk as it stands now, not with the others of the lot, and the order of the tests follows
// that of Import: merge, same name, creation.
std::vector<Prevue> apercu(DatabaseWorker& db, std::int64_t id) {
    const Json lot = contenu(lire(db, id));
    const auto barres = codes_barres(db);
    std::vector<Prevue> prevues;
    for (const char* section : SECTIONS) {
        const auto noms = connus(db, table_de(section), nom_de(section));
        for (const Json& fiche : lot.value(section, Json::array())) {
            const std::string nom = texte(fiche, nom_de(section));
            const auto meme = noms.find(fiches_mobiles::cle_nom(nom));
            std::string action;
            if (std::string_view(section) == "familles") {
                const std::string fusion = texte(fiche, "fusion_code"), code = texte(fiche, "code");
                if (!fusion.empty() && db.fetch_one("SELECT code FROM familles_articles WHERE code = ?", {fusion}))
                    action = tr("fusionnée avec {fusion}", {{"fusion", fusion}});
                else if (meme != noms.end())
                    action = tr("même famille que {meme}", {{"meme", meme->second}});
                else
                    action = tr("créée sous {code}", {{"code", code.empty() ? familles_mobiles::code_depuis_nom(nom) : code}});
            } else if (meme != noms.end() ||
                       (std::string_view(section) == "articles" && barres.contains(texte(fiche, "code_barre")))) {
                action = tr("déjà au bureau");
            } else if (std::string_view(section) == "articles" &&
                       fs::exists(photo_en_attente(db, id, texte(fiche, "code_mobile")))) {
                action = tr("à créer, avec photo");
            } else {
                action = tr("à créer");
            }
            prevues.push_back({section, nom, action});
        }
    }
    return prevues;
}

// `choix` gives, for each section, the ranks to keep, counted from 0 in the stored list. With {0,
// 2} for three articles, the first and the third are imported and the second is listed as
// rejected. A section that is missing from it is rejected whole.
std::map<std::string, Bilan> importer(DatabaseWorker& db, std::int64_t id, const Choix& choix) {
    const Acte acte = Acte::d_administrateur();
    const Json lot = contenu(lire_recu(db, id));
    std::map<std::string, Bilan> bilans;
    std::map<std::string, std::vector<Json>> retenues;
    for (const std::string section : SECTIONS) {
        Bilan& bilan = bilans[section];
        const auto rangs = choix.find(section);
        std::size_t rang = 0;
        for (const Json& fiche : lot.value(section, Json::array()))
            if (rangs != choix.end() && rangs->second.contains(rang++))
                retenues[section].push_back(fiche);
            else
                bilan.rejetes.push_back(texte(fiche, nom_de(section)));
    }
    Import import(db, id);
    import.familles(retenues["familles"], bilans["familles"]);
    import.articles(retenues["articles"], bilans["articles"]);
    import.tiers("clients", retenues["clients"], bilans["clients"]);
    import.tiers("fournisseurs", retenues["fournisseurs"], bilans["fournisseurs"]);
    // Comes last because the summary is stored with the new status, and because traiter deletes
    // the photos that the articles have just taken over.
    traiter(db, id, {{"statut", "IMPORTE"}, {"bilan", json::texte(en_json(bilans))}});

    std::string crees;
    std::size_t rejetees = 0;
    for (const char* section : SECTIONS) {
        crees += (crees.empty() ? "" : ", ") + std::to_string(bilans[section].crees.size()) + " " + section;
        rejetees += bilans[section].rejetes.size();
    }
    action("Fiches du mobile importées : lot %s (%s ; %s rejetée(s))", {id, crees, rejetees});
    return bilans;
}

void rejeter(DatabaseWorker& db, std::int64_t id, std::string_view motif) {
    const Acte acte = Acte::d_administrateur();
    // Called for its refusals alone: without it, an unknown lot would be reported by traiter as
    // already dealt with.
    lire_recu(db, id);
    traiter(db, id, {{"statut", "REJETE"}, {"motif", premiers_caracteres(motif, 500)}});
}

}  // namespace imports

// What the phone calls -------------------------------------------------------------------------------------------------

static Json deposer_lot(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    const std::int64_t lot = imports::deposer(db, args, contexte);
    Json nombres = Json::object();
    for (const char* section : imports::SECTIONS) {
        std::size_t n = 0;
        // Counts only objects, as nettoyer does, so that the phone is told how many records were
        // kept and not how many entries it sent.
        for (const Json& fiche : args.value(section, Json::array())) n += fiche.is_object();
        nombres[section] = n;
    }
    return {{"lot", lot}, {"nombres", nombres}};
}

static Json deposer_photo(DatabaseWorker& db, const Contexte& contexte, const Json& args) {
    const std::int64_t lot = arguments::entier(args, "lot");
    // Zero stands for no lot, so it is refused before the photo is decoded.
    if (!lot) throw ErreurMetier::saisie(tr("lot : obligatoire."), "lot", "requis");
    const std::string code_mobile = arguments::texte(args, "code_mobile", {.requis = true});
    const auto jpeg = familles_mobiles::lire_photo(args);
    // lire_photo accepts an empty field and gives nothing; here the photo is the purpose of the
    // call, so that is refused too.
    if (!jpeg) throw ErreurMetier::saisie(tr("Photo illisible."), "jpeg", "base64");
    // The device comes from the context of the call, not from the arguments, and is compared with
    // the one noted when the lot was deposited.
    imports::deposer_photo(db, lot, code_mobile, *jpeg, contexte.appareil["id"]);
    return {{"lot", lot}, {"code_mobile", code_mobile}};
}

// One list for both operations, so the same rights are asked for a lot and for its photos.
static const Operation::AuChoix UNE_CREATION = {
    {"familles_articles", "CREATE"}, {"articles", "CREATE"}, {"clients", "CREATE"}, {"fournisseurs", "CREATE"}};

const std::vector<Operation> operations::IMPORTS = {
    {"imports.deposer", deposer_lot, Operation::ECRIT, {UNE_CREATION}},
    {"imports.photo", deposer_photo, Operation::ECRIT, {UNE_CREATION}},
};
