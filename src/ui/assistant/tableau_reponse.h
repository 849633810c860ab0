#pragma once
// The list behind an answer, with its chart, beside the conversation. It holds up nothing: one goes on working and asking.

#include "services/assistant/reponse.h"
#include "ui/outils/fenetres.h"

class DatabaseWorker;
class TbListCtrl;

namespace ui {
class Graphique;
class StaticText;
}  // namespace ui

class TableauReponse : public ui::Frame {
public:
    TableauReponse(wxWindow* parent, DatabaseWorker& db);
    /// Another answer takes the place of the one before.
    void montrer(const std::string& question, const assistant::Reponse& reponse);
    /// Beside this window, without taking the keyboard.
    void apparaitre(const wxWindow& a_cote_de);

private:
    void disposer();
    void imprimer();

    DatabaseWorker& db_;
    Tableau tableau_;
    bool trace_ = false;  // it has a chart
    ui::StaticText *titre_, *details_, *remarque_;
    ui::Graphique* graphique_;
    TbListCtrl* liste_;
};
