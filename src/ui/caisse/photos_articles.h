#pragma once
// The photos of the catalogue, read beside the till and kept as long as it is open. A file that can't be read is tried once.

#include "ui/caisse/tuile_article.h"
#include "ui/outils/application.h"

#include <condition_variable>
#include <deque>
#include <filesystem>
#include <mutex>
#include <thread>

class PhotosArticles {
public:
    /// `lue` runs on the interface thread.
    using Lue = std::function<void(const std::string& nom, const TuileArticle::Photo& photo)>;
    PhotosArticles(DatabaseWorker& db, Lue lue);
    /// Drops what is still to be read.
    ~PhotosArticles();

    /// Null while it is being read, and for one that can't be.
    TuileArticle::Photo photo(const std::string& nom);

private:
    struct Demande {
        std::string nom;
        std::filesystem::path chemin;
    };
    void lire(const std::stop_token& arret);

    DatabaseWorker& db_;
    const Lue lue_;
    std::map<std::string, TuileArticle::Photo, std::less<>> connues_;  // null: being read, or unreadable
    std::mutex verrou_;
    std::condition_variable_any arrivee_;
    std::deque<Demande> demandes_;
    ui::Retours retours_;
    std::vector<std::jthread> lecteurs_;  // from the first photo on
};
