#pragma once
// What the sheet of a client, a supplier or an article shows of its documents, payments and stock movements: a page at a
// time, the latest first. Opening a sheet costs nothing: a tab reads once it is on the screen.
//
//     auto* documents = new OngletDocuments(parent, db, {.genre = pieces_liees::CLIENT});
//     documents->set_cible(client_id);  // at each record that the sheet shows

#include "services/documents/pieces_liees.h"
#include "ui/outils/virtual_list_ctrl.h"

class OngletDocuments : public ui::Panel {
public:
    OngletDocuments(wxWindow* parent, DatabaseWorker& db, pieces_liees::Vue vue);

    /// The key of a party, or the code of an article; null while its record is not saved.
    void set_cible(Value cible);
    /// Reads now what it would read once on the screen.
    void afficher();
    /// A document was opened from here: what it owes may be another amount.
    void on_retour(ui::Action action) { retour_ = std::move(action); }

    void OnInternalIdle() override;

private:
    struct Page {
        std::int64_t total = 0, numero = 0;
        std::vector<Row> lignes = {};
    };
    void charger(bool recompter);
    void montrer(Page page);
    void aller(std::int64_t page);
    void montrer_etat();
    void ouvrir();
    std::int64_t pages() const { return std::max<std::int64_t>(1, (total_ + par_page_ - 1) / par_page_); }

    DatabaseWorker& db_;
    const pieces_liees::Vue vue_;
    const bool lisible_;
    ui::Action retour_;
    Value cible_;
    bool a_lire_ = false;
    std::int64_t page_ = 0, total_ = 0;
    int par_page_;
    ui::Lecture lecture_;

    ui::Choice* taille_;
    ui::StaticText *lbl_page_, *information_;
    std::vector<ui::Button*> pas_;  // « ‹ › »
    VirtualListCtrl* liste_;
};

/// The pieces behind one figure of a party. `titre` names both.
void montrer_documents_compte(wxWindow* parent, DatabaseWorker& db, pieces_liees::Vue vue, const Value& tiers,
                              std::string_view titre);

/// The purchases, sales and stock movements of an article, each under its tab.
class OngletDocumentsArticle : public ui::Panel {
public:
    OngletDocumentsArticle(wxWindow* parent, DatabaseWorker& db);
    /// Its code, empty while its record is not saved.
    void set_cible(const std::string& article);

private:
    std::vector<OngletDocuments*> onglets_;
};
