#pragma once

class DatabaseWorker;
class wxWindow;

/// The box that tells which program this is, and on which base it works; `db` is null while none is open.
void montrer_a_propos(wxWindow* parent, DatabaseWorker* db);
