#pragma once
// What is done with a payslip beyond typing it: the salary is paid, or it is deleted with its payments. Each asks its user
// first.

#include "base/row.h"

class DatabaseWorker;
class wxWindow;

/// After a payslip was saved: pays what is still due on it, where the options ask for it or its user says that it is paid, and he
/// agrees. Gives the number of the payment, empty without one.
std::string proposer_paiement(wxWindow* parent, DatabaseWorker& db, const Row& bulletin, bool dit_paye);
/// The same at any time, for a payslip of the list.
std::string payer_bulletin(wxWindow* parent, DatabaseWorker& db, const Row& bulletin);

/// False when the user gives up, or after a box that says why it stays.
bool supprimer_bulletin(wxWindow* parent, DatabaseWorker& db, const Row& bulletin);
