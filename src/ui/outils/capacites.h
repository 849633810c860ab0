#pragma once
// What a screen may be able to do beside showing itself. The main window asks the current screen with
// dynamic_cast, and greys the commands that it lacks.

#include <wx/gdicmn.h>
#include <string>
#include <string_view>

class ListeColonnes;

class Rechargeable {
public:
    virtual ~Rechargeable() = default;
    /// Reads the data again: F5, or another window changed them.
    virtual void recharger() = 0;
};

/// A page that holds what was typed until it is saved: whoever closes its window asks first.
class AvecSaisie {
public:
    virtual ~AvecSaisie() = default;
    virtual bool modifie() const = 0;
    /// False when it could not be saved: the reason is shown.
    virtual bool enregistrer() = 0;
};

/// A list whose "+" makes a record.
class AvecCreation {
public:
    virtual ~AvecCreation() = default;
    /// The keyboard stands on it: Enter makes one.
    virtual void proposer_creation() = 0;
};

class Imprimable {
public:
    virtual ~Imprimable() = default;
    virtual bool peut_imprimer() const { return true; }
    virtual void on_print() = 0;
};

class ExportPdf {
public:
    virtual ~ExportPdf() = default;
    virtual void on_export_pdf() = 0;
};

class ExportTableur {
public:
    virtual ~ExportTableur() = default;
    virtual void on_export() = 0;
};

/// A window with screens in it: they ask it to open another one.
class Navigable {
public:
    virtual ~Navigable() = default;
    /// What an identifier of the navigation names.
    virtual void navigate(std::string_view panel_id) = 0;
    /// False for what this window doesn't have, whatever the rights.
    virtual bool propose(std::string_view /*panel_id*/) const { return true; }
};

/// A window where notices would hide what matters says which part of it is theirs.
class AvecPlaceDesAvis {
public:
    virtual ~AvecPlaceDesAvis() = default;
    /// On the screen.
    virtual wxRect place_des_avis() const = 0;
};

/// A window whose figures are to be read at a glance: notices wait until it has closed.
class SansAvis {
public:
    virtual ~SansAvis() = default;
};

/// A window that buttons fill: what floats stays behind it.
class RienDessus {
public:
    virtual ~RienDessus() = default;
};

class AvecColonnes {
public:
    virtual ~AvecColonnes() = default;
    /// The list whose columns the user may choose at this moment; null when there is none.
    virtual ListeColonnes* get_customizable_list() = 0;
};

class AvecAide {
public:
    virtual ~AvecAide() = default;
    /// The topic that F1 opens.
    virtual const char* help_id() const = 0;
};

/// A window that shows a record, or a list with a chosen row: who is asked about it finds it there.
class AvecFiche {
public:
    struct EnVue {
        std::string_view table;
        std::string code;  // what people call it by; empty for a new record, and while no row is chosen
    };
    virtual ~AvecFiche() = default;
    virtual EnVue fiche_en_vue() const = 0;
};

class AvecFiltre {
public:
    virtual ~AvecFiltre() = default;
    /// Shows the records of one state alone, as who opens the screen asks for.
    virtual void set_filtre_initial(std::string_view etat) = 0;
};

class AvecRapports {
public:
    virtual ~AvecRapports() = default;
    /// Turns to one of its reports, by its identifier.
    virtual void montrer_rapport(std::string_view id) = 0;
};

class AvecConversation {
public:
    virtual ~AvecConversation() = default;
    /// Shows the messages of this user, ready to answer.
    virtual void ouvrir_conversation(std::string_view login) = 0;
};
