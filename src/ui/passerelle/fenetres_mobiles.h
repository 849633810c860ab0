#pragma once
// What opens over the window of mobile devices: a new phone, the counts that phones sent, and the records that they made.

#include "passerelle/passerelle.h"
#include "services/stock/comptages_service.h"
#include "ui/outils/ecran.h"
#include "ui/outils/liste_a_cocher.h"

/// Shows a code to scan, and closes by itself once a phone has taken it.
class AppairageDialog : public ui::Dialog {
public:
    AppairageDialog(wxWindow* parent, DatabaseWorker& db, const Passerelle& passerelle);

private:
    void nouveau_code();
    void expliquer();
    void guetter();

    DatabaseWorker& db_;
    const Passerelle& passerelle_;
    std::int64_t appareil_id_ = 0;
    int avant_d_expliquer_ = 0;  // looks, one every two seconds
    ui::Choice* mode_;
    wxStaticBitmap* image_;
    ui::StaticText *code_, *consigne_;
    wxTimer guet_;
};

/// What validating the counts would change; articles that were counted more than once wait for a choice.
class ValidationComptagesDialog : public ui::Dialog {
public:
    ValidationComptagesDialog(wxWindow* parent, DatabaseWorker& db, std::set<std::int64_t> comptages,
                              comptages_service::Apercu apercu);

private:
    bool est_retenue(const comptages_service::Ligne& ligne) const;
    void remplir();
    void choisir(int ligne);
    void valider();

    DatabaseWorker& db_;
    const std::set<std::int64_t> comptages_;
    const comptages_service::Apercu apercu_;
    std::map<std::string, std::int64_t> choix_;  // the line to keep, by article
    TbListCtrl* liste_;
    ui::StaticText* resume_;
    ui::Button* valider_;
};

/// What importing a lot would do; what is unticked is rejected.
class ImportFichesDialog : public ui::Dialog {
public:
    ImportFichesDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t lot);

private:
    void cocher_tout(bool cochee);
    void compter();
    void importer();

    struct Rangee {
        std::string section;
        std::size_t rang;
    };
    DatabaseWorker& db_;
    const std::int64_t lot_;
    std::vector<Rangee> rangees_;
    ListeACocher* liste_;
    ui::StaticText* compte_;
    ui::Button* importer_;
};
