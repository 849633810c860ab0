// What a question costs before its figures are read, with and without a name to find, and what the manual takes to answer.

#include "services/assistant/assistant.h"
#include "base/fichiers.h"
#include "donnees/noms.h"
#include "mesure.h"
#include "migrations/schema.h"
#include "services/assistant/aide_reponses.h"
#include "services/assistant/comprehension.h"
#include "services/droits/rbac.h"

// Fills a fresh temporary base with 20,000 clients, then times how long questions in plain French
// take to be understood and how long the manual takes to answer one. The clients go in before the
// questions, because two of these look for a name among them. Warming up comes before the first
// figure, so its cost is in none of them.
int main() {
    const fichiers::DossierTemporaire dossier("vnl_mesure_");
    DatabaseWorker db(Moteur::SQLITE, {{"database", (dossier / "base.db").string()}});
    appliquer_schema(db);
    // The seed is fixed, so the invented names are the same in every run.
    Hasard hasard(1);
    // The one client that the questions name. The loop below adds C1 to C19999 around it.
    std::vector<Params> clients = {{"KOMB", "Kombelo SARL"}};
    while (clients.size() < 20'000) clients.push_back({"C" + std::to_string(clients.size()), noms::societe(hasard)});
    db.execute_many("INSERT INTO clients (code, raison_sociale) VALUES (?, ?)", clients);

    rbac().login(db, db.fetch_one("SELECT * FROM utilisateurs WHERE login = 'admin'").value());

    const Date jour = Date::aujourdhui();
    const auto question = [&](const char* texte) {
        return duree([&] { garder(assistant::comprendre(db, texte, {}, jour)); }) * 1000;
    };
    assistant::prechauffer();
    figure("question", question("combien on a vendu le mois dernier svp"), "ms");
    figure("nom_parmi_20000", question("solde du client Kombelo"), "ms");
    // Spelt with two l's where the client has one, so an exact match on the name cannot find it.
    figure("nom_mal_ecrit", question("combien me doit Kombello"), "ms");
    figure("aide_chercher",
           duree([&] { garder(assistant::aide_reponses::repondre("comment faire un avoir pour un client")); }) * 1000, "ms");
}
