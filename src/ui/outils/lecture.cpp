#include "ui/outils/lecture.h"

#include "db/lecteurs.h"
#include "services/droits/rbac.h"

#include <wx/app.h>
#include <future>

namespace ui {

std::chrono::milliseconds Lecture::patience{5};

struct Lecture::Reponse {
    std::shared_ptr<void> lu;
    std::exception_ptr erreur;
    std::promise<void> arrivee;
};

/// Until when the interface waits for what is asked before it returns to its events: ten figures wait no longer than one.
static std::chrono::steady_clock::time_point fin_de_patience() {
    static std::optional<std::chrono::steady_clock::time_point> fin;
    if (!fin) {
        fin = std::chrono::steady_clock::now() + Lecture::patience;
        wxTheApp->CallAfter([] { fin.reset(); });
    }
    return *fin;
}

void Lecture::oublier() {
    arret_.request_stop();
    reponse_.reset();
    montrer_ = nullptr;
    echec_ = nullptr;
}

void Lecture::lancer(DatabaseWorker& db, std::function<std::shared_ptr<void>(DatabaseWorker&)> lire,
                     std::function<void(void*)> montrer, Echec echec) {
    oublier();
    const auto reponse = reponse_ = std::make_shared<Reponse>();
    arret_ = std::stop_source();
    montrer_ = std::move(montrer);
    echec_ = std::move(echec);
    if (!lecteurs::peuvent_lire(db)) {
        reponse->lu = lire(db);
        return recevoir(reponse);
    }
    lecteurs::demander(
        db, arret_.get_token(),
        [reponse, &session = rbac(), lire = std::move(lire)](DatabaseWorker& autre) {
            const SousSession pour(session);
            reponse->lu = lire(autre);
        },
        [this, reponse, repondre = retours_.reponse()](std::exception_ptr erreur) {
            reponse->erreur = std::move(erreur);
            reponse->arrivee.set_value();
            repondre([this, reponse] { recevoir(reponse); });
        });
    if (reponse->arrivee.get_future().wait_until(fin_de_patience()) == std::future_status::ready) recevoir(reponse);
}

/// It comes twice when the interface had waited for it.
void Lecture::recevoir(const std::shared_ptr<Reponse>& reponse) {
    if (reponse != reponse_) return;
    reponse_.reset();
    const auto montrer = std::exchange(montrer_, nullptr);
    const auto echec = std::exchange(echec_, nullptr);
    if (!reponse->erreur) return montrer(reponse->lu.get());
    if (!echec) std::rethrow_exception(reponse->erreur);
    try {
        std::rethrow_exception(reponse->erreur);
    } catch (const std::exception& e) {
        echec(e.what());
    }
}

}  // namespace ui
