#pragma once
// What the sheet of an article shows beside its fields: its files, its stock, what it was sold and bought for, and the
// documents that name it. Each page shows the article whose code it is given.

#include "db/database_worker.h"
#include "services/documents/documents_article.h"
#include "ui/articles/emplacements_fichiers.h"
#include "ui/outils/cartes.h"
#include "ui/outils/lecture.h"
#include "ui/outils/tb_list_ctrl.h"
#include "ui/outils/virtual_list_ctrl.h"

/// Asks for a file and joins it to the article, or takes it away after a question. True when the column changed. Refusals are
/// shown.
bool choisir_fichier_article(wxWindow* parent, DatabaseWorker& db, const std::string& article, const char* colonne);
bool retirer_fichier_article(wxWindow* parent, DatabaseWorker& db, const std::string& article, const char* colonne);

/// Photos and documents. Each act is written at once.
class FichiersArticle : public ui::Panel {
public:
    FichiersArticle(wxWindow* parent, DatabaseWorker& db, ui::Action change);
    void montrer(const std::string& article);

private:
    DatabaseWorker& db_;
    const ui::Action change_;
    std::string article_;
    std::vector<std::pair<const char*, std::function<void(const Fichier&)>>> emplacements_;
};

class StockArticle : public ui::Panel {
public:
    StockArticle(wxWindow* parent, DatabaseWorker& db);
    void montrer(const std::string& article);

private:
    DatabaseWorker& db_;
    std::string article_;
    std::vector<ui::KpiCard*> cartes_;
    ui::Button* lots_;  // of an article that is followed by lot
    TbListCtrl* depots_;
};

class CompteArticle : public ui::Panel {
public:
    CompteArticle(wxWindow* parent, DatabaseWorker& db);
    void montrer(const std::string& article);

private:
    void montrer(const std::array<documents_article::Cumuls, 3>& cumuls);

    DatabaseWorker& db_;
    const std::string jour_;
    ui::Lecture lecture_;
    std::vector<ui::KpiCard*> cartes_;  // sales, purchases and margin of each period
};

class DocumentsArticle : public ui::Panel {
public:
    DocumentsArticle(wxWindow* parent, DatabaseWorker& db);
    void montrer(const std::string& article);
    void imprimer();

private:
    void choisir_domaine();
    documents_article::Filtre filtre() const;
    void recharger();

    DatabaseWorker& db_;
    std::string article_;
    std::vector<Row> types_;                  // those of documents that name articles, by label
    std::vector<std::string> types_offerts_;  // under the chosen domain
    ui::Choice *domaine_, *type_;
    VirtualListCtrl* liste_;
    ui::StaticText* nombre_;
    ui::Lecture comptage_;
};

/// The same in a window of its own. Needs the right to list documents.
void interroger_article(wxWindow* parent, DatabaseWorker& db, const std::string& code, const std::string& designation);
