#pragma once
// The drawer of a register over a period, on paper.

#include "ui/outils/widgets.h"

class DatabaseWorker;

class JournalCaisseDialog : public ui::Dialog {
public:
    /// Days as `YYYY-MM-DD`: this month up to today when empty.
    JournalCaisseDialog(wxWindow* parent, DatabaseWorker& db, std::int64_t caisse_id, const std::string& debut = {},
                        const std::string& fin = {});

private:
    void imprimer();

    DatabaseWorker& db_;
    const std::int64_t caisse_id_;
    const std::string caisse_;
    ui::DatePicker *du_, *au_;
};
