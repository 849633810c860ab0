// What a month of pay costs a company of 500 employees.

#include "donnees/grande_base.h"
#include "mesure.h"
#include "migrations/schema.h"
#include "services/paie/paie_service.h"

int main() {
    DatabaseWorker db(Moteur::SQLITE, {{"database", grande_base::chemin().string()}});
    appliquer_schema(db);  // as the program does when it starts

    constexpr int EMPLOYES = 500;
    // Written in `notes` so that both deletes find the rows of this program and leave the others
    // of the base.
    const std::string MARQUE = "MESURE";
    db.delete_from("employes", "notes = ?", {MARQUE});  // what a run that was stopped may have left
    // Salaries go from 150,000 to 649,000 in steps of 1,000, so the 500 slips do not all repeat
    // one calculation.
    db.bloc([&] {
        for (int i = 0; i < EMPLOYES; ++i)
            db.insert("employes", {{"code", MARQUE + std::to_string(i)},
                                   {"raison_sociale", MARQUE},
                                   {"nom", MARQUE},
                                   {"prenom", std::to_string(i)},
                                   {"salaire_base", 150000 + 1000 * i},
                                   {"date_embauche", "2020-03-15"},
                                   {"notes", MARQUE}});
    });
    // The figure is for the 500 slips together: 1,000 ms would be 2 ms each.
    figure("bulletins_500", duree([&] {
                                double net = 0;
                                for (int i = 0; i < EMPLOYES; ++i) {
                                    const auto bulletin = paie_service::generer_lignes(db, MARQUE + std::to_string(i));
                                    net += paie_service::calculer_totaux(db, bulletin.lignes).net;
                                }
                                // The sum takes in the net of each slip, so the compiler cannot
                                // drop the calculation.
                                garder(net);
                            }) * 1000,
           "ms");
    db.delete_from("employes", "notes = ?", {MARQUE});
}
