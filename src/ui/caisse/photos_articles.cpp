/*
 * Hands out article photos without making the caller wait. The first request for a name puts a
 * null in the map and its file in the queue; a reader thread shrinks the image, then posts it back
 * to fill the map and tell the callback. The lock guards the queue and the readers, not the map.
 */
#include "ui/caisse/photos_articles.h"

#include "images/lecture.h"
#include "services/articles/fichiers_articles.h"
#include "utils/fils.h"
#include "utils/journal.h"

static constexpr int COTE = 320, LECTEURS = 2;
static constexpr const char* NOM = "ui.caisse.photos_articles";

PhotosArticles::PhotosArticles(DatabaseWorker& db, Lue lue) : db_(db), lue_(std::move(lue)) {}

PhotosArticles::~PhotosArticles() {
    // The readers, declared last, are destroyed first: they join while the lock and the queue
    // still exist.
    const std::lock_guard garde(verrou_);
    demandes_.clear();
    for (auto& lecteur : lecteurs_) lecteur.request_stop();
}

TuileArticle::Photo PhotosArticles::photo(const std::string& nom) {
    if (nom.empty()) return nullptr;
    const auto [connue, nouvelle] = connues_.try_emplace(nom);
    if (!nouvelle) return connue->second;
    sans_echec(NOM, [&] {
        const auto chemin = fichiers_articles::chemin(db_, "image_principale", nom);
        if (!chemin) return;
        const std::lock_guard garde(verrou_);
        demandes_.push_back({nom, *chemin});
        arrivee_.notify_one();
        while (lecteurs_.size() < LECTEURS)
            lecteurs_.push_back(lancer_fil("pos-photos-" + std::to_string(lecteurs_.size()),
                                           [this](const std::stop_token& arret) { lire(arret); }));
    });
    return nullptr;
}

void PhotosArticles::lire(const std::stop_token& arret) {
    const auto repondre = retours_.reponse();
    std::unique_lock garde(verrou_);
    // With a stop requested and the queue not empty, wait() still returns true: hence the second
    // test.
    while (arrivee_.wait(garde, arret, [this] { return !demandes_.empty(); }) && !arret.stop_requested()) {
        const Demande demande = std::move(demandes_.front());
        demandes_.pop_front();
        garde.unlock();
        auto image = std::make_shared<wxImage>();
        sans_echec(NOM, [&] {
            if (const auto octets = fichiers_articles::miniature(demande.chemin))
                *image = photos::reduire(photos::lire(*octets, COTE), COTE);
        });
        // An unreadable file leaves its null, so photo() doesn't queue it again.
        if (image->IsOk())
            repondre([this, nom = demande.nom, image] {
                connues_[nom] = image;
                lue_(nom, image);
            });
        garde.lock();
    }
}
